// Carries messages over one WebSocket, the same way on both of its sides. A message is plain data that may
// hold byte arrays. Its head travels as JSON and its bytes follow in pieces, so that a file of half a gigabyte
// never becomes text, and pieces of different messages take turns: while a log is being saved, the vehicle
// still hears us. The receiver confirms what it has taken, and the sender waits when too much is on its way.

import { viewOf } from "../../basics/bytes"
import { isRecord } from "../../basics/records"

const PIECE_BYTES = 64 * 1024
/** The sender waits beyond this. */
const UNCONFIRMED_BYTES = 1024 * 1024
/** The receiver confirms in steps of this: smaller than the limit above, or both sides would wait. */
const CONFIRM_BYTES = 256 * 1024
/** The largest file has half of this. */
const MESSAGE_BYTES = 1024 * 1024 * 1024
const NUMBER_BYTES = 4

type Head = {
  readonly number: number
  /** One entry for each byte array in the body. */
  readonly sizes: readonly number[]
  /** Here {"$bytes": 2} stands for the third byte array. */
  readonly body: unknown
}
type Confirmation = { readonly taken: number }
type Arriving = { readonly head: Head; readonly arrays: Uint8Array[]; array: number; offset: number }

export type ChannelSocket = {
  readonly sendText: (text: string) => void
  readonly sendBytes: (bytes: Uint8Array<ArrayBuffer>) => void
}

export class BridgeChannel {
  readonly #socket: ChannelSocket
  readonly #receive: (message: unknown) => void
  readonly #lanes = new Map<string, Promise<void>>()
  readonly #arriving = new Map<number, Arriving>()
  #lastNumber = 0
  #unconfirmed = 0
  /** Pieces that want to leave, in the order in which they asked: else a long message would starve the others. */
  readonly #waiting: { readonly bytes: number; readonly go: () => void }[] = []
  #taken = 0

  constructor(socket: ChannelSocket, receive: (message: unknown) => void) {
    this.#socket = socket
    this.#receive = receive
  }

  /**
   * Resolves when the message has left. Messages of one lane arrive in the order in which they were sent;
   * others may overtake a long one.
   */
  send(message: unknown, lane?: string): Promise<void> {
    const before = lane === undefined ? undefined : this.#lanes.get(lane)
    const sent = before ? before.then(() => this.#transmit(message)) : this.#transmit(message)
    if (lane !== undefined) {
      this.#lanes.set(lane, sent)
      void sent.finally(() => {
        if (this.#lanes.get(lane) === sent) this.#lanes.delete(lane)
      })
    }
    return sent
  }

  receiveText(text: string): void {
    const message = JSON.parse(text) as Head | Confirmation
    if ("taken" in message) {
      this.#unconfirmed -= message.taken
      while (this.#unconfirmed < UNCONFIRMED_BYTES) {
        const next = this.#waiting.shift()
        if (!next) return
        this.#unconfirmed += next.bytes
        next.go()
      }
      return
    }
    const total = message.sizes.reduce((sum, size) => sum + size, 0)
    if (total > MESSAGE_BYTES) throw new RangeError(`A message of ${total} bytes is too large`)
    const arrays = message.sizes.map(size => new Uint8Array(size))
    if (total === 0) this.#receive(attach(message.body, arrays))
    else this.#arriving.set(message.number, { head: message, arrays, array: 0, offset: 0 })
  }

  receiveBytes(frame: Uint8Array): void {
    const number = viewOf(frame).getUint32(0)
    const message = this.#arriving.get(number)
    if (!message) throw new RangeError(`Bytes for the unknown message ${number}`)
    const piece = frame.subarray(NUMBER_BYTES)
    fill(message, piece)
    if (message.array === message.arrays.length) {
      this.#arriving.delete(number)
      this.#receive(attach(message.head.body, message.arrays))
    }
    // Confirmed only now, so that a busy receiver slows the sender down.
    this.#taken += piece.length
    if (this.#taken < CONFIRM_BYTES) return
    this.#socket.sendText(JSON.stringify({ taken: this.#taken } satisfies Confirmation))
    this.#taken = 0
  }

  async #transmit(message: unknown): Promise<void> {
    this.#lastNumber = (this.#lastNumber + 1) % 2 ** 32
    const number = this.#lastNumber
    const arrays: Uint8Array[] = []
    const body = detach(message, arrays)
    const head: Head = { number, sizes: arrays.map(array => array.length), body }
    this.#socket.sendText(JSON.stringify(head))
    for (const array of arrays) {
      for (let start = 0; start < array.length; start += PIECE_BYTES) {
        const piece = array.subarray(start, start + PIECE_BYTES)
        const bytes = piece.length
        if (this.#waiting.length === 0 && this.#unconfirmed < UNCONFIRMED_BYTES) this.#unconfirmed += bytes
        else await new Promise<void>(go => this.#waiting.push({ bytes, go }))
        const frame = new Uint8Array(NUMBER_BYTES + piece.length)
        new DataView(frame.buffer).setUint32(0, number)
        frame.set(piece, NUMBER_BYTES)
        this.#socket.sendBytes(frame)
      }
    }
  }
}

/** A copy of plain data in which each byte array is replaced by its number. */
function detach(value: unknown, arrays: Uint8Array[]): unknown {
  if (value instanceof Uint8Array) return { $bytes: arrays.push(value) - 1 }
  return mapInside(value, inner => detach(inner, arrays))
}

function attach(value: unknown, arrays: readonly Uint8Array[]): unknown {
  if (arrays.length === 0) return value
  if (isRecord(value) && typeof value.$bytes === "number") return arrays[value.$bytes]
  return mapInside(value, inner => attach(inner, arrays))
}

function mapInside(value: unknown, change: (inner: unknown) => unknown): unknown {
  if (Array.isArray(value)) return value.map(change)
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([key, inner]) => [key, change(inner)]))
}

function fill(message: Arriving, piece: Uint8Array): void {
  let rest = piece
  for (;;) {
    const array = message.arrays[message.array]
    if (!array) {
      if (rest.length > 0) throw new RangeError(`${rest.length} bytes too many for ${message.head.number}`)
      return
    }
    const part = rest.subarray(0, array.length - message.offset)
    array.set(part, message.offset)
    message.offset += part.length
    if (message.offset < array.length) return
    rest = rest.subarray(part.length)
    message.array += 1
    message.offset = 0
  }
}

// A MAVLink FTP client on a workbench. In place of the vehicle stands a small storage card that behaves as an
// autopilot's does: it takes a request with an old number for a repetition and only repeats its answer, cuts an
// existing file when it is created again, refuses to rename onto one, and ends a long burst halfway.
import type { MavlinkMessage } from "../../src/contracts/messages"
import { MavftpClient } from "../../src/parameters/mavftp/MavftpClient"
import { FakeScheduler } from "./FakeScheduler"
import { COPTER } from "./ParameterBench"

/**
 * Answers the client's file requests from a map of paths and bytes, on a clock that stands still
 * until it is moved. Each sent message reaches `#take`, which reads the request, repeats the last
 * answer if the number is old, and otherwise has `#burst` or `#answer` work out a new one.
 * `#reply` packs and remembers it, and `#send` delivers it through the scheduler. Opening or
 * creating a file sets the one path that later reads and writes use.
 */
const ACK = 128
const NAK = 129
const END_OF_FILE = 6
const UNKNOWN_COMMAND = 7
const FILE_NOT_FOUND = 10
const FILE_EXISTS = 8
/**
 * What a packet of 251 bytes holds after its 12 header bytes.
 */
const DATA_BYTES = 239

type Request = {
  readonly seq: number
  readonly opcode: number
  readonly size: number
  readonly offset: number
  readonly data: Uint8Array
}
/**
 * An object around the codes, so that `instanceof Uint8Array` is enough to tell an answer from a
 * refusal.
 */
type Refusal = { readonly refuse: readonly number[] }

export class FtpBench {
  readonly scheduler = new FakeScheduler()
  readonly client: MavftpClient
  readonly files = new Map<string, Uint8Array>()
  /**
   * Requests in the order they were sent, with the repeated and the lost ones.
   */
  readonly opcodes: number[] = []
  /** Called for every packet in either direction; true loses it. */
  loses: (opcode: number) => boolean = () => false
  /** Sizes are estimates, as for files that the firmware makes up while they are read. */
  sizesAreEstimates = false
  packetsPerBurst = 500
  readonly unknownOpcodes = new Set<number>()
  /**
   * No opcode here closes a file: the path stays until the next open or create replaces it.
   */
  #open = ""
  #lastReply: Uint8Array | undefined
  #packetsOnTheWay = 0

  constructor(files: Readonly<Record<string, Uint8Array>> = {}) {
    for (const [path, bytes] of Object.entries(files)) this.files.set(path, bytes)
    this.client = new MavftpClient({
      scheduler: this.scheduler,
      session: { send: async message => this.#take(message) },
      getVehicle: () => COPTER,
      ensureSupport: async () => {},
    })
  }

  /** Lets time pass until the operation has ended. */
  async finish<T>(operation: Promise<T>): Promise<T | Error> {
    // Wrapped in an object, so that an operation that ends with undefined counts as ended, too. A
    // failure is returned, not thrown.
    let outcome: { readonly is: T | Error } | undefined
    operation.then(
      is => {
        outcome = { is }
      },
      (error: Error) => {
        outcome = { is: error }
      },
    )
    while (!outcome) await this.scheduler.passAsync(10, 10)
    return outcome.is
  }

  #take(message: MavlinkMessage): void {
    if (message.type !== "FILE_TRANSFER_PROTOCOL") return
    // The payload may be a part of a larger buffer, so the view has to start at its offset.
    const view = new DataView(message.payload.buffer, message.payload.byteOffset)
    const size = view.getUint8(4)
    const data = message.payload.slice(12, 12 + size)
    const [seq, opcode, offset] = [view.getUint16(0, true), view.getUint8(3), view.getUint32(8, true)]
    this.opcodes.push(opcode)
    // The request is noted but has no effect: the card's files stay as they were.
    if (this.loses(opcode)) return
    const last = this.#lastReply
    // An answer carries the request's number plus one. If 7 was answered with 8, another 7 finds
    // that 8 and gets the same bytes, so a delete whose answer was lost isn't tried again and
    // refused. 65535 is followed by 0.
    const isRepetition = last && new DataView(last.buffer).getUint16(0, true) === ((seq + 1) & 0xffff)
    const request = { seq, opcode, size, offset, data }
    if (isRepetition) this.#send(last)
    else if (opcode === 15) this.#burst(request)
    else this.#reply(request, this.#answer(request))
  }

  #reply(
    { seq, opcode, offset }: Request,
    answer: Uint8Array | Refusal,
    burst?: { packet: number; last: boolean },
  ) {
    const data = answer instanceof Uint8Array ? answer : Uint8Array.from(answer.refuse)
    const bytes = new Uint8Array(251)
    const view = new DataView(bytes.buffer)
    // The packets of a burst count on: request 10 is answered with 11, 12, 13.
    view.setUint16(0, (seq + 1 + (burst?.packet ?? 0)) & 0xffff, true)
    view.setUint8(2, 1)
    view.setUint8(3, answer instanceof Uint8Array ? ACK : NAK)
    view.setUint8(4, data.length)
    view.setUint8(5, opcode)
    view.setUint8(6, burst?.last ? 1 : 0)
    view.setUint32(8, offset, true)
    bytes.set(data, 12)
    // Remembered before it is sent, so an answer that gets lost can still be repeated.
    this.#lastReply = bytes
    this.#send(bytes)
  }

  #send(payload: Uint8Array): void {
    // The opcode that is being answered, so `loses` is asked about the same opcode in both
    // directions.
    const opcode = payload[5] ?? 0
    const arrive = () => {
      this.#packetsOnTheWay--
      if (!this.loses(opcode)) this.client.handleFileTransferProtocol({ payload })
    }
    // One packet each millisecond.
    this.scheduler.schedule(arrive, ++this.#packetsOnTheWay)
  }

  /**
   * Sends pieces until the file ends or the burst is full. A file of 600 bytes, read by 239, gives
   * pieces at 0, 239 and 478, then a refusal at 717 that ends the burst.
   */
  #burst(request: Request): void {
    for (let packet = 0; packet < this.packetsPerBurst; packet++) {
      const piece = { ...request, offset: request.offset + packet * request.size }
      const data = this.#read(piece)
      this.#reply(piece, data, { packet, last: packet === this.packetsPerBurst - 1 })
      if (!(data instanceof Uint8Array)) return
    }
    // The number after the last packet is taken too.
    const next = this.#lastReply?.slice()
    if (!next) return
    new DataView(next.buffer).setUint16(0, (request.seq + 1 + this.packetsPerBurst) & 0xffff, true)
    this.#lastReply = next
  }

  #read({ offset, size }: Request): Uint8Array | Refusal {
    const file = this.files.get(this.#open)
    if (!file || offset >= file.length) return { refuse: [END_OF_FILE] }
    return file.slice(offset, offset + Math.min(size, DATA_BYTES))
  }

  #answer(request: Request): Uint8Array | Refusal {
    const { opcode, data, offset } = request
    // A rename brings both paths, with a zero byte between them.
    const [path = "", target = ""] = new TextDecoder().decode(data).split("\0")
    const file = this.files.get(path)
    // Asked before anything is changed, so an unknown command leaves the files alone.
    if (this.unknownOpcodes.has(opcode)) return { refuse: [UNKNOWN_COMMAND] }
    if (opcode === 3) return this.#list(path, offset)
    if (opcode === 5) return this.#read(request)
    if (opcode === 6) {
      this.files.set(path, new Uint8Array())
      this.#open = path
    }
    if (opcode === 7) {
      const written = this.files.get(this.#open) ?? new Uint8Array()
      // The array is replaced, never written into, so bytes that a test handed in stay as they
      // were. 50 bytes written at 120 into a file of 100 make 170, with zeros from 100 to 119.
      const bytes = new Uint8Array(Math.max(written.length, offset + data.length))
      bytes.set(written)
      bytes.set(data, offset)
      this.files.set(this.#open, bytes)
    }
    if ([4, 8, 13].includes(opcode) && !file) return { refuse: [FILE_NOT_FOUND] }
    // Has to come before the old path is deleted below, or a refused rename would lose the file.
    if (opcode === 13 && this.files.has(target)) return { refuse: [FILE_EXISTS] }
    if (opcode === 4 && file) {
      this.#open = path
      const size = this.sizesAreEstimates ? file.length * 3 : file.length
      return new Uint8Array(Uint32Array.of(size).buffer)
    }
    if (opcode === 8 || opcode === 13) this.files.delete(path)
    if (opcode === 13 && file) this.files.set(target, file)
    return new Uint8Array()
  }

  #list(directory: string, offset: number): Uint8Array | Refusal {
    // The offset counts entries, not bytes. With 7 files, offset 0 gives five, 5 gives two, and 7
    // is refused as the end, which tells the client to stop.
    const names = [...this.files.keys()].filter(path => path.startsWith(`${directory}/`))
    const entries = names.map(path => `F${path.slice(directory.length + 1)}\t${this.files.get(path)?.length}`)
    const page = entries.slice(offset, offset + 5)
    return page.length === 0 ? { refuse: [END_OF_FILE] } : new TextEncoder().encode(`${page.join("\0")}\0`)
  }
}

/** Bytes that differ from place to place, the same ones in every run. */
export const someBytes = (count: number): Uint8Array =>
  Uint8Array.from({ length: count }, (_, index) => (index * 31 + (index >> 8) * 7) & 0xff)

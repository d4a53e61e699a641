// Turns messages into MAVLink 2 frames, and a stream of bytes back into messages. One codec serves one link.
// What comes in may be cut anywhere and may be full of noise: whatever is no sound frame is passed over byte
// by byte, since a good frame may begin inside a bad one.
import type {
  MavlinkEnvelope,
  MavlinkMessage,
  SignatureRejection,
  SigningConfig,
} from "../contracts/messages"
import {
  frameEnd,
  headerAt,
  PAYLOAD_START,
  SHORTEST_FRAME,
  SIGNED_FLAG,
  START_BYTE,
  sealFrame,
  signedLength,
  soundFrameAt,
} from "./frame"
import { definitionFor, type MessageDefinition, readMessage, writeMessage } from "./messageCatalogue"
import { ReceiveBuffer } from "./ReceiveBuffer"
import { FrameSigner } from "./signing"

export type EnvelopeToSend = Pick<MavlinkEnvelope, "header" | "message"> & { readonly timestampMs?: number }

const LONGEST_PAYLOAD = 255

export class MavlinkCodec {
  readonly #received = new ReceiveBuffer()
  readonly #signer: FrameSigner
  /** A payload whose sender left out the zeros at its end, with its zeros. */
  readonly #extended = new Uint8Array(LONGEST_PAYLOAD)
  readonly #extendedView = new DataView(this.#extended.buffer)
  /** Where frames are built. */
  readonly #room = new Uint8Array(signedLength(LONGEST_PAYLOAD))
  readonly #payloadRoom = new DataView(this.#room.buffer, PAYLOAD_START)

  constructor(signer = new FrameSigner()) {
    this.#signer = signer
  }

  encode({ header, message }: EnvelopeToSend): Uint8Array {
    const definition = definitionFor(message, "Unsupported MAVLink message.")
    const room = this.#room.fill(0)
    const written = writeMessage(definition, message, this.#payloadRoom)
    const payloadLength = this.payloadLengthToSend(room, written)
    const signs = this.#signer.active
    room[0] = START_BYTE
    room[1] = payloadLength
    room[2] = signs ? SIGNED_FLAG : 0
    room[4] = header.sequence
    room[5] = header.systemId
    room[6] = header.componentId
    room[7] = definition.id
    room[8] = definition.id >> 8
    room[9] = definition.id >> 16
    sealFrame(room, payloadLength, definition.crcExtra)
    if (!signs) return room.slice(0, SHORTEST_FRAME + payloadLength)
    this.#signer.sign(room, payloadLength)
    return room.slice(0, signedLength(payloadLength))
  }

  /** All messages that these bytes complete, in order. */
  push(bytes: Uint8Array): MavlinkEnvelope[] {
    const received = this.#received
    const envelopes: MavlinkEnvelope[] = []
    const nowMs = Date.now()
    received.append(bytes)
    while (received.length >= SHORTEST_FRAME) {
      received.skipTo(START_BYTE)
      if (received.length < SHORTEST_FRAME) break
      const start = received.start
      const end = frameEnd(received.bytes, start)
      if (end > received.end) {
        const next = this.#findSoundFrame(start + 1)
        if (next === undefined) break
        received.start = next
        continue
      }
      const definition = soundFrameAt(received.bytes, start)
      received.start = definition ? end : start + 1
      const envelope = definition && this.#open(definition, start, end, nowMs)
      if (envelope) envelopes.push(envelope)
    }
    return envelopes
  }

  /** Forgets a frame that has begun. The signing state stays. */
  reset(): void {
    this.#received.clear()
  }

  /** Nothing switches signing off. */
  setSigningConfig(config: SigningConfig | undefined): void {
    this.#signer.configure(config)
  }

  /** There is one handler; a new one replaces it. */
  setSignatureRejectionHandler(handler: ((rejection: SignatureRejection) => void) | undefined): void {
    this.#signer.onRejection = handler
  }

  getSignatureRejectionCount(): number {
    return this.#signer.rejections
  }

  protected payloadLengthToSend(_frame: Uint8Array, written: number): number {
    return written
  }

  /** Bytes that look like the start of a long frame must not hold back a complete one behind them. */
  #findSoundFrame(from: number): number | undefined {
    const { bytes, end } = this.#received
    for (let at = from; at + SHORTEST_FRAME <= end; at++)
      if (bytes[at] === START_BYTE && frameEnd(bytes, at) <= end && soundFrameAt(bytes, at)) return at
    return undefined
  }

  #open(
    definition: MessageDefinition,
    start: number,
    end: number,
    timestampMs: number,
  ): MavlinkEnvelope | undefined {
    const { bytes } = this.#received
    const flags = bytes[start + 2] ?? 0
    // The other flags change the frame in ways that we don't know.
    if (flags & ~SIGNED_FLAG) return undefined
    const signed = flags === SIGNED_FLAG
    const checks = this.#signer.active
    if (checks && !this.#signer.accepts(bytes.subarray(start, end), signed)) return undefined
    const message = this.#readPayload(definition, start)
    if (!message) return undefined
    return {
      header: headerAt(bytes, start),
      message,
      timestampMs,
      byteLength: end - start,
      authentication: signed ? (checks ? "verified" : "unverified") : "unsigned",
    }
  }

  #readPayload(definition: MessageDefinition, frameStart: number): MavlinkMessage | undefined {
    const { bytes, view } = this.#received
    const length = bytes[frameStart + 1] ?? 0
    const start = frameStart + PAYLOAD_START
    if (length >= definition.length) return readMessage(definition, view, start)
    const extended = this.#extended
    for (let index = 0; index < length; index++) extended[index] = bytes[start + index] ?? 0
    for (let index = length; index < definition.length; index++) extended[index] = 0
    return readMessage(definition, this.#extendedView, 0)
  }
}

/** Leaves out the zeros at the end of each payload, as vehicles do. */
export class TruncatingMavlinkCodec extends MavlinkCodec {
  protected override payloadLengthToSend(frame: Uint8Array, written: number): number {
    let length = written
    while (length > 1 && frame[PAYLOAD_START + length - 1] === 0) length--
    return length
  }
}

/** For whoever gets a frame at a time and must not miss one. */
export function decodeSingleEnvelope(frame: Uint8Array): MavlinkEnvelope {
  const envelopes = new MavlinkCodec().push(frame)
  const [envelope] = envelopes
  if (!envelope || envelopes.length > 1)
    throw new Error(`Expected exactly one MAVLink envelope, got ${envelopes.length}.`)
  return envelope
}

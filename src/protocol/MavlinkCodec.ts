// Turns messages into MAVLink 2 frames, and a stream of bytes back into messages. One codec serves one link.
// What comes in may be cut anywhere and may be full of noise: whatever is no sound frame is passed over byte
// by byte, since a good frame may begin inside a bad one.
import type { MavlinkEnvelope, SignatureRejection, SigningConfig } from "../contracts/messages"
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
import { decodeMessagePayload, definitionOf, encodeMessagePayload, messageIdFor } from "./messageCatalogue"
import { ReceiveBuffer } from "./ReceiveBuffer"
import { FrameSigner } from "./signing"

export type EnvelopeToSend = Pick<MavlinkEnvelope, "header" | "message"> & { readonly timestampMs?: number }

export class MavlinkCodec {
  readonly #received = new ReceiveBuffer()
  readonly #signer: FrameSigner

  constructor(signer = new FrameSigner()) {
    this.#signer = signer
  }

  encode({ header, message }: EnvelopeToSend): Uint8Array {
    const id = messageIdFor(message)
    const payload = this.payloadToSend(encodeMessagePayload(message))
    const signs = this.#signer.active
    const frame = new Uint8Array(signs ? signedLength(payload.length) : SHORTEST_FRAME + payload.length)
    frame[0] = START_BYTE
    frame[1] = payload.length
    frame[2] = signs ? SIGNED_FLAG : 0
    frame[4] = header.sequence
    frame[5] = header.systemId
    frame[6] = header.componentId
    frame[7] = id
    frame[8] = id >> 8
    frame[9] = id >> 16
    frame.set(payload, PAYLOAD_START)
    sealFrame(frame, payload.length, definitionOf(id)?.crcExtra ?? 0)
    if (signs) this.#signer.sign(frame, payload.length)
    return frame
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
      const envelope = definition && this.#open(definition.id, start, end, nowMs)
      if (envelope) envelopes.push(envelope)
    }
    return envelopes
  }

  /** Forgets a frame that has begun. The signing state stays. */
  reset(): void {
    this.#received.clear()
  }

  /** `undefined` switches signing off. */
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

  protected payloadToSend(payload: Uint8Array): Uint8Array {
    return payload
  }

  /** Bytes that look like the start of a long frame must not hold back a complete one behind them. */
  #findSoundFrame(from: number): number | undefined {
    const { bytes, end } = this.#received
    for (let at = from; at + SHORTEST_FRAME <= end; at++)
      if (bytes[at] === START_BYTE && frameEnd(bytes, at) <= end && soundFrameAt(bytes, at)) return at
    return undefined
  }

  #open(messageId: number, start: number, end: number, timestampMs: number): MavlinkEnvelope | undefined {
    const { bytes } = this.#received
    const flags = bytes[start + 2] ?? 0
    // The other flags change the frame in ways that we don't know.
    if (flags & ~SIGNED_FLAG) return undefined
    const signed = flags === SIGNED_FLAG
    const checks = this.#signer.active
    if (checks && !this.#signer.accepts(bytes.subarray(start, end), signed)) return undefined
    const payloadStart = start + PAYLOAD_START
    const payload = bytes.subarray(payloadStart, payloadStart + (bytes[start + 1] ?? 0))
    const message = decodeMessagePayload(messageId, payload)
    if (!message) return undefined
    return {
      header: headerAt(bytes, start),
      message,
      timestampMs,
      byteLength: end - start,
      authentication: signed ? (checks ? "verified" : "unverified") : "unsigned",
    }
  }
}

/** Leaves out the zeros at the end of each payload, as vehicles do. */
export class TruncatingMavlinkCodec extends MavlinkCodec {
  protected override payloadToSend(payload: Uint8Array): Uint8Array {
    let length = payload.length
    while (length > 1 && payload[length - 1] === 0) length--
    return payload.slice(0, length)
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

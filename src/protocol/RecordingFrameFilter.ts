// Cuts a stream into frames that may be written to a telemetry log: without signatures, and without the
// message that carries the signing key. Frames of messages that we don't know are kept, as other programs may
// know them.
import { findCrcExtra } from "./checksum"
import {
  checksumAt,
  frameEnd,
  messageIdAt,
  PAYLOAD_START,
  SHORTEST_FRAME,
  SIGNED_FLAG,
  START_BYTE,
  sealFrame,
  soundFrameAt,
} from "./frame"
import { definitionOf, MAVLINK_MESSAGE_IDS } from "./messageCatalogue"
import { ReceiveBuffer } from "./ReceiveBuffer"

export class RecordingFrameFilter {
  readonly #received = new ReceiveBuffer()

  /** All frames that these bytes complete, in order, each in memory of its own. */
  push(bytes: Uint8Array): Uint8Array[] {
    const frames: Uint8Array[] = []
    this.scan(bytes, (buffer, at, crcExtra) => {
      if (messageIdAt(buffer, at) !== MAVLINK_MESSAGE_IDS.SETUP_SIGNING)
        frames.push(withoutSignature(buffer, at, crcExtra))
    })
    return frames
  }

  /** Shows where each valid frame stands, and copies none. The buffer holds it only during the call. */
  scan(bytes: Uint8Array, onFrame: (buffer: Uint8Array, at: number, crcExtra: number) => void): void {
    const received = this.#received
    received.append(bytes)
    while (received.length >= SHORTEST_FRAME) {
      received.skipTo(START_BYTE)
      const { start } = received
      if (received.length < SHORTEST_FRAME) break
      const end = frameEnd(received.bytes, start)
      if (end > received.end) break
      const crcExtra = crcExtraAt(received.bytes, start)
      received.start = crcExtra === undefined ? start + 1 : end
      if (crcExtra !== undefined) onFrame(received.bytes, start, crcExtra)
    }
  }

  reset(): void {
    this.#received.clear()
  }
}

/** Nothing when the checksum doesn't fit: the stream was joined in mid-frame, or hit by noise. */
function crcExtraAt(bytes: Uint8Array, at: number): number | undefined {
  if (definitionOf(messageIdAt(bytes, at))) return soundFrameAt(bytes, at)?.crcExtra
  return findCrcExtra(bytes, checksumAt(bytes, at), at + 1, at + PAYLOAD_START + (bytes[at + 1] ?? 0))
}

function withoutSignature(buffer: Uint8Array, at: number, crcExtra: number): Uint8Array {
  const payloadLength = buffer[at + 1] ?? 0
  const unsigned = buffer.slice(at, at + SHORTEST_FRAME + payloadLength)
  const flags = unsigned[2] ?? 0
  if (flags & SIGNED_FLAG) {
    unsigned[2] = flags & ~SIGNED_FLAG
    sealFrame(unsigned, payloadLength, crcExtra)
  }
  return unsigned
}

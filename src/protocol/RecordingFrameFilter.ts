// Cuts a stream into frames that may be written to a telemetry log: without signatures, and without the
// message that carries the signing key. Frames of messages that we don't know are kept, as other programs may
// know them.
import type { MavlinkHeader } from "../contracts/messages"
import { findCrcExtra } from "./checksum"
import {
  checksumAt,
  frameEnd,
  headerAt,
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

  /** All frames that these bytes complete, in order, each in memory of its own. `onHeader` misses none. */
  push(bytes: Uint8Array, onHeader?: (header: MavlinkHeader) => void): Uint8Array[] {
    const received = this.#received
    const frames: Uint8Array[] = []
    received.append(bytes)
    while (received.length >= SHORTEST_FRAME) {
      received.skipTo(START_BYTE)
      const { start } = received
      if (received.length < SHORTEST_FRAME) break
      const end = frameEnd(received.bytes, start)
      if (end > received.end) break
      const crcExtra = crcExtraAt(received.bytes, start)
      received.start = crcExtra === undefined ? start + 1 : end
      if (crcExtra === undefined) continue
      onHeader?.(headerAt(received.bytes, start))
      if (messageIdAt(received.bytes, start) === MAVLINK_MESSAGE_IDS.SETUP_SIGNING) continue
      frames.push(withoutSignature(received.bytes.subarray(start, end), crcExtra))
    }
    return frames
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

function withoutSignature(frame: Uint8Array, crcExtra: number): Uint8Array {
  const payloadLength = frame[1] ?? 0
  const unsigned = frame.slice(0, SHORTEST_FRAME + payloadLength)
  const flags = unsigned[2] ?? 0
  if (flags & SIGNED_FLAG) {
    unsigned[2] = flags & ~SIGNED_FLAG
    sealFrame(unsigned, payloadLength, crcExtra)
  }
  return unsigned
}

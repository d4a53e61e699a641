// Signing keeps strangers off a link. Both sides share a key of 32 bytes; each frame carries a time that only
// rises and a signature over all of it, so that a recorded frame can't be played again.
import { sha256 } from "@noble/hashes/sha2.js"
import { callSafely } from "../basics/ListenerSet"
import type { SignatureRejection, SigningConfig } from "../contracts/messages"
import { PAYLOAD_START } from "./frame"

export { sha256 }

const KEY_BYTES = 32
/** Signing time counts from the first of January 2015. */
const EPOCH_UNIX_MS = 1_420_070_400_000
const UNITS_PER_MS = 100
const LATEST_TIME = 2 ** 48 - 1
/** One minute. */
const OLDEST_ACCEPTED = 60_000 * UNITS_PER_MS

export function signingKeyFromPassphrase(passphrase: string): Uint8Array {
  return sha256(new TextEncoder().encode(passphrase))
}

/** Now, in units of 10 microseconds since 2015. */
export function signingClock(): number {
  return Math.min(LATEST_TIME, Math.max(0, Math.trunc((Date.now() - EPOCH_UNIX_MS) * UNITS_PER_MS)))
}

/** The same, as SETUP_SIGNING carries it. */
export function currentSigningTimestamp(): bigint {
  return BigInt(signingClock())
}

/** `frame` ends with its checksum. */
export function frameSignature(
  key: Uint8Array,
  frame: Uint8Array,
  linkId: number,
  timestamp: number,
): Uint8Array {
  const signed = new Uint8Array(key.length + frame.length + 7)
  signed.set(key)
  signed.set(frame, key.length)
  signed[key.length + frame.length] = linkId
  writeTimestamp(signed, key.length + frame.length + 1, timestamp)
  const signature = sha256(signed).subarray(0, 6)
  signed.fill(0)
  return signature
}

type InstalledConfig = Required<SigningConfig>

/** The signing side of one link: it signs what leaves and judges what arrives. */
export class FrameSigner {
  onRejection: ((rejection: SignatureRejection) => void) | undefined
  #config: InstalledConfig | undefined
  #signatureRejections = 0
  readonly #lastSentTimestamp: Map<number, number>
  readonly #lastSeenTimestamp = new Map<number, number>()
  #receivedTimestamp = 0

  /** Links that follow one another share `lastSent`: the vehicle remembers our times, and they may be ahead of the clock. */
  constructor(lastSent = new Map<number, number>()) {
    this.#lastSentTimestamp = lastSent
  }

  get rejections(): number {
    return this.#signatureRejections
  }

  /** Frames are to be signed and checked. */
  get active(): boolean {
    return this.#config?.enabled === true
  }

  /** `undefined` switches signing off. The key that was in use is wiped. */
  configure(config: SigningConfig | undefined): void {
    const length = config?.secretKey.length ?? KEY_BYTES
    if (length !== KEY_BYTES) throw new Error(`MAVLink signing secret key must be 32 bytes, got ${length}.`)
    const previousKey = this.#config?.secretKey
    this.#config = config && {
      secretKey: Uint8Array.from(config.secretKey),
      linkId: (config.linkId ?? 0) & 0xff,
      enabled: config.enabled ?? true,
      requireSigned: config.requireSigned ?? false,
      clock: config.clock ?? signingClock,
    }
    previousKey?.fill(0)
  }

  /** Writes the signature block behind the checksum of the frame. */
  sign(frame: Uint8Array, payloadLength: number): void {
    const config = this.#config
    if (!config) return
    const checksumEnd = PAYLOAD_START + payloadLength + 2
    const timestamp = this.#nextSendTimestamp(signingStreamKey(frame, config.linkId), config)
    const signed = frame.subarray(0, checksumEnd)
    frame[checksumEnd] = config.linkId
    writeTimestamp(frame, checksumEnd + 1, timestamp)
    frame.set(frameSignature(config.secretKey, signed, config.linkId, timestamp), checksumEnd + 7)
  }

  /** Whether a frame may come in. What is refused is counted and reported. */
  accepts(frame: Uint8Array, signed: boolean): boolean {
    const config = this.#config
    if (!config?.enabled) return true
    const reason = signed ? this.#faultOf(frame, config) : config.requireSigned && "unsigned"
    if (!reason) return true
    this.#signatureRejections++
    const [, , , , , systemId = 0, componentId = 0] = frame
    const linkId = signed ? linkIdOf(frame) : 0
    if (this.onRejection) callSafely(this.onRejection, { reason, systemId, componentId, linkId })
    return false
  }

  // Strictly rising on each stream, and never behind what the vehicle has already said.
  #nextSendTimestamp(stream: number, config: InstalledConfig): number {
    const now = Math.max(config.clock(), this.#receivedTimestamp)
    const timestamp = Math.min(LATEST_TIME, Math.max(now, (this.#lastSentTimestamp.get(stream) ?? -1) + 1))
    this.#lastSentTimestamp.set(stream, timestamp)
    return timestamp
  }

  #faultOf(frame: Uint8Array, config: InstalledConfig): SignatureRejection["reason"] | undefined {
    const block = blockStart(frame)
    const linkId = linkIdOf(frame)
    const timestamp = readTimestamp(frame, block + 1)
    const expected = frameSignature(config.secretKey, frame.subarray(0, block), linkId, timestamp)
    if (!sameBytes(expected, frame.subarray(block + 7, block + 13))) return "bad-signature"
    const stream = signingStreamKey(frame, linkId)
    if (timestamp <= (this.#lastSeenTimestamp.get(stream) ?? -1)) return "replay-timestamp"
    if (timestamp < Math.max(config.clock(), this.#receivedTimestamp) - OLDEST_ACCEPTED)
      return "timestamp-too-old"
    this.#lastSeenTimestamp.set(stream, timestamp)
    this.#receivedTimestamp = Math.max(this.#receivedTimestamp, timestamp)
    return undefined
  }
}

function blockStart(frame: Uint8Array): number {
  return PAYLOAD_START + (frame[1] ?? 0) + 2
}

function linkIdOf(frame: Uint8Array): number {
  return frame[blockStart(frame)] ?? 0
}

/** Times are kept apart for each sender and link. */
function signingStreamKey(frame: Uint8Array, linkId: number): number {
  return ((frame[5] ?? 0) << 16) | ((frame[6] ?? 0) << 8) | linkId
}

function writeTimestamp(bytes: Uint8Array, at: number, timestamp: number): void {
  let rest = timestamp
  for (let index = 0; index < 6; index++) {
    bytes[at + index] = rest % 256
    rest = Math.floor(rest / 256)
  }
}

function readTimestamp(bytes: Uint8Array, at: number): number {
  let timestamp = 0
  for (let index = 5; index >= 0; index--) timestamp = timestamp * 256 + (bytes[at + index] ?? 0)
  return timestamp
}

/** Always looks at all of them: an early end would tell how much of a guess was right. */
function sameBytes(a: Uint8Array, b: Uint8Array): boolean {
  let difference = a.length ^ b.length
  for (let index = 0; index < a.length; index++) difference |= (a[index] ?? 0) ^ (b[index] ?? 0)
  return difference === 0
}

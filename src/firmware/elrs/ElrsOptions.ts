// A "unified" image of an ExpressLRS receiver keeps room for its settings behind the program. They go there as JSON.
import { viewOf } from "../../basics/bytes"

export type ElrsBuildOptions = {
  /** Six bytes. It wins over the phrase. */
  readonly uid?: readonly number[]
  readonly bindPhrase?: string
  readonly domain?: number
  readonly wifiSsid?: string
  readonly wifiPassword?: string
  readonly wifiOnInterval?: number
  readonly tlmInterval?: number
  readonly rxUartBaud?: number
  readonly lockOnFirstConnection?: boolean
  /** By a new one the receiver notices that these settings replace those it has stored. */
  readonly flashDiscriminator?: number
}

export type ElrsOptionsHost = {
  readonly md5: (text: string) => Uint8Array
  readonly random: () => number
  readonly codec: { readonly encode: (text: string) => Uint8Array }
}

const ESP_MAGIC = 0xe9
const UID_BYTES = 6
/** The product's name and its short form stand between the program and the settings. */
const NAMES_BYTES = 128 + 16
const OPTIONS_BYTES = 512
const SEGMENT_HEADER_BYTES = 8
const ONE_PART = { countAt: 1, firstSegmentAt: 24, digestBytes: 32 }
/** A small loader of two segments comes first, the program after it. */
const TWO_PARTS = { countAt: 4097, firstSegmentAt: 4104, digestBytes: 0 }

export class ElrsOptions {
  readonly #host: ElrsOptionsHost

  constructor(host: ElrsOptionsHost) {
    this.#host = host
  }

  readonly findElrsFirmwareEnd = (image: Uint8Array): number => {
    requireEspImage(image)
    const { countAt, firstSegmentAt, digestBytes } = image[1] === 2 ? TWO_PARTS : ONE_PART
    const view = viewOf(image)
    let at = firstSegmentAt
    for (let left = image[countAt] ?? 1; left > 0; left--) {
      if (at + SEGMENT_HEADER_BYTES > image.length) throw new Error("This ESP firmware image is cut off.")
      at += SEGMENT_HEADER_BYTES + view.getUint32(at + 4, true)
    }
    return (Math.floor(at / 16) + 1) * 16 + digestBytes
  }

  /** A phrase of four to six numbers is the UID itself. */
  readonly generateElrsUid = (bindPhrase: string): Uint8Array => {
    const pieces = bindPhrase.split(",").map(piece => piece.trim())
    const areBytes = pieces.every(piece => /^\d+$/.test(piece) && Number(piece) <= 255)
    if (!areBytes || pieces.length < 4 || pieces.length > UID_BYTES) {
      return this.#host.md5(`-DMY_BINDING_PHRASE="${bindPhrase}"`).slice(0, UID_BYTES)
    }
    const uid = new Uint8Array(UID_BYTES)
    uid.set(pieces.map(Number), UID_BYTES - pieces.length)
    return uid
  }

  readonly buildElrsDefinesJson = (options: ElrsBuildOptions): string =>
    JSON.stringify({
      uid: options.uid ?? (options.bindPhrase ? [...this.generateElrsUid(options.bindPhrase)] : undefined),
      domain: options.domain,
      "wifi-ssid": options.wifiSsid,
      "wifi-password": options.wifiPassword,
      "wifi-on-interval": options.wifiOnInterval,
      "tlm-interval": options.tlmInterval,
      "rcvr-uart-baud": options.rxUartBaud,
      "lock-on-first-connection": options.lockOnFirstConnection,
      "flash-discriminator": options.flashDiscriminator ?? Math.floor(this.#host.random() * 0xffffffff) + 1,
    })

  /** Returns a copy. */
  readonly patchElrsFirmwareOptions = (image: Uint8Array, options: ElrsBuildOptions): Uint8Array => {
    const start = this.findElrsFirmwareEnd(image) + NAMES_BYTES
    if (start + OPTIONS_BYTES > image.length) {
      throw new Error(
        'This .bin has no ELRS options region — use a "unified" ELRS release image, or flash it as-is without configuring.',
      )
    }
    const json = this.#host.codec.encode(this.buildElrsDefinesJson(options))
    if (json.length > OPTIONS_BYTES) {
      throw new Error(`ELRS options JSON is ${json.length} bytes, over the ${OPTIONS_BYTES}-byte limit.`)
    }
    const patched = new Uint8Array(image).fill(0, start, start + OPTIONS_BYTES)
    patched.set(json, start)
    return patched
  }
}

export function requireEspImage(image: Uint8Array): void {
  if (image[0] !== ESP_MAGIC) {
    throw new Error("Not an ESP firmware image (bad magic byte) — is this an ELRS receiver .bin?")
  }
}

// An .apj file is what the serial bootloader gets: JSON that names a board and holds the image, deflated and in base64.
import { isRecord, withoutUndefined } from "../../basics/records"
import { MAX_FIRMWARE_IMAGE_BYTES } from "./limits"

export type ApjFirmware = {
  readonly boardId: number
  readonly boardRevision: number
  /**
   * Absent when the file states no usable size, and then the length goes unchecked.
   */
  readonly imageSize?: number
  readonly compressedImage: Uint8Array
  /** For the external flash. Nearly every file has one, and nearly always it unpacks to nothing. */
  readonly compressedExtfImage?: Uint8Array
  readonly extfImageSize?: number
  readonly signedFirmware: boolean
}

export type Inflate = (compressed: Uint8Array) => Promise<Uint8Array>

/** Base64 takes four letters for three bytes. */
const MAX_ENCODED_LETTERS = Math.ceil((MAX_FIRMWARE_IMAGE_BYTES * 4) / 3) + 4
const SAFETY_CAP = `the ${MAX_FIRMWARE_IMAGE_BYTES}-byte safety cap`

const invalid = (reason: string) => new Error(`Invalid .apj: ${reason}`)

/**
 * Needs just an image and a numeric board id; other fields fall back or stay out. Nothing is
 * inflated here, so a wrong image size comes to light in `inflateApjImage` or
 * `inflateApjExtfImage`.
 */
export function parseApj(text: string, base64Decode: (text: string) => Uint8Array): ApjFirmware {
  const file = readJson(text)
  if (!isRecord(file)) throw invalid("expected a JSON object")
  const { image, board_id, board_revision, extf_image } = file
  if (typeof image !== "string" || image === "") throw invalid('missing "image"')
  if (typeof board_id !== "number") throw invalid('missing numeric "board_id"')

  const decode = (encoded: string) => {
    // Tested on the text, before any memory is spent on decoding it.
    if (encoded.length > MAX_ENCODED_LETTERS) throw invalid(`encoded image exceeds ${SAFETY_CAP}`)
    return base64Decode(encoded)
  }
  return withoutUndefined({
    boardId: board_id,
    boardRevision: typeof board_revision === "number" ? board_revision : 0,
    imageSize: declaredSize("image_size", file.image_size),
    compressedExtfImage: typeof extf_image === "string" && extf_image !== "" ? decode(extf_image) : undefined,
    extfImageSize: declaredSize("extf_image_size", file.extf_image_size),
    compressedImage: decode(image),
    signedFirmware: file.signed_firmware === true,
  })
}

export async function inflateApjImage(apj: ApjFirmware, inflate: Inflate): Promise<Uint8Array> {
  return checkAndPad("image", await inflate(apj.compressedImage), apj.imageSize)
}

/**
 * Gives `undefined` both when the file has no such image and when it unpacks to nothing, so
 * callers have one case to handle.
 */
export async function inflateApjExtfImage(
  apj: ApjFirmware,
  inflate: Inflate,
): Promise<Uint8Array | undefined> {
  if (!apj.compressedExtfImage) return undefined
  const image = checkAndPad("extf_image", await inflate(apj.compressedExtfImage), apj.extfImageSize)
  return image.length > 0 ? image : undefined
}

function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    // Replaces the parser's own error, so that a broken file fails with the same prefix as the
    // other faults found here.
    throw invalid("not valid JSON")
  }
}

/**
 * Takes numbers and numeric strings: 1024 and "1024" both give 1024. An empty string counts as 0,
 * and like negative numbers and plain text it is treated as not declared. A size over the cap is
 * an error instead.
 */
function declaredSize(key: string, value: unknown): number | undefined {
  const size = typeof value === "number" || typeof value === "string" ? Number(value) : Number.NaN
  if (!Number.isFinite(size) || size <= 0) return undefined
  if (size > MAX_FIRMWARE_IMAGE_BYTES) throw invalid(`${key} ${size} exceeds ${SAFETY_CAP}`)
  return size
}

/** The bootloader writes whole words. What fills the last one looks like erased flash. */
function checkAndPad(key: string, image: Uint8Array, declared: number | undefined): Uint8Array {
  const found = `inflated ${key} is ${image.length} bytes`
  if (image.length > MAX_FIRMWARE_IMAGE_BYTES) throw invalid(`${found}, exceeding ${SAFETY_CAP}`)
  // Compared before the filling, since the declared size is that of the bare image.
  if (declared !== undefined && declared !== image.length) {
    throw invalid(`${found} but ${key}_size declares ${declared}`)
  }
  if (image.length % 4 === 0) return image
  // An image of 10 bytes becomes 12, the last two 0xff. `isSameImage` relies on this: it accepts
  // up to three extra bytes, and they must be 0xff. An empty image has returned above, as 0 is a
  // multiple of 4.
  const padded = new Uint8Array(Math.ceil(image.length / 4) * 4).fill(0xff)
  padded.set(image)
  return padded
}

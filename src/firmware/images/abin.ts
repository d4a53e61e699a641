// An .abin file is what a bootloader takes from the SD card: lines of text with a checksum, a line "--", the image.
import { MAX_FIRMWARE_FILE_BYTES } from "./limits"

const HEADER_END = new TextEncoder().encode("\n--\n")
const HEADER_SEARCH_BYTES = 1024

/** Returns the image. `md5` answers in hexadecimal digits. */
export function verifyAbin(
  file: Uint8Array,
  decode: (bytes: Uint8Array) => string,
  md5: (bytes: Uint8Array) => string,
): Uint8Array {
  const end = file
    .subarray(0, HEADER_SEARCH_BYTES)
    .findIndex((_, start) => HEADER_END.every((byte, index) => file[start + index] === byte))
  if (end < 0) throw new Error("ABIN 文件头无效。")
  const header = decode(file.subarray(0, end + HEADER_END.length))
  const image = file.subarray(end + HEADER_END.length)
  const stated = /^MD5:\s*([0-9a-f]{32})\s*$/im.exec(header)?.[1]
  const isPlausible = image.length > 0 && image.length <= MAX_FIRMWARE_FILE_BYTES
  if (!stated || !isPlausible || md5(image).toLowerCase() !== stated.toLowerCase()) {
    throw new Error("ABIN 校验和不一致。")
  }
  return image
}

/** Whether both hold the same firmware. The image of an .apj file is filled up to whole words. */
export function isSameImage(abinImage: Uint8Array, apjImage: Uint8Array): boolean {
  const filling = apjImage.length - abinImage.length
  return filling >= 0 && filling < 4 && apjImage.every((byte, at) => byte === (abinImage[at] ?? 0xff))
}

// The CRC-32 that ArduPilot's boards and files use: the usual polynomial, but begun with 0 and not inverted
// at the end, so that its values differ from those of zip files.

const TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let rest = byte
  for (let bit = 0; bit < 8; bit++) rest = rest & 1 ? (rest >>> 1) ^ 0xedb88320 : rest >>> 1
  return rest
})

/** Give the result back as `before` to go on with the next piece. */
export function crc32(bytes: Uint8Array, before = 0): number {
  let crc = before
  for (let at = 0; at < bytes.length; at++) crc = (TABLE[(crc ^ (bytes[at] ?? 0)) & 0xff] ?? 0) ^ (crc >>> 8)
  return crc >>> 0
}

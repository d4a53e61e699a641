// The checksum of a MAVLink frame: CRC-16/MCRF4XX over everything between the start byte and the checksum,
// and then over one byte that stands for the definition of the message (its CRC_EXTRA).

const table = Uint16Array.from({ length: 256 }, (_, byte) => {
  let crc = byte
  for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? (crc >> 1) ^ 0x8408 : crc >> 1
  return crc
})

/** Over bytes start to end (not included), then over crcExtra. */
export function mavlinkCrc(bytes: Uint8Array, crcExtra: number, start = 0, end = bytes.length): number {
  return addByte(crcOf(bytes, start, end), crcExtra)
}

/** The CRC_EXTRA with which the bytes have this checksum: how a frame of an unknown message shows itself. */
export function findCrcExtra(
  bytes: Uint8Array,
  checksum: number,
  start: number,
  end: number,
): number | undefined {
  const crc = crcOf(bytes, start, end)
  for (let crcExtra = 0; crcExtra < 256; crcExtra++) if (addByte(crc, crcExtra) === checksum) return crcExtra
  return undefined
}

function crcOf(bytes: Uint8Array, start: number, end: number): number {
  let crc = 0xffff
  for (let index = start; index < end; index++) crc = addByte(crc, bytes[index] ?? 0)
  return crc
}

function addByte(crc: number, byte: number): number {
  return (crc >> 8) ^ (table[(crc ^ byte) & 0xff] ?? 0)
}

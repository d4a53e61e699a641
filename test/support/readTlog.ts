// A telemetry log holds records of an 8-byte time and one MAVLink 2 frame. Gives the frames.

export function readTlog(log: Uint8Array): Uint8Array[] {
  const frames: Uint8Array[] = []
  for (let start = 8; start < log.length; ) {
    const signatureBytes = (log[start + 2] ?? 0) & 1 ? 13 : 0
    const end = start + 12 + (log[start + 1] ?? 0) + signatureBytes
    frames.push(Uint8Array.from(log.subarray(start, end)))
    start = end + 8
  }
  return frames
}

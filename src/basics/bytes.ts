/** All parts, one after the other, in memory of their own. */
export function joinBytes(parts: readonly ArrayLike<number>[]): Uint8Array {
  const joined = new Uint8Array(parts.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of parts) {
    joined.set(part, at)
    at += part.length
  }
  return joined
}

export const sameBytes = (one: Uint8Array, other: Uint8Array): boolean =>
  one.length === other.length && one.every((byte, at) => byte === other[at])

/** Two small digits for each byte. */
export const toHex = (bytes: Iterable<number>): string =>
  Array.from(bytes, byte => byte.toString(16).padStart(2, "0")).join("")

/** Fails on what is not base64. */
export function fromBase64(text: string): Uint8Array {
  const letters = atob(text)
  return new Uint8Array(letters.length).map((_, at) => letters.charCodeAt(at))
}

/** The same memory, to read and write numbers in. */
export const viewOf = (bytes: Uint8Array): DataView =>
  new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)

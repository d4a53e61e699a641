// Texts at the end of a DroneCAN payload have no length of their own: they take what is left.

const utf8Encoder = new TextEncoder()
const utf8Decoder = new TextDecoder()

/** At most `longest` bytes of UTF-8. */
export function encodeText(text: string, longest: number): Uint8Array {
  return utf8Encoder.encode(text).subarray(0, longest)
}

/** Without the NULs that some nodes fill up with. */
export function decodeText(bytes: Uint8Array): string {
  return utf8Decoder.decode(bytes).replace(/\0+$/, "")
}

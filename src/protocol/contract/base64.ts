// Bytes as text, in the one spelling that each sequence of bytes has: the standard alphabet, padded, no blanks.
import { fromBase64 } from "../../basics/bytes"
import { failAt } from "./schema"

const PATH = "$.base64"

export function decodeCanonicalBase64(text: string): Uint8Array {
  const padding = text.endsWith("==") ? 2 : text.endsWith("=") ? 1 : 0
  // A pattern that repeats groups of four overflows the stack on a few megabytes.
  if (text.length % 4 !== 0 || /[^A-Za-z0-9+/]/.test(text.slice(0, text.length - padding)))
    failAt(PATH, "format", "canonical base64")
  // Only the last group can carry bits beyond the data.
  const lastGroup = text.slice(-4)
  if (btoa(atob(lastGroup)) !== lastGroup) failAt(PATH, "format", "zero base64 padding bits")
  return fromBase64(text)
}

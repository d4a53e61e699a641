// Files and blocks of bytes: described, carried inline, or referred to.

import { decodeCanonicalBase64 } from "../base64"
import {
  literalSchema,
  nullableSchema,
  refinedSchema,
  sameCheckedValue,
  strictObjectSchema,
  stringSchema,
  unionSchema,
} from "../schema"
import { Identifier, UnsignedSafeInteger } from "./scalars"

/**
 * The digest must be exactly 64 lower-case hex characters, so the same hash written in upper case
 * is refused. A null digest means that none is given, and byteLength is then the only measure of
 * the content.
 */
export const ArtifactDescriptor = strictObjectSchema({
  artifactId: Identifier,
  name: stringSchema(256),
  mediaType: stringSchema(128),
  byteLength: UnsignedSafeInteger,
  sha256: nullableSchema(stringSchema(64, /^[a-f0-9]{64}$/)),
})

/**
 * The bound on data counts base64 characters, not bytes: 8388608 characters carry at most 6291456
 * bytes. The text must decode to exactly byteLength bytes, so "aGk=" passes with 2 and fails with
 * 3.
 */
export const Bytes = refinedSchema(
  strictObjectSchema({
    encoding: literalSchema("base64"),
    data: stringSchema(8388608),
    byteLength: UnsignedSafeInteger,
  }),
  ({ data, byteLength }) => decodedLength(data) === byteLength,
  "canonical base64 matching byteLength",
)

/**
 * Inline content is tied to its descriptor by length alone, and Bytes has already tied that length
 * to the data. A reference has no bytes to measure, so its whole descriptor must equal the outer
 * one, digest included.
 */
export const DataArtifact = refinedSchema(
  strictObjectSchema({
    descriptor: ArtifactDescriptor,
    content: unionSchema(
      strictObjectSchema({ kind: literalSchema("inline"), bytes: Bytes }),
      strictObjectSchema({ kind: literalSchema("reference"), artifact: ArtifactDescriptor }),
    ),
  }),
  ({ descriptor, content }) =>
    content.kind === "inline"
      ? content.bytes.byteLength === descriptor.byteLength
      : sameCheckedValue(content.artifact, descriptor),
  "artifact content and descriptor must agree",
)

/**
 * Turns a decoding error into undefined, which equals no byteLength, so malformed base64 fails the
 * refinement instead of throwing out of it.
 */
function decodedLength(data: string): number | undefined {
  try {
    return decodeCanonicalBase64(data).length
  } catch {
    return undefined
  }
}

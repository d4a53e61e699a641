// Records that only the inputs of operations hold.

import {
  booleanSchema,
  integerSchema,
  listSchema,
  nullableSchema,
  refinedSchema,
  strictObjectSchema,
  stringSchema,
} from "../schema"
import { Identifier, Uint8Value, UnsignedSafeInteger } from "./scalars"

/**
 * The bound of the list is only an upper limit, hence the second check: [10, 0, 1] is within the
 * bound but fails for having three octets.
 */
export const Ipv4Octets = refinedSchema(
  listSchema(Uint8Value, 4),
  octets => octets.length === 4,
  "four IPv4 octets",
)

/**
 * Null leaves an option unstated, which differs from an explicit false or 0. Test for null, not
 * for falsiness.
 */
export const TransferOptions = strictObjectSchema({
  timeoutMs: nullableSchema(UnsignedSafeInteger),
  fresh: nullableSchema(booleanSchema()),
  burst: nullableSchema(booleanSchema()),
  overwrite: nullableSchema(booleanSchema()),
  offsetBytes: nullableSchema(UnsignedSafeInteger),
  lengthBytes: nullableSchema(UnsignedSafeInteger),
  includeDrafts: nullableSchema(booleanSchema()),
})

/**
 * The limit starts at 1, so a request for no results is refused. Its ceiling equals the bound on
 * ids.
 */
export const SelectionFilter = strictObjectSchema({
  ids: listSchema(Identifier, 65536),
  text: nullableSchema(stringSchema(4096)),
  sourceId: nullableSchema(Identifier),
  limit: integerSchema(1, 65536),
})

/**
 * Only maxEntries has a range of its own.
 */
export const CaptureLimits = strictObjectSchema({
  maxEntries: integerSchema(1, 1000000),
  maxBytes: UnsignedSafeInteger,
  windowMs: UnsignedSafeInteger,
})

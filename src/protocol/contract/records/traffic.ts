// The MAVLink messages on a link: decoded, counted, sampled and recorded.

import {
  booleanSchema,
  enumSchema,
  listSchema,
  nullableSchema,
  numberSchema,
  strictObjectSchema,
  stringSchema,
  unionSchema,
} from "../schema"
import { ArtifactDescriptor } from "./artifacts"
import { SessionContext } from "./identity"
import {
  FieldName,
  Identifier,
  Measurement,
  Ratio,
  Revision,
  ScalarValue,
  Timestamp,
  Uint8Value,
  Uint32Value,
  UnsignedSafeInteger,
} from "./scalars"

/**
 * These records carry decoded messages, totals for each kind of message, single samples and the
 * state of a recording. A decoded message stands alone or as the last one seen in a row of
 * statistics.
 */
export const Direction = enumSchema(["in", "out"])

/**
 * A field holds one scalar or a flat list of them. A list inside a list matches neither variant
 * and is refused.
 */
export const DecodedFields = listSchema(
  strictObjectSchema({ name: FieldName, value: unionSchema(ScalarValue, listSchema(ScalarValue, 4096)) }),
  1024,
)

export const DecodedMessage = strictObjectSchema({
  direction: Direction,
  systemId: Uint8Value,
  componentId: Uint8Value,
  sequence: Uint8Value,
  messageId: Uint32Value,
  name: stringSchema(128),
  observedAt: Timestamp,
  fields: DecodedFields,
})

/**
 * Count and bytes are decimal text up to 18446744073709551615, beyond what a number holds exactly,
 * so calculate with BigInt. Sorting them as text would put "10" before "9". The rates are ordinary
 * numbers.
 */
export const MessageStatistics = strictObjectSchema({
  session: SessionContext,
  revision: Revision,
  rows: listSchema(
    strictObjectSchema({
      systemId: Uint8Value,
      componentId: Uint8Value,
      messageId: Uint32Value,
      name: stringSchema(128),
      count: Revision,
      bytes: Revision,
      rateHz: numberSchema(0),
      bytesPerSecond: numberSchema(0),
      lossRatio: nullableSchema(Ratio),
      lastSeen: nullableSchema(Timestamp),
      lastMessage: nullableSchema(DecodedMessage),
    }),
    65536,
  ),
})

export const FieldSample = strictObjectSchema({
  fieldId: Identifier,
  observedAt: Timestamp,
  measurement: Measurement,
})

/**
 * Unlike the totals above, count and limit are plain safe integers. They are not compared with
 * each other or with the capped flag.
 */
export const RecordingSnapshot = strictObjectSchema({
  session: SessionContext,
  revision: Revision,
  active: booleanSchema(),
  count: UnsignedSafeInteger,
  limit: UnsignedSafeInteger,
  capped: booleanSchema(),
  artifact: nullableSchema(ArtifactDescriptor),
})

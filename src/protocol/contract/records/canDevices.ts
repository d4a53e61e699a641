// The nodes on a DroneCAN bus, their parameters, and the frames between them.

import {
  booleanSchema,
  integerSchema,
  listSchema,
  literalSchema,
  nullableSchema,
  numberSchema,
  strictObjectSchema,
  stringSchema,
  unionSchema,
} from "../schema"
import { Bytes } from "./artifacts"
import { SessionContext } from "./identity"
import { ReviewHeader } from "./reviews"
import {
  CodedValue,
  Identifier,
  Int64Text,
  NamedMeasurement,
  Revision,
  Timestamp,
  Uint8Value,
  Uint32Value,
  UnsignedSafeInteger,
} from "./scalars"

/**
 * DroneCAN node ids have seven bits. Zero is accepted too; on the bus it marks an anonymous node.
 */
export const CanNodeId = integerSchema(0, 127)

/**
 * The kind decides how value is read. Integers go through Int64Text because a JavaScript number is
 * exact only up to 2^53: 9007199254740993 would become 9007199254740992. A whole number of kind
 * "real" therefore stays distinct from an "integer".
 */
export const ContractCanValue = unionSchema(
  strictObjectSchema({ kind: literalSchema("integer"), value: Int64Text }),
  strictObjectSchema({ kind: literalSchema("real"), value: numberSchema() }),
  strictObjectSchema({ kind: literalSchema("boolean"), value: booleanSchema() }),
  strictObjectSchema({ kind: literalSchema("string"), value: stringSchema(4096) }),
)

/**
 * The default and the limits each carry a kind of their own, and this record does not require it
 * to match that of value. Compare kinds before comparing values. Null means that no such value is
 * given.
 */
export const ContractCanParameter = strictObjectSchema({
  name: Identifier,
  index: UnsignedSafeInteger,
  value: ContractCanValue,
  defaultValue: nullableSchema(ContractCanValue),
  minimum: nullableSchema(ContractCanValue),
  maximum: nullableSchema(ContractCanValue),
})

/**
 * The bound of 128 nodes is the number of ids that CanNodeId admits, 0 to 127, so the two have to
 * change together.
 */
export const CanSnapshot = strictObjectSchema({
  session: SessionContext,
  revision: Revision,
  forwarding: booleanSchema(),
  nodes: listSchema(
    strictObjectSchema({
      nodeId: CanNodeId,
      name: stringSchema(256),
      uniqueId: nullableSchema(stringSchema(256)),
      health: CodedValue,
      mode: CodedValue,
      uptimeSeconds: Uint32Value,
      stale: booleanSchema(),
      parameters: listSchema(ContractCanParameter),
      metrics: listSchema(NamedMeasurement, 1024),
    }),
    128,
  ),
})

/**
 * A null previousValue leaves a change without an earlier value to show or compare, while the
 * requested one is required. Saving is one flag for the whole plan, not a choice for each change.
 */
export const CanParameterPlan = strictObjectSchema({
  review: ReviewHeader,
  nodeId: CanNodeId,
  changes: listSchema(
    strictObjectSchema({
      name: Identifier,
      previousValue: nullableSchema(ContractCanValue),
      requestedValue: ContractCanValue,
    }),
  ),
  saveAfterWrite: booleanSchema(),
})

/**
 * The extended flag is needed beside frameId, since a small number such as 291 is valid both as an
 * 11-bit and as a 29-bit identifier. Through Bytes, the payload length is checked against the
 * data.
 */
export const CanFrameRecord = strictObjectSchema({
  bus: Uint8Value,
  frameId: Uint32Value,
  extended: booleanSchema(),
  data: Bytes,
  observedAt: Timestamp,
})

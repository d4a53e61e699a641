// What the system can do with a vehicle, and on which conditions.

import {
  enumSchema,
  listSchema,
  nullableSchema,
  refinedSchema,
  strictObjectSchema,
  stringSchema,
} from "../schema"
import { SessionContext } from "./identity"
import { Identifier, Revision } from "./scalars"

/**
 * Admits F01 to F45, with the leading zero required: "F1", "F00" and "F46" fail. A new feature
 * beyond the range needs a wider pattern.
 */
export const FeatureId = stringSchema(3, /^F(0[1-9]|[1-3][0-9]|4[0-5])$/)
/**
 * Admits C01 to C67. The last two alternatives split the range, so "C59" matches the second, "C67"
 * the third, and "C68" none.
 */
export const CapabilityId = stringSchema(3, /^C(0[1-9]|[1-5][0-9]|6[0-7])$/)
export const CapabilityIds = listSchema(CapabilityId, 128)

/** One condition of a capability, and whether it holds. */
export const CapabilityGate = strictObjectSchema({
  kind: enumSchema([
    "parameter",
    "firmware",
    "vehicle",
    "platform",
    "permission",
    "session",
    "confirmation",
    "feature-flag",
  ]),
  key: Identifier,
  status: enumSchema(["satisfied", "unsatisfied", "unknown"]),
  expected: stringSchema(1024),
  observed: nullableSchema(stringSchema(1024)),
})

/**
 * Ids whose status is fixed. For an id that is not listed the lookup gives undefined, although the
 * declared type says string, so readers need a fallback.
 */
const RESERVED_STATUSES: Readonly<Record<string, string>> = {
  C07: "tool-only",
  C65: "disabled",
  C66: "out-of-scope",
  C67: "tool-only",
}

/**
 * A reserved id must keep its status: C65 with "available" is compared with "disabled" and
 * refused. For C10 the lookup is undefined, the fallback is the record's own status, and the
 * comparison holds whatever that status is.
 */
export const CapabilityDescriptor = refinedSchema(
  strictObjectSchema({
    capabilityId: CapabilityId,
    featureId: FeatureId,
    status: enumSchema([
      "available",
      "conditional",
      "unsupported",
      "disabled",
      "tool-only",
      "out-of-scope",
      "unknown",
    ]),
    maturity: enumSchema(["stable", "beta", "preview", "unknown"]),
    gates: listSchema(CapabilityGate, 128),
    reasonCodes: listSchema(Identifier, 64),
  }),
  ({ capabilityId, status }) => status === (RESERVED_STATUSES[capabilityId] ?? status),
  "reserved disabled/tool/historical classifications must remain intact",
)

/**
 * Both refinements apply. C07, C66 and C67 can never pass, because their reserved statuses differ
 * from "disabled"; C65 can, and so can an unreserved id that is disabled.
 */
export const DisabledCapability = refinedSchema(
  CapabilityDescriptor,
  ({ status }) => status === "disabled",
  "disabled capability, never silently available",
)

/**
 * A null target marks a snapshot that is not bound to a session.
 */
export const CapabilitySnapshot = strictObjectSchema({
  revision: Revision,
  target: nullableSchema(SessionContext),
  capabilities: listSchema(CapabilityDescriptor, 1024),
})

/**
 * Groups hold ids only, so parameters and capabilities have to be looked up elsewhere, and a
 * well-formed id is no proof that its entry exists.
 */
export const DomainCatalog = strictObjectSchema({
  revision: Revision,
  domain: Identifier,
  groups: listSchema(
    strictObjectSchema({
      id: Identifier,
      parameterIds: listSchema(Identifier),
      capabilityIds: CapabilityIds,
    }),
    1024,
  ),
})

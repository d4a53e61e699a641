// A plan that the user must confirm opens with a review header. The confirmation names the review and the very
// revision of it that the user has seen.

import { listSchema, nullableSchema, strictObjectSchema } from "../schema"
import { CapabilityIds } from "./capabilities"
import { ContractErrors } from "./errors"
import { SessionContext, TargetIdentity } from "./identity"
import { Identifier, Revision, UnsignedSafeInteger } from "./scalars"

export const ReviewHeader = strictObjectSchema({
  reviewId: Identifier,
  revision: Revision,
  session: SessionContext,
  capabilityIds: CapabilityIds,
  requiredAcknowledgements: listSchema(Identifier, 64),
  expiresAtUnixMs: nullableSchema(UnsignedSafeInteger),
  warnings: ContractErrors,
})

export const Confirmation = strictObjectSchema({
  reviewId: Identifier,
  revision: Revision,
  sessionId: Identifier,
  target: TargetIdentity,
  acknowledgedAtUnixMs: UnsignedSafeInteger,
  acknowledgements: listSchema(Identifier, 64),
})

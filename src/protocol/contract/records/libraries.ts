// Configurations and preferences that are kept for later, and the plans that bring one back.

import {
  booleanSchema,
  enumSchema,
  listSchema,
  nullableSchema,
  strictObjectSchema,
  stringSchema,
} from "../schema"
import { ArtifactDescriptor } from "./artifacts"
import { ContractErrors } from "./errors"
import { TargetIdentity } from "./identity"
import { ParameterChangePlan } from "./parameters"
import { ReviewHeader } from "./reviews"
import { Identifier, Revision, Uint8Value, UnsignedSafeInteger } from "./scalars"

/**
 * Shared by stored records and import reviews, so a new kind is accepted in both.
 */
export const LibraryKind = enumSchema(["backup", "snapshot", "preset", "provisioning", "tuning-profile"])

/**
 * The content is described by artifact and is not carried here. Both times are whole milliseconds
 * since the Unix epoch, not the Timestamp used by connection records.
 */
export const LibraryRecord = strictObjectSchema({
  recordId: Identifier,
  kind: LibraryKind,
  revision: Revision,
  label: stringSchema(256),
  notes: stringSchema(16384),
  tags: listSchema(stringSchema(128), 128),
  protected: booleanSchema(),
  source: stringSchema(1024),
  target: nullableSchema(TargetIdentity),
  artifact: ArtifactDescriptor,
  createdAtUnixMs: UnsignedSafeInteger,
  updatedAtUnixMs: UnsignedSafeInteger,
})

/**
 * Excluded parameters are listed by id, so a reader can tell what an import leaves out even when
 * it is compatible.
 */
export const ImportReview = strictObjectSchema({
  reviewId: Identifier,
  revision: Revision,
  kind: LibraryKind,
  artifact: ArtifactDescriptor,
  compatible: booleanSchema(),
  target: nullableSchema(TargetIdentity),
  excludedParameterIds: listSchema(Identifier),
  warnings: ContractErrors,
  errors: ContractErrors,
})

/**
 * Pairs keep both port numbers numeric, where the keys of a JSON object would be text. The bound
 * of 256 is the number of values a byte can take.
 */
export const SerialRemap = listSchema(strictObjectSchema({ from: Uint8Value, to: Uint8Value }), 256)

/**
 * The exclusions and the remap stand beside the parameterPlan, and this schema does not compare
 * them with it. Whoever builds the plan must keep all three in agreement.
 */
export const RestorePlan = strictObjectSchema({
  review: ReviewHeader,
  recordId: Identifier,
  excludedParameterIds: listSchema(Identifier),
  serialRemap: SerialRemap,
  parameterPlan: ParameterChangePlan,
})

/**
 * The schemaVersion concerns the form of the stored content and the revision its changes; neither
 * replaces the other.
 */
export const StoredRecord = strictObjectSchema({
  namespace: Identifier,
  identity: Identifier,
  revision: Revision,
  schemaVersion: stringSchema(32),
  artifact: ArtifactDescriptor,
})

/**
 * A false removed lets the answer report that the record was not removed, without an error.
 */
export const RemovalResult = strictObjectSchema({
  recordId: Identifier,
  removed: booleanSchema(),
  revision: Revision,
})

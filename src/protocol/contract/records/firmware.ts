// What is looked at before software goes onto the board: a script, an image, another firmware's settings.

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
import { BoardIdentity, FirmwareIdentity, TargetIdentity } from "./identity"
import { ParameterChangePlan, ParameterEdit } from "./parameters"
import { ReviewHeader } from "./reviews"
import { Identifier, Revision } from "./scalars"

/**
 * A null parameterPlan means that the installation brings no parameter changes. The overwrite
 * choice is part of the plan, so it is reviewed along with the path.
 */
export const ScriptInstallPlan = strictObjectSchema({
  review: ReviewHeader,
  artifact: ArtifactDescriptor,
  remotePath: stringSchema(1024),
  parameterPlan: nullableSchema(ParameterChangePlan),
  overwrite: booleanSchema(),
})

/**
 * The format "unknown" and the null identities allow a result even for a file that reveals little.
 * Compatibility is stated in its own field and is not computed from the errors, so read both.
 */
export const FirmwareInspection = strictObjectSchema({
  inspectionId: Identifier,
  revision: Revision,
  artifact: ArtifactDescriptor,
  format: enumSchema(["apj", "hex", "bin", "dfu", "unknown"]),
  board: nullableSchema(BoardIdentity),
  firmware: nullableSchema(FirmwareIdentity),
  compatible: booleanSchema(),
  warnings: ContractErrors,
  errors: ContractErrors,
})

/**
 * Holds reviewId and revision directly instead of a ReviewHeader, and bare edits instead of a
 * ParameterChangePlan, so code written for the other plans does not fit it unchanged.
 */
export const MigrationPlan = strictObjectSchema({
  reviewId: Identifier,
  revision: Revision,
  source: ArtifactDescriptor,
  target: TargetIdentity,
  parameterChanges: listSchema(ParameterEdit),
  unsupportedFields: listSchema(Identifier),
  warnings: ContractErrors,
})

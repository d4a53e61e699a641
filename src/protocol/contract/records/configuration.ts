// One domain of the vehicle's settings as fields, and what the user wants changed in it.

import { listSchema, nullableSchema, strictObjectSchema } from "../schema"
import { CapabilityIds } from "./capabilities"
import { ContractError, ContractErrors } from "./errors"
import { SessionContext } from "./identity"
import { ContractParameterDefinition, ParameterEdit } from "./parameters"
import { Identifier, MeasurementUnit, NamedMeasurement, Revision, ScalarValue } from "./scalars"

/**
 * The definition may be null, so value and unit stand on the field itself and can be shown without
 * it. Constraints have their own bound of 32, below the 128 of ContractErrors.
 */
export const ConfigurationField = strictObjectSchema({
  parameterId: Identifier,
  value: ScalarValue,
  unit: MeasurementUnit,
  definition: nullableSchema(ContractParameterDefinition),
  constraints: listSchema(ContractError, 32),
})

/**
 * The session and the revision tell which state of the vehicle the fields were read for.
 */
export const ConfigurationModel = strictObjectSchema({
  session: SessionContext,
  revision: Revision,
  domain: Identifier,
  capabilityIds: CapabilityIds,
  fields: listSchema(ConfigurationField),
  warnings: ContractErrors,
})

/**
 * Carries neither session nor revision, so whoever applies an intent must take both from
 * elsewhere.
 */
export const ChangeIntent = strictObjectSchema({
  intentId: Identifier,
  selections: listSchema(Identifier, 4096),
  changes: listSchema(ParameterEdit),
  measurements: listSchema(NamedMeasurement, 1024),
})

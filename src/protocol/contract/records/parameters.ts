// The vehicle's parameters, the drafts of new values, the plans that write them, and how the writing ended.

import {
  booleanSchema,
  enumSchema,
  listSchema,
  literalSchema,
  nullableSchema,
  numberSchema,
  strictObjectSchema,
  stringSchema,
} from "../schema"
import { CapabilityDescriptor } from "./capabilities"
import { ContractError, ContractErrors } from "./errors"
import { SessionContext } from "./identity"
import { ReviewHeader } from "./reviews"
import { CodedValue, Identifier, MeasurementUnit, Revision, Uint8Value, UnsignedSafeInteger } from "./scalars"

/**
 * These records follow a parameter from its definition and live value, through edits and drafts,
 * to a plan of writes and the outcome of writing. New values start as text in an edit. They become
 * numbers in a draft entry where the text can be read as one, and are plain numbers in a planned
 * write. Identifiers tie the stages together, as no schema here checks that an id in one record
 * exists in another. Lists without a stated cap take the default of 65536 entries.
 */
export const ContractParameterDefinition = strictObjectSchema({
  id: Identifier,
  label: stringSchema(256),
  unit: MeasurementUnit,
  minimum: nullableSchema(numberSchema()),
  maximum: nullableSchema(numberSchema()),
  increment: nullableSchema(numberSchema(0)),
  enumOptions: listSchema(CodedValue, 1024),
  bitmaskOptions: listSchema(CodedValue, 64),
  readOnly: booleanSchema(),
  rebootRequired: booleanSchema(),
  volatile: booleanSchema(),
  availability: CapabilityDescriptor,
})

/**
 * The value must be finite: NaN and infinities fail with "type". A null definition lets a value
 * travel when nothing describes it, so readers must not count on a unit or limits.
 */
export const ContractParameterValue = strictObjectSchema({
  id: Identifier,
  value: numberSchema(),
  index: nullableSchema(UnsignedSafeInteger),
  count: nullableSchema(UnsignedSafeInteger),
  mavType: nullableSchema(Uint8Value),
  aliasedFrom: nullableSchema(Identifier),
  definition: nullableSchema(ContractParameterDefinition),
})

/** The live table of a session. The entry of a snapshot library has the same name and is another thing. */
export const ParameterSnapshot = strictObjectSchema({
  session: SessionContext,
  revision: Revision,
  sync: enumSchema(["idle", "awaiting-vehicle", "requesting", "streaming", "complete"]),
  received: UnsignedSafeInteger,
  total: nullableSchema(UnsignedSafeInteger),
  duplicateFrames: UnsignedSafeInteger,
  stale: booleanSchema(),
  retainedSinceUnixMs: nullableSchema(UnsignedSafeInteger),
  parameters: listSchema(ContractParameterValue),
})

/**
 * The value stays text, so input that is no number can still be carried and shown. "abc" parses
 * here.
 */
export const ParameterEdit = strictObjectSchema({
  parameterId: Identifier,
  rawValue: stringSchema(256),
  origin: Identifier,
})

/**
 * An entry keeps the text beside its number. Text "abc" can stand with a null numericValue and the
 * state "invalid", so test for null before calculating with it.
 */
export const DraftSnapshot = strictObjectSchema({
  session: SessionContext,
  revision: Revision,
  entries: listSchema(
    strictObjectSchema({
      parameterId: Identifier,
      rawValue: stringSchema(256),
      numericValue: nullableSchema(numberSchema()),
      previousValue: nullableSchema(numberSchema()),
      state: enumSchema(["unchanged", "staged", "invalid", "unavailable"]),
      overridable: booleanSchema(),
      overrideSelected: booleanSchema(),
      origin: Identifier,
      errors: listSchema(ContractError, 32),
    }),
  ),
})

/**
 * Zero is allowed for the tolerance and for the timeout. The timeout is a whole number of
 * milliseconds; 0.5 fails with "range". A null expectedValue means that the plan names no value to
 * expect, which is not the same as expecting 0.
 */
export const PlannedWrite = strictObjectSchema({
  parameterId: Identifier,
  value: numberSchema(),
  expectedValue: nullableSchema(numberSchema()),
  mavType: nullableSchema(Uint8Value),
  verifyTimeoutMs: UnsignedSafeInteger,
  tolerance: numberSchema(0),
})

/**
 * Changes are still edits with raw text, and the plan holds its own session and revision instead
 * of a review header. Calibration records embed this form.
 */
export const ParameterChangePlan = strictObjectSchema({
  planId: Identifier,
  owner: Identifier,
  session: SessionContext,
  revision: Revision,
  changes: listSchema(ParameterEdit),
  warnings: ContractErrors,
})

/**
 * Parsing keeps the entries of orderedWrites in the order given. Two revisions are in play: the
 * one in the header belongs to the review, draftRevision to the draft. They are counters of
 * different things and should not be compared with each other.
 */
export const ParameterWritePlan = strictObjectSchema({
  review: ReviewHeader,
  draftRevision: Revision,
  orderedWrites: listSchema(PlannedWrite),
  rebootRequired: booleanSchema(),
  unchangedIds: listSchema(Identifier),
  overriddenIds: listSchema(Identifier),
})

/**
 * Requested and confirmed values are kept apart because they need not be equal. A value of 0.1
 * held as a 32-bit float reads back as 0.10000000149011612.
 */
export const ConfirmedWrite = strictObjectSchema({
  parameterId: Identifier,
  previousValue: nullableSchema(numberSchema()),
  requestedValue: numberSchema(),
  confirmedValue: numberSchema(),
  confirmedAtUnixMs: UnsignedSafeInteger,
})

/**
 * An outcome sorts writes by how they ended. Only one write can be in "failed", and the sole state
 * accepted for it is "unknown", so its old value must not be assumed to be still in place.
 */
export const ParameterWriteOutcome = strictObjectSchema({
  session: SessionContext,
  resultId: Identifier,
  applied: listSchema(ConfirmedWrite),
  rolledBack: listSchema(ConfirmedWrite),
  unconfirmed: listSchema(
    strictObjectSchema({ parameterId: Identifier, requestedValue: numberSchema(), error: ContractError }),
  ),
  /** The one write whose effect on the vehicle is unknown. */
  failed: nullableSchema(
    strictObjectSchema({
      parameterId: Identifier,
      requestedValue: numberSchema(),
      onVehicleState: literalSchema("unknown"),
      error: ContractError,
    }),
  ),
  /** Not written. */
  remaining: listSchema(Identifier),
  rollback: enumSchema(["not-needed", "attempted", "blocked", "no-known-prior-value"]),
  rollbackErrors: listSchema(ContractError),
  requiresReboot: booleanSchema(),
  requiresResync: booleanSchema(),
})

// The guided setup, calibrations and exercises, with what was observed during them.

import { enumSchema, listSchema, literalSchema, nullableSchema, strictObjectSchema } from "../schema"
import { CapabilityIds } from "./capabilities"
import { ContractError, ContractErrors } from "./errors"
import { SessionContext } from "./identity"
import { ParameterChangePlan } from "./parameters"
import { ReviewHeader } from "./reviews"
import { Identifier, NamedMeasurement, NamedValues, Revision, Timestamp } from "./scalars"
import { TaskHandle } from "./tasks"

/**
 * These records hold what is seen during calibrations and guided setup, and what follows from it.
 * Observations gather in a calibration snapshot or serve as evidence for a setup step. A
 * calibration can end in a plan of parameter changes, and that plan can be put under a review
 * header to be confirmed.
 */
export const Observation = strictObjectSchema({
  observedAt: Timestamp,
  source: enumSchema(["operator", "telemetry", "firmware"]),
  kind: Identifier,
  values: NamedValues,
})

/**
 * The state here is separate from the task status, and the handle links the two. Null in
 * resultPlan means that there is no plan, whereas a plan with an empty list of changes is also
 * valid.
 */
export const CalibrationSnapshot = strictObjectSchema({
  task: TaskHandle,
  revision: Revision,
  state: enumSchema(["idle", "running", "awaiting-observation", "succeeded", "failed", "cancelled"]),
  stepId: nullableSchema(Identifier),
  observations: listSchema(Observation, 4096),
  resultPlan: nullableSchema(ParameterChangePlan),
  error: nullableSchema(ContractError),
})

export const CalibrationPlan = strictObjectSchema({
  review: ReviewHeader,
  kind: Identifier,
  measurements: listSchema(NamedMeasurement, 128),
  parameterPlan: nullableSchema(ParameterChangePlan),
})

/**
 * A step's confirmationRevision is decimal text or null. Text "0" is a real revision, so test for
 * null and not for zero.
 */
export const SetupWorkflowSnapshot = strictObjectSchema({
  session: SessionContext,
  revision: Revision,
  maturity: literalSchema("beta"),
  steps: listSchema(
    strictObjectSchema({
      stepId: Identifier,
      status: enumSchema(["blocked", "ready", "in-progress", "complete"]),
      capabilityIds: CapabilityIds,
      confirmationRevision: nullableSchema(Revision),
      evidence: listSchema(Observation, 1024),
      reasons: ContractErrors,
    }),
    256,
  ),
})

// The five guided actions as tables: their order, what they say while idle, and small tests over them.
// The service that runs them stands in runtime/calibration.

import { deepFreeze } from "../basics/snapshotStore"
import type { GuidedAction, GuidedActionId, GuidedActions } from "../contracts/guidedActions"

/** Every loop over the actions follows this order. */
export const GUIDED_ACTION_IDS: readonly GuidedActionId[] = deepFreeze([
  "request-parameters",
  "calibrate-accelerometer",
  "calibrate-level",
  "calibrate-compass",
  "reboot-autopilot",
])

/**
 * In each tuple the first text is the summary and the rest are the instructions, in the order they
 * are shown. The tuple type demands at least the summary, and the Record demands an entry for
 * every action id, so a new id without texts does not compile.
 */
const IDLE_TEXTS: Readonly<Record<GuidedActionId, readonly [summary: string, ...instructions: string[]]>> =
  deepFreeze({
    "request-parameters": [
      "Ready to request the full parameter table.",
      "Pull the full parameter table before attempting guided setup or parameter edits.",
    ],
    "calibrate-accelerometer": [
      "Accelerometer calibration has not started.",
      "Keep the vehicle disarmed on a stable surface.",
      "Follow each orientation request from the autopilot and hold the frame still until the next prompt appears.",
    ],
    "calibrate-level": [
      "Board level calibration has not started.",
      'Place the vehicle on a level surface — match what the FC sees as "ground" during flight.',
      "Press Calibrate Level and keep the frame motionless. ArduPilot samples a few seconds of attitude and stores AHRS_TRIM_X / AHRS_TRIM_Y.",
    ],
    "calibrate-compass": [
      "Compass calibration has not started.",
      "Keep the vehicle away from strong magnetic interference.",
      "Rotate the vehicle smoothly through all axes until the autopilot reports completion.",
    ],
    "reboot-autopilot": [
      "No reboot has been requested.",
      "Expect the serial link to drop if the autopilot accepts the reboot request.",
    ],
  })

export const idleActionSummary = (actionId: GuidedActionId): string => IDLE_TEXTS[actionId][0]

/**
 * Drops the summary at index 0: of the three texts of "calibrate-level", the last two come back.
 * The slice makes a new array on each call, so no caller holds the table's own list.
 */
export const guidedActionInstructions = (actionId: GuidedActionId): readonly string[] =>
  IDLE_TEXTS[actionId].slice(1)

export const initialGuidedAction = (actionId: GuidedActionId): GuidedAction => ({
  actionId,
  status: "idle",
  summary: idleActionSummary(actionId),
  instructions: guidedActionInstructions(actionId),
  statusTexts: [],
})

/**
 * Each call builds new records, so two sets made here share no lists.
 */
export const createInitialGuidedActions = (): GuidedActions => mapGuidedActions(initialGuidedAction)

/** Shares no list with the original. */
export const cloneGuidedAction = (action: GuidedAction): GuidedAction => ({
  ...action,
  instructions: [...action.instructions],
  statusTexts: [...action.statusTexts],
})

/**
 * A request that has been made but is not yet running counts as active too; any other status does
 * not.
 */
export const isActiveGuidedAction = (action: GuidedAction): boolean =>
  action.status === "requested" || action.status === "running"

/**
 * Looks only at the ids in GUIDED_ACTION_IDS, so an action left out of that list would never count
 * as active here.
 */
export const hasActiveGuidedAction = (actions: GuidedActions): boolean =>
  GUIDED_ACTION_IDS.some(actionId => isActiveGuidedAction(actions[actionId]))

/**
 * The keys are written out so that the compiler reports a missing action. A loop over the id list
 * would need a cast and lose that check.
 */
function mapGuidedActions(make: (actionId: GuidedActionId) => GuidedAction): GuidedActions {
  return {
    "request-parameters": make("request-parameters"),
    "calibrate-accelerometer": make("calibrate-accelerometer"),
    "calibrate-level": make("calibrate-level"),
    "calibrate-compass": make("calibrate-compass"),
    "reboot-autopilot": make("reboot-autopilot"),
  }
}

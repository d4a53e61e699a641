// The six postures of an accelerometer calibration, in the order in which the autopilot asks for them.
import { deepFreeze } from "../basics/snapshotStore"

/**
 * These names key ACCEL_POSTURE_ATTITUDES, so a new posture also needs an attitude there, besides
 * its place in both ordered lists.
 */
export type AccelPosture = "level" | "left" | "right" | "nose-down" | "nose-up" | "back"

export type AccelCalibrationStep = {
  /** ACCELCAL_VEHICLE_POS of the posture. */
  readonly commandValue: number
  readonly summary: string
  readonly instructions: readonly string[]
  /** Names the button that confirms the posture. */
  readonly ctaLabel: string
}

/**
 * The order must match that of ACCEL_CALIBRATION_STEPS: the posture at index 3, "nose-down",
 * belongs to the step with commandValue 4. Nothing in the types ties the two lists together.
 */
export const ACCEL_POSTURES: readonly AccelPosture[] = deepFreeze([
  "level",
  "left",
  "right",
  "nose-down",
  "nose-up",
  "back",
])

/** How the vehicle sits in each posture. */
export const ACCEL_POSTURE_ATTITUDES: Readonly<
  Record<AccelPosture, { readonly rollDeg: number; readonly pitchDeg: number }>
> = deepFreeze({
  level: { rollDeg: 0, pitchDeg: 0 },
  left: { rollDeg: -90, pitchDeg: 0 },
  right: { rollDeg: 90, pitchDeg: 0 },
  "nose-down": { rollDeg: 0, pitchDeg: -90 },
  "nose-up": { rollDeg: 0, pitchDeg: 90 },
  back: { rollDeg: 180, pitchDeg: 0 },
})

const HOLD_STILL = "Hold it still — this posture records itself once the frame settles."
const CONFIRM_LEVEL =
  "When the frame is motionless, press Confirm Level Position — the remaining postures then record themselves."

/**
 * The calls run while the module loads. The texts above must therefore stand before this list,
 * while step may follow it, since a function declaration is hoisted.
 */
export const ACCEL_CALIBRATION_STEPS: readonly AccelCalibrationStep[] = deepFreeze([
  step(1, "level", "Set the frame level on a stable surface.", CONFIRM_LEVEL, "Level"),
  step(2, "on its left side", "Move the frame onto its left side.", HOLD_STILL, "Left Side"),
  step(3, "on its right side", "Move the frame onto its right side.", HOLD_STILL, "Right Side"),
  step(4, "nose down", "Tilt the frame nose-down.", HOLD_STILL, "Nose Down"),
  step(5, "nose up", "Tilt the frame nose-up.", HOLD_STILL, "Nose Up"),
  step(6, "on its back", "Flip the frame onto its back.", HOLD_STILL, "Back"),
])

/**
 * The name goes only into the button's label; how has to read on after "Place the vehicle", as in
 * "Place the vehicle on its left side and keep it still."
 */
function step(
  commandValue: number,
  how: string,
  move: string,
  then: string,
  name: string,
): AccelCalibrationStep {
  return {
    commandValue,
    summary: `Place the vehicle ${how} and keep it still.`,
    instructions: [move, then],
    ctaLabel: `Confirm ${name} Position`,
  }
}

export const DEGREES_TO_RADIANS = Math.PI / 180
export const RADIANS_TO_DEGREES = 180 / Math.PI

/** The same direction, from -180 to 180. */
export function normalizeAngleDeg(angleDeg: number): number {
  // The remainder keeps the sign of the angle, so it lies between -360 and 360 and one turn at
  // most is missing: 270 becomes -90, and -270 becomes 90. Both 180 and -180 stay as they are,
  // although they mean the same direction.
  const rest = angleDeg % 360
  if (rest > 180) return rest - 360
  return rest < -180 ? rest + 360 : rest
}

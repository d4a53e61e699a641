// Reads one status line of the vehicle for one guided action: does it move the action, and where to?
// The rules of an action are tried from top to bottom, and the first that fits decides.
import type { GuidedAction, GuidedActionId } from "../../contracts/guidedActions"
import { guidedActionInstructions, isActiveGuidedAction } from "../../parameters/guidedActions"
import {
  containsAnyKeyword,
  isCalibrationFailureStatusText,
  isSuccessStatusText,
} from "../../parameters/statusTexts"

export type StatusTextVerdict = {
  readonly status: "running" | "succeeded" | "failed"
  readonly summary: string
  readonly instructions: readonly string[]
}

type Line = {
  readonly text: string
  readonly lower: string
  /** The action is requested or running. */
  readonly active: boolean
  /** Ends an active calibration well. */
  readonly success: boolean
  readonly failure: boolean
  /** May tell the user what to do next. */
  readonly guidance: boolean
  /** Shows that a calibration is under way, whoever started it. */
  readonly underWay: boolean
}

export function classifyCalibrationStatusText(
  actionId: GuidedActionId,
  action: GuidedAction,
  text: string,
): StatusTextVerdict | undefined {
  const lower = text.toLowerCase()
  const active = isActiveGuidedAction(action)
  // The pre-arm checks repeat every few seconds. They name axes and sides, but tell of no calibration's course.
  const preArm = lower.startsWith("prearm:")
  const guidance = active && !preArm
  const about = guidance && isAboutCalibration(actionId, lower)
  const success = about && isSuccessStatusText(lower)
  const failure = about && isCalibrationFailureStatusText(lower)
  // That a calibration runs says nothing new about our own, but betrays one of another ground station.
  const underWay = preArm
    ? !active && lower.includes("calibration running")
    : lower.includes("calibration") && !isCalibrationFailureStatusText(lower)
  const line = { text, lower, active, success, failure, guidance, underWay }
  if (actionId === "calibrate-accelerometer") return readAccelerometerLine(line, action)
  if (actionId === "calibrate-level") return readLevelLine(line)
  if (actionId === "calibrate-compass") return readCompassLine(line)
  if (actionId === "reboot-autopilot") return readRebootLine(line)
  return undefined
}

// Sensors by the words that name them. A barometer that is done doesn't end the calibration of a compass.
const OWN_WORDS: Partial<Record<GuidedActionId, readonly string[]>> = {
  "calibrate-accelerometer": ["accel"],
  "calibrate-level": ["level", "trim"],
  "calibrate-compass": ["compass", "mag"],
}
const SENSOR_WORDS = [
  "accel",
  "level",
  "trim",
  "compass",
  "mag",
  "gyro",
  "baro",
  "airspeed",
  "temperature",
  "tcal",
]

/** A line that names no sensor at all may be about any calibration. */
function isAboutCalibration(actionId: GuidedActionId, lower: string): boolean {
  if (!containsAnyKeyword(lower, ["calibration", "cal "])) return false
  return containsAnyKeyword(lower, OWN_WORDS[actionId] ?? []) || !containsAnyKeyword(lower, SENSOR_WORDS)
}

const ACCELEROMETER_POSES: readonly (readonly [word: string, summary: string, instruction: string])[] = [
  [
    "level",
    "Place the vehicle level and keep it still.",
    "Set the frame level on a stable surface and wait for the next orientation prompt.",
  ],
  [
    "left",
    "Place the vehicle on its left side and keep it still.",
    "Move the frame onto its left side and avoid motion until the next prompt.",
  ],
  [
    "right",
    "Place the vehicle on its right side and keep it still.",
    "Move the frame onto its right side and avoid motion until the next prompt.",
  ],
  [
    "nose down",
    "Place the vehicle nose down and keep it still.",
    "Tilt the frame nose-down and hold it steady until the autopilot advances.",
  ],
  [
    "nose up",
    "Place the vehicle nose up and keep it still.",
    "Tilt the frame nose-up and hold it steady until the autopilot advances.",
  ],
  [
    "back",
    "Place the vehicle on its back and keep it still.",
    "Flip the frame onto its back and keep it motionless until calibration completes.",
  ],
]

function readAccelerometerLine(line: Line, action: GuidedAction): StatusTextVerdict | undefined {
  const { lower } = line
  const defaults = guidedActionInstructions("calibrate-accelerometer")
  if (lower.includes("accelerometer calibration complete") || line.success)
    return succeeded("Accelerometer calibration complete.", [
      "Review the updated setup state before moving on to compass or radio setup.",
    ])
  if (containsAnyKeyword(lower, ["accelerometer calibration failed", "accel cal failed"]) || line.failure)
    return failed("Accelerometer calibration failed.", defaults)
  const pose = line.guidance ? ACCELEROMETER_POSES.find(([word]) => lower.includes(word)) : undefined
  if (pose) return running(pose[1], [pose[2]])
  if (!line.underWay || !lower.includes("accelerometer calibration")) return undefined
  return running(line.text, action.ctaLabel === undefined ? defaults : action.instructions)
}

function readLevelLine(line: Line): StatusTextVerdict | undefined {
  if (!line.active) return undefined
  if (line.lower.includes("trim ok") || line.success)
    return succeeded("Board level calibration complete.", LEVEL_DONE)
  if (line.failure)
    return failed("Board level calibration failed.", guidedActionInstructions("calibrate-level"))
  return undefined
}

export const LEVEL_DONE: readonly string[] = [
  "AHRS_TRIM_X and AHRS_TRIM_Y were updated; re-pull parameters if you want a clean post-cal snapshot.",
]

function readCompassLine(line: Line): StatusTextVerdict | undefined {
  const { lower } = line
  const defaults = guidedActionInstructions("calibrate-compass")
  if (lower.includes("compass calibration complete") || line.success)
    return succeeded("Compass calibration complete.", [
      "Review compass health before flight, especially if this was a USB-only bench session.",
    ])
  if (containsAnyKeyword(lower, ["compass calibration failed", "mag calibration failed"]) || line.failure)
    return failed("Compass calibration failed.", defaults)
  if (line.guidance && containsAnyKeyword(lower, ["rotate", "yaw", "pitch", "roll"]))
    return running("Rotate the vehicle through all axes until compass calibration completes.", defaults)
  return line.underWay && lower.includes("compass calibration") ? running(line.text, defaults) : undefined
}

function readRebootLine({ lower }: Line): StatusTextVerdict | undefined {
  if (!containsAnyKeyword(lower, ["reboot requested", "rebooting"])) return undefined
  return succeeded("Autopilot reboot requested.", guidedActionInstructions("reboot-autopilot"))
}

const verdict =
  (status: StatusTextVerdict["status"]) =>
  (summary: string, instructions: readonly string[]): StatusTextVerdict => ({ status, summary, instructions })
const running = verdict("running")
const succeeded = verdict("succeeded")
const failed = verdict("failed")

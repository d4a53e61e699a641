import { expect, test } from "vitest"
import type { GuidedActionId } from "../../contracts/guidedActions"
import { initialGuidedAction } from "../../parameters/guidedActions"
import { classifyCalibrationStatusText } from "./classifyCalibrationStatusText"

const ACTIONS = {
  accel: "calibrate-accelerometer",
  level: "calibrate-level",
  compass: "calibrate-compass",
  reboot: "reboot-autopilot",
} as const satisfies Record<string, GuidedActionId>

// "active" means that the calibration is running when the line arrives.
test.each<[keyof typeof ACTIONS, "idle" | "active", string, string | undefined]>([
  ["accel", "active", "Calibration successful", "succeeded"],
  ["accel", "idle", "Calibration successful", undefined],
  ["accel", "idle", "Accelerometer calibration complete", "succeeded"],
  ["accel", "active", "Calibration FAILED", "failed"],
  ["accel", "active", "Place vehicle on its LEFT side and press any key.", "left side"],
  ["accel", "idle", "Place vehicle on its LEFT side and press any key.", undefined],
  ["accel", "active", "Place vehicle level, not on its left side", "level"],
  ["accel", "idle", "Accelerometer calibration started", "Accelerometer calibration started"],
  // What is done or failed here is something else.
  ["accel", "active", "EKF3 IMU0 tilt alignment complete", undefined],
  ["accel", "active", "Barometer 1 calibration complete", undefined],
  ["accel", "active", "Compass calibration failed", undefined],
  ["accel", "active", "TCAL[1]: completed calibration tmin=20.0 tmax=40.1", undefined],
  ["accel", "active", "PreArm: Right side switch is not back", undefined],
  ["level", "active", "Trim OK: roll=0.01 pitch=0.02", "succeeded"],
  ["level", "idle", "Trim OK: roll=0.01 pitch=0.02", undefined],
  ["level", "active", "EKF3 IMU1 tilt alignment complete", undefined],
  ["level", "active", "Level calibration failed", "failed"],
  ["compass", "active", "Mag cal failed", "failed"],
  ["compass", "idle", "Mag cal failed", undefined],
  ["compass", "active", "Rotate the vehicle", "all axes"],
  // A calibration that another ground station runs, and the end of one.
  ["compass", "idle", "PreArm: Compass calibration running", "PreArm: Compass calibration running"],
  ["compass", "active", "PreArm: Compass calibration running", undefined],
  ["compass", "idle", "Compass calibration cancelled", undefined],
  ["reboot", "idle", "Rebooting", "succeeded"],
])("%s, %s: %s", (name, state, text, expected) => {
  const idle = initialGuidedAction(ACTIONS[name])
  const action = state === "active" ? { ...idle, status: "running" as const } : idle
  const verdict = classifyCalibrationStatusText(ACTIONS[name], action, text)
  if (expected === undefined) expect(verdict).toBeUndefined()
  else expect(`${verdict?.status} ${verdict?.summary}`).toContain(expected)
})

// What the user reads when an action of the vehicle breaks off without an end of its own.
import type { GuidedActionId } from "../../contracts/guidedActions"

const CALIBRATIONS: Partial<Record<GuidedActionId, string>> = {
  "calibrate-accelerometer": "accelerometer",
  "calibrate-level": "board level",
  "calibrate-compass": "compass",
}

/** Nothing for the other actions: a link that drops is what a reboot looks like. */
export function linkLostText(actionId: GuidedActionId): string | undefined {
  if (actionId === "calibrate-compass")
    return "Disconnected during compass calibration — the cancel could not be sent; the onboard magnetometer calibration will self-time-out on the vehicle."
  const name = CALIBRATIONS[actionId]
  return name && `Disconnected during ${name} calibration — reconnect, then run it again.`
}

export function restartText(actionId: GuidedActionId): string | undefined {
  const name = CALIBRATIONS[actionId]
  return name && `The vehicle restarted during ${name} calibration — run it again.`
}

export function silenceText(actionId: GuidedActionId, silenceMs: number): string {
  const waited = `for ${Math.round(silenceMs / 1000)} seconds — abandoning the wait so parameter writes are not blocked.`
  const name = CALIBRATIONS[actionId]
  if (!name)
    return `No sign of a reboot arrived ${waited} Check that the vehicle is disarmed, then try again.`
  const check = actionId === "calibrate-compass" ? " and check the compass" : ""
  return `No ${name} calibration messages arrived ${waited} Re-run the calibration${check} before flying.`
}

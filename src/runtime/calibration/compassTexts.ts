// The words for what happens in a compass calibration.
import { COMPASS_SLOTS } from "../../parameters/compasses"

export const MAG_CAL_SUCCESS = 4
export const MAG_CAL_BAD_ORIENTATION = 6

const STATUS_NAMES: Readonly<Record<number, string>> = {
  [MAG_CAL_SUCCESS]: "success",
  5: "failed",
  [MAG_CAL_BAD_ORIENTATION]: "bad orientation",
  7: "bad radius (magnetic interference?)",
}

export function magCalStatusName(calStatus: number): string {
  return STATUS_NAMES[calStatus] ?? `status ${calStatus}`
}

/** The numbers of the bits that are set, ascending. */
export function compassIdsFromMask(mask: number): readonly number[] {
  return [0, 1, 2, 3, 4, 5, 6, 7].filter(id => mask & (1 << id))
}

/** Why a vehicle without a usable compass has none. */
export function compassMissingExplanation(
  parameters: ReadonlyMap<string, { readonly value: number }>,
): string {
  const enabled = COMPASS_SLOTS.some(slot => Math.round(parameters.get(slot.use)?.value ?? 0) > 0)
  return enabled ? NOT_DETECTED : NOT_ENABLED
}

const NOT_DETECTED =
  "A compass is enabled (COMPASS_USE is set) but the autopilot detected no compass hardware — every COMPASS_DEV_ID is 0, which is what ArduPilot leaves when nothing answered on the bus at boot. On a GPS+compass module the compass is a separate I2C device (SDA/SCL) from the GPS UART, so a module wired for GPS only shows exactly this. Check the compass wiring, then power-cycle the board — detection only happens at boot. Skip this step to continue without a compass."

const NOT_ENABLED = "No compass is enabled on this vehicle. Skip this step, or set COMPASS_USE and re-check."

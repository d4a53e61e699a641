// Before a preset is applied: whether it fits this aircraft. The wrong frame class blocks it; a dependency only warns.
import type { ParameterPreset } from "../../contracts/profiles"
import { describeFrameClassValues, roundedParameterValue } from "../snapshotReaders"
import { inferBatteryCellCount, type ParameterReader, readRoundedValue } from "./aircraftFacts"
import type { DependencyContext, PresetDependency } from "./detectDependencies"
import { listSerialPorts } from "./serialPorts"

/**
 * A "ready" comes with no reasons, the other two with at least one. Only the frame class check
 * gives "blocked"; dependencies go no further than "caution".
 */
export type PresetApplicability = {
  readonly status: "ready" | "caution" | "blocked"
  readonly reasons: readonly string[]
}

/**
 * The order of the checks matters: a preset that names no frame classes is ready before the
 * aircraft is looked at, and an unknown class is dealt with before the comparison, so that it
 * never counts as a mismatch.
 */
export function evaluateParameterPresetApplicability(
  { parameters }: { readonly parameters: readonly { readonly id: string; readonly value: number }[] },
  { compatibility }: Pick<ParameterPreset, "compatibility">,
): PresetApplicability {
  // A preset without compatibility data and one with an empty list are treated alike: neither
  // restricts the airframe.
  const intended = compatibility?.frameClasses ?? []
  if (intended.length === 0) return withWarnings([])
  const frameClass = roundedParameterValue(parameters, "FRAME_CLASS")
  if (frameClass === undefined)
    return withWarnings(["Frame class is not known yet, so preset compatibility cannot be fully confirmed."])
  if (intended.includes(frameClass)) return withWarnings([])
  const reason = `This preset is intended for ${describeFrameClassValues(intended)} airframes, not FRAME_CLASS ${frameClass}.`
  // Built by hand because withWarnings can't give "blocked". A preset for class 1 on an aircraft
  // of class 2 ends here.
  return { status: "blocked", reasons: [reason] }
}

/** `read` gives the parameters of the aircraft that the preset is meant for now. */
export const evaluatePresetDependencies = (
  dependencies: readonly PresetDependency[],
  read: ParameterReader,
): PresetApplicability => withWarnings(dependencies.flatMap(dependency => warningFor(dependency, read) ?? []))

/**
 * The status follows from the reasons alone, so a check that has nothing to say must leave its
 * reason out: an empty string in the list would already turn "ready" into "caution".
 */
const withWarnings = (reasons: readonly string[]): PresetApplicability => ({
  status: reasons.length > 0 ? "caution" : "ready",
  reasons,
})

/**
 * Undefined means that there is nothing to warn of, and the caller drops it. Only a matching
 * battery gets that far; the other classes warn even when the aircraft looks the same.
 */
function warningFor({ classId, context }: PresetDependency, read: ParameterReader): string | undefined {
  // The id is a plain string, as a preset can name a class that isn't in the table. Such a class,
  // or a new one without a case here, gets the general warning at the end.
  switch (classId) {
    case "serial-port":
      return serialPortWarning(context)
    case "battery-pack":
      return batteryWarning(context, read)
    case "frame":
      return frameWarning("This preset rewrites the frame layout", context, read)
    case "airframe-tune":
      return frameWarning("This tune was measured on one airframe", context, read)
    case "output-mapping":
      return "This preset sets motor/servo output mapping, which follows this board’s wiring. Verify with props off."
    case "sensor-hardware":
      return "This preset assumes specific sensor hardware is fitted and wired the same way."
    case "can-bus":
      return "This preset changes CAN bus configuration; confirm the same peripherals are on the bus here."
    case "calibration":
      return "This preset still contains per-board calibration values, which are never valid on another board."
    default:
      return `This preset declares a dependency on ${classId}.`
  }
}

/**
 * Doesn't look at the aircraft, so it warns even if the port is the same. Ports 2 and 10 are
 * listed as "SERIAL2, SERIAL10".
 */
function serialPortWarning({ serialPorts = [] }: DependencyContext): string {
  return serialPorts.length === 0
    ? "This preset configures serial ports; confirm the device is on the same UART here."
    : `Saved for ${listSerialPorts(serialPorts)}. If the device is on a different UART on this board, remap the port before applying.`
}

function batteryWarning(
  { batteryCells: saved }: DependencyContext,
  read: ParameterReader,
): string | undefined {
  if (saved === undefined)
    return "This preset contains battery thresholds and no recorded cell count. Check them against the pack you fly."
  // The count is inferred afresh from MOT_BAT_VOLT_MAX: 25.2 V and 25 V both give 6 cells and pass
  // for a 6S preset, while 16.8 V gives 4 and warns.
  const current = inferBatteryCellCount(read)
  if (current === saved) return undefined
  return current === undefined
    ? `Saved for a ${saved}S pack. This aircraft does not report a cell count (MOT_BAT_VOLT_MAX is unset), so it cannot be checked.`
    : `Saved for a ${saved}S pack; this aircraft reads as ${current}S. The voltage thresholds in this preset will be wrong.`
}

/**
 * Always returns a warning: the same frame class doesn't mean the same size, weight or prop. Two
 * known classes that differ only make the text more exact. The saved frame type isn't compared.
 */
function frameWarning(lead: string, { frameClass: saved }: DependencyContext, read: ParameterReader): string {
  const current = readRoundedValue(read, "FRAME_CLASS")
  return saved !== undefined && current !== undefined && saved !== current
    ? `${lead}: saved on FRAME_CLASS ${saved}, this aircraft is FRAME_CLASS ${current}.`
    : `${lead}; it does not transfer to a different size, weight, or prop.`
}

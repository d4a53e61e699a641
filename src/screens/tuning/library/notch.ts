// The harmonic notch: its options in words, and the settings that the firmware's documentation recommends.
import { hasBit } from "../../../basics/bits"
import { rounded } from "../../../basics/numbers"
import { deepFreeze } from "../../../basics/snapshotStore"

export const NOTCH_OPTION_BITS = deepFreeze(
  [
    "Double notch",
    "Multi-Source",
    "Update at loop rate",
    "Enable on all IMUs",
    "Triple notch",
    "Min freq on RPM failure",
    "Quintuple notch",
  ].map((label, bit) => ({ bit, label })),
)

const THROTTLE_MODE = 1
/** Either RPM sensor, and the ESCs: they tell the frequency itself, so nothing is scaled. */
const MEASURING_MODES = [2, 3, 5]

export function describeNotchOpts(options: number): string {
  const labels = NOTCH_OPTION_BITS.filter(({ bit }) => hasBit(options, bit)).map(({ label }) => label)
  return labels.length > 0 ? `Options: ${labels.join(", ")}` : "No notch options set"
}

export function documentedNotchRef(mode: number, hoverThrottle?: number): number | undefined {
  if (mode === THROTTLE_MODE) return hoverThrottle === undefined ? undefined : rounded(hoverThrottle, 3)
  return MEASURING_MODES.includes(mode) ? 1 : undefined
}

export function documentedNotchBandwidth(frequencyHz: number): number | undefined {
  return Number.isFinite(frequencyHz) && frequencyHz > 0 ? Math.round(frequencyHz / 2) : undefined
}

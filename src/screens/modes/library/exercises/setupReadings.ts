// Small answers for a guided set-up: which channel the user has moved, and which steps are needed at all.
import type { PwmList } from "../../../../contracts/vehicle"
import { countUsableCompasses } from "../../../../parameters/compasses"
import { readRoundedParameter } from "../../../../parameters/snapshotReaders"
import type { DraftValues, ParameterSource } from "../draftValues"
import { RC_AXES, type RcAxisChannelMap, type RcAxisId, rcMapParameter } from "../stickRoles"
import { isValidRcPwm } from "./exerciseState"

export type RcChannelChange = {
  readonly channelNumber: number
  /**
   * The size of the move without its direction; the two pulses tell which way it went.
   */
  readonly deltaUs: number
  readonly baselinePwm: number
  readonly livePwm: number
}

export type RcChangeOptions = {
  /**
   * Counted from 1 like channelNumber, not by index.
   */
  readonly excludedChannelNumbers?: readonly number[]
  readonly minimumDeltaUs?: number
  readonly dominanceMarginUs?: number
  readonly targetAxis?: RcAxisId
}

export type CompassSetupAvailability = {
  readonly gpsConfigured: boolean
  readonly enabledCompassCount: number
  readonly canSkipCalibration: boolean
}

export const RC_CENTRED_BASELINE_MIN_US = 1300
export const RC_CENTRED_BASELINE_MAX_US = 1700
/**
 * Stricter than the usual minimum of 120, because a throttle isn't held to a centred baseline.
 */
const LEAST_THROTTLE_CHANGE_US = 250

/** Nothing unless one channel has moved clearly further than all others. */
export function detectDominantRcChannelChange(
  live: PwmList,
  baseline: PwmList,
  options: RcChangeOptions = {},
): RcChannelChange | undefined {
  // The defaults ask for a move of 120 and a lead of 35. From a baseline of 1500 and 1250, live
  // pulses of 1800 and 1510 give moves of 300 and 260: the lead is 40 and channel 1 wins. At 1520
  // the lead shrinks to 30 and there is no answer.
  const { excludedChannelNumbers = [], minimumDeltaUs = 120, dominanceMarginUs = 35, targetAxis } = options
  const [first, second] = live
    .flatMap((livePwm, index) => {
      // A channel that the baseline lacks is undefined here and drops out, so the lists may differ
      // in length.
      const baselinePwm = baseline[index]
      if (excludedChannelNumbers.includes(index + 1) || !isValidRcPwm(livePwm) || !isValidRcPwm(baselinePwm))
        return []
      return [{ channelNumber: index + 1, deltaUs: Math.abs(livePwm - baselinePwm), baselinePwm, livePwm }]
    })
    .filter(change => rcChangeQualifies(change, targetAxis))
    .sort((a, b) => b.deltaUs - a.deltaUs)
  // Channels that don't qualify were filtered out before the ranking, so they can't spoil the lead
  // of one that does.
  if (!first || first.deltaUs < minimumDeltaUs) return undefined
  // A lead of exactly the margin is enough, and a single candidate needs none.
  return second && first.deltaUs - second.deltaUs < dominanceMarginUs ? undefined : first
}

function rcChangeQualifies(
  { deltaUs, baselinePwm }: RcChannelChange,
  targetAxis: RcAxisId | undefined,
): boolean {
  if (targetAxis === undefined) return true
  // A throttle may start from any valid pulse, so its baseline isn't looked at. The other sticks
  // spring from the middle, hence the range from 1300 to 1700, ends included.
  if (targetAxis === "throttle") return deltaUs >= LEAST_THROTTLE_CHANGE_US
  return baselinePwm >= RC_CENTRED_BASELINE_MIN_US && baselinePwm <= RC_CENTRED_BASELINE_MAX_US
}

export function deriveRcMapDraftValues(
  wanted: Partial<RcAxisChannelMap>,
  current: Partial<RcAxisChannelMap>,
): DraftValues {
  // Axes left out of the wish stay untouched, and those already on the wanted channel produce no
  // draft. An axis whose current channel is unknown counts as moved.
  const moved = RC_AXES.filter(axis => wanted[axis] !== undefined && wanted[axis] !== current[axis])
  return Object.fromEntries(moved.map(axis => [rcMapParameter(axis), String(wanted[axis])]))
}

export function deriveCompassSetupAvailability(snapshot: ParameterSource): CompassSetupAvailability {
  const enabledCompassCount = countUsableCompasses(
    new Map(snapshot.parameters.map(entry => [entry.id, entry])),
  )
  // A missing GPS parameter counts as 0, and one of the two above 0 is enough.
  return {
    gpsConfigured: ["GPS_TYPE", "GPS_TYPE2"].some(id => (readRoundedParameter(snapshot, id) ?? 0) > 0),
    enabledCompassCount,
    canSkipCalibration: enabledCompassCount === 0,
  }
}

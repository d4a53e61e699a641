// Which channels carry the four sticks and the mode switch.
import { deepFreeze } from "../../../basics/snapshotStore"
import { readRoundedParameter } from "../../../parameters/snapshotReaders"
import { ARM_SWITCH_AIRMODE_OPTION_VALUE, ARM_SWITCH_OPTION_VALUE } from "./armSwitch"
import type { ParameterSource } from "./draftValues"
import { AUXILIARY_CHANNELS, RC_FUNCTION_MAX_CHANNEL } from "./rcFunctions"

export const RC_AXES = deepFreeze(["roll", "pitch", "throttle", "yaw"] as const)
export type RcAxisId = (typeof RC_AXES)[number]
export type RcAxisChannelMap = Readonly<Record<RcAxisId, number>>

export const DEFAULT_RCMAP_CHANNELS: RcAxisChannelMap = deepFreeze({ roll: 1, pitch: 2, throttle: 3, yaw: 4 })
export const DEFAULT_MODE_CHANNEL = 5

const AXIS_LABELS = new Map([
  ["roll", "Roll"],
  ["pitch", "Pitch"],
  ["throttle", "Throttle"],
  ["yaw", "Yaw"],
])
const SWITCH_LABELS = new Map([
  [ARM_SWITCH_OPTION_VALUE, "Arm / Disarm"],
  [ARM_SWITCH_AIRMODE_OPTION_VALUE, "Arm / Disarm + AirMode"],
])

export const formatRcAxisLabel = (axis: string): string => AXIS_LABELS.get(axis) ?? axis
export const rcMapParameter = (axis: RcAxisId): string => `RCMAP_${axis.toUpperCase()}`

export const byAxis = <Value>(make: (axis: RcAxisId) => Value): Readonly<Record<RcAxisId, Value>> => ({
  roll: make("roll"),
  pitch: make("pitch"),
  throttle: make("throttle"),
  yaw: make("yaw"),
})

export const deriveRcAxisChannelMap = (snapshot: ParameterSource): RcAxisChannelMap =>
  byAxis(axis => readRoundedParameter(snapshot, rcMapParameter(axis)) ?? DEFAULT_RCMAP_CHANNELS[axis])

/** Of two sticks on one channel, the later one is named. */
export function buildRcmapRoleByChannel(snapshot: ParameterSource): Map<number, string> {
  const channels = deriveRcAxisChannelMap(snapshot)
  return new Map(
    RC_AXES.filter(axis => isChannel(channels[axis])).map(axis => [channels[axis], formatRcAxisLabel(axis)]),
  )
}

export const derivePrimaryStickChannels = (snapshot: ParameterSource): Set<number> =>
  new Set(buildRcmapRoleByChannel(snapshot).keys())

export const deriveAssignedRcOptionChannels = (snapshot: ParameterSource): Map<number, string> =>
  new Map(
    AUXILIARY_CHANNELS.flatMap(channel => {
      const value = readRoundedParameter(snapshot, `RC${channel}_OPTION`)
      return value ? [[channel, SWITCH_LABELS.get(value) ?? "Assigned switch"] as const] : []
    }),
  )

/** Nothing where the mode switch is disabled. */
export function getModeChannelNumber(snapshot: ParameterSource): number | undefined {
  const channel =
    readRoundedParameter(snapshot, "FLTMODE_CH") ??
    readRoundedParameter(snapshot, "MODE_CH") ??
    DEFAULT_MODE_CHANNEL
  return isChannel(channel) ? channel : undefined
}

const isChannel = (channel: number): boolean => channel >= 1 && channel <= RC_FUNCTION_MAX_CHANNEL

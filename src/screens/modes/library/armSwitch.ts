// Which channel arms the vehicle, and whether its switch stands on that side.
import { deepFreeze } from "../../../basics/snapshotStore"
import type { ParameterOption } from "../../../contracts/profiles"
import { type DraftValues, type ParameterSource, readThroughDrafts } from "./draftValues"
import { AUXILIARY_CHANNELS } from "./rcFunctions"

export type ArmSwitchAssignment = { readonly channel?: number; readonly airmode: boolean }

export const ARM_SWITCH_OPTION_VALUE = 153
export const ARM_SWITCH_AIRMODE_OPTION_VALUE = 154
/** With that of the releases up to 4.1. */
export const ARM_SWITCH_FUNCTIONS = deepFreeze([41, ARM_SWITCH_OPTION_VALUE, ARM_SWITCH_AIRMODE_OPTION_VALUE])
export const ARM_SWITCH_HIGH_PWM_US = 1800
const IMPLAUSIBLE_PWM_US = 2500

/** The first one. The function of the old releases doesn't count here. */
export function deriveArmSwitchAssignment(
  snapshot: ParameterSource,
  drafts: DraftValues = {},
): ArmSwitchAssignment {
  for (const channel of AUXILIARY_CHANNELS) {
    const value = readThroughDrafts(snapshot, drafts, `RC${channel}_OPTION`)
    const airmode = value === ARM_SWITCH_AIRMODE_OPTION_VALUE
    if (airmode || value === ARM_SWITCH_OPTION_VALUE) return { channel, airmode }
  }
  return { airmode: false }
}

export function armSwitchAssignmentDrafts(
  current: ArmSwitchAssignment,
  channel: number | undefined,
  airmode: boolean,
): DraftValues {
  const drafts: Record<string, string> = {}
  if (current.channel && current.channel !== channel) drafts[`RC${current.channel}_OPTION`] = "0"
  if (channel)
    drafts[`RC${channel}_OPTION`] = String(
      airmode ? ARM_SWITCH_AIRMODE_OPTION_VALUE : ARM_SWITCH_OPTION_VALUE,
    )
  return drafts
}

/** By the pulse alone, whether the channel is reversed or not. */
export const isArmSwitchInArmPosition = (pwm: number | undefined): boolean =>
  pwm !== undefined && pwm > ARM_SWITCH_HIGH_PWM_US && pwm < IMPLAUSIBLE_PWM_US

export const isArmSwitchHighlightActive = (
  assignment: ArmSwitchAssignment,
  enabled: boolean,
  pwm: number | undefined,
): boolean => enabled && assignment.channel !== undefined && isArmSwitchInArmPosition(pwm)

export const armSwitchChannelOptions = (): ParameterOption[] => [
  { value: 0, label: "None" },
  ...AUXILIARY_CHANNELS.map(value => ({ value, label: `Channel ${value}` })),
]

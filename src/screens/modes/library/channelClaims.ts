// Who already uses which channel, in words.
import { RC_LOGIC_FUNCTION_OPTIONS } from "../../../metadata/tables/auxFunctions"
import { readRoundedParameter } from "../../../parameters/snapshotReaders"
import { ARM_SWITCH_FUNCTIONS } from "./armSwitch"
import type { ParameterSource } from "./draftValues"
import { RC_FUNCTION_MAX_CHANNEL, RC_FUNCTION_NONE } from "./rcFunctions"
import { getModeChannelNumber } from "./stickRoles"

/** In the order in which the channels were first claimed. */
export type ChannelClaims = Map<number, readonly string[]>

export const auxFunctionLabel = (functionId: number): string =>
  RC_LOGIC_FUNCTION_OPTIONS.find(({ value }) => value === functionId)?.label ?? `Option ${functionId}`

/**
 * The mode channel is claimed before the loop, so it comes first in the map and "Flight modes"
 * stands before other uses of that channel. With the mode switch on 5, RC5_OPTION at 4 and
 * RC2_OPTION at 41, channel 5 precedes channel 2.
 */
export function deriveExternalChannelClaims(snapshot: ParameterSource): ChannelClaims {
  const claims: ChannelClaims = new Map()
  const modeChannel = getModeChannelNumber(snapshot)
  if (modeChannel !== undefined) claim(claims, modeChannel, "Flight modes")
  for (let channel = 1; channel <= RC_FUNCTION_MAX_CHANNEL; channel++) {
    const value = readRoundedParameter(snapshot, `RC${channel}_OPTION`)
    // Zero and a missing parameter both mean no claim, so neither reaches the label lookup.
    if (value)
      claim(
        claims,
        channel,
        ARM_SWITCH_FUNCTIONS.includes(value) ? "Arm switch" : `RC option — ${auxFunctionLabel(value)}`,
      )
  }
  return claims
}

export function deriveRcLogicChannelClaims(
  assignments: readonly { readonly channel: number; readonly functionId: number }[],
): ChannelClaims {
  const claims: ChannelClaims = new Map()
  for (const { channel, functionId } of assignments)
    if (functionId !== RC_FUNCTION_NONE) claim(claims, channel, auxFunctionLabel(functionId))
  return claims
}

function claim(claims: ChannelClaims, channel: number, text: string): void {
  // The Set keeps the first place of a text and drops a repeat, so two terms with the same
  // function on one channel yield one entry. A new array replaces the old one, as the lists are
  // readonly.
  claims.set(channel, [...new Set(claims.get(channel)).add(text)])
}

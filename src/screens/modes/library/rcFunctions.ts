// The function of each auxiliary channel, and which of them are given twice.
import { wholeNumbers } from "../../../basics/numbers"
import { deepFreeze } from "../../../basics/snapshotStore"
import type { RuntimeSnapshot } from "../../../contracts/vehicle"
import { type DraftValues, readThroughDrafts } from "./draftValues"

export type RcFunctionRow = {
  readonly channelNumber: number
  readonly paramId: string
  readonly value: number | undefined
  readonly pwm: number | undefined
  readonly assigned: boolean
  readonly duplicateChannels: readonly number[]
}

export const RC_FUNCTION_MIN_CHANNEL = 5
export const RC_FUNCTION_MAX_CHANNEL = 16
export const RC_FUNCTION_NONE = 0
export const AUXILIARY_CHANNELS = deepFreeze(wholeNumbers(RC_FUNCTION_MIN_CHANNEL, RC_FUNCTION_MAX_CHANNEL))

const LEAST_PWM_US = 800

export function buildRcFunctionRows(snapshot: RuntimeSnapshot, drafts: DraftValues = {}): RcFunctionRow[] {
  const rows = AUXILIARY_CHANNELS.map(channelNumber => {
    const paramId = `RC${channelNumber}_OPTION`
    const value = readThroughDrafts(snapshot, drafts, paramId)
    const live = snapshot.liveVerification.rcInput.channels[channelNumber - 1] ?? 0
    const assigned = value !== undefined && value !== RC_FUNCTION_NONE
    return { channelNumber, paramId, value, pwm: live >= LEAST_PWM_US ? live : undefined, assigned }
  })
  return rows.map(row => {
    const twins = rows.filter(other => row.assigned && other !== row && other.value === row.value)
    return { ...row, duplicateChannels: twins.map(({ channelNumber }) => channelNumber) }
  })
}

export const countAssignedRcFunctions = (rows: readonly RcFunctionRow[]): number =>
  rows.filter(({ assigned }) => assigned).length

export const rcFunctionConflicts = (rows: readonly RcFunctionRow[]): RcFunctionRow[] =>
  rows.filter(({ duplicateChannels }) => duplicateChannels.length > 0)

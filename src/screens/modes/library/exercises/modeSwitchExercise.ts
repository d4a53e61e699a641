// The user moves the mode switch through every position that holds a mode of its own.
import { withoutUndefined } from "../../../../basics/records"
import type { RuntimeSnapshot } from "../../../../contracts/vehicle"
import {
  copterModeName,
  planeModeName,
  roverModeName,
  subModeName,
} from "../../../../metadata/tables/flightModes"
import { readRoundedParameter } from "../../../../parameters/snapshotReaders"
import type { ParameterSource } from "../draftValues"
import { FLIGHT_MODE_SLOTS, flightModeSlotForPwm } from "../flightModeSlots"
import { getModeChannelNumber } from "../stickRoles"
import { type ExerciseState, failed, isValidRcPwm } from "./exerciseState"

export type ModeAssignment = { readonly slot: number; readonly value: number; readonly label: string }

export type ModeSwitchEstimate = {
  readonly channelNumber?: number
  readonly pwm?: number
  readonly estimatedSlot?: number
  readonly configuredParamId?: string
  readonly configuredValue?: number
}

export type ModeSwitchExerciseState = ExerciseState & {
  /**
   * Fixed at the start. Modes reassigned during the run don't change what has to be visited.
   */
  readonly targetSlots: readonly number[]
  readonly visitedSlots: readonly number[]
  /**
   * Absent while idle and after a pass. A failure during the run keeps the target that was still
   * open.
   */
  readonly currentTargetSlot?: number
  /** Seen, but no target. They neither fail the exercise nor hold it up. */
  readonly unexpectedSlots: readonly number[]
}

/**
 * A vehicle that isn't listed, or isn't given at all, gets the copter names.
 */
const MODE_NAMES = new Map([
  ["ArduPlane", planeModeName],
  ["ArduRover", roverModeName],
  ["ArduSub", subModeName],
])

/**
 * Position 3 is read from MODE3 on ArduRover and from FLTMODE3 elsewhere. Every read of a
 * position's mode goes through here, so labels, targets and estimate agree on the parameter.
 */
const modeSlotParameterId = (slot: number, vehicle?: string): string =>
  vehicle === "ArduRover" ? `MODE${slot}` : `FLTMODE${slot}`

const modeNameForVehicle = (mode: number | undefined, vehicle = "ArduCopter"): string =>
  (MODE_NAMES.get(vehicle) ?? copterModeName)(mode)

const slotModeName = (snapshot: ParameterSource, slot: number, vehicle?: string): string =>
  modeNameForVehicle(readRoundedParameter(snapshot, modeSlotParameterId(slot, vehicle)), vehicle)

/**
 * A position without a readable parameter is left out, but one with mode 0 stays, since 0 is a
 * mode number. The result can therefore be shorter than the list of positions, and its index is no
 * position.
 */
export const deriveModeAssignments = (snapshot: ParameterSource, vehicle?: string): ModeAssignment[] =>
  FLIGHT_MODE_SLOTS.flatMap(({ position: slot }) => {
    const value = readRoundedParameter(snapshot, modeSlotParameterId(slot, vehicle))
    return value === undefined ? [] : [{ slot, value, label: modeNameForVehicle(value, vehicle) }]
  })

/** The lowest position of each mode. */
export const deriveModeExerciseAssignments = (
  snapshot: ParameterSource,
  vehicle?: string,
): ModeAssignment[] =>
  deriveModeAssignments(snapshot, vehicle).filter(
    (each, _, all) => all.find(({ value }) => value === each.value) === each,
  )

/**
 * The answer grows with what is known: empty without a mode channel, the channel alone while its
 * pulse is unusable, and the position with its parameter otherwise. Advancing relies on this to
 * tell a lost channel, which fails the exercise, from a bad pulse, which doesn't.
 */
export function deriveModeSwitchEstimate(snapshot: RuntimeSnapshot, vehicle?: string): ModeSwitchEstimate {
  const channelNumber = getModeChannelNumber(snapshot)
  if (channelNumber === undefined) return {}
  // Channels count from 1, the list from 0. A channel beyond the end of the list gives undefined,
  // which the next check turns away.
  const pwm = snapshot.liveVerification.rcInput.channels[channelNumber - 1]
  // The exercise band of 800 to 2200 is checked first and is narrower than that of the position
  // lookup: 799 yields no position here, though the lookup alone would answer 1.
  const estimatedSlot = isValidRcPwm(pwm) ? flightModeSlotForPwm(pwm) : undefined
  if (estimatedSlot === undefined) return { channelNumber }
  const configuredParamId = modeSlotParameterId(estimatedSlot, vehicle)
  const configuredValue = readRoundedParameter(snapshot, configuredParamId)
  return withoutUndefined({ channelNumber, pwm, estimatedSlot, configuredParamId, configuredValue })
}

export const formatModeSlotLabel = (snapshot: ParameterSource, slot?: number, vehicle?: string): string =>
  slot === undefined ? "Unknown slot" : `Slot ${slot} (${slotModeName(snapshot, slot, vehicle)})`

export const formatModeExerciseTargetLabel = (
  snapshot: ParameterSource,
  slot?: number,
  vehicle?: string,
): string =>
  slot === undefined ? "Unknown flight-mode position" : `${slotModeName(snapshot, slot, vehicle)} position`

export const createIdleModeSwitchExerciseState = (): ModeSwitchExerciseState => ({
  status: "idle",
  targetSlots: [],
  visitedSlots: [],
  unexpectedSlots: [],
})

/**
 * The position in which the switch rests isn't counted yet; that happens at the first advance.
 * Refusals are built on the idle state, so they carry no targets and no start time.
 */
export function beginModeSwitchExercise(
  snapshot: RuntimeSnapshot,
  vehicle: string | undefined,
  nowMs: number,
): ModeSwitchExerciseState {
  const idle = createIdleModeSwitchExerciseState()
  const refused = (reason: string) => failed(idle, reason, nowMs)
  if (!snapshot.liveVerification.rcInput.verified)
    return refused("No live RC telemetry is available for the mode switch exercise.")
  if (getModeChannelNumber(snapshot) === undefined) return refused("Mode switch channel is not configured.")
  // With modes 0, 0, 4, 4 on positions 1 to 4 the targets are 1 and 3, because a repeated mode
  // can't be told apart by the user.
  const targetSlots = deriveModeExerciseAssignments(snapshot, vehicle).map(({ slot }) => slot)
  const [currentTargetSlot, second] = targetSlots
  // Two names are enough to test the length: a missing second target means that there is nothing
  // to switch between.
  if (currentTargetSlot === undefined || second === undefined)
    return refused(
      "At least two distinct configured flight-mode positions are required for the mode switch exercise.",
    )
  return { ...idle, status: "running", targetSlots, currentTargetSlot, startedAtMs: nowMs }
}

export function advanceModeSwitchExercise(
  state: ModeSwitchExerciseState,
  snapshot: RuntimeSnapshot,
  vehicle: string | undefined,
  nowMs: number,
): ModeSwitchExerciseState {
  // An ended or idle exercise ignores further readings, so a late snapshot can't undo its result.
  if (state.status !== "running") return state
  if (!snapshot.liveVerification.rcInput.verified)
    return failed(state, "Lost live RC telemetry before the mode switch exercise completed.", nowMs)
  const { channelNumber, estimatedSlot: slot } = deriveModeSwitchEstimate(snapshot, vehicle)
  if (channelNumber === undefined) return failed(state, "Mode switch channel is no longer available.", nowMs)
  // A pulse out of range is waited out, as it may be a passing dropout while telemetry as a whole
  // is still live.
  if (slot === undefined) return state
  const list = state.targetSlots.includes(slot) ? "visitedSlots" : "unexpectedSlots"
  // A switch that stays put gives back the same object, by which a caller can tell that nothing
  // has changed.
  if (state[list].includes(slot)) return state
  // The list is copied before sorting, because the given state must stay as it was. The comparison
  // function is needed for numeric order.
  const next = { ...state, [list]: [...state[list], slot].sort((a, b) => a - b) }
  // Positions may be visited in any order. With targets 1 and 3, seeing 3 first leaves 1 as the
  // current target, and seeing 1 then ends the exercise.
  const currentTargetSlot = firstMissing(next.targetSlots, next.visitedSlots)
  return currentTargetSlot === undefined
    ? completeModeSwitchExercise(next, nowMs)
    : { ...next, currentTargetSlot }
}

export const canCompleteModeSwitchExercise = ({ status }: ModeSwitchExerciseState): boolean =>
  status === "running"

/** Whether or not every target was visited. */
export function completeModeSwitchExercise(
  state: ModeSwitchExerciseState,
  nowMs: number,
): ModeSwitchExerciseState {
  // Without this guard a second call would move the completion time, or turn a failure into a
  // pass.
  if (!canCompleteModeSwitchExercise(state)) return state
  // The two keys are taken out rather than set to undefined, so a passed state doesn't have them
  // at all.
  const { currentTargetSlot: _target, failureReason: _reason, ...rest } = state
  return { ...rest, status: "passed", completedAtMs: nowMs }
}

const firstMissing = (wanted: readonly number[], done: readonly number[]): number | undefined =>
  wanted.find(slot => !done.includes(slot))

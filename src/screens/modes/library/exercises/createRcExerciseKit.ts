// The two guided checks of a transmitter and the readings around them, bound to a clock. The kit keeps no state.
import type { RuntimeSnapshot } from "../../../../contracts/vehicle"
import { deriveRcAxisChannelMap, formatRcAxisLabel } from "../stickRoles"
import { failed } from "./exerciseState"
import * as modes from "./modeSwitchExercise"
import {
  deriveCompassSetupAvailability,
  deriveRcMapDraftValues,
  detectDominantRcChannelChange,
} from "./setupReadings"
import * as sticks from "./stickRangeExercise"

type ModeState = modes.ModeSwitchExerciseState
type RangeState = sticks.RcRangeExerciseState

/**
 * The clock is read anew at each call, not once when the kit is made. The exercise functions get
 * the time as a plain number and so depend on nothing but their arguments.
 */
export const createRcExerciseKit = (clock: { readonly nowUnixMs: () => number }) =>
  Object.freeze({
    deriveModeAssignments: modes.deriveModeAssignments,
    deriveModeExerciseAssignments: modes.deriveModeExerciseAssignments,
    deriveModeSwitchEstimate: modes.deriveModeSwitchEstimate,
    formatModeSlotLabel: modes.formatModeSlotLabel,
    formatModeExerciseTargetLabel: modes.formatModeExerciseTargetLabel,
    createIdleModeSwitchExerciseState: modes.createIdleModeSwitchExerciseState,
    // A refused start doesn't throw: it answers a failed state with its reason, so the caller must
    // look at the status.
    createModeSwitchExerciseState: (snapshot: RuntimeSnapshot, vehicle?: string) =>
      modes.beginModeSwitchExercise(snapshot, vehicle, clock.nowUnixMs()),
    // The caller has to keep the answer and pass it in next time. The time is used just when this
    // reading ends the exercise.
    advanceModeSwitchExerciseState: (state: ModeState, snapshot: RuntimeSnapshot, vehicle?: string) =>
      modes.advanceModeSwitchExercise(state, snapshot, vehicle, clock.nowUnixMs()),
    // The status isn't checked here, unlike in advancing and completing: whatever state is given
    // becomes failed and keeps its progress. The caller decides when that is right.
    failModeSwitchExerciseState: (state: ModeState, reason: string) =>
      failed(state, reason, clock.nowUnixMs()),
    canCompleteModeSwitchExercise: modes.canCompleteModeSwitchExercise,
    completeModeSwitchExerciseState: (state: ModeState) =>
      modes.completeModeSwitchExercise(state, clock.nowUnixMs()),

    formatRcAxisLabel,
    deriveRcAxisChannelMap,
    deriveRcAxisObservations: sticks.deriveRcAxisObservations,
    createIdleRcRangeExerciseState: sticks.createIdleRcRangeExerciseState,
    createRcRangeExerciseState: (snapshot: RuntimeSnapshot) =>
      sticks.beginRcRangeExercise(snapshot, clock.nowUnixMs()),
    // One call takes in one snapshot, so an end of a stick that falls between two calls goes
    // unseen.
    advanceRcRangeExerciseState: (state: RangeState, snapshot: RuntimeSnapshot) =>
      sticks.advanceRcRangeExercise(state, snapshot, clock.nowUnixMs()),
    failRcRangeExerciseState: (state: RangeState, reason: string) => failed(state, reason, clock.nowUnixMs()),

    detectDominantRcChannelChange,
    deriveRcMapDraftValues,
    deriveCompassSetupAvailability,
  })

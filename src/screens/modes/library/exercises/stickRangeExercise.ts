// The user moves each stick to both ends and, but for the throttle, back to its middle.
import { clamp } from "../../../../basics/numbers"
import { sameItems } from "../../../../basics/records"
import type { RuntimeSnapshot } from "../../../../contracts/vehicle"
import { readParameterValue } from "../../../../parameters/snapshotReaders"
import {
  byAxis,
  DEFAULT_RCMAP_CHANNELS,
  deriveRcAxisChannelMap,
  formatRcAxisLabel,
  RC_AXES,
  type RcAxisId,
} from "../stickRoles"
import { type ExerciseState, failed, isValidRcPwm } from "./exerciseState"

type Axis = { readonly axisId: RcAxisId; readonly label: string; readonly channelNumber: number }

export type RcAxisObservation = Axis & {
  readonly pwm?: number
  readonly calibratedMin: number
  readonly calibratedMax: number
  readonly calibratedTrim: number
  /** From 0 to 1. */
  readonly normalizedPercent?: number
  readonly lowDetected: boolean
  readonly highDetected: boolean
  readonly centeredDetected: boolean
}

export type RcAxisProgress = Axis & {
  readonly lowObserved: boolean
  readonly highObserved: boolean
  readonly centeredObserved: boolean
  readonly completed: boolean
}

type Progress = Readonly<Record<RcAxisId, RcAxisProgress>>

export type RcRangeExerciseState = ExerciseState & {
  readonly targetAxes: readonly RcAxisId[]
  /**
   * Holds an entry for each axis even while idle, so it can be indexed without a check.
   */
  readonly axisProgress: Progress
  readonly currentTargetAxis?: RcAxisId
}

export const RC_RANGE_LOW_FRACTION = 0.15
export const RC_RANGE_HIGH_FRACTION = 0.85
export const RC_CENTRE_FRACTION = 0.1
export const RC_CENTRE_MIN_US = 45

export const deriveRcAxisObservations = (snapshot: RuntimeSnapshot): RcAxisObservation[] =>
  RC_AXES.map(axis => observeAxis(snapshot, axis))

export const createIdleRcRangeExerciseState = (): RcRangeExerciseState => ({
  status: "idle",
  targetAxes: [],
  axisProgress: emptyRcAxisProgress(),
})

/** A stick that rests at an end or in its middle counts at once. */
export function beginRcRangeExercise(snapshot: RuntimeSnapshot, nowMs: number): RcRangeExerciseState {
  // Failure at the start builds on this state too, so its progress is present but blank.
  const idle = createIdleRcRangeExerciseState()
  if (!snapshot.liveVerification.rcInput.verified)
    return failed(idle, "No live RC telemetry is available for the stick range exercise.", nowMs)
  // The first snapshot goes through the normal advance, which also picks the first target axis.
  // One reading can't be at both ends, so a fresh start doesn't pass at once.
  return advanceRcRangeExercise(
    { ...idle, status: "running", targetAxes: RC_AXES, startedAtMs: nowMs },
    snapshot,
    nowMs,
  )
}

export function advanceRcRangeExercise(
  state: RcRangeExerciseState,
  snapshot: RuntimeSnapshot,
  nowMs: number,
): RcRangeExerciseState {
  if (state.status !== "running") return state
  if (!snapshot.liveVerification.rcInput.verified)
    return failed(state, "Lost live RC telemetry before the stick range exercise completed.", nowMs)
  // All axes are observed each time, not just the current target. The user may therefore move the
  // sticks in any order or together; the target is a hint for display.
  const axisProgress = byAxis(axis => withObservation(state.axisProgress[axis], observeAxis(snapshot, axis)))
  const currentTargetAxis = firstIncompleteAxis(state.targetAxes, axisProgress)
  if (currentTargetAxis === undefined) {
    // A pass has no open target left, so the key is removed rather than kept from the last
    // reading.
    const { currentTargetAxis: _target, failureReason: _reason, ...rest } = state
    return { ...rest, status: "passed", axisProgress, completedAtMs: nowMs }
  }
  // Progress is compared by identity. This works because withObservation hands back the old object
  // when its values are equal; if it built a new one each time, every reading would look like a
  // change.
  const isSame =
    currentTargetAxis === state.currentTargetAxis &&
    RC_AXES.every(axis => axisProgress[axis] === state.axisProgress[axis])
  return isSame ? state : { ...state, axisProgress, currentTargetAxis }
}

/**
 * The channel is looked up at every reading, so a changed mapping takes effect during a run.
 */
function observeAxis(snapshot: RuntimeSnapshot, axisId: RcAxisId): RcAxisObservation {
  const channelNumber = deriveRcAxisChannelMap(snapshot)[axisId]
  const read = (field: string) => readParameterValue(snapshot, `RC${channelNumber}_${field}`)
  // Without calibration parameters the usual range of 1000 to 2000 with its middle at 1500 is
  // assumed.
  const calibration = {
    calibratedMin: read("MIN") ?? 1000,
    calibratedMax: read("MAX") ?? 2000,
    calibratedTrim: read("TRIM") ?? 1500,
  }
  const axis = { axisId, label: formatRcAxisLabel(axisId), channelNumber, ...calibration }
  const pwm = snapshot.liveVerification.rcInput.channels[channelNumber - 1]
  // An unusable pulse leaves out pwm and the position and detects nothing. What was observed
  // earlier is kept by the progress.
  if (!isValidRcPwm(pwm)) return { ...axis, lowDetected: false, highDetected: false, centeredDetected: false }
  // At least 1, so that a maximum equal to or below the minimum can't cause a division by zero or
  // a negative span.
  const span = Math.max(axis.calibratedMax - axis.calibratedMin, 1)
  // Clamped, because a pulse may overshoot the calibrated ends. From 1000 to 2000, a pulse of 1150
  // lies at 0.15 and just counts as low; 1849 lies at 0.849 and isn't high yet, 1850 is.
  const position = clamp((pwm - axis.calibratedMin) / span, 0, 1)
  // A span of 1000 allows 100 to either side of the trim. A span of 400 would allow 40, so the
  // floor of 45 applies. The distance is measured from the trim, which needn't lie halfway between
  // the ends.
  const toleranceUs = Math.max(span * RC_CENTRE_FRACTION, RC_CENTRE_MIN_US)
  return {
    ...axis,
    pwm,
    normalizedPercent: position,
    lowDetected: position <= RC_RANGE_LOW_FRACTION,
    highDetected: position >= RC_RANGE_HIGH_FRACTION,
    centeredDetected: axisId !== "throttle" && Math.abs(pwm - axis.calibratedTrim) <= toleranceUs,
  }
}

/**
 * The default channels are placeholders until the first reading puts in the mapped ones.
 */
const emptyRcAxisProgress = (): Progress =>
  byAxis(axisId => ({
    axisId,
    label: formatRcAxisLabel(axisId),
    channelNumber: DEFAULT_RCMAP_CHANNELS[axisId],
    lowObserved: false,
    highObserved: false,
    centeredObserved: false,
    completed: false,
  }))

/**
 * Marks are sticky: once an end or the middle was seen it stays seen, although a later reading is
 * elsewhere. This is what lets separate readings add up to a full sweep.
 */
function withObservation(before: RcAxisProgress, seen: RcAxisObservation): RcAxisProgress {
  const lowObserved = before.lowObserved || seen.lowDetected
  const highObserved = before.highObserved || seen.highDetected
  const centeredObserved = before.centeredObserved || seen.centeredDetected
  // The throttle isn't asked for its middle, and observeAxis doesn't detect one for it either.
  const completed = lowObserved && highObserved && (centeredObserved || before.axisId === "throttle")
  // Spreading the old entry first keeps its key order, so the two value lists compared below line
  // up. A changed channel number counts as a difference too.
  const after = {
    ...before,
    channelNumber: seen.channelNumber,
    lowObserved,
    highObserved,
    centeredObserved,
    completed,
  }
  return sameItems(Object.values(before), Object.values(after)) ? before : after
}

/**
 * The order of the axes decides which one is asked for next, not the order in which they were
 * moved.
 */
const firstIncompleteAxis = (axes: readonly RcAxisId[], progress: Progress): RcAxisId | undefined =>
  axes.find(axis => !progress[axis].completed)

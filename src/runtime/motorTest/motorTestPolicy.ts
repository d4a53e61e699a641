// May this motor test run? Spinning motors hurt people, so every request is judged here against what is known
// about the vehicle, and refused with the reasons.
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { hasActiveGuidedAction } from "../../parameters/guidedActions"
import { deriveOutputMappingSummary, type OutputAssignment } from "../outputs/outputMapping"
import { resolveMotorTestSequence } from "./motorTestOrder"
import { isActive } from "./motorTestStates"

/**
 * A missing output, throttle or duration is no error here: the checks below turn it into a reason
 * that the user can read. With both run-all flags set, motorTestMode takes the request as
 * simultaneous.
 */
export type MotorTestRequest = {
  /** Of a single test, as the n of SERVOn. */
  readonly outputChannel?: number
  /** Of a simultaneous test that leaves motors out. */
  readonly outputChannels?: readonly number[]
  /** All motors, one after the other. */
  readonly runAllOutputs?: boolean
  /** Several motors at the same time. */
  readonly runAllOutputsSimultaneous?: boolean
  /** 1 to 100. */
  readonly throttlePercent?: number
  /** For each motor. */
  readonly durationSeconds?: number
}

export type MotorTestOptions = {
  /** Allows longer tests. */
  readonly expertMode?: boolean
  /**
   * Lifts the upper limit whatever expertMode says. The minimum still holds, and the duration must
   * still be a finite number.
   */
  readonly uncappedDuration?: boolean
  /** Goes over from the running test to this one without a stop in between. */
  readonly replaceRunningTest?: boolean
  /** The motors need not be numbered from 1 without a gap. */
  readonly allowMappedMotorSequence?: boolean
}

/**
 * The selected outputs can be filled in even when the test is refused, so look at `allowed` before
 * acting on them.
 */
export type MotorTestEvaluation = {
  readonly allowed: boolean
  readonly reasons: readonly string[]
  /** Of a single test. */
  readonly selectedOutput?: OutputAssignment
  /** Ascending by motor number. */
  readonly selectedOutputs: readonly OutputAssignment[]
}

/**
 * Only motorTestBlockingReasons looks at these. A request can therefore be `allowed` by
 * evaluateMotorTestRequest while nothing has been confirmed yet.
 */
export type MotorTestSafetyConfirmation = {
  readonly propsRemoved: boolean
  readonly testAreaClear: boolean
}

export const MOTOR_TEST_MIN_DURATION_SECONDS = 0.1
/**
 * Both upper limits are themselves still permitted: exactly 5 seconds passes without expert mode.
 */
const MAX_DURATION_SECONDS = 5
const EXPERT_MAX_DURATION_SECONDS = 30
/** After a test the vehicle counts as armed for a moment. */
const ARMED_GRACE_MS = 5000

/**
 * Collects the reasons of all checks instead of stopping at the first, so that the user can mend
 * everything in one go. `nowMs` must come from the same clock as `motorTest.completedAtMs`,
 * because the two are subtracted. Without any motors, a single test of output 3 gets two reasons:
 * that nothing is mapped, and that OUT3 is no motor.
 */
export function evaluateMotorTestRequest(
  snapshot: RuntimeSnapshot,
  request: MotorTestRequest,
  options: MotorTestOptions,
  nowMs: number,
): MotorTestEvaluation {
  const motors = deriveOutputMappingSummary(snapshot, snapshot.vehicle?.vehicle).motorOutputs
  const selection = selectOutputs(snapshot, motors, request, options)
  const reasons = [
    ...vehicleReasons(snapshot, options, nowMs),
    ...(motors.length === 0
      ? ["No mapped motor outputs were found in the current SERVO function range."]
      : []),
    ...selection.reasons,
    ...throttleReasons(request.throttlePercent),
    ...durationReasons(request.durationSeconds, options),
  ]
  return {
    allowed: reasons.length === 0,
    reasons,
    ...(selection.output && { selectedOutput: selection.output }),
    selectedOutputs: selection.outputs,
  }
}

/** The same, with what the user must have confirmed. Empty when the test may start. */
export function motorTestBlockingReasons(
  snapshot: RuntimeSnapshot,
  request: MotorTestRequest,
  confirmation: MotorTestSafetyConfirmation,
  options: MotorTestOptions,
  nowMs: number,
): readonly string[] {
  // The confirmations are added to the other reasons and replace none of them: a confirmed bench
  // doesn't excuse an armed vehicle.
  return [
    ...evaluateMotorTestRequest(snapshot, request, options, nowMs).reasons,
    ...(confirmation.propsRemoved
      ? []
      : ["Confirm that all propellers are removed before enabling a motor test."]),
    ...(confirmation.testAreaClear ? [] : ["Confirm the vehicle is restrained and the test area is clear."]),
  ]
}

/**
 * Compares each motor number with its position, so the outputs must already be in ascending order.
 * M1, M2, M3 passes; M1, M3 fails at index 1, where 2 is expected; a repeated number fails too. An
 * empty list passes, so callers must refuse that case on their own, as the checks here do.
 */
export function isContiguousMotorSequence(outputs: readonly OutputAssignment[]): boolean {
  return outputs.every(({ motorNumber }, index) => motorNumber === index + 1)
}

function vehicleReasons(
  { connection, vehicle, motorTest, parameterStats, guidedActions }: RuntimeSnapshot,
  options: MotorTestOptions,
  nowMs: number,
): readonly string[] {
  const isTesting = isActive(motorTest)
  // A test that completed at 10,000 ms excuses armed=true up to 14,999 ms; from 15,000 ms on it
  // counts against the request again. Failed tests get the same grace, since endedState sets the
  // time for both outcomes.
  const justTested = motorTest.completedAtMs !== undefined && nowMs - motorTest.completedAtMs < ARMED_GRACE_MS
  const isGuided = hasActiveGuidedAction(guidedActions)
  // Each row pairs a condition that forbids the test with its reason. A running test excuses the
  // armed flag, as the vehicle reports armed because of it, but then the last row refuses unless
  // the running test is to be replaced. Without a vehicle the armed row stays silent and only the
  // missing heartbeat is named.
  const checks: readonly (readonly [boolean, string])[] = [
    [connection.kind !== "connected", "The transport is not connected."],
    [!vehicle, "No vehicle heartbeat has been identified yet."],
    [vehicle?.armed === true && !isTesting && !justTested, "The vehicle reports armed=true."],
    [parameterStats.status !== "complete", "Parameter sync is not complete yet."],
    [isGuided, "Wait for the current guided action to finish before running a motor test."],
    [isTesting && !options.replaceRunningTest, "A motor test is already in progress."],
  ]
  return checks.filter(([fails]) => fails).map(([, reason]) => reason)
}

/**
 * `output` is set only for a single test whose channel is mapped; `outputs` then still holds all
 * motors, and makePlan narrows them down to the one.
 */
type Selection = {
  readonly reasons: readonly string[]
  readonly output?: OutputAssignment
  readonly outputs: readonly OutputAssignment[]
}

function selectOutputs(
  snapshot: RuntimeSnapshot,
  motors: readonly OutputAssignment[],
  request: MotorTestRequest,
  options: MotorTestOptions,
): Selection {
  const { outputs, reasons } = selectNamedOutputs(motors, request)
  if (request.runAllOutputs || request.runAllOutputsSimultaneous) {
    // A selection such as M2 and M3 is not contiguous, so it passes only with
    // allowMappedMotorSequence and a known test order for both motors.
    const inSequence =
      isContiguousMotorSequence(outputs) ||
      (options.allowMappedMotorSequence === true && isMappedSelection(snapshot, outputs))
    const gap =
      "All-motor tests require a contiguous motor sequence starting at M1. Fix the motor mapping or use an individual motor slider."
    return { outputs, reasons: inSequence ? reasons : [...reasons, gap] }
  }
  const { outputChannel } = request
  if (outputChannel === undefined) return { outputs, reasons: [...reasons, "Select a mapped motor output."] }
  const output = motors.find(({ channelNumber }) => channelNumber === outputChannel)
  if (!output)
    return { outputs, reasons: [...reasons, `OUT${outputChannel} is not mapped as a motor output.`] }
  return { outputs, reasons, output }
}

function selectNamedOutputs(motors: readonly OutputAssignment[], request: MotorTestRequest): Selection {
  const { outputChannels: named } = request
  if (!named) return { outputs: motors, reasons: [] }
  // A list of channels makes sense only for a simultaneous test, so it is refused beside a
  // sequence or a single output rather than silently ignored.
  if (!request.runAllOutputsSimultaneous || request.runAllOutputs || request.outputChannel !== undefined)
    return {
      outputs: motors,
      reasons: ["Selected outputs require a simultaneous test without another selection mode."],
    }
  // Filtering the motors, not the named channels, keeps the motor order however the channels were
  // listed. The contiguity check depends on that.
  const outputs = motors.filter(({ channelNumber }) => named.includes(channelNumber))
  // Refuses an empty list, a repeated channel ([1, 1] gives a set of size 1 against a length of 2)
  // and a channel without a motor, which the filter above would drop unnoticed.
  const isValid =
    named.length > 0 &&
    new Set(named).size === named.length &&
    named.every(channel => motors.some(({ channelNumber }) => channelNumber === channel))
  if (isValid) return { outputs, reasons: [] }
  return { outputs: [], reasons: ["Select one or more distinct mapped motor outputs."] }
}

/** Every motor has a place of its own in a known test order. */
function isMappedSelection(snapshot: RuntimeSnapshot, outputs: readonly OutputAssignment[]): boolean {
  const { frameClass, frameType } = readFrame(snapshot)
  // Two outputs with the same motor number shrink this set below the number of outputs, and the
  // selection fails.
  const numbers = new Set(outputs.map(({ motorNumber }) => motorNumber))
  return (
    outputs.length > 0 &&
    numbers.size === outputs.length &&
    outputs.every(
      ({ motorNumber = 0 }) => resolveMotorTestSequence(frameClass, frameType, motorNumber).mapped,
    )
  )
}

function throttleReasons(percent: number | undefined): readonly string[] {
  // NaN needs its own test, because both comparisons below are false for it and would let it
  // through.
  if (percent === undefined || Number.isNaN(percent))
    return ["Throttle must be set between 1 and 100 percent."]
  if (percent < 1 || percent > 100) return ["Throttle must stay between 1 and 100 percent."]
  return []
}

function durationReasons(seconds: number | undefined, options: MotorTestOptions): readonly string[] {
  const cappedAt = options.expertMode ? EXPERT_MAX_DURATION_SECONDS : MAX_DURATION_SECONDS
  // Without a cap the limit is infinite, yet an infinite duration is still refused by the
  // finiteness check below. Ten seconds is refused by default, with "between 0.1 and 5 seconds" in
  // the reason, and accepted in expert mode.
  const limit = options.uncappedDuration ? Number.POSITIVE_INFINITY : cappedAt
  const range = options.uncappedDuration
    ? `at least ${MOTOR_TEST_MIN_DURATION_SECONDS} seconds`
    : `between ${MOTOR_TEST_MIN_DURATION_SECONDS} and ${limit} seconds`
  if (seconds === undefined || !Number.isFinite(seconds)) return [`Duration must be set ${range}.`]
  if (seconds < MOTOR_TEST_MIN_DURATION_SECONDS || seconds > limit) return [`Duration must stay ${range}.`]
  return []
}

export type FrameParameters = {
  readonly frameClass: number | undefined
  readonly frameType: number | undefined
}

/**
 * A parameter that is not in the list gives undefined, for instance before the parameters have
 * been synced.
 */
export function readFrame({ parameters }: Pick<RuntimeSnapshot, "parameters">): FrameParameters {
  const valueFor = (id: string) => parameters.find(entry => entry.id === id)?.value
  return { frameClass: valueFor("FRAME_CLASS"), frameType: valueFor("FRAME_TYPE") }
}

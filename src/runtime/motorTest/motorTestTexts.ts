// What the motor test tells the user: what it is about to do, what it does, and how to stay safe meanwhile.
import type { OutputAssignment } from "../outputs/outputMapping"
import type { FrameParameters, MotorTestRequest } from "./motorTestPolicy"

/**
 * These names are also the keys of the text tables below, so a new mode needs an entry in each of
 * them.
 */
export type MotorTestMode = "single" | "sequence" | "simultaneous"

/** An accepted request, with everything that its texts name. */
export type MotorTestPlan = {
  readonly mode: MotorTestMode
  /** The one output of a single test, otherwise all that will turn. */
  readonly outputs: readonly OutputAssignment[]
  /** The user picked the outputs one by one. */
  readonly isSelection: boolean
  readonly throttlePercent: number
  /**
   * In a sequence this is the time of one motor, not of the whole test: four motors at 2 seconds
   * take at least 8.
   */
  readonly durationSeconds: number
}

/**
 * The simultaneous flag is asked first and so wins when both are set. A request with neither flag
 * is a single test, even if it names no output.
 */
export function motorTestMode(request: MotorTestRequest): MotorTestMode {
  if (request.runAllOutputsSimultaneous) return "simultaneous"
  return request.runAllOutputs ? "sequence" : "single"
}

/**
 * Channel 3 driving motor 1 reads "OUT3 / M1".
 */
function outputLabel({ channelNumber, motorNumber }: OutputAssignment): string {
  return `OUT${channelNumber} / M${motorNumber}`
}

/** With one decimal. */
function formatSeconds(seconds: number): string {
  // For display only: 2 becomes "2.0", and 0.14 is shown as "0.1" although the plan keeps the
  // exact value.
  return seconds.toFixed(1)
}

/**
 * Works from the request and not from a plan, so values may still be missing and are shown as 0,
 * and a single test without an output is described in general words.
 */
export function motorTestInstructions(
  request: MotorTestRequest,
  selectedOutput?: OutputAssignment,
  selectedOutputs: readonly OutputAssignment[] = [],
): readonly string[] {
  const { throttlePercent = 0, durationSeconds = 0, outputChannels } = request
  const level = `at ${throttlePercent}% for ${formatSeconds(durationSeconds)} seconds`
  const count = selectedOutputs.length
  // The two general warnings come first in every mode. The object then holds the lines of all
  // three modes, the mode picks one list, and the spread appends it.
  return [
    "Remove all propellers before running any motor test.",
    "Keep the vehicle restrained and the test area clear of people, tools, and loose objects.",
    ...{
      simultaneous: [
        `This spins ${outputChannels ? "the selected" : "ALL"} ${count} mapped motors at the same time ${level}, then stops.`,
        "Every motor runs together — props off and a firm restraint are essential.",
      ],
      sequence: [
        `This request spins all ${count} mapped motors one at a time, M1 upward, ${level} per motor.`,
        "Motors run in the order the list shows, never together.",
      ],
      single: [
        `This request spins ${selectedOutput ? outputLabel(selectedOutput) : "the selected output"} ${level} and then stops automatically.`,
      ],
    }[motorTestMode(request)],
  ]
}

/** "all 4 mapped motors", or the one output by name. */
function describeTarget({ mode, outputs, isSelection }: MotorTestPlan): string {
  const [output] = outputs
  // Only a single test is named by its output. A simultaneous test of one picked motor still reads
  // "the selected 1 mapped motors".
  if (mode === "single" && output) return outputLabel(output)
  return `${isSelection ? "the selected" : "all"} ${outputs.length} mapped motors`
}

/**
 * Becomes the summary of the requested state, before any motor has turned, so it must not say that
 * one does.
 */
export function describeQueued(plan: MotorTestPlan): string {
  const target = describeTarget(plan)
  return {
    single: `Queueing a motor test for ${target}.`,
    sequence: `Queueing a motor test across ${target}.`,
    simultaneous: `Queueing a simultaneous motor test across ${target}.`,
  }[plan.mode]
}

export function describeRunning(plan: MotorTestPlan): string {
  const target = describeTarget(plan)
  // The same level goes into each wording, but a sequence adds "per motor", as its duration is not
  // that of the whole test.
  const level = `at ${plan.throttlePercent}% for ${formatSeconds(plan.durationSeconds)} seconds`
  return {
    single: `Motor test running on ${target} ${level}.`,
    sequence: `Motor test running across ${target} ${level} per motor.`,
    simultaneous: `Motor test running on ${target} simultaneously ${level}.`,
  }[plan.mode]
}

/** While a sequence is at its k-th motor, counted from 0. */
export function describeSweep(
  { outputs, throttlePercent, durationSeconds }: MotorTestPlan,
  index: number,
): string {
  // An index beyond the plan leaves the label empty instead of throwing. Index 1 of four outputs
  // is shown as "(2 of 4)".
  const output = outputs[index]
  const target = `${output ? outputLabel(output) : ""} (${index + 1} of ${outputs.length})`
  return `Motor test running on ${target} at ${throttlePercent}% for ${formatSeconds(durationSeconds)} seconds per motor.`
}

/**
 * Tells of the start as an event, where describeRunning describes a lasting state; hence the
 * shorter "s" for the seconds.
 */
export function describeStarted(plan: MotorTestPlan): string {
  const target = describeTarget(plan)
  const level = `at ${plan.throttlePercent}% for ${formatSeconds(plan.durationSeconds)}s`
  return {
    single: `Motor test started on ${target} ${level}.`,
    sequence: `Motor test started across ${target} ${level} per motor.`,
    simultaneous: `Motor test started on ${target} simultaneously ${level}.`,
  }[plan.mode]
}

/** Without a known test order the motor that turns may be another one than the user expects. */
export function describeUnmapped(
  mode: MotorTestMode,
  {
    frameClass = "?",
    frameType = "?",
  }: { readonly [Key in keyof FrameParameters]: number | "?" | undefined },
  motors: readonly number[],
): string {
  // The question marks come from the defaults above, which apply when a frame parameter is
  // undefined. An unknown FRAME_TYPE with class 1 reads "1 / ?".
  const frame = `Motor test: FRAME_CLASS/FRAME_TYPE ${frameClass} / ${frameType} has no known test-order table`
  // Only the first number gets its M from the template, the others from the separator: [1, 2, 4]
  // becomes "M1, M2, M4".
  const names = `M${motors.join(", M")}`
  // For a single test the raw number is printed without the M, because it is the very value being
  // sent.
  return {
    single: `${frame} — sending the raw motor number ${motors.join()}. Verify which motor actually spins.`,
    sequence: `${frame} — sending raw motor numbers for ${names}. Verify which motors actually spin.`,
    simultaneous: `${frame} — sent raw motor numbers for ${names}. Verify which motors actually spin.`,
  }[mode]
}

/** The summary and the status line for a test that has run its time. Nobody measured it: only the user saw it. */
export function describeElapsed(plan: MotorTestPlan): { readonly summary: string; readonly line: string } {
  const [output] = plan.outputs
  // One motor has one window. Several motors get the wording with "Estimated", because each runs
  // on its own timeout in the autopilot and their total is only reckoned here.
  if (plan.mode === "single" && output) {
    const target = outputLabel(output)
    return {
      summary: `Motor-test window elapsed for ${target}; the autopilot stops the motor on its own timeout. Confirm what you observed.`,
      line: `Motor-test window elapsed for ${target} (the autopilot enforces the timeout).`,
    }
  }
  const target = `all ${plan.outputs.length} mapped motors`
  return {
    summary: `Estimated motor-test window elapsed for ${target}; the autopilot runs and stops each motor on its own per-motor timeout (exact total is enforced by the autopilot, not measured here). Confirm what you observed.`,
    line: `Estimated motor-test window elapsed for ${target} (the autopilot enforces the real per-motor timeout).`,
  }
}

/**
 * Has the same two fields as the result of describeElapsed. It states that the test has stopped,
 * so it fits only after the autopilot has acknowledged the abort.
 */
export const STOP_ACKNOWLEDGED = {
  summary:
    "Motor test stopped on request — a zero-throttle abort was sent and acknowledged by the autopilot.",
  line: "Motor test stopped on request.",
}

/**
 * Without an acknowledgement the text must not claim that the motors stand still. It names what
 * still ends the test: the autopilot's own timeout for each motor.
 */
export const STOP_UNANSWERED = {
  summary:
    "Motor test stop was requested but the abort was not acknowledged; the autopilot still enforces its own per-motor timeout (≤ the configured duration), so the motor stops on that.",
  line: "Motor test stop sent but not acknowledged; the autopilot per-motor timeout still applies.",
}

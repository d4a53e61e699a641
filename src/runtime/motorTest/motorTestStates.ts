// The published state of a motor test, and how it goes from one to the next. Every step makes a new record.
import type { MotorTestState } from "../../contracts/vehicle"
import type { OutputAssignment } from "../outputs/outputMapping"
import type { MotorTestEvaluation, MotorTestRequest } from "./motorTestPolicy"
import { describeQueued, type MotorTestPlan, motorTestInstructions, motorTestMode } from "./motorTestTexts"

/**
 * One shared object stands for the idle state, so its arrays are frozen as well: Object.freeze
 * alone reaches only the outer level.
 */
export const IDLE_MOTOR_TEST: MotorTestState = Object.freeze({
  status: "idle",
  summary: "No motor test has been requested.",
  activeOutputChannels: Object.freeze([]),
  instructions: Object.freeze([
    "Motor tests remain disabled until the vehicle is connected, synced, disarmed, and explicitly acknowledged as a props-off bench session.",
  ]),
})

/**
 * A test counts from the request on, before any motor turns. That way a second request is already
 * refused while the first is still on its way.
 */
export function isActive({ status }: MotorTestState): boolean {
  return status === "requested" || status === "running"
}

/**
 * Expects an evaluation that was allowed. The zeros only satisfy the types then, since a missing
 * throttle or duration has already been refused.
 */
export function makePlan(request: MotorTestRequest, evaluation: MotorTestEvaluation): MotorTestPlan {
  const mode = motorTestMode(request)
  const { selectedOutput, selectedOutputs } = evaluation
  return {
    mode,
    outputs: mode === "single" && selectedOutput ? [selectedOutput] : selectedOutputs,
    isSelection: request.outputChannels !== undefined,
    throttlePercent: request.throttlePercent ?? 0,
    durationSeconds: request.durationSeconds ?? 0,
  }
}

export function requestedState(
  request: MotorTestRequest,
  evaluation: MotorTestEvaluation,
  plan: MotorTestPlan,
  nowMs: number,
): MotorTestState {
  // Built from nothing instead of from the previous state, so an earlier completedAtMs does not
  // linger. No channel is active until withStartedMotor adds it, and a motor is named here only
  // for a single test.
  return {
    status: "requested",
    summary: describeQueued(plan),
    instructions: motorTestInstructions(request, evaluation.selectedOutput, evaluation.selectedOutputs),
    activeOutputChannels: [],
    allOutputsSelected: plan.mode !== "single",
    simultaneousOutputs: plan.mode === "simultaneous",
    ...(plan.mode === "single" && plan.outputs[0] && selectedMotor(plan.outputs[0])),
    selectedOutputCount: plan.outputs.length,
    throttlePercent: plan.throttlePercent,
    durationSeconds: plan.durationSeconds,
    startedAtMs: nowMs,
    updatedAtMs: nowMs,
  }
}

/** One more motor turns, or this one instead of the last. */
export function withStartedMotor(
  state: MotorTestState,
  { mode }: MotorTestPlan,
  output: OutputAssignment,
  nowMs: number,
): MotorTestState {
  // If OUT1 is active and OUT2 starts, a simultaneous test has [1, 2] active, while a sequence has
  // just [2].
  const active = mode === "simultaneous" ? (state.activeOutputChannels ?? []) : []
  return {
    ...state,
    activeOutputChannels: [...active, output.channelNumber],
    ...(mode !== "simultaneous" && selectedMotor(output)),
    updatedAtMs: nowMs,
  }
}

export function endedState(
  state: MotorTestState,
  status: "failed" | "succeeded",
  summary: string,
  nowMs: number,
): MotorTestState {
  // What was tested stays readable after the end, because only the outcome, the active channels
  // and the times change. `completedAtMs` also starts the grace period in which the policy
  // tolerates an armed vehicle.
  return { ...state, status, summary, activeOutputChannels: [], updatedAtMs: nowMs, completedAtMs: nowMs }
}

/**
 * The motor number is left out when unknown, instead of being present as undefined.
 */
function selectedMotor({
  channelNumber,
  motorNumber,
}: OutputAssignment): Pick<MotorTestState, "selectedOutputChannel" | "selectedMotorNumber"> {
  return {
    selectedOutputChannel: channelNumber,
    ...(motorNumber !== undefined && { selectedMotorNumber: motorNumber }),
  }
}

// Spins motors on the bench: one, all in turn, or several at once. The vehicle stops each motor by itself after
// its time; a stop on request comes sooner. Many things may happen while an answer is awaited, so every run and
// every stop opens a new turn, and work that finds itself in an old turn ends without touching the state.
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import type { AppendStatusEntry, CommandOptions, SendCommand } from "../../contracts/services"
import type { MotorTestState, RuntimeSnapshot } from "../../contracts/vehicle"
import { MAV_CMD, MOTOR_TEST_ORDER, MOTOR_TEST_THROTTLE_TYPE } from "../../protocol/enumerations"
import { errorText } from "../../protocol/errorText"
import { type IsCurrent, Turns } from "../../protocol/Turns"
import type { OutputAssignment } from "../outputs/outputMapping"
import { resolveMotorTestSequence } from "./motorTestOrder"
import {
  evaluateMotorTestRequest,
  type MotorTestEvaluation,
  type MotorTestOptions,
  type MotorTestRequest,
  readFrame,
} from "./motorTestPolicy"
import {
  describeElapsed,
  describeQueued,
  describeRunning,
  describeStarted,
  describeUnmapped,
  formatSeconds,
  type MotorTestPlan,
  motorTestInstructions,
  motorTestMode,
  outputLabel,
} from "./motorTestTexts"

const SEQUENCE_GAP_MS = 500
const COMPLETION_GRACE_MS = 250
const UNKNOWN_ERROR = "Unknown motor test error."

export type MotorTestServiceHost = {
  readonly getSnapshot: () => RuntimeSnapshot
  readonly sendCommand: SendCommand
  readonly appendStatusEntry: AppendStatusEntry
  readonly emit: () => void
}

export type MotorTestStopResult = {
  readonly sent: boolean
  /** The vehicle has accepted every stop. */
  readonly acknowledged: boolean
}

/** A motor to start, and how the command names it. */
type Step = { readonly output: OutputAssignment; readonly sequence: number; readonly mapped: boolean }

export const IDLE_MOTOR_TEST: MotorTestState = Object.freeze({
  status: "idle",
  summary: "No motor test has been requested.",
  instructions: Object.freeze([
    "Motor tests remain disabled until the vehicle is connected, synced, disarmed, and explicitly acknowledged as a props-off bench session.",
  ]),
})

export class MotorTestService {
  readonly #host: MotorTestServiceHost
  readonly #scheduler: Scheduler
  #state: MotorTestState = IDLE_MOTOR_TEST
  /** What may be turning now, by place in the test order. A stop goes to exactly these. */
  #turning: readonly number[] = []
  readonly #turns = new Turns()
  /** Whether the newest run is still wanted. */
  #isRunWanted: IsCurrent = () => false
  #isStopping = false
  #completion: Cancellable | undefined
  #pause: Cancellable | undefined

  constructor(host: MotorTestServiceHost, scheduler: Scheduler) {
    this.#host = host
    this.#scheduler = scheduler
  }

  getState(): MotorTestState {
    return this.#state.activeOutputChannels ? this.#state : { ...this.#state, activeOutputChannels: [] }
  }

  hasActiveTest(): boolean {
    return this.#state.status === "requested" || this.#state.status === "running"
  }

  /** Completes once the motors turn; of a sequence, the first. */
  async run(request: MotorTestRequest, options: MotorTestOptions = {}): Promise<void> {
    const evaluation = this.#judge(request, options)
    const plan = makePlan(request, evaluation)
    const before = this.hasActiveTest() ? this.#turning : []
    const isCurrent = this.#openTurn()
    this.#isRunWanted = isCurrent

    const steps = this.#resolveSteps(plan)
    // The vehicle would go on with what this test leaves out.
    const next = plan.mode === "sequence" ? steps.slice(0, 1) : steps
    const leftOut = before.filter(sequence => !next.some(step => step.sequence === sequence))
    this.#turning = before.filter(sequence => !leftOut.includes(sequence))
    this.#enterRequested(request, evaluation, plan)
    if (leftOut.length > 0) void this.#abortLeftOut(leftOut)

    // Of a simultaneous test the warning tells what was sent, so it comes afterwards.
    if (plan.mode !== "simultaneous") this.#warnOfUnmapped(plan, steps)
    try {
      for (const step of next) {
        this.#showStarting(plan, step)
        if (!(await this.#start(step, plan, isCurrent))) return
      }
    } catch (error) {
      return await this.#failStart(error, isCurrent)
    }
    if (plan.mode === "simultaneous") this.#warnOfUnmapped(plan, steps)
    this.#enterRunning(plan)
    if (plan.mode === "sequence") void this.#continueSweep(steps, plan, isCurrent)
  }

  async stop(): Promise<MotorTestStopResult> {
    if (!this.hasActiveTest()) return { sent: false, acknowledged: true }
    const isCurrent = this.#openTurn()
    this.#isStopping = true
    const acknowledged = await this.#abort(this.#turning.length > 0 ? this.#turning : [1])
    if (!isCurrent()) return { sent: true, acknowledged }
    this.#isStopping = false
    this.#enterFailed(
      acknowledged
        ? "Motor test stopped on request — a zero-throttle abort was sent and acknowledged by the autopilot."
        : "Motor test stop was requested but the abort was not acknowledged; the autopilot still enforces its own per-motor timeout (≤ the configured duration), so the motor stops on that.",
    )
    if (acknowledged) this.#host.appendStatusEntry("warning", "Motor test stopped on request.")
    else this.#reportUnansweredStop()
    this.#host.emit()
    return { sent: true, acknowledged }
  }

  /** The link is gone or new. Nothing is sent: the vehicle stops its motors by itself. */
  reset(): void {
    this.#openTurn()
    this.#isStopping = false
    this.#turning = []
    this.#state = IDLE_MOTOR_TEST
  }

  /** Ends every timer, so that no further motor is started. */
  clearCompletionTimer(): void {
    this.#completion?.cancel()
    this.#pause?.cancel()
  }

  #judge(request: MotorTestRequest, options: MotorTestOptions): MotorTestEvaluation {
    // A slider that still moves must not start again what the user has just stopped.
    if (this.#isStopping) throw new Error("A motor test is already in progress.")
    const evaluation = evaluateMotorTestRequest(
      this.#host.getSnapshot(),
      request,
      options,
      this.#scheduler.nowUnixMs(),
    )
    if (!evaluation.allowed)
      throw new Error(evaluation.reasons[0] ?? "Motor test request is not currently allowed.")
    if (options.replaceRunningTest && this.hasActiveTest()) this.#requireSameOutputs(request, evaluation)
    return evaluation
  }

  /** Several motors that turn together are changed together, or stopped first. */
  #requireSameOutputs(request: MotorTestRequest, { selectedOutputs }: MotorTestEvaluation): void {
    if (!request.outputChannels && !this.#state.simultaneousOutputs) return
    const active = this.#state.activeOutputChannels ?? []
    const wanted = request.runAllOutputsSimultaneous
      ? selectedOutputs.map(({ channelNumber }) => channelNumber)
      : [request.outputChannel]
    if (active.length !== wanted.length || !wanted.every(channel => active.some(each => each === channel)))
      throw new Error("Stop the current test before changing selected outputs.")
  }

  #openTurn(): IsCurrent {
    this.clearCompletionTimer()
    return this.#turns.begin()
  }

  #resolveSteps({ outputs }: MotorTestPlan): readonly Step[] {
    const { frameClass, frameType } = readFrame(this.#host.getSnapshot())
    return outputs.map(output => ({
      output,
      ...resolveMotorTestSequence(frameClass, frameType, output.motorNumber ?? 0),
    }))
  }

  #warnOfUnmapped({ mode }: MotorTestPlan, steps: readonly Step[]): void {
    const motors = steps.filter(({ mapped }) => !mapped).map(({ output }) => output.motorNumber ?? 0)
    if (motors.length === 0) return
    const frame = readFrame(this.#host.getSnapshot())
    this.#host.appendStatusEntry("warning", describeUnmapped(mode, frame, motors))
  }

  /** False when something else has begun meanwhile. */
  async #start(step: Step, plan: MotorTestPlan, isCurrent: IsCurrent): Promise<boolean> {
    await this.#send(step.sequence, plan.throttlePercent, plan.durationSeconds)
    if (isCurrent()) return true
    // It turns although nobody wants it any more, unless a newer test has taken the motor over.
    const isTakenOver = this.#isRunWanted() && this.#turning.includes(step.sequence)
    if (!isTakenOver) await this.#abort([step.sequence])
    return false
  }

  async #failStart(error: unknown, isCurrent: IsCurrent): Promise<void> {
    if (!isCurrent()) return
    await this.#abort(this.#turning)
    if (!isCurrent()) return
    this.#enterFailed(errorText(error, UNKNOWN_ERROR))
    this.#host.emit()
    throw error
  }

  async #continueSweep(steps: readonly Step[], plan: MotorTestPlan, isCurrent: IsCurrent): Promise<void> {
    const windowMs = plan.durationSeconds * 1000
    const isOver = () => !isCurrent() || this.#state.status !== "running"
    for (const [index, step] of steps.entries()) {
      if (index === 0) continue
      await this.#wait(windowMs)
      if (isOver()) return
      this.#show({ activeOutputChannels: [] })
      await this.#wait(SEQUENCE_GAP_MS)
      if (isOver()) return

      this.#completion?.cancel()
      this.#turning = []
      this.#showStarting(plan, step)
      try {
        if (!(await this.#start(step, plan, isCurrent))) return
      } catch (error) {
        return await this.#failSweep(step, error, isCurrent)
      }
      const level = `at ${plan.throttlePercent}% for ${formatSeconds(plan.durationSeconds)} seconds per motor`
      const place = `(${index + 1} of ${steps.length})`
      this.#show({ summary: `Motor test running on ${outputLabel(step.output)} ${place} ${level}.` })
      this.#scheduleCompletion(plan, steps.length - index)
    }
  }

  async #failSweep({ output, sequence }: Step, error: unknown, isCurrent: IsCurrent): Promise<void> {
    if (!isCurrent()) return
    await this.#abort([sequence])
    if (!isCurrent()) return
    const text = `Motor test sweep stopped at M${output.motorNumber}: ${errorText(error, UNKNOWN_ERROR)}`
    this.#enterFailed(text)
    this.#host.appendStatusEntry("error", text)
    this.#host.emit()
  }

  async #abortLeftOut(sequences: readonly number[]): Promise<void> {
    if (await this.#abort(sequences)) return
    this.#reportUnansweredStop()
    this.#host.emit()
  }

  /** All stops leave at once. True when the vehicle has accepted as many as were sent. */
  async #abort(sequences: readonly number[]): Promise<boolean> {
    const answers = await Promise.allSettled(
      sequences.map(sequence => this.#send(sequence, 0, 0, { requireFinalAck: true })),
    )
    return answers.every(({ status }) => status === "fulfilled")
  }

  async #send(
    sequence: number,
    throttlePercent: number,
    durationSeconds: number,
    options: CommandOptions = {},
  ): Promise<void> {
    await this.#host.sendCommand(
      MAV_CMD.DO_MOTOR_TEST,
      [
        sequence,
        MOTOR_TEST_THROTTLE_TYPE.PERCENT,
        throttlePercent,
        durationSeconds,
        1,
        MOTOR_TEST_ORDER.DEFAULT,
        0,
      ],
      // The answer to a start must not pass for the answer to the stop that follows it.
      { ...options, waitForAck: true, ownAck: true },
    )
  }

  #reportUnansweredStop(): void {
    this.#host.appendStatusEntry(
      "error",
      "Motor test stop sent but not acknowledged; the autopilot per-motor timeout still applies.",
    )
  }

  // ---- The published state

  #enterRequested(request: MotorTestRequest, evaluation: MotorTestEvaluation, plan: MotorTestPlan): void {
    const nowMs = this.#scheduler.nowUnixMs()
    this.#state = {
      status: "requested",
      summary: describeQueued(plan),
      instructions: motorTestInstructions(request, evaluation.selectedOutput, evaluation.selectedOutputs),
      activeOutputChannels: [],
      allOutputsSelected: plan.mode !== "single",
      simultaneousOutputs: plan.mode === "simultaneous",
      ...(plan.mode === "single" && selectedMotor(plan.outputs[0])),
      selectedOutputCount: plan.outputs.length,
      throttlePercent: plan.throttlePercent,
      durationSeconds: plan.durationSeconds,
      startedAtMs: nowMs,
      updatedAtMs: nowMs,
    }
    this.#host.emit()
  }

  /** The motor counts as turning from before its command leaves. */
  #showStarting({ mode }: MotorTestPlan, { output, sequence }: Step): void {
    const isOneOfMany = mode === "simultaneous"
    if (!this.#turning.includes(sequence)) this.#turning = [...this.#turning, sequence]
    const others = isOneOfMany ? (this.#state.activeOutputChannels ?? []) : []
    this.#show({
      activeOutputChannels: [...others, output.channelNumber],
      ...(!isOneOfMany && selectedMotor(output)),
    })
  }

  #enterRunning(plan: MotorTestPlan): void {
    this.#state = { ...this.#state, status: "running" }
    this.#host.appendStatusEntry("warning", describeStarted(plan))
    this.#show({ summary: describeRunning(plan) })
    this.#scheduleCompletion(plan, plan.mode === "sequence" ? plan.outputs.length : 1)
  }

  #enterFailed(summary: string): void {
    this.#end("failed", summary)
  }

  #end(status: "failed" | "succeeded", summary: string): void {
    this.clearCompletionTimer()
    this.#turning = []
    const nowMs = this.#scheduler.nowUnixMs()
    this.#state = {
      ...this.#state,
      status,
      summary,
      activeOutputChannels: [],
      updatedAtMs: nowMs,
      completedAtMs: nowMs,
    }
  }

  #show(changes: Partial<MotorTestState>): void {
    this.#state = { ...this.#state, ...changes, updatedAtMs: this.#scheduler.nowUnixMs() }
    this.#host.emit()
  }

  #scheduleCompletion(plan: MotorTestPlan, motorsLeft: number): void {
    this.#completion?.cancel()
    const windowMs = motorsLeft * plan.durationSeconds * 1000 + (motorsLeft - 1) * SEQUENCE_GAP_MS
    this.#completion = this.#scheduler.schedule(() => {
      if (this.#state.status !== "running") return
      const { summary, line } = describeElapsed(plan)
      this.#end("succeeded", summary)
      this.#host.appendStatusEntry("info", line)
      this.#host.emit()
    }, windowMs + COMPLETION_GRACE_MS)
  }

  #wait(ms: number): Promise<void> {
    return new Promise(resolve => {
      this.#pause = this.#scheduler.schedule(resolve, ms)
    })
  }
}

function makePlan(request: MotorTestRequest, evaluation: MotorTestEvaluation): MotorTestPlan {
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

function selectedMotor(
  output: OutputAssignment | undefined,
): Pick<MotorTestState, "selectedOutputChannel" | "selectedMotorNumber"> {
  return {
    ...(output && { selectedOutputChannel: output.channelNumber }),
    ...(output?.motorNumber !== undefined && { selectedMotorNumber: output.motorNumber }),
  }
}

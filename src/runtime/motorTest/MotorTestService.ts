// Spins motors on the bench: one, all in turn, or several at once. The vehicle stops each motor by itself after
// its time; a stop on request comes sooner. Much may happen while an answer is awaited: every run and every stop
// makes the waits before it worthless, and whatever wakes up too late ends without touching the state.

import { errorText } from "../../basics/errorText"
import { type IsCurrent, Turns } from "../../basics/Turns"
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import type { AppendStatusEntry, SendCommand } from "../../contracts/services"
import type { MotorTestState, RuntimeSnapshot } from "../../contracts/vehicle"
import { withReason } from "../commands/CommandRefusal"
import type { OutputAssignment } from "../outputs/outputMapping"
import { driveMotor } from "./motorCommands"
import { resolveMotorTestSequence } from "./motorTestOrder"
import {
  evaluateMotorTestRequest,
  type MotorTestEvaluation,
  type MotorTestOptions,
  type MotorTestRequest,
  readFrame,
} from "./motorTestPolicy"
import {
  endedState,
  IDLE_MOTOR_TEST,
  isActive,
  makePlan,
  requestedState,
  withStartedMotor,
} from "./motorTestStates"
import {
  describeElapsed,
  describeRunning,
  describeStarted,
  describeSweep,
  describeUnmapped,
  type MotorTestPlan,
  STOP_ACKNOWLEDGED,
  STOP_UNANSWERED,
} from "./motorTestTexts"
import type { TurningMotors } from "./TurningMotors"

const SEQUENCE_GAP_MS = 500
const COMPLETION_GRACE_MS = 250
const UNKNOWN_ERROR = "Unknown motor test error."

export type MotorTestServiceHost = {
  readonly getSnapshot: () => RuntimeSnapshot
  readonly sendCommand: SendCommand
  readonly appendStatusEntry: AppendStatusEntry
  readonly emit: () => void
  readonly turningMotors: TurningMotors
}

export type MotorTestStopResult = {
  readonly sent: boolean
  /** The vehicle has accepted every stop. */
  readonly acknowledged: boolean
}

/** A motor to start, and how the command names it. */
type Step = { readonly output: OutputAssignment; readonly sequence: number; readonly mapped: boolean }

export class MotorTestService {
  readonly #host: MotorTestServiceHost
  readonly #scheduler: Scheduler
  readonly #turns = new Turns()
  readonly #stopFollowing: () => void
  #state: MotorTestState = IDLE_MOTOR_TEST
  /** Whether the newest run is still wanted. */
  #isRunWanted: IsCurrent = () => false
  #isStopping = false
  #completionTimer: Cancellable | undefined
  #pause: Cancellable | undefined

  constructor(host: MotorTestServiceHost, scheduler: Scheduler) {
    this.#host = host
    this.#scheduler = scheduler
    this.#stopFollowing = this.#turning.subscribe(host.emit)
  }

  getState(): MotorTestState {
    return this.#turning.isStopOverdue ? { ...this.#state, stopOverdue: true } : this.#state
  }

  hasActiveTest(): boolean {
    return isActive(this.#state)
  }

  /** Completes once the motors turn; of a sequence, the first. */
  async run(request: MotorTestRequest, options: MotorTestOptions = {}): Promise<void> {
    const evaluation = this.#judge(request, options)
    const plan = makePlan(request, evaluation)
    const isReplacing = this.hasActiveTest()
    const isCurrent = this.#beginTurn()
    this.#isRunWanted = isCurrent

    const steps = this.#resolveSteps(plan)
    const next = plan.mode === "sequence" ? steps.slice(0, 1) : steps
    // What turns already and has no place in this test would go on without the user.
    const leftTurning = this.#turning.places.some(
      place => !isReplacing || !next.some(({ sequence }) => sequence === place),
    )
    this.#show(requestedState(request, evaluation, plan, this.#nowMs()))

    // Of a simultaneous test the warning tells what was sent, so it comes afterwards.
    if (plan.mode !== "simultaneous") this.#warnOfUnmapped(plan, steps)
    try {
      // An answer names no motor. So the stop is answered before the next start leaves.
      if ((leftTurning || this.#turning.isStopping) && !(await this.#stopMotors()))
        throw new Error(STOP_UNANSWERED.line)
      if (!isCurrent()) return
      for (const step of next) if (!(await this.#start(step, plan, isCurrent))) return
    } catch (error) {
      await this.#fail(error, isCurrent)
      return
    }
    if (plan.mode === "simultaneous") this.#warnOfUnmapped(plan, steps)
    this.#host.appendStatusEntry("warning", describeStarted(plan))
    this.#show({ ...this.#state, status: "running", summary: describeRunning(plan) })
    this.#scheduleCompletion(plan, steps)
    if (plan.mode === "sequence") void this.#continueSweep(steps, plan, isCurrent)
  }

  /** A stop that is not acknowledged goes on by itself (see TurningMotors). */
  async stop(): Promise<MotorTestStopResult> {
    if (!this.hasActiveTest() && this.#turning.places.length === 0) return { sent: false, acknowledged: true }
    const isCurrent = this.#beginTurn()
    this.#isStopping = true
    const acknowledged = await this.#stopMotors()
    if (!isCurrent()) return { sent: true, acknowledged }
    this.#isStopping = false
    const { summary, line } = acknowledged ? STOP_ACKNOWLEDGED : STOP_UNANSWERED
    this.#host.appendStatusEntry(acknowledged ? "warning" : "error", line)
    this.#end("failed", summary)
    return { sent: true, acknowledged }
  }

  /** The link is gone or new, or another vehicle answers. Motors that were left turning hear their stop once one does. */
  reset(): void {
    this.#beginTurn()
    this.#isStopping = false
    this.#state = IDLE_MOTOR_TEST
    if (this.#turning.places.length > 0) void this.#turning.keepStopping(this.#host.sendCommand)
  }

  shutdown(): void {
    this.clearCompletionTimer()
    this.#stopFollowing()
  }

  /** Ends every timer, so that no further motor is started. */
  clearCompletionTimer(): void {
    this.#completionTimer?.cancel()
    this.#pause?.cancel()
  }

  // ---- Before a test

  #judge(request: MotorTestRequest, options: MotorTestOptions): MotorTestEvaluation {
    // A slider that still moves must not start again what the user has just stopped.
    if (this.#isStopping) throw new Error("A motor test is already in progress.")
    const snapshot = this.#host.getSnapshot()
    const evaluation = evaluateMotorTestRequest(snapshot, request, options, this.#nowMs())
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

  // ---- While motors turn

  /** False when something else has begun meanwhile. */
  async #start(step: Step, plan: MotorTestPlan, isCurrent: IsCurrent): Promise<boolean> {
    const { output, sequence } = step
    const { throttlePercent, durationSeconds } = plan
    this.#turning.started(sequence, durationSeconds)
    this.#show(withStartedMotor(this.#state, plan, output, this.#nowMs()))
    await driveMotor(this.#host.sendCommand, sequence, throttlePercent, durationSeconds)
    if (isCurrent()) return true
    // It turns although nobody wants it any more. A newer test has taken it over, or stopped it by now.
    if (!this.#isRunWanted()) {
      this.#turning.started(sequence, durationSeconds)
      await this.#stopMotors()
    }
    return false
  }

  async #continueSweep(steps: readonly Step[], plan: MotorTestPlan, isCurrent: IsCurrent): Promise<void> {
    const isOver = () => !isCurrent() || this.#state.status !== "running"
    for (const [index, step] of steps.entries()) {
      if (index === 0) continue
      await this.#wait(plan.durationSeconds * 1000)
      if (isOver()) return
      this.#show({ ...this.#state, activeOutputChannels: [] })
      await this.#wait(SEQUENCE_GAP_MS)
      if (isOver()) return

      this.#completionTimer?.cancel()
      this.#turning.stopped()
      try {
        if (!(await this.#start(step, plan, isCurrent))) return
      } catch (error) {
        await this.#failSweep(step, error, isCurrent)
        return
      }
      this.#show({ ...this.#state, summary: describeSweep(plan, index) })
      this.#scheduleCompletion(plan, steps.slice(index))
    }
  }

  #stopMotors(): Promise<boolean> {
    return this.#turning.stop(this.#host.sendCommand)
  }

  #scheduleCompletion(plan: MotorTestPlan, left: readonly Step[]): void {
    this.#completionTimer?.cancel()
    const motorsLeft = plan.mode === "sequence" ? left.length : 1
    const windowMs = motorsLeft * plan.durationSeconds * 1000 + (motorsLeft - 1) * SEQUENCE_GAP_MS
    this.#completionTimer = this.#scheduler.schedule(() => {
      if (this.#state.status !== "running") return
      this.#turning.stopped()
      const { summary, line } = describeElapsed(plan)
      this.#host.appendStatusEntry("info", line)
      this.#end("succeeded", summary)
    }, windowMs + COMPLETION_GRACE_MS)
  }

  // ---- Ends

  async #fail(error: unknown, isCurrent: IsCurrent): Promise<void> {
    if (!isCurrent()) return
    if (!this.#turning.isStopOverdue) await this.#stopMotors()
    const failure = await withReason(error)
    if (!isCurrent()) return
    this.#end("failed", errorText(failure, UNKNOWN_ERROR))
    throw failure
  }

  /** Nobody waits for a sweep, so its failure is told in a status line. */
  async #failSweep(step: Step, error: unknown, isCurrent: IsCurrent): Promise<void> {
    if (!isCurrent()) return
    await this.#stopMotors()
    const failure = await withReason(error)
    if (!isCurrent()) return
    const text = `Motor test sweep stopped at M${step.output.motorNumber}: ${errorText(failure, UNKNOWN_ERROR)}`
    this.#host.appendStatusEntry("error", text)
    this.#end("failed", text)
  }

  #end(status: "failed" | "succeeded", summary: string): void {
    this.clearCompletionTimer()
    this.#show(endedState(this.#state, status, summary, this.#nowMs()))
  }

  get #turning(): TurningMotors {
    return this.#host.turningMotors
  }

  #show(state: MotorTestState): void {
    this.#state = { ...state, updatedAtMs: this.#nowMs() }
    this.#host.emit()
  }

  #beginTurn(): IsCurrent {
    this.clearCompletionTimer()
    return this.#turns.begin()
  }

  #wait(ms: number): Promise<void> {
    return new Promise(resolve => {
      this.#pause = this.#scheduler.schedule(resolve, ms)
    })
  }

  #nowMs(): number {
    return this.#scheduler.nowMs()
  }
}

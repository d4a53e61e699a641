// The half of the motor controller that spins motors: the wizard, the direct tests and the measurement of the idle
// throttle. Only one of them runs at a time, and only while the user says that the propellers are off. That word is
// taken back, and the motors are stopped, when the user leaves or the vehicle falls silent. What may be turning is known
// to the runtime alone: it repeats a stop that gets no answer, and stops the motors by itself when the link is closed.

import { sleepOn } from "../../basics/deadlines"
import { errorText } from "../../basics/errorText"
import type { IsCurrent } from "../../basics/Turns"
import type { Held, WriteReview } from "../../contracts/pages"
import type { Scheduler } from "../../contracts/Scheduler"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { hasNoMotorTest, refuse } from "../../editing/guards"
import type { TurnEnd } from "../../editing/VehicleController"
import type { RestartVehicle } from "../../editing/VehicleRestart"
import {
  type MotorTestOptions,
  type MotorTestRequest,
  motorTestBlockingReasons,
} from "../../runtime/motorTest/motorTestPolicy"
import { type LiveMotors, readLiveMotors } from "./liveOutputs"
import { MotorSettingsController } from "./MotorSettingsController"
import { planChanges } from "./motorPlans"
import { outputOfMotor, readMotorSetup } from "./motorSetup"
import { describeMotors, type MotorMixingSnapshot, testLimits } from "./motorSnapshot"
import {
  BENCH_GUARD,
  FRESH_STATE,
  type MotorState,
  mayBeTurning,
  NO_ACTIVITY,
  type SpinArmMeasurement,
  testGuard,
  wizardGuard,
} from "./motorState"
import {
  checkThrottle,
  currentOutput,
  type MotorOrderWizard,
  newWizard,
  type WizardKind,
  withAnswer,
  wizardValues,
} from "./orderWizard"

/**
 * Every spin here takes the same route: a guard is passed, `#permit` answers with a function that
 * starts the motors, and a turn from `actions` marks who is in charge. Work that goes on after an
 * `await` asks for that turn again before it touches the state, so whatever began last wins. The
 * wizard spins one output and asks, the measurement climbs percent by percent, and a direct test
 * runs until `observe` sees it end. `#halt` clears all three at once. Nothing is written here:
 * wizard and measurement hand their values to the inherited `review`.
 */
export type TestMode = "all" | "sequence" | "single"

/**
 * Serves twice: as the duration sent with the spin, and as the wait in `#endSpin` before the stop
 * is sent.
 */
export const WIZARD_SPIN_SECONDS = 2
/**
 * One wait for each percent, the one at 0 included. Up to 20 % that makes 21 waits, or 42 s, plus
 * the time that the answers take.
 */
const MEASUREMENT_STEP_MS = 2000
/** Longer than a step, so that the motors never stand still between two. */
const MEASUREMENT_SPIN_SECONDS = 3
/**
 * The measurement stops sooner when the vehicle's own maximum for MOT_SPIN_ARM is lower.
 */
const MEASUREMENT_LIMIT_PERCENT = 20
const SPIN_MIN_MARGIN_PERCENT = 2
const DISARM_POLL_MS = 100
/**
 * With 100 ms between polls this waits at most 6 s for the vehicle to disarm. After that the
 * recording goes on, and the guard in `review` has the say.
 */
const DISARM_POLLS = 60

/**
 * More than a text: `acknowledge` clears the error only when it equals this one, and `onTurnEnded`
 * looks for it at the start of the error. Set it through this constant, or both lose track of it.
 */
const LINK_DOWN = "连接中断，请重新确认桨叶已移除。"
const NOTHING_SAID = { error: "", note: "" }

const wordsOf = (failure: unknown): string => errorText(failure, "电机测试失败。")

export class MotorMixingController extends MotorSettingsController<MotorMixingSnapshot> {
  readonly #scheduler: Scheduler
  /**
   * The value from the last snapshot. `observe` needs it to notice the moment at which an overdue
   * stop is settled.
   */
  #wasStopOverdue = false

  constructor(scheduler: Scheduler, restart: RestartVehicle) {
    super(restart)
    this.#scheduler = scheduler
  }

  /**
   * An arrow function, so that it keeps `this` when it is handed on by itself. Each call reads
   * anew, with the scheduler's clock deciding what is still fresh.
   */
  readonly liveMotors = (): LiveMotors => readLiveMotors(this.vehicle, this.#scheduler.nowMs())

  /**
   * The guard comes before both records, the runtime's and the state's, so a refusal leaves the
   * two unchanged. Confirming removes only the message about the lost link; any other error stays.
   */
  acknowledge(removed = true): void {
    if (removed) {
      this.pass(BENCH_GUARD).runtime.propellers?.confirmed()
      this.update({ acknowledged: true, ...(this.state.error === LINK_DOWN && NOTHING_SAID) })
    } else this.#withdraw()
  }

  /**
   * Doesn't wait for the stop that it may start. Who needs the answer calls `stop` or uses `held`.
   */
  leave(): void {
    this.#withdraw()
  }

  stop(): Promise<void> {
    return this.#halt({})
  }

  /** The motors stop first, and the window waits for the answer. TurningMotors knows whether it came. */
  held(): Held {
    return mayBeTurning(this.state, this.vehicle) ? { release: () => this.stop() } : {}
  }

  // ---- The wizard

  /** Throws at once what speaks against the wizard. The promise tells of the first spin. */
  beginAutomatic(kind: WizardKind, throttle: number): Promise<void> {
    if (this.state.wizard) throw new Error("助手已启动。")
    this.pass(wizardGuard(this.state))
    const wizard = newWizard(this.setup, kind, throttle)
    // The wizard enters the state before the first spin, so a start that fails has to take it out
    // again; `#spin` does so.
    this.update({ ...NOTHING_SAID, wizard })
    return this.#spin(wizard)
  }

  /**
   * The answer is checked against the parameters from the wizard's start, since it would mean
   * something else if the outputs had been reassigned. The phase "ready" asks for another spin;
   * with any other phase no motor is started.
   */
  async answerAndContinue(answer: number | boolean): Promise<void> {
    const { wizard } = this.state
    if (wizard?.phase !== "answer") throw new Error("请等待电机停止。")
    this.#requireUnchanged(wizard, "参数已变化，请重启助手。")
    const next = withAnswer(this.setup, wizard, answer)
    this.update({ wizard: next })
    if (next.phase === "ready") await this.#spin(next)
  }

  async retryWizard(): Promise<void> {
    const { wizard } = this.state
    if (wizard?.phase !== "answer") throw new Error("请等待当前电机停止后重试。")
    // `#spin` makes the same check, but there a refusal ends the wizard. Made here first, it
    // leaves the wizard as it is, and the user can try again.
    this.#checkWizard(wizard)
    await this.#spin(wizard)
  }

  /** Without a plan when all is as it should be. */
  reviewWizard(): WriteReview {
    const { wizard } = this.state
    if (wizard?.phase !== "review") throw new Error("请完成助手。")
    this.#requireUnchanged(wizard, "配置已变化。")
    const values = wizardValues(this.setup, wizard)
    // `review` throws on an empty plan, so the case without changes must end here. With changes
    // the wizard stays in the state until `apply` has written them all.
    if (planChanges(this.setup, values).length > 0) return this.review(values)
    this.update({ wizard: undefined, note: "检查完成，顺序与转向无需修改。" })
    return { token: "", plan: [] }
  }

  #checkWizard(wizard: MotorOrderWizard): void {
    this.pass(wizardGuard(this.state))
    this.#requireUnchanged(wizard, "配置已变化，请重启助手。")
  }

  /** Completes once the motor turns. Any failure ends the wizard. */
  async #spin(wizard: MotorOrderWizard): Promise<void> {
    // Taking the turn first cancels the wait of an earlier `#endSpin`, which would otherwise stop
    // the new spin.
    const isWanted = this.actions.begin()
    try {
      this.#checkWizard(wizard)
      const start = this.#permit({
        outputChannel: currentOutput(this.setup, wizard),
        throttlePercent: wizard.throttle,
        durationSeconds: WIZARD_SPIN_SECONDS,
      })
      // Set before the command goes out, so that answers and retries are refused while it is under
      // way.
      this.update({ wizard: { ...wizard, phase: "spinning" } })
      await start()
    } catch (failure) {
      // After a later action the state belongs to that action and is left alone. The caller still
      // gets the failure.
      if (isWanted()) this.update({ wizard: undefined, error: wordsOf(failure) })
      throw failure
    }
    // Not awaited: the caller learns that the motor turns, while the wait and the stop go on
    // behind it.
    void this.#endSpin(wizard, isWanted)
  }

  /**
   * The vehicle gets the same duration, yet a stop is sent as well, and the question is put only
   * when that stop is confirmed. The turn is checked after each wait, because the user may have
   * stopped or left meanwhile.
   */
  async #endSpin(wizard: MotorOrderWizard, isWanted: IsCurrent): Promise<void> {
    await sleepOn(this.#scheduler, WIZARD_SPIN_SECONDS * 1000)
    if (!isWanted()) return
    const isStopped = await this.#stopMotors()
    if (!isWanted()) return
    if (isStopped) this.update({ wizard: { ...wizard, phase: "answer" } })
    else this.update({ wizard: undefined, error: "停止未获确认，请检查电机。" })
  }

  // ---- Direct tests

  /** Completes once the motors turn; of a sequence, the first. */
  async startTest(
    mode: TestMode,
    throttlePercent: number,
    durationSeconds: number,
    motor?: number,
  ): Promise<void> {
    this.pass(testGuard(this.state))
    checkThrottle(throttlePercent)
    const { minimum, maximum } = testLimits(this.expert)
    // Written as a negated range so that NaN is refused too: it fails both comparisons.
    if (!(durationSeconds >= minimum && durationSeconds <= maximum))
      throw new Error(`时间须为 ${minimum}–${maximum} 秒。`)
    // Asked before a turn is taken, so a refused test cancels nothing that is under way.
    const start = this.#permit(
      { ...this.#testSelection(mode, motor), throttlePercent, durationSeconds },
      { expertMode: this.expert, allowMappedMotorSequence: true },
    )
    const isWanted = this.actions.begin()
    // Called before `directTest` is set, because `observe` drops that flag whenever a snapshot
    // shows no motor test.
    const starting = start()
    this.update({ ...NOTHING_SAID, pending: undefined, directTest: true })
    try {
      await starting
    } catch (failure) {
      if (isWanted()) this.update({ directTest: false, error: wordsOf(failure) })
      throw failure
    }
  }

  #testSelection(mode: TestMode, motor: number | undefined): MotorTestRequest {
    if (mode === "all") return { runAllOutputsSimultaneous: true }
    if (mode === "sequence") return { runAllOutputs: true }
    const outputChannel = outputOfMotor(this.setup, motor)
    if (outputChannel === undefined) throw new Error("请选择已分配的电机。")
    return { outputChannel }
  }

  // ---- The idle throttle

  async startSpinMeasurement(motors: readonly number[]): Promise<void> {
    const setup = readMotorSetup(this.pass(testGuard(this.state)).vehicle)
    const outputChannels = motors.flatMap(motor => outputOfMotor(setup, motor) ?? [])
    // Catches three cases at once: no motor, a motor without an output, and two motors with the
    // same output. Of motors 1, 2 and 3 with 3 unassigned, two outputs remain for three motors,
    // and the measurement is refused.
    if (motors.length === 0 || new Set(outputChannels).size !== motors.length)
      throw new Error("请勾选已分配的电机。")
    // The parameter is a fraction, the measurement counts in whole percent. A maximum of 0.125
    // gives 12; when none is known, 1 gives 100 and the limit of 20 applies.
    const highest = Math.floor((setup.field("MOT_SPIN_ARM").meta?.maximum ?? 1) * 100)
    const measurement: SpinArmMeasurement = {
      motors,
      outputChannels,
      percent: 0,
      phase: "sending",
      baseline: setup.fingerprint,
      maximum: Math.min(MEASUREMENT_LIMIT_PERCENT, highest),
    }
    // A trial only: the start function is dropped. It refuses a hopeless measurement before the
    // state changes, and every later step asks again.
    this.#permit(stepRequest(measurement, 1), { allowMappedMotorSequence: true })

    const isWanted = this.actions.begin()
    this.update({ ...NOTHING_SAID, pending: undefined, measurement })
    // Ends whatever may still turn, so that the climb begins from a confirmed standstill.
    const isStopped = await this.#stopMotors()
    if (!isWanted()) return
    // Throws, so the climb below is never started without a confirmed stop.
    if (!isStopped) this.#failMeasurement("停止未获确认，不能开始测量。")
    void this.#raiseThrottle(measurement, isWanted)
  }

  /** Stops the motors and proposes the values. Nothing is written before `apply`. */
  async recordSpinMeasurement(): Promise<WriteReview> {
    const { measurement } = this.state
    // At 0 no motor has been started yet, and in the phase "sending" the next percent isn't
    // confirmed. Only while "running" does `percent` tell what the motors were given.
    if (measurement?.phase !== "running" || measurement.percent === 0)
      throw new Error("请等待电机开始转动后记录。")
    const { percent, baseline } = measurement
    // Ends the climb: `#raiseThrottle` finds its turn gone after its present wait and sends no
    // further step.
    const isWanted = this.actions.begin()
    this.update({ measurement: { ...measurement, phase: "stopping" } })

    const isStopped = await this.#stopMotors()
    // A confirmed stop doesn't mean that the vehicle reports itself disarmed yet, so this waits
    // for it. Losing the turn ends the wait early.
    for (let poll = 0; isStopped && poll < DISARM_POLLS && isWanted() && this.vehicle?.vehicle?.armed; poll++)
      await sleepOn(this.#scheduler, DISARM_POLL_MS)
    if (!isWanted()) throw new Error("测量已取消。")
    if (!isStopped) this.#failMeasurement("停止未获确认，未生成写入方案。")
    if (baseline !== this.setup.fingerprint) this.#failMeasurement("参数已变化，请重新测量。")

    this.update({ measurement: undefined, note: `已记录 ${percent}%，电机已停止。` })
    try {
      // A record at 7 % proposes 0.07 for MOT_SPIN_ARM and 0.09 for MOT_SPIN_MIN.
      return this.review({
        MOT_SPIN_ARM: percent / 100,
        MOT_SPIN_MIN: (percent + SPIN_MIN_MARGIN_PERCENT) / 100,
      })
    } catch (failure) {
      this.#failMeasurement(wordsOf(failure))
    }
  }

  /**
   * `percent` is the throttle already confirmed; the request is for one more. With a maximum of 3
   * it waits at 0, then asks for 1, 2 and 3, holds each for a step, and halts after the last. It
   * runs unobserved, so failures are told through the state and not thrown.
   */
  async #raiseThrottle(measurement: SpinArmMeasurement, isWanted: IsCurrent): Promise<void> {
    try {
      for (let percent = 0; isWanted(); percent++) {
        this.update({ measurement: { ...measurement, percent, phase: "running" } })
        await sleepOn(this.#scheduler, MEASUREMENT_STEP_MS)
        if (!isWanted()) return
        if (percent >= measurement.maximum)
          return await this.#halt({
            note: `达到测量上限 ${measurement.maximum}%，已停止；未记录或写入参数。`,
          })
        this.pass(BENCH_GUARD)
        this.#requireUnchanged(measurement, "确认或配置已变化，请重新测量。")
        // The former step still turns when the next is sent, 3 s of spin against a step of 2 s, so
        // the request must be allowed to replace it.
        const options = { allowMappedMotorSequence: true, replaceRunningTest: true }
        const start = this.#permit(stepRequest(measurement, percent + 1), options)
        this.update({ measurement: { ...measurement, percent, phase: "sending" } })
        await start()
      }
    } catch (failure) {
      if (isWanted()) await this.#halt({ error: wordsOf(failure) })
    }
  }

  #failMeasurement(error: string): never {
    this.update({ measurement: undefined, error })
    throw new Error(error)
  }

  // ---- Starting and stopping

  /** Throws what speaks against a test. Otherwise answers what starts it. */
  #permit(request: MotorTestRequest, options: MotorTestOptions = {}): () => Promise<void> {
    const { runtime, vehicle } = this.pass(BENCH_GUARD)
    const { acknowledged } = this.state
    const confirmation = { propsRemoved: acknowledged, testAreaClear: acknowledged }
    refuse(motorTestBlockingReasons(vehicle, request, confirmation, options, this.#scheduler.nowMs())[0])
    return () => runtime.runMotorTest(request, options)
  }

  /** False when motors may still turn. */
  async #stopMotors(): Promise<boolean> {
    // Without a runtime there is nobody to ask, and callers go on as after a confirmed stop.
    return (await this.runtime?.stopMotorTest())?.acknowledged ?? true
  }

  /** Ends whatever runs. The error is told at once, the note only when the vehicle has confirmed the stop in time. */
  async #halt({ error = "", note = "已停止。" }): Promise<void> {
    const isCurrent = this.joinTurn()
    this.actions.begin()
    // Sent before the state changes and before anything is awaited, so that nothing delays the
    // stop.
    const stopping = this.#stopMotors()
    // An empty error is left out, so an earlier message stays visible.
    this.update({ ...NO_ACTIVITY, ...(error && { error }) })
    const isStopped = await stopping
    // Without a confirmation the note is cleared. `observe` fills it in once an overdue stop is
    // settled.
    if (isCurrent()) this.update({ note: isStopped ? note : "" })
  }

  #withdraw(error = ""): void {
    this.actions.begin()
    this.runtime?.propellers?.forget()
    // Must come before the update below. `#halt` runs up to its first `await` at once, so the stop
    // has been requested by the time the confirmation is gone. A wizard that waits for an answer
    // is ended too, though its motor stands still.
    if (this.state.wizard || mayBeTurning(this.state, this.vehicle)) void this.#halt({ error })
    this.update({ acknowledged: false, pending: undefined, ...(error && { error }) })
  }

  #requireUnchanged({ baseline }: { readonly baseline: string }, refusal: string): void {
    if (baseline !== this.setup.fingerprint) throw new Error(refusal)
  }

  // ---- Following the vehicle

  protected override observe(vehicle: RuntimeSnapshot): void {
    const { measurement, directTest } = this.state
    const { status, summary, stopOverdue = false } = vehicle.motorTest
    const hasFailed = status === "failed"
    if (this.#wasStopOverdue && !stopOverdue) this.update({ note: "已停止。" })
    this.#wasStopOverdue = stopOverdue
    if (measurement) {
      // A failure counts only while a step is running. While one is being sent, the awaited start
      // reports it, and at 0 the status may still be that of an earlier test.
      const hasStalled = measurement.phase === "running" && measurement.percent > 0 && hasFailed
      if (hasStalled || measurement.baseline !== readMotorSetup(vehicle).fingerprint)
        void this.#halt({ error: "测量已停止：飞控状态或配置发生变化。" })
    }
    // Covers both ends of a direct test. A failed one shows the vehicle's own summary as the
    // error.
    if (directTest && hasNoMotorTest(vehicle))
      this.update({ directTest: false, ...(hasFailed ? { error: summary } : { note: "测试已结束。" }) })
  }

  /** Behind a silent link the battery may be changed, and the propellers put on. */
  protected override onLinkDown(): void {
    if (this.state.acknowledged) this.#withdraw(LINK_DOWN)
  }

  /**
   * Beginning a turn voids all waits of the old vehicle. The new state is unconfirmed, and the
   * user is told so only if there was a confirmation, or if the message was already showing. After
   * "detached" no message remains.
   */
  protected override onTurnEnded(why: TurnEnd): MotorState {
    this.actions.begin()
    this.#wasStopOverdue = false
    const { acknowledged, error } = this.state
    const mustAskAgain = why !== "detached" && (acknowledged || error.startsWith(LINK_DOWN))
    return { ...FRESH_STATE, error: mustAskAgain ? LINK_DOWN : "" }
  }

  protected override watched({ motorTest }: RuntimeSnapshot): readonly unknown[] {
    // Joined into a string, so that lists with the same channels compare as equal.
    return [motorTest.status, motorTest.stopOverdue, motorTest.activeOutputChannels?.join()]
  }

  protected describe(vehicle: RuntimeSnapshot | undefined): MotorMixingSnapshot {
    return describeMotors(vehicle, this.state, this.expert)
  }
}

/**
 * One motor is addressed by its output, several as a simultaneous run limited to the list: [3]
 * gives `outputChannel` 3, [1, 2] gives both at once. The default 0 is for the type alone, since
 * `startSpinMeasurement` refuses an empty list.
 */
function stepRequest({ outputChannels }: SpinArmMeasurement, throttlePercent: number): MotorTestRequest {
  const [outputChannel = 0, ...others] = outputChannels
  const selection =
    others.length > 0 ? { runAllOutputsSimultaneous: true, outputChannels } : { outputChannel }
  return { ...selection, throttlePercent, durationSeconds: MEASUREMENT_SPIN_SECONDS }
}

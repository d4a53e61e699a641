// The half of the motor controller that changes parameters. Every change takes one path: a review makes a plan and
// a token, the user confirms it, and `apply` writes it, but only while the vehicle is as it was at the review.
import { Turns } from "../../basics/Turns"
import type { ParameterDraft, WriteReview } from "../../contracts/pages"
import { reviewOf } from "../../editing/drafts"
import { EditingController, type EditingRuntime } from "../../editing/EditingController"
import type { RestartVehicle } from "../../editing/VehicleRestart"
import { parameterFingerprint } from "../../editing/vehicleFacts"
import { parameterValuesEqual } from "../../parameters/values"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import {
  frameValues,
  type MotorMapping,
  type MotorValues,
  mappingValues,
  planChanges,
  protocolValues,
  type ReverseFlags,
  reverseValues,
  validate,
  yawServoAssignment,
} from "./motorPlans"
import { isMotorParameter, MOTOR_PROTOCOL_PARAMETERS, type MotorSetup, readMotorSetup } from "./motorSetup"
import { FRESH_STATE, type MotorState, writeGuard } from "./motorState"

/**
 * Turns the choices of the forms into parameter values and writes them once they are confirmed.
 * The public review methods differ only in how they compute values; all end in `review`, which
 * validates them, keeps what differs as a plan and stores it in `pending` under a token. `apply`
 * finds the plan by that token, checks vehicle and values once more and hands the items to the
 * inherited `writeRun`. `pending` holds one plan, so a new review makes the former token useless.
 */
export type MotorRuntime = EditingRuntime & Pick<ArduPilotRuntime, "runMotorTest" | "stopMotorTest">

export abstract class MotorSettingsController<Snapshot> extends EditingController<
  MotorState,
  Snapshot,
  MotorRuntime
> {
  /** Each write, spin and stop overtakes whatever the user began before it. */
  protected readonly actions = new Turns()
  readonly #restart: RestartVehicle
  /**
   * Goes into each review together with the session, so that no two reviews of a session are made
   * from the same number.
   */
  #reviews = 0

  constructor(restart: RestartVehicle) {
    super(FRESH_STATE)
    this.#restart = restart
  }

  /** The values that go with a protocol, for the form. Nothing is reviewed yet. */
  protocolSelection(pwmType: number): MotorValues {
    const values = protocolValues(this.#ready(), pwmType)
    this.#validate(values)
    return values
  }

  reviewProtocol(values: MotorValues): WriteReview {
    this.#refuseDuringWizard()
    const ids = Object.keys(values)
    if (!this.expert && ids.includes("SERVO_BLH_3DMASK")) throw new Error("3D 输出仅在专家模式中设置。")
    // The form may pass on only parameters that belong to the protocol. Without this check any
    // parameter could be changed by this way.
    if (ids.some(id => !MOTOR_PROTOCOL_PARAMETERS.includes(id))) throw new Error("无效协议参数。")
    return this.review(values)
  }

  reviewFrame(frameClass: number, frameType: number): WriteReview {
    this.#refuseDuringWizard()
    return this.review(frameValues(this.setup, frameClass, frameType))
  }

  reviewTricopter(output: number, values: MotorValues): WriteReview {
    this.#refuseDuringWizard()
    const functions = yawServoAssignment(this.#ready(), output, values)
    // The computed functions come last and win if the form's values name the same parameter.
    return this.review({ ...values, ...functions })
  }

  reviewManual(mapping: MotorMapping, flags?: ReverseFlags): WriteReview {
    this.#refuseDuringWizard()
    const { setup } = this
    const functions = mappingValues(setup, mapping)
    // Without flags the directions stay out of the plan, instead of being reset.
    return this.review({ ...functions, ...(flags && reverseValues(setup, flags, Object.values(mapping))) })
  }

  /** What was confirmed before a failure stays. Called again with the same token, it writes the rest. */
  async apply(token: string): Promise<void> {
    this.#refuseWhileBusy()
    const { pending } = this.state
    if (pending?.token !== token) throw new Error("确认已失效，请重新检查。")
    const { version } = this.#ready()
    const { plan: items, baseline } = pending
    // Two checks share the work. The fingerprint covers the motor parameters outside the plan,
    // `#isExpected` those within it. So a second call after a failure passes: of three items with
    // one written, that one holds its new value and the others their old ones.
    if (baseline !== this.#fingerprintBeside(items) || !items.every(item => this.#isExpected(item)))
      throw new Error("参数已变化，请重新检查。")
    // Validated again because the setup and the permission for values out of range are read anew,
    // and may have changed since the review.
    this.#validate(Object.fromEntries(items.map(({ id, value }) => [id, value])))

    // The turn taken here is the first guard of the run, so a spin or a stop that begins meanwhile
    // cancels the remaining writes.
    const outcome = await this.writeRun({
      items,
      guard: [[this.actions.begin(), "操作已取消。"], ...writeGuard(this.state)],
      related: { includes: isMotorParameter, changedText: () => "配置已被其他操作修改。" },
      whenHeld: "skip",
      options: () => ({ ...(version && { motorReferenceVersion: version }) }),
      mismatchText: id => `${id} 回读不一致。`,
    })
    // Only a complete run clears `pending`. After a failure it stays, which is what lets the same
    // token go on.
    if (outcome.end === "done")
      this.update({ note: `已写入并回读 ${items.length} 项。`, wizard: undefined, pending: undefined })
    if (outcome.end !== "failed") return
    // The index of the failed item equals the number of items before it: a failure at the third of
    // five reads 2 / 5.
    const error = `已确认 ${items.indexOf(outcome.item)} / ${items.length} 项；后续写入停止。${outcome.reason}`
    this.update({ error })
    throw new Error(error)
  }

  async reboot(): Promise<void> {
    this.pass(writeGuard(this.state))
    this.#refuseWhileBusy()
    await this.#restart(() => this.update({ error: "", note: "已请求重启，请重新连接并同步参数。" }))
  }

  /**
   * Read anew at each access, so two accesses with an `await` between them may differ. Where one
   * view must hold throughout, keep it in a constant.
   */
  protected get setup(): MotorSetup {
    return readMotorSetup(this.vehicle)
  }

  protected review(values: MotorValues): WriteReview {
    this.#refuseWhileBusy()
    const setup = this.#ready()
    this.#validate(values)
    const plan = planChanges(setup, values)
    if (plan.length === 0) throw new Error("配置未变化。")
    const review = reviewOf(plan, this.session, ++this.#reviews)
    // The planned parameters are left out of the baseline, since writing them would change it and
    // block a second `apply`.
    this.update({ pending: { token: review.token, plan, baseline: this.#fingerprintBeside(plan) } })
    return review
  }

  #ready(): MotorSetup {
    return readMotorSetup(this.pass(writeGuard(this.state)).vehicle)
  }

  /** Of all motor parameters but those of the plan. */
  #fingerprintBeside(plan: readonly ParameterDraft[]): string {
    const isPlanned = (id: string) => plan.some(item => item.id === id)
    return parameterFingerprint(this.vehicle, id => isMotorParameter(id) && !isPlanned(id))
  }

  /** It is as at the review, or written by now. */
  #isExpected({ id, before, value }: ParameterDraft): boolean {
    // A parameter that the vehicle no longer lists counts as changed. Values are compared by the
    // type that the live parameter has.
    const live = this.setup.parameters.get(id)
    return (
      live !== undefined &&
      [before, value].some(expected => parameterValuesEqual(live.value, expected, live.paramType))
    )
  }

  #validate(values: MotorValues): void {
    validate(this.setup, values, this.allowOutOfRange)
  }

  #refuseWhileBusy(): void {
    if (this.state.busy) throw new Error("正在写入。")
  }

  /**
   * Holds back the forms only. The wizard calls `review` directly, and so can propose its own
   * result while it is still in the state.
   */
  #refuseDuringWizard(): void {
    if (this.state.wizard) throw new Error("请先结束助手。")
  }
}

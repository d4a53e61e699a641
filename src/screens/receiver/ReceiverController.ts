// The radio receiver: its protocol, the limits of its channels, and which of them are the sticks. A change is
// written at once; a wizard gathers several and has them reviewed first. While a wizard is open, the vehicle can't
// arm, and every way out of one leads through #closeWizard or the end of the turn. What a wizard has gathered stays
// until it is written whole, the user drops it, or the vehicle is another.

import { withBit } from "../../basics/bits"
import { errorText } from "../../basics/errorText"
import { withoutUndefined } from "../../basics/records"
import type { Scheduler } from "../../contracts/Scheduler"
import type { PwmList, RuntimeSnapshot } from "../../contracts/vehicle"
import {
  AT_REST,
  EditingController,
  type EditingRuntime,
  type EditingState,
} from "../../editing/EditingController"
import {
  type Guard,
  guardText,
  hasNoMotorTest,
  hasReferenceRelease,
  isDisarmed,
  isIdle,
  isTableComplete,
  isVehicleThere,
  refuse,
} from "../../editing/guards"
import { readByName } from "../../editing/readByName"
import {
  freshChannels,
  isInputFresh,
  isReceiverLost,
  isValidReceiverPwm,
  validPwm,
  watchFreshness,
} from "../../editing/receiverInput"
import type { TurnEnd } from "../../editing/VehicleController"
import { nearestContext, oncePerTable, parametersById, referenceRelease } from "../../editing/vehicleFacts"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import { ArmingBlock, armingStick } from "./ArmingBlock"
import {
  beginCapture,
  calibrationResult,
  capture,
  newCalibration,
  type RcCalibrationWizard,
} from "./calibrationWizard"
import { mappingValues, NEW_MAPPING, observeMapping } from "./mappingWizard"
import {
  isThrottleCentred,
  RC_CHANNEL_PARAMS,
  RCMAP_PARAMS,
  RECEIVER_CONFIGURATION_PARAMS,
  RECEIVER_REFERENCE,
  RSSI_FIELDS,
} from "./receiverReference"
import {
  changes,
  configurationValues,
  fieldProblem,
  type ReceiverValues,
  type ReceiverWriteItem,
  type RuleContext,
  validate,
  type WantedValues,
} from "./receiverRules"
import {
  listRows,
  listSettings,
  type ReceiverSnapshot,
  type ReceiverWizard,
  showWizard,
  stickAttitude,
} from "./receiverSnapshot"

type Runtime = EditingRuntime &
  Pick<ArduPilotRuntime, "sendCommand" | "getParameter" | "subscribe" | "requestParameterValues">

type State = EditingState & {
  /** A wizard waits for the vehicle to refuse arming. */
  readonly opening: boolean
  readonly wizard: ReceiverWizard | undefined
  readonly plan: readonly ReceiverWriteItem[]
  readonly trimWarning: string
}

const NO_WIZARD = { opening: false, wizard: undefined, plan: [], trimWarning: "" }
const FRESH_STATE: State = { ...AT_REST, ...NO_WIZARD }
const WIZARD_PERIOD_MS = 100
const LEAST_CHANNELS = 4
const WRITE_INTERRUPTED = "连接中断，后续写入已停止，请重新读取飞控参数。"
const CAPTURE_STOPPED = " 本次采集已停止。"
const RESULT_KEPT = " 结果已保留，可再次保存。"

const READY: Guard = [
  [isVehicleThere, "请先连接飞控。"],
  [isDisarmed, "请先锁定飞控。"],
  [isTableComplete, "等待参数同步完成。"],
  [hasReferenceRelease, "等待固件版本信息。"],
  [isIdle, "请先结束其他校准或电机任务。"],
]

export class ReceiverController extends EditingController<State, ReceiverSnapshot, Runtime> {
  readonly #scheduler: Scheduler
  readonly armingBlock = new ArmingBlock()
  /** A lost receiver stops no wizard: a throttle below its failsafe value looks the same. */
  readonly #requireInput: Guard = [
    ...READY,
    [vehicle => this.#isFresh(vehicle), "遥控输入未收到或已过期，请检查接收机。"],
    [
      vehicle => this.#channels(vehicle).filter(isValidReceiverPwm).length >= LEAST_CHANNELS,
      "需要至少四个有效遥控通道。",
    ],
  ]
  readonly #values = oncePerTable(vehicle => this.#readValues(vehicle))
  /** Of all that the wizard does not write itself. */
  readonly #fingerprint = oncePerTable((vehicle, planned: readonly ReceiverWriteItem[]) =>
    JSON.stringify([...this.#values(vehicle)].filter(([id]) => !planned.some(item => item.id === id))),
  )
  readonly #settings = oncePerTable((vehicle, expert: boolean) =>
    listSettings(this.#values(vehicle), referenceRelease(vehicle), expert),
  )
  readonly #rows = oncePerTable((vehicle, channelCount: number) =>
    listRows(this.#values(vehicle), referenceRelease(vehicle), channelCount),
  )
  #heard: RuntimeSnapshot | undefined
  #baselineParameters = ""
  /** The receipt time of the frame that the wizard has seen last. */
  #lastFrame: number | undefined

  constructor(scheduler: Scheduler) {
    super(FRESH_STATE)
    this.#scheduler = scheduler
    this.armingBlock.subscribe(() => this.emit())
  }

  // ---- Settings

  async setConfiguration(id: string, value: number): Promise<void> {
    const { values } = this.#idle()
    if (!RECEIVER_CONFIGURATION_PARAMS.includes(id)) throw new Error("不是接收机协议或 RSSI 字段。")
    await this.#change(configurationValues(id, value, values))
  }

  async setConfigurationBit(id: string, bit: number, on: boolean): Promise<void> {
    const { values, release } = this.#idle()
    const live = values.get(id)
    const isListed = release && RECEIVER_REFERENCE[release][id]?.bits.some(({ value }) => value === bit)
    if (live === undefined || !isListed) throw new Error("当前版本未提供该位选项。")
    if (id === "RC_PROTOCOLS" && !on)
      throw new Error("RC_PROTOCOLS 必须保留一个选项，请直接选择其他协议或 All。")
    await this.setConfiguration(id, withBit(id === "RC_PROTOCOLS" ? 0 : live, bit, on))
  }

  async setField(id: string, value: number): Promise<void> {
    refuse(fieldProblem(id, value, this.#idle().values))
    await this.#change([[id, value]])
  }

  async setThrottle(centred: boolean): Promise<void> {
    const live = this.#idle().values.get("PILOT_THR_BHV")
    if (live === undefined) throw new Error("当前固件未提供油门形态参数。")
    await this.#change([["PILOT_THR_BHV", withBit(live, 0, centred)]])
  }

  /** The channels of roll, pitch, throttle and yaw. */
  async setMapping(channels: readonly number[]): Promise<void> {
    this.#idle()
    if (channels.length !== RCMAP_PARAMS.length || new Set(channels).size !== channels.length)
      throw new Error("四个主通道必须各不相同。")
    await this.#change(RCMAP_PARAMS.map((id, role) => [id, channels[role] ?? 0]))
  }

  // ---- Wizards

  async startMapping(): Promise<void> {
    this.#idle(this.#requireInput)
    await this.#openWizard(() => NEW_MAPPING)
  }

  async startCalibration(): Promise<void> {
    const { values } = this.#idle(this.#requireInput)
    if (!RCMAP_PARAMS.every(id => values.get(id))) throw new Error("请先配置主通道映射。")
    await this.#openWizard(() => newCalibration(this.#scheduler.nowMs()))
  }

  next(): void {
    const { vehicle } = this.pass(this.#requireInput)
    const { wizard } = this.state
    if (!wizard) throw new Error("未启动助手。")
    this.#requireSameParameters(vehicle, "接收机参数已变化，请重新开始。")
    if (wizard.phase === "move") throw new Error("请将提示的摇杆拨到极限并保持 3 秒，助手会自动确认。")
    const channels = this.#channels(vehicle)
    if (wizard.phase === "rest") this.update({ wizard: { ...wizard, phase: "move", baseline: channels } })
    if (wizard.phase === "prepare") this.update({ wizard: beginCapture(wizard, channels) })
    if (wizard.phase === "capture") this.#reviewCalibration(wizard, vehicle)
  }

  /** Can be repeated after a failure. */
  async save(): Promise<void> {
    if (this.state.busy) throw new Error("正在写入。")
    const { vehicle } = this.pass(this.#requireInput)
    if (this.state.wizard?.phase !== "review") throw new Error("请先完成采集并查看结果。")
    this.#requireSameParameters(vehicle, "参数已变化，请取消并重新采集。")
    await this.#write(this.state.plan, this.#requireInput)
  }

  cancel(): void {
    if (this.state.busy || this.state.opening) throw new Error("正在写入，请等待完成。")
    this.#closeWizard({ error: "", note: "已取消，未保存的采集结果已清除。" }, true)
  }

  /** The user no longer moves sticks or switches: a wizard that broke off may give arming back. */
  allowArming(): void {
    this.armingBlock.acknowledge()
    this.emit()
    this.#settleArmingBlock()
  }

  // ---- Following the vehicle

  protected describe(vehicle: RuntimeSnapshot | undefined): ReceiverSnapshot {
    const { busy, opening, error, note, progress, wizard, plan, trimWarning } = this.state
    const channels = this.#channels(vehicle)
    const rows = this.#rows(vehicle, vehicle?.liveVerification.rcInput.channelCount ?? 0)
    return {
      ...this.#settings(vehicle, this.expert),
      session: this.session,
      blocked: guardText(READY, vehicle),
      busy: busy || opening,
      error,
      note,
      progress,
      fresh: this.#isFresh(vehicle),
      receiverLost: isReceiverLost(vehicle),
      wizard: wizard && showWizard(wizard, this.#scheduler.nowMs()),
      plan,
      trimWarning,
      armingHeldBy: this.armingBlock.holder(this.#armingStick(vehicle)),
      isArmingLost: this.armingBlock.isLiftUnanswered,
      rows: rows.map(row => ({ ...row, pwm: validPwm(channels, row.number) })),
      attitude: stickAttitude(this.#values(vehicle), channels),
    }
  }

  protected override watched(vehicle: RuntimeSnapshot): readonly unknown[] {
    return [vehicle.liveVerification.rcInput, this.#isFresh(vehicle), isReceiverLost(vehicle)]
  }

  protected override whileAttached(): readonly (() => void)[] {
    const followWizard = () => this.state.wizard && this.#followWizard(this.vehicle)
    return [
      watchFreshness(
        this.#scheduler,
        () => this.#isFresh(this.#heard),
        () => this.emit(),
      ),
      this.#scheduler.repeat(followWizard, WIZARD_PERIOD_MS).cancel,
    ]
  }

  protected override observe(vehicle: RuntimeSnapshot): void {
    this.#heard = vehicle
    this.armingBlock.followStart(vehicle.start)
    this.#followWizard(vehicle)
    this.#settleArmingBlock()
  }

  protected override onTurnEnded(why: TurnEnd): State {
    this.#heard = undefined
    this.armingBlock.wizardEnded(why === "detached" || !this.state.wizard)
    if (why === "detached") return FRESH_STATE
    const { busy, wizard, error } = this.state
    if (busy) return { ...FRESH_STATE, error: WRITE_INTERRUPTED }
    // A write may have heard of a lost link first.
    if (!wizard) return { ...FRESH_STATE, error: why === "link-lost" ? error : "" }
    const reason = why === "link-lost" ? "请先连接飞控。" : "接收机参数已变化，请重新采集。"
    return { ...FRESH_STATE, error: reason + CAPTURE_STOPPED }
  }

  protected override onLinkDown(): void {
    if (!this.state.busy) return
    this.endTurn()
    this.update({ ...AT_REST, error: WRITE_INTERRUPTED + (this.state.wizard ? RESULT_KEPT : "") })
  }

  protected override lastWords(runtime: Runtime): Promise<unknown> | undefined {
    this.armingBlock.wizardEnded(true)
    const mayArm = this.#mayArm()
    return this.armingBlock.settle(runtime, () => mayArm, { parting: true })
  }

  // ---- The life of a wizard

  async #openWizard(begin: () => ReceiverWizard): Promise<void> {
    const { runtime } = this.pass(READY)
    const isCurrent = this.joinTurn()
    this.update({
      opening: true,
      error: "",
      note: "",
      progress: "正在请求飞控暂停解锁…",
    })
    const isBlocked = await this.armingBlock.engage(runtime)
    if (!isCurrent()) return
    const { vehicle } = this
    const refusal = isBlocked ? guardText(this.#requireInput, vehicle) : "飞控未确认暂停解锁，助手未启动。"
    if (refusal) {
      this.#closeWizard({ progress: "" }, true)
      throw new Error(refusal)
    }
    this.#baselineParameters = this.#fingerprint(vehicle, NO_WIZARD.plan)
    this.#lastFrame = undefined
    this.update({ opening: false, progress: "", wizard: begin() })
  }

  #followWizard(vehicle: RuntimeSnapshot | undefined): void {
    const { wizard, busy } = this.state
    if (!wizard || busy || !vehicle) return
    // What was gathered needs neither link nor sticks any more, until it is saved.
    if (wizard.phase === "review" && !isTableComplete(vehicle)) return
    try {
      if (wizard.phase !== "review") refuse(guardText(this.#requireInput, vehicle))
      this.#requireSameParameters(vehicle, "接收机参数已变化，请重新采集。")
      if (wizard.phase === "prepare" && this.#scheduler.nowMs() >= wizard.due) this.next()
      else this.#consumeFrame(wizard, vehicle)
    } catch (failure) {
      this.#closeWizard({ error: errorText(failure, "操作失败。") + CAPTURE_STOPPED, note: "" }, false)
    }
  }

  #consumeFrame(wizard: ReceiverWizard, vehicle: RuntimeSnapshot): void {
    const receivedAtMs = vehicle.liveVerification.rcInput.lastSeenAtMs
    if (receivedAtMs === undefined || receivedAtMs === this.#lastFrame) return
    this.#lastFrame = receivedAtMs
    const channels = this.#channels(vehicle)
    if (wizard.phase === "capture") this.update({ wizard: capture(wizard, channels) })
    if (wizard.phase !== "move") return
    const context = this.#context(vehicle)
    const moved = observeMapping(
      wizard,
      channels,
      receivedAtMs,
      isThrottleCentred(context.values.get("PILOT_THR_BHV")),
    )
    if (moved.phase === "review") this.#review(moved, changes(mappingValues(moved), context), vehicle)
    else this.update({ wizard: moved })
  }

  #reviewCalibration(wizard: RcCalibrationWizard, vehicle: RuntimeSnapshot): void {
    const context = this.#context(vehicle)
    const { wanted, unmoved, trimOutside } = calibrationResult(wizard, context.values)
    const unmovedNames = unmoved.map(channel => `CH ${channel}`).join("、")
    this.#review({ ...wizard, phase: "review" }, changes(wanted, context), vehicle)
    this.update({
      trimWarning: trimOutside.map(channel => `CH ${channel} 的 Trim 超出新范围，请调整后再解锁。`).join(""),
      note: unmovedNames && `未充分移动的辅助通道保持原值：${unmovedNames}`,
    })
  }

  #review(wizard: ReceiverWizard, plan: readonly ReceiverWriteItem[], vehicle: RuntimeSnapshot): void {
    this.#baselineParameters = this.#fingerprint(vehicle, plan)
    this.update({ wizard, plan })
  }

  #closeWizard(outcome: Partial<EditingState>, byUser: boolean): void {
    this.armingBlock.wizardEnded(byUser)
    this.update({ ...NO_WIZARD, ...outcome })
    this.#settleArmingBlock()
  }

  /** Gives arming back as soon as nothing speaks against it. */
  #settleArmingBlock(): void {
    const { runtime } = this
    if (runtime && this.armingBlock.mayHold) void this.armingBlock.settle(runtime, this.#mayArm)
  }

  /** A vehicle that is armed, as by a motor test, refuses to hear of the end. That must not pass for its answer. */
  readonly #mayArm = (): boolean =>
    this.vehicle !== undefined &&
    isDisarmed(this.vehicle) &&
    hasNoMotorTest(this.vehicle) &&
    this.armingBlock.holder(this.#armingStick(this.vehicle)) === undefined

  readonly #armingStick = (vehicle: RuntimeSnapshot | undefined) =>
    armingStick(vehicle, this.#values(vehicle), this.#scheduler.nowMs())

  #requireSameParameters(vehicle: RuntimeSnapshot, refusal: string): void {
    if (this.#fingerprint(vehicle, this.state.plan) !== this.#baselineParameters) throw new Error(refusal)
  }

  // ---- Writing

  #idle(guard = READY): RuleContext {
    const { busy, opening, wizard } = this.state
    if (busy || opening || wizard) throw new Error("请先完成或取消当前操作。")
    return this.#context(this.pass(guard).vehicle)
  }

  #change(wanted: WantedValues): Promise<void> {
    return this.#write(changes(wanted, this.#context(this.vehicle)), READY)
  }

  async #write(items: readonly ReceiverWriteItem[], guard: Guard): Promise<void> {
    const outcome = await this.writeRun({
      items,
      guard,
      check: ({ id, value }, vehicle) => validate(id, value, this.#context(vehicle)),
      options: (_item, vehicle) => withoutUndefined({ tableReference: nearestContext(vehicle) }),
      // Of a plan that is saved again, a part is there already.
      whenHeld: "skip",
      changedText: id => `${id} 已被修改，后续写入停止。`,
      mismatchText: id => `${id} 回读未确认。`,
      onSending: ({ id }) => this.update({ progress: `正在写入并回读 ${id}` }),
      onConfirmed: ({ id, value }) => void (id === "RSSI_TYPE" && value !== 0 && this.#readRssiFields()),
    })
    if (outcome.end === "overtaken") return
    const { wizard, trimWarning } = this.state
    if (outcome.end === "failed") {
      const reason = isVehicleThere(this.vehicle)
        ? `已确认 ${items.indexOf(outcome.item)} / ${items.length} 项；${outcome.reason}`
        : WRITE_INTERRUPTED
      return this.update({ error: reason + (wizard ? RESULT_KEPT : "") })
    }
    const reboot = items.some(({ id }) => id.startsWith("RCMAP_")) ? "通道映射需重启飞控后生效。" : ""
    this.#closeWizard({ note: `已写入并回读确认 ${items.length} 项。${reboot}${trimWarning}` }, true)
  }

  // ---- Reading

  /** The vehicle has them from now on. Nobody waits for the answers: the write before is done without them. */
  #readRssiFields(): void {
    const { runtime } = this
    const reading = { scheduler: this.#scheduler, isWanted: this.joinTurn(), passes: 5 }
    if (runtime) readByName(RSSI_FIELDS, { ...reading, runtime }).catch(() => {})
  }

  #readValues(vehicle: RuntimeSnapshot | undefined): ReceiverValues {
    const listed = parametersById(vehicle)
    return new Map(
      [...RECEIVER_CONFIGURATION_PARAMS, ...RC_CHANNEL_PARAMS].flatMap(id => {
        // What the vehicle hid when the table was read is answered by name, but never listed.
        const entry =
          listed.get(id) ?? (RSSI_FIELDS.includes(id) ? this.runtime?.getParameter(id) : undefined)
        return entry ? [[id, entry.value] as const] : []
      }),
    )
  }

  #context(vehicle: RuntimeSnapshot | undefined): RuleContext {
    const { expert, allowOutOfRange } = this
    return { values: this.#values(vehicle), release: referenceRelease(vehicle), expert, allowOutOfRange }
  }

  #isFresh(vehicle: RuntimeSnapshot | undefined): boolean {
    return isInputFresh(vehicle, this.#scheduler.nowMs())
  }

  #channels(vehicle: RuntimeSnapshot | undefined): PwmList {
    return freshChannels(vehicle, this.#scheduler.nowMs())
  }
}

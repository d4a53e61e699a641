// What each serial port is for, and the passthrough between two of them. A port's change is written at once,
// together with what its protocol needs; it takes effect when the vehicle restarts.
import { errorText } from "../../basics/errorText"
import type { Held, WriteReview } from "../../contracts/pages"
import type { RuntimeSnapshot, UartsFile } from "../../contracts/vehicle"
import { type Drafts, heldChanges, NO_DRAFTS, reviewOf, withDraft, withoutDraft } from "../../editing/drafts"
import {
  AT_REST,
  EditingController,
  type EditingRuntime,
  type EditingSnapshot,
  type EditingState,
} from "../../editing/EditingController"
import {
  type Guard,
  guardText,
  isDisarmed,
  isIdle,
  isTableComplete,
  isVehicleThere,
  refuse,
  STILL_WRITING,
} from "../../editing/guards"
import { awaitsRestart } from "../../editing/sinceStart"
import type { TurnEnd } from "../../editing/VehicleController"
import type { RestartVehicle } from "../../editing/VehicleRestart"
import { oncePerTable, parametersById, parameterValue, referenceRelease } from "../../editing/vehicleFacts"
import type { WriteItem, WriteOutcome } from "../../editing/writeRun"
import { releaseLine } from "../../metadata/features/featureTable"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import {
  checkSerialValue,
  isConsoleParameter,
  isPassthroughParameter,
  isPortParameter,
  PASSTHROUGH_OFF,
  planSerialChanges,
  SERIAL_PASSTHROUGH_PARAMETERS,
  type SerialPlanItem,
} from "./serialPlan"
import { listSerialFields, portMapping, type SerialField, type SerialPortRow } from "./serialRows"

export type SerialRuntime = EditingRuntime & Partial<Pick<ArduPilotRuntime, "reboot">>

export type SerialConfigurationSnapshot = EditingSnapshot & {
  /** Another number with every link, and after a restart of the vehicle. */
  readonly session: number
  readonly expert: boolean
  readonly passthrough: readonly (SerialField | null)[]
  readonly version: string
  readonly firmware: string
  readonly vehicle: string
  readonly blocked: string
  readonly rebootBlocked: string
  readonly mapping: UartsFile | null
  readonly rows: readonly SerialPortRow[]
  readonly plan: readonly SerialPlanItem[]
}

/** By parameter. */
export type PassthroughValues = Readonly<Record<string, number>>

type SerialState = EditingState & {
  readonly drafts: Drafts
  /** Rises with whatever makes an earlier review void. */
  readonly revision: number
  /** The release chosen by hand; empty for the vehicle's own. */
  readonly reference: string
}

const FRESH: SerialState = { ...AT_REST, drafts: NO_DRAFTS, revision: 0, reference: "" }
const REBOOT_GUARD: Guard = [
  [isVehicleThere, "请先连接飞控。"],
  [isDisarmed, "飞控已解锁，不能修改串口配置。"],
  [isTableComplete, "请等待参数同步完成。"],
  [isIdle, "请先结束正在执行的校准或电机任务。"],
]
const NO_REBOOT = "当前连接未提供重启功能。"
const changedText = (id: string) => `${id} 已变化，写入停止。`

export class SerialConfigurationController extends EditingController<
  SerialState,
  SerialConfigurationSnapshot,
  SerialRuntime
> {
  /** What the passthrough form holds until it is applied: texts by parameter. */
  readonly passthroughEdits = new Map<string, string>()
  readonly #fields = oncePerTable(listSerialFields)
  readonly #restart: RestartVehicle
  readonly #guard: Guard = [
    ...REBOOT_GUARD,
    [vehicle => this.version(vehicle) !== "", "尚未读取到飞控版本，暂不能修改串口配置。"],
  ]

  constructor(restart: RestartVehicle) {
    super(FRESH)
    this.#restart = restart
  }

  override setExpertMode(on: boolean): void {
    if (on === this.expert) return
    super.setExpertMode(on)
    this.#change({})
  }

  version(vehicle = this.vehicle): string {
    return this.state.reference || (referenceRelease(vehicle) ?? "")
  }

  selectReference(reference: string): void {
    this.#refuseWhileBusy()
    if (!releaseLine(reference)) throw new Error("请选择有效参数参考版本。")
    this.#change({ reference, drafts: NO_DRAFTS, error: "", note: "参数参考已切换，未应用修改已清除。" })
  }

  // ---- Ports

  validate(id: string, value: number, currentValue: number | undefined): void {
    if (isConsoleParameter(id) && !this.expert) throw new Error("该参数已锁定，请开启专家模式。")
    checkSerialValue(id, value, {
      version: this.version(),
      currentValue,
      allowOutOfRange: this.allowOutOfRange,
    })
  }

  stage(id: string, value: number): void {
    this.#refuseWhileBusy()
    const { vehicle } = this.pass(this.#guard)
    if (!isPortParameter(id)) throw new Error("该字段不属于可编辑串口参数。")
    const entry = parametersById(vehicle).get(id)
    if (!entry) throw new Error("飞控未提供此参数。")
    this.validate(id, value, entry.value)
    this.#change({ drafts: withDraft(this.state.drafts, entry, { value }), error: "", note: "" })
  }

  discard(): void {
    this.#refuseWhileBusy()
    this.#change({ drafts: NO_DRAFTS, error: "", note: "已放弃未应用的修改。" })
  }

  plan(vehicle: RuntimeSnapshot): readonly SerialPlanItem[] {
    return planSerialChanges(this.state.drafts, vehicle, this.version(vehicle))
  }

  review(): WriteReview {
    const { vehicle } = this.pass(this.#guard)
    const plan = this.plan(vehicle)
    if (plan.length === 0) throw new Error("没有待应用修改。")
    for (const { id, before, value } of plan) {
      if (parameterValue(vehicle, id) !== before)
        throw new Error(`${id} 已被其他操作修改，请放弃草稿后重试。`)
      this.validate(id, value, before)
    }
    return reviewOf(plan, this.session, this.state.revision, this.version(vehicle))
  }

  async apply(token: string): Promise<void> {
    if (this.state.busy) throw new Error("已有写入任务。")
    const { token: present, plan } = this.review()
    if (token !== present) throw new Error("配置已变化，请重新确认。")
    const { runtime } = this
    const serialReferenceVersion = this.version()
    const outcome = await this.writeRun({
      items: plan,
      guard: this.#guard,
      check: ({ id, value, before }) => this.validate(id, value, before),
      options: () => ({ serialReferenceVersion }),
      changedText,
      mismatchText: id => `${id} 回读不一致。`,
      onSending: ({ id }, done) => this.update({ progress: `${done} / ${plan.length} · ${id}` }),
      onConfirmed: ({ id }) => this.#change({ drafts: withoutDraft(this.state.drafts, id) }),
    })
    const count = outcome.confirmed.length
    this.#report(runtime, outcome, {
      done: `已写入并回读确认 ${count} 项。请在安全状态下重启飞控使配置生效。`,
      stopped: `已确认 ${count} / ${plan.length} 项，后续写入已停止；未确认的修改不会显示为成功。`,
    })
  }

  async setAndApply(id: string, value: number): Promise<void> {
    this.#refuseWhileBusy()
    const isCurrent = this.joinTurn()
    this.#change({ reference: "", drafts: NO_DRAFTS })
    try {
      this.stage(id, value)
      if (this.state.drafts.size > 0) await this.apply(this.review().token)
    } finally {
      if (isCurrent()) this.#change({ drafts: NO_DRAFTS })
    }
  }

  // ---- Passthrough

  held(): Held {
    return heldChanges("串口配置", this.passthroughEdits.size > 0)
  }

  /** `baseline` holds the three values that the user saw when the editing began. */
  async applyPassthrough(changes: PassthroughValues, baseline: PassthroughValues): Promise<void> {
    this.#refuseWhileBusy()
    if (!this.expert) throw new Error("串口透传仅限专家模式。")
    const { runtime, vehicle } = this.pass(this.#guard)
    const version = this.version(vehicle)
    const items = this.#planPassthrough(vehicle, changes, baseline)
    if (items.length === 0) return
    const outcome = await this.writeRun({
      items,
      guard: [
        [() => this.expert, "专家模式已关闭，后续透传写入停止。"],
        ...this.#guard,
        [now => this.version(now) === version, "固件参考版本已变化，写入停止。"],
      ],
      options: () => ({ serialReferenceVersion: version }),
      related: { includes: isPassthroughParameter, changedText },
      mismatchText: id => `${id} 回读未确认；透传可能已影响当前连接，请恢复连接后核对。`,
      onSending: ({ id }, done) => this.update({ progress: `透传 ${done} / ${items.length} · ${id}` }),
    })
    const count = outcome.confirmed.length
    this.#report(runtime, outcome, {
      done: `透传设置已写入并回读确认 ${count} 项。`,
      stopped: `透传已确认 ${count} / ${items.length} 项，后续写入已停止；请核对飞控当前值。`,
    })
  }

  #planPassthrough(
    vehicle: RuntimeSnapshot,
    changes: PassthroughValues,
    baseline: PassthroughValues,
  ): WriteItem[] {
    if (!Object.keys(changes).every(isPassthroughParameter)) throw new Error("包含非透传参数。")
    const items = SERIAL_PASSTHROUGH_PARAMETERS.map(id => {
      const before = parameterValue(vehicle, id)
      if (before === undefined) throw new Error(`${id} 未提供，无法配置透传。`)
      if (before !== baseline[id]) throw new Error(`${id} 已变化，请放弃修改后重试。`)
      const value = changes[id] ?? before
      if (value !== before) this.validate(id, value, before)
      return { id, before, value }
    })
    const [first, , second] = items.map(({ value }) => value)
    if (first === second && first !== PASSTHROUGH_OFF) throw new Error("透传的两个端口不能相同。")
    const changed = items.filter(({ before, value }) => value !== before)
    // Switching off comes first: until then, a new first port would be joined to the old second one.
    const switchesOff = ({ id, value }: WriteItem) => id === "SERIAL_PASS2" && value === PASSTHROUGH_OFF
    return [...changed.filter(switchesOff), ...changed.filter(item => !switchesOff(item))]
  }

  // ---- The vehicle

  async reboot(): Promise<void> {
    this.#refuseWhileBusy()
    const { runtime } = this.pass(REBOOT_GUARD)
    if (!runtime.reboot) throw new Error(NO_REBOOT)
    const isCurrent = this.joinTurn()
    this.update({ busy: true, error: "", note: "", progress: "正在请求重启…" })
    const show = (said: Partial<EditingState>) => this.update({ ...said, busy: false, progress: "" })
    await this.#restart(() => show({ note: "已请求重启，请等待飞控恢复连接。" })).catch(failure => {
      if (!isCurrent()) throw failure
      show({ error: `重启未确认：${errorText(failure, "请检查连接。")}` })
    })
  }

  protected override onLinkDown(): void {
    this.#tellLoss()
    this.#change({ drafts: NO_DRAFTS })
  }

  protected override onTurnEnded(why: TurnEnd): SerialState {
    if (why !== "detached") this.#tellLoss()
    this.passthroughEdits.clear()
    return FRESH
  }

  #tellLoss(): void {
    if (this.state.drafts.size > 0) this.bidFarewell("连接已断开，未写入的修改已清除。")
  }

  protected override watched({ hardware }: RuntimeSnapshot): readonly unknown[] {
    return [hardware.uartsFile]
  }

  protected describe(vehicle: RuntimeSnapshot | undefined): SerialConfigurationSnapshot {
    const { drafts, revision: _revision, reference: _reference, ...state } = this.state
    const version = this.version(vehicle)
    const { ports, passthrough } = this.#fields(vehicle, version, drafts)
    const rows = ports.map(port => {
      const mapping = portMapping(vehicle, port.number)
      const name = mapping?.hardwarePort ?? `SERIAL${port.number}`
      return { ...port, name, mapping, readonly: port.number === 0 && !this.expert }
    })
    return {
      ...state,
      note: state.note || this.farewell,
      rebootRequired: awaitsRestart(vehicle, ({ id }) => isPortParameter(id)),
      session: this.session,
      expert: this.expert,
      passthrough,
      version,
      firmware: vehicle?.hardware.board?.firmwareVersion ?? "未上报",
      vehicle: vehicle?.vehicle?.vehicle ?? "未知",
      blocked: guardText(this.#guard, vehicle),
      rebootBlocked: guardText(REBOOT_GUARD, vehicle) || (this.runtime?.reboot ? "" : NO_REBOOT),
      mapping: vehicle?.hardware.uartsFile ?? null,
      rows,
      plan: vehicle ? this.plan(vehicle) : [],
    }
  }

  /** Whoever has disconnected wants no report. After a lost link or a restart, the user must learn how far it got. */
  #report(
    runtime: SerialRuntime | undefined,
    outcome: WriteOutcome<WriteItem>,
    words: { done: string; stopped: string },
  ): void {
    if (runtime !== this.runtime) return
    if (outcome.end === "done") this.update({ note: words.done })
    else if (outcome.end === "failed") this.update({ error: words.stopped + outcome.reason })
    else this.bidFarewell(`${words.stopped}连接已更换，写入停止。`)
  }

  #refuseWhileBusy(): void {
    refuse(this.state.busy ? STILL_WRITING : "")
  }

  #change(changes: Partial<SerialState>): void {
    this.update({ ...changes, revision: this.state.revision + 1 })
  }
}

// The battery monitors: where each gets its readings from, its limits, and the calibration of its multipliers against
// a meter. A monitor whose source or pin was changed is left alone until the vehicle has restarted: until then its
// other parameters belong to the old driver.
import { withoutUndefined } from "../../basics/records"
import type { ParameterDraft } from "../../contracts/pages"
import type { Scheduler } from "../../contracts/Scheduler"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { type Drafts, NO_DRAFTS, withDraft, withoutDraft } from "../../editing/drafts"
import {
  AT_REST,
  EditingController,
  type EditingSnapshot,
  type EditingState,
} from "../../editing/EditingController"
import {
  type Guard,
  guardText,
  hasReferenceRelease,
  isDisarmed,
  isIdle,
  isTableComplete,
  isVehicleThere,
  refuse,
  STILL_WRITING,
} from "../../editing/guards"
import { awaitsRestart } from "../../editing/sinceStart"
import type { TurnEnd } from "../../editing/VehicleController"
import { oncePerTable, parametersById, parameterValue, referenceRelease } from "../../editing/vehicleFacts"
import type { WriteItem } from "../../editing/writeRun"
import {
  COMPENSATION_LIMITS,
  lookupBatteryReference,
  validateBatteryValue,
} from "../../metadata/features/battery"
import { deriveCalibratedCoefficient } from "../../runtime/calibration/calibratedCoefficient"
import {
  BATTERY_FIELD_SUFFIXES,
  BATTERY_PARAMETER_PATTERN,
  type BatteryFieldView,
  type BatteryMonitorView,
  batteryParamPrefix,
  isPin,
  isSource,
  lastReport,
  monitorNumbers,
  monitorOf,
  prefixOf,
  readBattery,
} from "./batteryMonitors"

/** The kind of monitor for which the change was meant. */
type ForMonitor = { readonly monitor: number | undefined }
export type BatteryDraft = ParameterDraft & ForMonitor

/** A reading, and the multiplier `id` with which it was made. */
export type BatteryCalibrationCapture = {
  readonly number: number
  readonly kind: "voltage" | "current"
  readonly id: string
  /**
   * The multiplier's value on the vehicle at the moment of the sample. It is later expected to be
   * there still when the new one is written.
   */
  readonly factor: number
  readonly reported: number
  /**
   * The source type and the firmware release at that moment; if either differs later, the sample
   * no longer applies.
   */
  readonly monitor: number
  readonly version: string
  readonly at: number
}

export type BatteryConfigurationSnapshot = EditingSnapshot & {
  readonly version: string | undefined
  readonly expert: boolean
  /**
   * Why nothing can be edited now, or empty when editing is open.
   */
  readonly blocked: string
  readonly monitors: readonly BatteryMonitorView[]
  readonly compensation: readonly BatteryFieldView[]
  readonly drafts: readonly BatteryDraft[]
  readonly capture: BatteryCalibrationCapture | undefined
}

type BatteryState = EditingState & {
  /**
   * A map by parameter id, so staging the same parameter again replaces its draft. The snapshot
   * hands it out as a list.
   */
  readonly drafts: Drafts<ForMonitor>
  readonly capture: BatteryCalibrationCapture | undefined
}

const BATTERY_CALIBRATION_MAX_AGE_MS = 120_000
const FRESH: BatteryState = { ...AT_REST, drafts: NO_DRAFTS, capture: undefined }
/**
 * Spread into an update whenever the settings change: old messages go, and so does a sample, since
 * it was taken for the settings before.
 */
const NOTHING_SAID = { capture: undefined, error: "", note: "" }
/**
 * Conditions, each with its refusal. The same list bars samples and writes, is checked again
 * during a write, and closes the fields in the snapshot.
 */
const GUARD: Guard = [
  [isVehicleThere, "请先连接飞控。"],
  [isDisarmed, "飞控已解锁，不能修改电池配置。"],
  [isTableComplete, "请等待参数读取完成。"],
  [hasReferenceRelease, "当前固件版本没有对应的电池参数参考。"],
  [isIdle, "请先结束正在执行的校准或电机任务。"],
]

/**
 * Edits take one of two ways to the vehicle, staged with `stage` and sent by `apply`, or at once
 * by `setAndApply`. A calibration takes a sample first, then computes a new multiplier from the
 * user's measurement. All three end in `#write`, which checks each item again, drops a draft once
 * it is confirmed and notes the time, so that later samples ignore readings from before.
 */
export class BatteryConfigurationController extends EditingController<
  BatteryState,
  BatteryConfigurationSnapshot
> {
  readonly #clock: Pick<Scheduler, "nowMs">
  readonly #numbers = oncePerTable(monitorNumbers)
  readonly #settings = oncePerTable(listSettings)
  /**
   * Set when a write run ends. Zero until then, so that any report seen before the first write
   * counts.
   */
  #writtenAtMs = 0

  constructor(clock: Pick<Scheduler, "nowMs">) {
    super(FRESH)
    this.#clock = clock
  }

  override setExpertMode(on: boolean): void {
    super.setExpertMode(on)
    // Pins can't be changed outside expert mode, and a leftover pin draft would make `apply`
    // refuse all the others along with it.
    if (!on) this.update({ drafts: new Map([...this.state.drafts].filter(([id]) => !isPin(id))) })
  }

  // ---- Settings

  stage(id: string, value: number): void {
    // `#drafted` throws before the update happens, so a refused value leaves drafts, sample and
    // messages as they were.
    this.update({ drafts: this.#drafted(this.state.drafts, id, value), ...NOTHING_SAID })
  }

  discard(): void {
    this.#refuseWhileBusy()
    // The own note has to come after the spread, which would empty it.
    this.update({ drafts: NO_DRAFTS, ...NOTHING_SAID, note: "已放弃未应用的修改。" })
  }

  async setAndApply(id: string, value: number): Promise<void> {
    // Starts from no drafts, so staged changes to other parameters are neither sent nor lost.
    const items = [...this.#drafted(NO_DRAFTS, id, value).values()]
    checkCompensation(this.vehicle, items)
    this.update(NOTHING_SAID)
    if (items.length > 0) await this.#write(items)
  }

  async apply(): Promise<void> {
    const vehicle = this.#ready()
    const items = [...this.state.drafts.values()]
    checkCompensation(vehicle, items)
    // Checked again, although `stage` did so before: the vehicle may have changed since. The loop
    // ends before the first write, so one bad draft stops them all.
    for (const { id, value } of items) {
      this.#validate(vehicle, id, value)
      // A new source takes effect with the restart, so BATT_CAPACITY sent along with BATT_MONITOR
      // would go to the old driver. Changes to another monitor may go together with it.
      if (isSource(id) && items.some(other => other.id !== id && prefixOf(other.id) === prefixOf(id)))
        throw new Error("数据来源变更请单独应用，重启并重新读取参数后再配置。")
    }
    if (items.length > 0) await this.#write(items)
  }

  // ---- Calibration

  captureCalibration(number: number, kind: BatteryCalibrationCapture["kind"]): BatteryCalibrationCapture {
    // A staged multiplier would differ from the one behind the reading. `stage` in turn drops the
    // sample.
    if (this.state.busy || this.state.drafts.size > 0) throw new Error("请先应用或放弃待修改参数。")
    const { vehicle } = this.pass(GUARD)
    const prefix = batteryParamPrefix(number)
    const monitor = parameterValue(vehicle, `${prefix}_MONITOR`)
    if (!monitor) throw new Error("请先启用监测器。")
    // Current monitors have one of two multipliers; the first is used where the vehicle offers it.
    const currentId = parametersById(vehicle).has(`${prefix}_AMP_PERVLT`) ? "AMP_PERVLT" : "CURR_MULT"
    const id = `${prefix}_${kind === "voltage" ? "VOLT_MULT" : currentId}`
    if (waitsForRestart(id, vehicle)) throw new Error("监测器配置待重启，请重新连接、读取参数后校准。")
    const factor = parameterValue(vehicle, id)
    const context = referenceFor(vehicle, id)
    if (factor === undefined || !lookupBatteryReference(id, context))
      throw new Error("当前数据来源未提供可校准的系数。")
    const at = this.#clock.nowMs()
    // A reading that is too old is undefined and thus becomes 0, which the check below refuses.
    const reported = readBattery(vehicle, number, at)[kind] ?? 0
    // A report from before the last write was worked out with another factor.
    const isOfNow = (lastReport(vehicle, number)?.lastSeenAtMs ?? 0) > this.#writtenAtMs
    // Neither reading nor factor may be 0: the new factor is scaled from their ratio, and 0 V says
    // nothing about the multiplier.
    if (!(reported > 0 && factor > 0 && isOfNow)) throw new Error("等待该监测器的有效正值读数后重试。")
    const capture = { number, kind, id, factor, reported, monitor, version: context.version, at }
    this.update({ capture, error: "" })
    return capture
  }

  /** The multiplier with which the captured reading would have been the measured value. */
  calibrationPreview(measured: number): number {
    const { capture } = this.state
    if (!capture) throw new Error("请先采样。")
    // A factor of 10.1 with 11.9 V reported and 12.6 V measured gives about 10.694.
    const value = deriveCalibratedCoefficient(capture.factor, capture.reported, measured)
    // The sample also serves as the reference here, since it holds the version and the monitor
    // type it was made with.
    refuse(validateBatteryValue(capture.id, value, capture, this.allowOutOfRange))
    return value
  }

  async applyCalibration(measured: number): Promise<void> {
    const vehicle = this.#ready()
    const { capture } = this.state
    // Exactly two minutes still count. A missing sample gets the same answer as one that is too
    // old.
    if (!capture || this.#clock.nowMs() - capture.at > BATTERY_CALIBRATION_MAX_AGE_MS)
      throw new Error("采样已失效，请重新采样。")
    const { id, factor: before, monitor, version } = capture
    if (referenceRelease(vehicle) !== version || monitorOf(vehicle, id) !== monitor)
      throw new Error("监测器已变化，请重新采样。")
    // The preview runs before the write and throws for a value out of range. `before` carries the
    // sampled factor, so a multiplier changed meanwhile is not overwritten. The sample goes only
    // on success; after a failure it can be tried again until it is too old.
    if (await this.#write([{ id, before, monitor, value: this.calibrationPreview(measured) }]))
      this.update({ capture: undefined })
  }

  // ---- Following the vehicle

  protected override onLinkDown(): void {
    this.endTurn()
    // Has to come before the update, which clears the very drafts and busy mark that it asks
    // about.
    this.#tellLoss()
    this.update({ drafts: NO_DRAFTS, capture: undefined, busy: false, progress: "" })
  }

  protected override onTurnEnded(why: TurnEnd): BatteryState {
    // Detaching is no loss of the link, so nothing is told then. In either case the fresh state
    // drops drafts and sample.
    if (why !== "detached") this.#tellLoss()
    return FRESH
  }

  #tellLoss(): void {
    const { busy, drafts } = this.state
    // Kept apart from the state's own note, which is emptied when the state starts afresh.
    // `describe` shows it whenever there is no other note.
    if (busy || drafts.size > 0) this.bidFarewell("连接已中断，未写入的修改已清除。")
  }

  protected override watched(vehicle: RuntimeSnapshot): readonly unknown[] {
    // Read at the present time, so a reading that grows too old changes this list even when no new
    // message comes in.
    const nowMs = this.#clock.nowMs()
    return this.#numbers(vehicle).flatMap(number => Object.values(readBattery(vehicle, number, nowMs)))
  }

  protected describe(vehicle: RuntimeSnapshot | undefined): BatteryConfigurationSnapshot {
    const { drafts, ...state } = this.state
    const blocked = guardText(GUARD, vehicle)
    // The settings are listed without telemetry. The readings depend on the clock and are added to
    // each monitor below.
    const { monitors, compensation } = this.#settings(
      vehicle,
      this.state,
      this.expert,
      blocked === "" && !state.busy,
    )
    const nowMs = this.#clock.nowMs()
    return {
      ...state,
      note: state.note || this.farewell,
      rebootRequired: awaitsRestart(vehicle, decidesDriver),
      version: referenceRelease(vehicle),
      expert: this.expert,
      blocked,
      monitors: vehicle
        ? monitors.map(monitor => ({ ...monitor, telemetry: readBattery(vehicle, monitor.number, nowMs) }))
        : [],
      compensation,
      drafts: [...drafts.values()],
    }
  }

  // ---- Rules

  #refuseWhileBusy(): void {
    refuse(this.state.busy ? STILL_WRITING : "")
  }

  #ready(): RuntimeSnapshot {
    // A running write is refused before the vehicle's own conditions are looked at.
    this.#refuseWhileBusy()
    return this.pass(GUARD).vehicle
  }

  #drafted(drafts: Drafts<ForMonitor>, id: string, value: number): Drafts<ForMonitor> {
    const vehicle = this.#ready()
    // The monitor type is stored with the value, so that `#write` can notice when the draft was
    // meant for another source.
    return withDraft(drafts, this.#validate(vehicle, id, value), { value, monitor: monitorOf(vehicle, id) })
  }

  /** Throws what speaks against the value. Answers the vehicle's entry. */
  #validate(vehicle: RuntimeSnapshot, id: string, value: number) {
    if (!BATTERY_PARAMETER_PATTERN.test(id)) throw new Error("该参数不属于电池配置。")
    const entry = parametersById(vehicle).get(id)
    if (!entry) throw new Error(`${id}：飞控未提供此参数。`)
    if (isPin(id) && !this.expert) throw new Error("模拟引脚仅限专家模式修改。")
    if (waitsForRestart(id, vehicle))
      throw new Error("监测器来源或引脚已变化，请重启飞控并重新连接、读取参数。")
    // The source is exempt, or a monitor that is off could never be switched on. The compensation
    // limits begin with MOT and belong to no monitor.
    if (!isSource(id) && id.startsWith("BATT") && !monitorOf(vehicle, id))
      throw new Error("请先启用该监测器并重新读取参数。")
    refuse(validateBatteryValue(id, value, referenceFor(vehicle, id), this.allowOutOfRange))
    return entry
  }

  /** True when all were confirmed. */
  async #write(items: readonly BatteryDraft[]): Promise<boolean> {
    // The release at the start is held fast. The added guard stops the run if another one turns up
    // midway.
    const version = referenceRelease(this.vehicle)
    const changedText = (id: string) => `${id} 已变化，请放弃修改后重新配置。`
    const outcome = await this.writeRun({
      items,
      guard: [...GUARD, [vehicle => referenceRelease(vehicle) === version, "固件版本已变化，请重新检查。"]],
      // Runs against the vehicle as it is by then, because earlier items of the same run may have
      // changed it.
      check: ({ id, value, monitor }, vehicle) => {
        this.#validate(vehicle, id, value)
        if (monitorOf(vehicle, id) !== monitor) throw new Error(changedText(id))
      },
      options: ({ id }, vehicle) => ({ batteryReference: referenceFor(vehicle, id) }),
      changedText,
      mismatchText: id => `${id} 回读不一致。`,
      onSending: (item, done) =>
        this.update({ progress: `正在写入 ${done + 1} / ${items.length} · ${item.id}` }),
      // One by one, so after a break the remaining drafts are just those not confirmed.
      onConfirmed: item => this.update({ drafts: withoutDraft(this.state.drafts, item.id) }),
    })
    // Stamped however the run ended, since a value without confirmation may still have reached the
    // vehicle and changed the readings.
    this.#writtenAtMs = this.#clock.nowMs()
    // An overtaken run writes no message into the state.
    if (outcome.end === "overtaken") return false
    const count = outcome.confirmed.length
    this.update(
      outcome.end === "done"
        ? { note: `已写入并回读确认 ${count} 项。` }
        : { error: `已确认 ${count} / ${items.length} 项；其余未确认，请核对后重试。${outcome.reason}` },
    )
    return outcome.end === "done"
  }
}

const referenceFor = (vehicle: RuntimeSnapshot | undefined, id: string) =>
  withoutUndefined({ version: referenceRelease(vehicle) ?? "", monitor: monitorOf(vehicle, id) })

/**
 * These choose the driver, so a change to one of them asks for a restart.
 */
const decidesDriver = ({ id }: WriteItem): boolean => isSource(id) || isPin(id)

/** A monitor has two pins: after one, the other can still be changed. */
const waitsForRestart = (id: string, vehicle: RuntimeSnapshot | undefined): boolean =>
  !isSource(id) &&
  awaitsRestart(
    vehicle,
    changed =>
      prefixOf(changed.id) === prefixOf(id) && (isSource(changed.id) || (isPin(changed.id) && !isPin(id))),
  )

/** 0 switches a limit off. */
function checkCompensation(vehicle: RuntimeSnapshot | undefined, items: readonly BatteryDraft[]): void {
  // A new value counts before the vehicle's, and a missing limit as 0. Both are brought to 32
  // bits: 12.6 as a float is about 12.6000004 and would otherwise lie above a typed 12.6.
  const [upper = 0, lower = 0] = COMPENSATION_LIMITS.map(id =>
    Math.fround(items.find(item => item.id === id)?.value ?? parameterValue(vehicle, id) ?? 0),
  )
  if (upper > 0 && lower > upper) throw new Error("电压补偿下限不能大于上限。")
}

function listSettings(
  vehicle: RuntimeSnapshot | undefined,
  state: BatteryState,
  expert: boolean,
  isOpen: boolean,
) {
  // Answers a list of one field or none, so that `flatMap` leaves out parameters that the vehicle
  // lacks and pins outside expert mode.
  const field = (id: string): BatteryFieldView[] => {
    const current = parameterValue(vehicle, id)
    if (current === undefined || (isPin(id) && !expert)) return []
    const meta = lookupBatteryReference(id, referenceFor(vehicle, id))
    // A parameter without a reference is still shown with its value, but can't be edited.
    const editable = meta !== undefined && isOpen && !waitsForRestart(id, vehicle)
    return [{ id, current, value: state.drafts.get(id)?.value ?? current, meta, editable }]
  }
  const monitors = monitorNumbers(vehicle).flatMap(number => {
    const prefix = batteryParamPrefix(number)
    const fields = BATTERY_FIELD_SUFFIXES.flatMap(suffix => field(`${prefix}_${suffix}`))
    // A monitor whose source parameter is missing drops out entirely. Whether one is enabled
    // follows the vehicle's value, not a draft.
    return field(`${prefix}_MONITOR`).map(source => ({
      number,
      prefix,
      enabled: source.current !== 0,
      source,
      fields,
    }))
  })
  return { monitors, compensation: COMPENSATION_LIMITS.flatMap(field) }
}

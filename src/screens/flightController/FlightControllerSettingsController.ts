// The arming checks and the core settings of the flight controller. Every change is written at once and read back.
import { withBit } from "../../basics/bits"
import { rounded } from "../../basics/numbers"
import { withoutUndefined } from "../../basics/records"
import type { TableReference } from "../../contracts/reference"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import {
  AT_REST,
  EditingController,
  type EditingSnapshot,
  type EditingState,
} from "../../editing/EditingController"
import { guardText, isDisarmed, parameterToolGuard, refuse } from "../../editing/guards"
import { fieldsAwaitRestart } from "../../editing/sinceStart"
import { nearestContext, oncePerTable, parametersById } from "../../editing/vehicleFacts"
import { isBitSet } from "../../metadata/features/featureTable"
import { validateWorkbookValue } from "../../metadata/workbook"
import { isIntegerType, parseValueText } from "../../parameters/values"
import { type ArmingChecks, findThreshold, maskWithCheck, readArmingChecks } from "./armingChecks"
import {
  type EkfCore,
  LANE_SWITCH_THRESHOLD,
  listCores,
  listSettingFields,
  type SettingField,
} from "./settingFields"

export type FlightControllerSnapshot = Pick<EditingSnapshot, "busy" | "error" | "rebootRequired"> & {
  /** Another number with every link, and after a restart of the vehicle. */
  readonly identity: number
  readonly context: TableReference | undefined
  readonly fields: readonly SettingField[]
  readonly checks: ArmingChecks
  readonly cores: readonly EkfCore[]
  readonly blocked: string
  /** Only because an answer was lost, and for a moment. */
  readonly isConfirming: boolean
  /** How the write goes, or how the last one ended. */
  readonly notice: string
}

const GUARD = parameterToolGuard(vehicle => nearestContext(vehicle) !== undefined)

export class FlightControllerSettingsController extends EditingController<
  EditingState,
  FlightControllerSnapshot
> {
  readonly #settings = oncePerTable(vehicle => {
    const [table, context] = [parametersById(vehicle), nearestContext(vehicle)]
    const fields = listSettingFields(table, context)
    return { context, fields, checks: readArmingChecks(table, context), cores: listCores(fields) }
  })

  constructor() {
    super(AT_REST)
  }

  /** What fails is thrown. A failed write stays in `error` too. */
  async setValue(id: string, text: string): Promise<void> {
    if (this.state.busy) throw new Error("正在写入飞控配置，请稍候。")
    this.update({ error: "", note: "" })
    const typed = parseValueText(text)
    const outcome = await this.writeRun({
      items: [{ id, value: id === LANE_SWITCH_THRESHOLD ? toThreeDecimals(typed) : typed }],
      guard: GUARD,
      check: ({ value }, vehicle) => this.#validate(id, text, value, vehicle),
      options: (_item, vehicle) => withoutUndefined({ tableReference: nearestContext(vehicle) }),
      whenHeld: "skip",
      mismatchText: () => `${id} 回读不一致。`,
      onSending: () => this.update({ progress: `正在写入并回读 ${id}` }),
      onConfirmed: () => this.update({ note: `${id} 已写入并回读确认。` }),
    })
    if (outcome.end === "overtaken") throw new Error("连接已改变，未确认写入结果。")
    if (outcome.end === "done") return
    this.update({ error: outcome.reason })
    throw new Error(outcome.reason)
  }

  async setBit(id: string, bit: number, on: boolean): Promise<void> {
    const field = this.#settings(this.vehicle).fields.find(each => each.id === id)
    const isListed = field?.meta.bitmask && field.options.some(option => option.value === bit)
    if (!field || !isListed || !isBitSet(field.current)) throw new Error("该选项位不可编辑。")
    await this.setValue(id, String(withBit(field.current, bit, on)))
  }

  async setCheck(bit: number, on: boolean): Promise<void> {
    const { checks } = this.#settings(this.vehicle)
    if (checks.special) throw new Error("当前为跳过全部检查，请先恢复全部检查后再逐项设置。")
    if (!checks.editable || !checks.options.some(check => check.bit === bit))
      throw new Error("该检查项不可编辑。")
    await this.setValue(checks.id, String(maskWithCheck(checks, bit, on)))
  }

  disableChecks(): Promise<void> {
    const { id, skip } = this.#settings(this.vehicle).checks
    return this.setValue(id, skip ? "-1" : "0")
  }

  restoreChecks(): Promise<void> {
    const { id, skip } = this.#settings(this.vehicle).checks
    return this.setValue(id, skip ? "0" : "1")
  }

  protected describe(vehicle: RuntimeSnapshot | undefined): FlightControllerSnapshot {
    const { busy, error, note, progress } = this.state
    const settings = this.#settings(vehicle)
    return {
      ...settings,
      identity: this.session,
      blocked: guardText(GUARD, vehicle),
      isConfirming: vehicle?.parameterStats.status === "confirming" && isDisarmed(vehicle),
      busy,
      error,
      notice: progress || note,
      rebootRequired: fieldsAwaitRestart(vehicle, settings.fields),
    }
  }

  #validate(id: string, text: string, value: number, vehicle: RuntimeSnapshot): void {
    const { fields, checks, context } = this.#settings(vehicle)
    const isOffered =
      fields.some(field => field.id === id && field.editable) ||
      findThreshold(checks, id) ||
      (id === checks.id && checks.available)
    if (!isOffered) throw new Error(`${id}：飞控未提供可编辑的版本化参数定义。`)
    if (text.trim() === "") throw new Error("请输入有效数值。")
    refuse(validateWorkbookValue(id, value, context, this.allowOutOfRange))
    const type = parametersById(vehicle).get(id)?.paramType
    if (isIntegerType(type) && !Number.isInteger(value)) throw new Error(`${id} 必须为整数。`)
  }
}

/** Halves go away from zero, also those that binary fractions hold a hair too small, such as 0.2345. */
const toThreeDecimals = (value: number): number =>
  Math.sign(value) * rounded(Math.abs(value) + Number.EPSILON, 3)

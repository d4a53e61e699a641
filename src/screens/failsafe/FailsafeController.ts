// What the vehicle does when it loses its radio, its ground station, its position or its charge. Every change is
// written at once: one value, one bit, or all that switches a protection off.
import { hasBit, withBit } from "../../basics/bits"
import { withoutUndefined } from "../../basics/records"
import type { TableReference } from "../../contracts/reference"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import {
  AT_REST,
  EditingController,
  type EditingSnapshot,
  type EditingState,
} from "../../editing/EditingController"
import { guardText, parameterToolGuard, refuse } from "../../editing/guards"
import { awaitsRestart } from "../../editing/sinceStart"
import { nearestContext, oncePerTable, parametersById } from "../../editing/vehicleFacts"
import { isBitSet } from "../../metadata/features/featureTable"
import { judgeWorkbookValue } from "../../metadata/workbook"
import { parseValueText } from "../../parameters/values"
import { type FailsafeField, type FailsafeGroup, listFailsafeGroups, whyNoOption } from "./failsafeGroups"

export type FailsafeSnapshot = Pick<EditingSnapshot, "busy" | "error" | "rebootRequired"> & {
  readonly groups: readonly FailsafeGroup[]
  readonly context: TableReference | undefined
  readonly blocked: string
  /** How the write goes, or how the last one ended. */
  readonly notice: string
  /** Another number with every link, and after a restart of the vehicle. */
  readonly identity: number
  readonly connected: boolean
}

export type FailsafeWriteItem = { readonly id: string; readonly raw: string }

const firmwareOf = (vehicle: RuntimeSnapshot | undefined) => vehicle?.hardware.board?.firmwareVersionParts

const GUARD = parameterToolGuard(vehicle => nearestContext(vehicle) !== undefined)

export class FailsafeController extends EditingController<EditingState, FailsafeSnapshot> {
  readonly #groups = oncePerTable(vehicle =>
    listFailsafeGroups(parametersById(vehicle), nearestContext(vehicle), firmwareOf(vehicle)),
  )

  constructor() {
    super(AT_REST)
  }

  setValue(id: string, raw: string): Promise<void> {
    return this.write([{ id, raw }], `${id} 已写入并回读确认。`)
  }

  async setBit(id: string, bit: number, on: boolean): Promise<void> {
    const field = this.#field(id, this.vehicle)
    const isDocumented = field?.meta.bitmask && field.meta.options.some(option => option.value === bit)
    if (!field || !isDocumented || (field.bit ?? bit) !== bit) throw new Error("该保护位不可编辑。")
    if (!isBitSet(field.current)) throw new Error("当前位掩码无效。")
    await this.setValue(id, String(withBit(field.current, bit, on)))
  }

  async disableGroup(id: string): Promise<void> {
    const group = this.#groups(this.vehicle).find(each => each.id === id)
    if (!group || group.disable.size === 0) throw new Error("该保护没有可用的一键禁用设置。")
    const items = [...group.disable].map(([id, value]) => ({ id, raw: String(value) }))
    await this.write(items, `${group.title}：已提供的保护设置已禁用并回读确认。`)
  }

  /** What fails is thrown, and kept in `error` too, with the names of what was confirmed until then. */
  async write(items: readonly FailsafeWriteItem[], success: string): Promise<void> {
    if (this.state.busy) throw new Error("正在写入失控保护配置，请稍候。")
    this.update({ error: "", note: "" })
    const outcome = await this.writeRun({
      items: items.map(({ id, raw }) => ({ id, value: parseValueText(raw) })),
      guard: GUARD,
      check: ({ id, value }, vehicle) => this.#validate(id, value, vehicle),
      options: (_item, vehicle) => withoutUndefined({ tableReference: nearestContext(vehicle) }),
      whenHeld: "skip",
      mismatchText: id => `${id} 回读不一致。`,
      onSending: ({ id }) => this.update({ progress: `正在写入并回读 ${id}` }),
    })
    if (outcome.end === "done") return this.update({ note: success })
    if (outcome.end === "overtaken")
      throw new Error(outcome.wasSent ? "连接已改变，未确认写入结果。" : "连接已改变，已停止剩余写入。")
    const ids = outcome.confirmed.map(({ id }) => id).join("、")
    this.update({ error: outcome.reason + (ids && ` 已确认：${ids}；其余未完成，请检查当前值后重试。`) })
    throw new Error(this.state.error)
  }

  protected describe(vehicle: RuntimeSnapshot | undefined): FailsafeSnapshot {
    const { busy, error, note, progress } = this.state
    return {
      groups: this.#groups(vehicle),
      context: nearestContext(vehicle),
      blocked: guardText(GUARD, vehicle),
      busy,
      error,
      notice: progress || note,
      rebootRequired: awaitsRestart(
        vehicle,
        ({ id }) => id === "BRD_OPTIONS" || this.#field(id, vehicle)?.meta.rebootRequired === true,
      ),
      identity: this.session,
      connected: vehicle?.connection.kind === "connected",
    }
  }

  #validate(id: string, value: number, vehicle: RuntimeSnapshot): void {
    const field = this.#field(id, vehicle)
    if (!field?.editable) throw new Error(`${id}：飞控未提供可编辑的版本化参数定义。`)
    refuse(judgeWorkbookValue(field.meta, value, this.allowOutOfRange))
    refuse(whyNoOption(id, value, firmwareOf(vehicle)))
    const { bit, current } = field
    if (bit !== undefined && value !== withBit(current, bit, hasBit(value, bit)))
      throw new Error("此控件仅允许修改对应保护位。")
  }

  #field(id: string, vehicle: RuntimeSnapshot | undefined): FailsafeField | undefined {
    return this.#groups(vehicle)
      .flatMap(group => group.fields)
      .find(field => field.id === id)
  }
}

// Sorts a vehicle's parameters into the cards of the failsafe screen, and puts each into Chinese.
import type { ParameterEntry } from "../../contracts/parameters"
import type { ParameterOption } from "../../contracts/profiles"
import type { TableReference, WorkbookReference } from "../../contracts/reference"
import type { FirmwareVersionParts } from "../../contracts/vehicle"
import { whyTooOld } from "../../editing/laterOptions"
import type { ParameterMap } from "../../editing/vehicleFacts"
import { isSince } from "../../metadata/releases"
import { chineseOptionLabels, judgeWorkbookValue, lookupWorkbookReference } from "../../metadata/workbook"
import { FAILSAFE_READ_ONLY_PARAMETERS, stripBatteryPrefix } from "./failsafeParameters"
import { FAILSAFE_SECTIONS, type FailsafeSection, failsafeSectionFor, sectionOf } from "./failsafeSections"
import {
  FAILSAFE_ACTION_LABELS,
  FAILSAFE_DESCRIPTION_TRANSLATIONS,
  FAILSAFE_EXTRA_TITLES,
  FAILSAFE_FIELD_TITLES,
  FAILSAFE_VALUE_LABELS,
} from "./failsafeTexts"

export type FailsafeField = {
  readonly id: string
  readonly current: number
  readonly meta: WorkbookReference
  readonly title: string
  readonly description: string
  readonly notes: string
  readonly options: readonly ParameterOption[]
  /** The one bit of a mask that the screen may change. */
  readonly bit: number | undefined
  readonly editable: boolean
  /** Shown as a switch. */
  readonly toggle: boolean
  /** One of BATTERY_STAGES; empty outside a battery's card. */
  readonly section: string
}

export type FailsafeGroup = Pick<FailsafeSection, "id" | "title" | "description" | "tab" | "link"> & {
  readonly fields: readonly FailsafeField[]
  /** What "一键禁用" would write, in order. Empty when the card doesn't offer it. */
  readonly disable: ReadonlyMap<string, number>
  readonly disabled: boolean
  readonly note: string
}

export const BATTERY_STAGES = ["低电量", "严重低电量", "检测来源"] as const

const BATTERY_FIELD_ORDER = [
  "LOW_VOLT",
  "LOW_MAH",
  "FS_LOW_ACT",
  "LOW_TIMER",
  "CRT_VOLT",
  "CRT_MAH",
  "FS_CRT_ACT",
  "FS_VOLTSRC",
]
const PROTECTION_BITS: ReadonlyMap<string, number> = new Map([
  ["BRD_OPTIONS", 0],
  ["RC_OPTIONS", 2],
])
const naturally = new Intl.Collator("en", { numeric: true }).compare

export const isBatteryGroup = (id: string): boolean => id.startsWith("BATT")

/** Why this firmware doesn't know a value that the reference lists. Empty when it does. */
export function whyNoOption(id: string, value: number, firmware: FirmwareVersionParts | undefined): string {
  // "Continue the mission" has moved to FS_OPTIONS.
  if (value === 2 && (id === "FS_GCS_ENABLE" || id === "FS_THR_ENABLE"))
    return "此选项已被固件移除，请使用失控响应例外 FS_OPTIONS。"
  return whyTooOld(id, value, firmware)
}

export function listFailsafeGroups(
  parameters: ParameterMap,
  context: TableReference | undefined,
  firmware?: FirmwareVersionParts,
): FailsafeGroup[] {
  const claimed = new Map<string, ParameterEntry[]>()
  for (const entry of parameters.values()) {
    const section = failsafeSectionFor(entry.id)
    if (section) claimed.set(section, [...(claimed.get(section) ?? []), entry])
  }
  const isQuadPlane = context?.vehicle === "Plane" && (parameters.get("Q_ENABLE")?.value ?? 0) > 0
  const rank = (id: string) => FAILSAFE_SECTIONS.findIndex(section => section.id === id)
  return [...claimed]
    .sort(([one], [other]) => rank(one) - rank(other) || naturally(one, other))
    .flatMap(([id, entries]) => {
      const { family, disable: candidates = {}, title, description, tab, link } = sectionOf(id, context)
      // The two sections for planes alone are those of the QuadPlane.
      if (family && !isQuadPlane) return []
      const fields = entries
        .sort(isBatteryGroup(id) ? byBatteryOrder : byName)
        .map(entry => describeField(entry, id, context, firmware))
      const disable = new Map(
        Object.entries(candidates).filter(([name, value]) => takes(fields, name, value)),
      )
      const disabled =
        disable.size > 0 && [...disable].every(([name, value]) => parameters.get(name)?.value === value)
      return [
        {
          id,
          title,
          description,
          tab,
          link,
          fields,
          disable,
          disabled,
          note: noteOf(id, parameters, context),
        },
      ]
    })
}

const byName = (one: ParameterEntry, other: ParameterEntry) => naturally(one.id, other.id)
const byBatteryOrder = (one: ParameterEntry, other: ParameterEntry) =>
  BATTERY_FIELD_ORDER.indexOf(stripBatteryPrefix(one.id)) -
  BATTERY_FIELD_ORDER.indexOf(stripBatteryPrefix(other.id))

function takes(fields: readonly FailsafeField[], id: string, value: number): boolean {
  const field = fields.find(each => each.id === id)
  return field?.editable === true && judgeWorkbookValue(field.meta, value, false) === undefined
}

function noteOf(id: string, parameters: ParameterMap, context: TableReference | undefined): string {
  if (id === "ekf" && context && !isSince(context.version, "4.7"))
    return "此版本参数表未列出关闭 EKF 的有效值，不提供禁用按钮。"
  if (!isBatteryGroup(id)) return ""
  const monitor = parameters.get(`${id}_MONITOR`)?.value
  const state = monitor === undefined ? "状态未提供" : monitor === 0 ? "未启用" : "已启用"
  return `监测器：${state}。一键禁用将清零已提供的低电量／严重低电量阈值与动作，保留电池监测。重新启用需重新填写阈值并选择动作。`
}

function describeField(
  { id, value }: ParameterEntry,
  group: string,
  context: TableReference | undefined,
  firmware: FirmwareVersionParts | undefined,
): FailsafeField {
  const meta = lookupWorkbookReference(id, context)
  const { translation } = meta
  const name = stripBatteryPrefix(id)
  const bit = PROTECTION_BITS.get(id)
  const isWritable =
    meta.available && !meta.readOnly && !meta.volatile && !FAILSAFE_READ_ONLY_PARAMETERS.includes(id)
  return {
    id,
    current: value,
    meta,
    title:
      FAILSAFE_EXTRA_TITLES.get(id) ||
      FAILSAFE_FIELD_TITLES.get(name) ||
      translation.title ||
      meta.title ||
      id,
    description:
      (meta.available && FAILSAFE_DESCRIPTION_TRANSLATIONS.get(id)) ||
      translation.description ||
      meta.description,
    notes: meta.notes
      .replaceAll("Note: This parameter is for advanced users", "此参数适用于高级用户。")
      .replaceAll("Note: Reboot required after change", "修改后需重启飞控。"),
    options: labelOptions(meta).filter(option => !whyNoOption(id, option.value, firmware)),
    bit,
    editable: isWritable && (bit === undefined || meta.options.some(option => option.value === bit)),
    toggle: bit !== undefined || isOnOrOff(meta),
    section: isBatteryGroup(group) ? batteryStage(name) : "",
  }
}

function labelOptions(meta: WorkbookReference): ParameterOption[] {
  const translated = chineseOptionLabels(meta)
  return meta.options.map(({ value, label }) => {
    const chinese =
      FAILSAFE_VALUE_LABELS.get(label) ?? FAILSAFE_ACTION_LABELS.get(label) ?? translated.get(value)
    return { value, label: chinese && chinese !== label ? `${chinese} [${label}]` : label }
  })
}

function isOnOrOff({ bitmask, options }: WorkbookReference): boolean {
  const says = (value: number, word: RegExp) =>
    options.some(option => option.value === value && word.test(option.label))
  return !bitmask && options.length === 2 && says(0, /disable/i) && says(1, /enable/i)
}

function batteryStage(name: string): (typeof BATTERY_STAGES)[number] {
  if (name.startsWith("CRT_") || name === "FS_CRT_ACT") return "严重低电量"
  return name.startsWith("LOW_") || name === "FS_LOW_ACT" ? "低电量" : "检测来源"
}

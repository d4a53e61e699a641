// What speaks against a value, or against all drafts together.
import { hasBit, withBit } from "../../basics/bits"
import { wholeNumbers } from "../../basics/numbers"
import type { ParameterDraft } from "../../contracts/pages"
import type { Drafts } from "../../editing/drafts"
import type { ParameterMap } from "../../editing/vehicleFacts"
import type { Refusal } from "../../metadata/features/featureTable"
import { validateOsdValue } from "../../metadata/features/osd"
import { isIntegerType, parameterValuesEqual } from "../../parameters/values"
import { isOsdParameterId } from "./osdFields"
import { BETAFLIGHT_FONT_BIT, INAV_FONT_BIT } from "./preview/fontProfile"

export type OsdCheckContext = {
  readonly table: ParameterMap
  readonly version: string
  readonly allowOutOfRange: boolean
}

/** Of OSD_SW_METHOD. */
export const SWITCH_BY_PWM_RANGE = 1

/**
 * Returns the first objection, or undefined. The order matters: the later checks need the table
 * entry for its present value and its type.
 */
export function valueRefusal(id: string, value: number, context: OsdCheckContext): Refusal {
  // MSP_OPTIONS is let through by name. The RCMAP parameters, which listLiveFields also lists, are
  // refused here.
  if (!isOsdParameterId(id) && id !== "MSP_OPTIONS") return "不属于 OSD 配置。"
  const entry = context.table.get(id)
  if (!entry) return `${id}：飞控未提供参数。`
  const refusal = validateOsdValue(id, value, context.version, entry.value, context.allowOutOfRange)
  if (refusal) return refusal
  // The bits are 2 and 3, so a value of 12 is refused while 4 or 8 alone passes this check.
  if (id === "MSP_OPTIONS" && hasBit(value, BETAFLIGHT_FONT_BIT) && hasBit(value, INAV_FONT_BIT))
    return "Betaflight 与 INAV 字体只能选择一种。"
  return isIntegerType(entry.paramType) && !Number.isInteger(value) ? `${id}：参数必须为整数。` : undefined
}

/** Choosing one of the two fonts drops the other. */
export function withBitFlipped(id: string, mask: number, bit: number): number {
  const on = !hasBit(mask, bit)
  const fonts = [BETAFLIGHT_FONT_BIT, INAV_FONT_BIT]
  // With mask 4, flipping bit 3 first clears both fonts, giving 0, and then sets bit 3, giving 8.
  // Switching a font off drops nothing else: flipping bit 3 of 8 gives 0.
  const dropped = id === "MSP_OPTIONS" && on && fonts.includes(bit) ? fonts : []
  return withBit(
    dropped.reduce((rest, font) => withBit(rest, font, false), mask),
    bit,
    on,
  )
}

/**
 * Compares by the parameter's type instead of with ===. A parameter that is missing from the table
 * holds no value.
 */
export function holds(table: ParameterMap, id: string, value: number): boolean {
  const entry = table.get(id)
  return entry !== undefined && parameterValuesEqual(entry.value, value, entry.paramType)
}

export function planError(drafts: Drafts, context: OsdCheckContext): string {
  const { table } = context
  for (const { id, before, value } of drafts.values()) {
    const refusal = valueRefusal(id, value, context)
    if (refusal) return refusal
    // A draft made from 1 to 3 is stale if the vehicle now holds 2. Holding 3 is accepted too,
    // since the draft's goal is then already reached.
    if (!holds(table, id, before) && !holds(table, id, value))
      return `${id} 已被其他操作修改，请撤销草稿后重试。`
  }
  // Ranges are checked only if a draft touches switching. Otherwise an overlap already in the
  // vehicle would block unrelated drafts.
  const concernsSwitching = [...drafts.keys()].some(id =>
    /^OSD(?:_SW_METHOD|_CHAN|[1-6]_(?:ENABLE|CHAN_MIN|CHAN_MAX))$/.test(id),
  )
  // Reads the state as it would be after writing: the draft first, then the table. Because of ??,
  // a drafted 0 still counts.
  return concernsSwitching ? switchingError(id => drafts.get(id)?.value ?? table.get(id)?.value) : ""
}

/** Ranges may touch. */
function switchingError(read: (id: string) => number | undefined): string {
  if (read("OSD_SW_METHOD") !== SWITCH_BY_PWM_RANGE || read("OSD_CHAN") === 0) return ""
  const taken: { readonly min: number; readonly max: number }[] = []
  for (const screen of wholeNumbers(1, 6)) {
    const [enable, min, max] = ["ENABLE", "CHAN_MIN", "CHAN_MAX"].map(name => read(`OSD${screen}_${name}`))
    // Screens that are off, or lack a limit, neither fail nor occupy a range.
    if (enable !== 1 || min === undefined || max === undefined) continue
    if (min >= max) return `页面 ${screen} 的 PWM 下限必须小于上限。`
    // With 900 to 1200 taken, 1200 to 1500 passes because 1200 < 1200 is false, while 1100 to 1500
    // is refused. Comparing with the lower-numbered screens is enough to cover each pair once.
    if (taken.some(other => min < other.max && max > other.min))
      return `页面 ${screen} 与其他已启用页面的 PWM 区间重叠。`
    taken.push({ min, max })
  }
  return ""
}

/**
 * Matches OSD_TYPE, OSD_TYPE2 and the ENABLE of a screen. An element's own switch, such as
 * OSD1_ALTITUDE_EN, ends differently and is written with the first batch.
 */
const isSwitch = ({ id }: ParameterDraft) => /^OSD(?:_TYPE2?|[1-6]_ENABLE)$/.test(id)

/** A screen is switched on only when all stands in its place. */
export const inWriteOrder = (drafts: readonly ParameterDraft[]): ParameterDraft[] => [
  ...drafts.filter(draft => !isSwitch(draft)),
  ...drafts.filter(isSwitch),
]

// The arming checks. Up to firmware 4.6 a set bit of ARMING_CHECK runs a check, and bit 0 runs them all. From 4.7 on
// a set bit of ARMING_SKIPCHK skips one, and -1 skips them all.
import { hasBit, withBit } from "../../basics/bits"
import { ARDUPILOT_SITE } from "../../basics/outsideAddresses"
import type { TableReference } from "../../contracts/reference"
import type { ParameterMap } from "../../editing/vehicleFacts"
import { isBitSet } from "../../metadata/features/featureTable"
import { isSince } from "../../metadata/releases"
import { lookupWorkbookReference } from "../../metadata/workbook"
import { ARMING_CHECK_DESCRIPTIONS, ARMING_CHECK_THRESHOLDS } from "./armingTexts"
import { type DescribedParameter, isEditable } from "./settingFields"
import { ARMING_OPTION_LABELS } from "./settingTexts"

export type ArmingCheck = {
  readonly bit: number
  readonly label: string
  /** The English label. */
  readonly original: string
  readonly detail: string
  readonly enabled: boolean
  readonly thresholds: readonly DescribedParameter[]
}

export type ArmingChecks = {
  readonly id: "ARMING_CHECK" | "ARMING_SKIPCHK"
  readonly current: number
  readonly available: boolean
  /** Single checks can be switched. */
  readonly editable: boolean
  /** Set bits are skipped checks. */
  readonly skip: boolean
  /** Every check is skipped. */
  readonly special: boolean
  readonly all: boolean
  readonly options: readonly ArmingCheck[]
  readonly description: string
  readonly sourceUrl: string
}

type ThresholdText = Pick<DescribedParameter, "id" | "title" | "description">

const ALL_BIT = 0
const STICKS = { ROLL: "横滚", PITCH: "俯仰", YAW: "偏航", THROTTLE: "油门" }

export function readArmingChecks(table: ParameterMap, context: TableReference | undefined): ArmingChecks {
  const skip = context !== undefined && isSince(context.version, "4.7")
  const id = skip ? "ARMING_SKIPCHK" : "ARMING_CHECK"
  const meta = lookupWorkbookReference(id, context)
  const current = table.get(id)?.value ?? 0
  const available = table.has(id) && meta.available
  const isMask = isBitSet(current)
  const all = skip ? current === 0 : hasBit(current, ALL_BIT)
  const options = meta.options
    .filter(({ value }) => value !== ALL_BIT)
    .map(({ value: bit, label: original }) => ({
      bit,
      label: ARMING_OPTION_LABELS.get(original) ?? original,
      original,
      detail: ARMING_CHECK_DESCRIPTIONS.get(original) ?? "请参阅当前机型官方解锁检查说明。",
      enabled: isMask && (all || hasBit(current, bit) !== skip),
      thresholds: listThresholds(original, table, context),
    }))
  const section = context?.vehicle === "Plane" ? "plane" : "copter"
  return {
    id,
    current,
    available,
    editable: available && isMask,
    skip,
    special: skip && current === -1,
    all,
    options,
    description: meta.description,
    sourceUrl: `${ARDUPILOT_SITE}/${section}/docs/common-prearm-safety-checks.html`,
  }
}

/** The mask with one check switched. All others stay as they are, also those that no reference lists. */
export function maskWithCheck(
  { current, skip, all, options }: ArmingChecks,
  bit: number,
  on: boolean,
): number {
  if (skip) return withBit(current, bit, !on)
  const oneByOne = all
    ? options.reduce((mask, check) => withBit(mask, check.bit, true), withBit(current, ALL_BIT, false))
    : current
  return withBit(oneByOne, bit, on)
}

export const findThreshold = (checks: ArmingChecks, id: string): DescribedParameter | undefined =>
  checks.available
    ? checks.options.flatMap(check => check.thresholds).find(each => each.id === id)
    : undefined

function listThresholds(
  check: string,
  table: ParameterMap,
  context: TableReference | undefined,
): DescribedParameter[] {
  const fixed = ARMING_CHECK_THRESHOLDS.filter(([name]) => name === check)
  const rows = [
    ...fixed.map(([, id, title, description]) => ({ id, title, description })),
    ...(check === "Battery Level" ? batteryThresholds(table) : []),
    ...(check === "RC Channels" ? deadZones(table) : []),
  ]
  return rows
    .filter((row, index) => rows.findIndex(({ id }) => id === row.id) === index)
    .flatMap(row => {
      const current = table.get(row.id)?.value
      const meta = lookupWorkbookReference(row.id, context)
      return current !== undefined && isEditable(meta) ? { ...row, current, meta } : []
    })
}

function batteryThresholds(table: ParameterMap): ThresholdText[] {
  return [...table.keys()]
    .filter(id => /^BATT\d*_ARM_(?:VOLT|MAH)$/.test(id))
    .map(id => ({
      id,
      title: id.endsWith("VOLT") ? "电池解锁最低电压" : "电池解锁最低剩余容量",
      description: "0 关闭对应门槛；按各电池实例独立配置。",
    }))
}

function deadZones(table: ParameterMap): ThresholdText[] {
  return Object.entries(STICKS).flatMap(([axis, word]) => {
    const channel = table.get(`RCMAP_${axis}`)?.value ?? 0
    if (!Number.isInteger(channel) || channel < 1 || channel > 16) return []
    return {
      id: `RC${channel}_DZ`,
      title: `${word}通道死区`,
      description: "此设置也影响正常遥控输入响应；中位/油门检查是否执行由 RC_OPTIONS 和解锁方式决定。",
    }
  })
}

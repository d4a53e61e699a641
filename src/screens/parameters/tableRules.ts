// What the table makes of single parameters: whether a typed value may be written, and whether a file keeps it.

import { withoutUndefined } from "../../basics/records"
import type { ParameterEntry } from "../../contracts/parameters"
import type { WorkbookReference } from "../../contracts/reference"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { whyTooOld } from "../../editing/laterOptions"
import { HELICOPTER_CLASSES } from "../../metadata/tables/airframes"
import { isInternalUseOnlyParameter, isStatisticsParameter } from "../../parameters/backup/importExclusion"
import { parameterReference } from "../../parameters/tableReference"
import { NUMERIC_TEXT_PATTERN } from "../../parameters/values"
import { checkParameterValue } from "../../parameters/writes/checkValue"

/** What is wrong with a typed value; empty when it may be written. */
export function judgeDraft(
  { id, definition, paramType }: ParameterEntry,
  text: string,
  snapshot: RuntimeSnapshot,
  allowOutOfRange: boolean,
): string {
  if (!NUMERIC_TEXT_PATTERN.test(text.trim())) return "请输入有效数值。"
  const tableReference = parameterReference(snapshot, id)
  const facts = withoutUndefined({ definition, paramType, tableReference })
  const value = Number(text)
  const isHelicopter = snapshot.vehicle?.isHelicopter === true
  if (id === "FRAME_CLASS" && isHelicopter !== HELICOPTER_CLASSES.includes(value))
    return isHelicopter
      ? "直升机固件只支持直升机机架：6、11 或 13。"
      : "多旋翼固件不支持直升机机架。请先刷写直升机固件。"
  return (
    checkParameterValue({ id, value, ...facts, allowOutOfRange }) ??
    whyTooOld(id, value, snapshot.hardware.board?.firmwareVersionParts)
  )
}

/** Why files leave a parameter out; empty when they don't. */
export function explainExclusion(
  { id, title, description, readOnly, volatile, calibration }: WorkbookReference,
  skipPortable: boolean,
  byName: (id: string) => string | undefined,
): string {
  if (readOnly || volatile || isStatisticsParameter(id) || isInternalUseOnlyParameter(id))
    return "固件管理 / 飞行统计"
  if (!skipPortable) return ""
  if (calibration) return "传感器校准"
  if (description.includes("MAVLink") && /stream rate/i.test(`${title} ${description}`)) return "数传速率"
  return byName(id) ?? ""
}

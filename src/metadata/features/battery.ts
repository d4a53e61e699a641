// The parameters of the battery monitors, and the two limits of the motors' voltage compensation. Since 4.7
// the releases document four of them for each kind of monitor, so the monitor's type says which entry counts.
import type { BatteryCheckContext, BatteryReference } from "../../contracts/reference"
import { isSince } from "../releases"
import { batteryMonitorDriver } from "../workbook"
import {
  isFloat32,
  isListed,
  isOutOfRange,
  type Refusal,
  readFeature,
  releaseLine,
  stepProblem,
} from "./featureTable"

const BATTERY_IDS =
  /^BATT[2-9]?_(?:AMP_PERVLT|ARM_MAH|ARM_VOLT|CAPACITY|CURR_MULT|CURR_PIN|MONITOR|VOLT_MULT|VOLT_PIN)$/
export const COMPENSATION_LIMITS = ["MOT_BAT_VOLT_MAX", "MOT_BAT_VOLT_MIN"]
/** Finer than the documented step: three cells of 4.35 V are 13.05 V. */
const COMPENSATION_STEP_V = 0.01
const BY_DRIVER = /_(?:VOLT_MULT|AMP_PERVLT|VOLT_PIN|CURR_PIN)$/

export function lookupBatteryReference(
  id: string,
  { version, monitor }: BatteryCheckContext,
): BatteryReference | undefined {
  if (!BATTERY_IDS.test(id) && !COMPENSATION_LIMITS.includes(id)) return undefined
  const release = releaseLine(version)
  const isByDriver = release !== undefined && isSince(release, "4.7") && BY_DRIVER.test(id)
  const key = isByDriver ? `${id} (${batteryMonitorDriver(monitor)})` : id
  const facts = readFeature(id, release, key)
  return facts && { ...facts.reference, key, row: facts.row }
}

export function validateBatteryValue(
  id: string,
  value: number,
  context: BatteryCheckContext,
  allowOutOfRange = false,
): Refusal {
  const reference = lookupBatteryReference(id, context)
  const refuse = (reason: string) => `${id}：${reason}`
  if (!reference) return refuse("所选版本和数据来源没有对应参数依据。")
  if (!isFloat32(value)) return refuse("请输入有效有限数值。")
  // 0 switches the compensation off, whatever the range says.
  if (COMPENSATION_LIMITS.includes(id) && value === 0) return undefined
  if (isOutOfRange(value, reference, allowOutOfRange)) return refuse("超出参数表范围。")
  const listed = isListed(value, reference.options)
  if (id.endsWith("_MONITOR") && !listed) return refuse("不在所选版本的数据来源列表中。")
  const isPin = id.endsWith("_VOLT_PIN") || id.endsWith("_CURR_PIN")
  if (isPin && (!Number.isInteger(value) || (reference.minimum === undefined && !listed))) {
    return refuse("引脚值无效。")
  }
  const offStep = stepProblem(value, COMPENSATION_LIMITS.includes(id) ? COMPENSATION_STEP_V : reference.step)
  return offStep && refuse(offStep)
}

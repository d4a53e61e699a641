// Loop rate, IMUs, estimator and sensor priorities, as far as the vehicle has them.
import { hasBit } from "../../basics/bits"
import type { ParameterOption } from "../../contracts/profiles"
import type { TableReference, WorkbookReference } from "../../contracts/reference"
import type { ParameterMap } from "../../editing/vehicleFacts"
import { isSince } from "../../metadata/releases"
import { SENSOR_SELECTION_LABELS } from "../../metadata/sensorSelectionLabels"
import { lookupWorkbookReference } from "../../metadata/workbook"
import { ARMING_OPTION_LABELS, FLIGHT_CONTROLLER_FIELDS, type SettingGroup } from "./settingTexts"

export type DescribedParameter = {
  readonly id: string
  readonly title: string
  readonly description: string
  readonly current: number
  readonly meta: WorkbookReference
}

export type SettingField = DescribedParameter & {
  readonly group: SettingGroup
  readonly editable: boolean
  /** With Chinese labels. */
  readonly options: readonly ParameterOption[]
}

export type EkfCore = { readonly index: number; readonly imu: number; readonly primary: boolean }

/** Shown and written with three decimals. */
export const LANE_SWITCH_THRESHOLD = "EK3_ERR_THRESH"

export const isEditable = (meta: WorkbookReference): boolean =>
  meta.available && !meta.readOnly && !meta.volatile

export function listSettingFields(table: ParameterMap, context: TableReference | undefined): SettingField[] {
  const hasFastRate = context?.vehicle === "Copter" && isSince(context.version, "4.7")
  return FLIGHT_CONTROLLER_FIELDS.flatMap(([group, id, title, description]) => {
    const current = table.get(id)?.value
    if (current === undefined || (id.startsWith("FSTRATE_") && !hasFastRate)) return []
    const meta = lookupWorkbookReference(id, context)
    const options = meta.options.map(({ value, label }) => ({
      value,
      label: SENSOR_SELECTION_LABELS.get(label) ?? ARMING_OPTION_LABELS.get(label) ?? label,
    }))
    return { group, id, title, description, current, meta, editable: isEditable(meta), options }
  })
}

/** Cores are numbered through the chosen IMUs: with IMU 1 and 3, core 1 runs on IMU 3. */
export function listCores(fields: readonly SettingField[]): EkfCore[] {
  const mask = fields.find(({ id }) => id === "EK3_IMU_MASK")
  const primary = fields.find(({ id }) => id === "EK3_PRIMARY")?.current
  if (!mask) return []
  return mask.options
    .filter(({ value }) => hasBit(mask.current, value))
    .map(({ value }, index) => ({ index, imu: value + 1, primary: index === primary }))
}

// What firmware 4.7 changed about multicopter parameters. Only the fields that differ are here; they are laid
// over the definitions whole, so each list of choices is complete.
import type { ParameterDefinition } from "../../../contracts/profiles"
import { type NameTable, optionsFromTable, withNames } from "../../tables/nameTable"
import { OPTICAL_FLOW_TYPE_NAMES } from "../../tables/peripheralNames"
import {
  BATTERY_FAILSAFE_ACTION_NAMES,
  BATTERY_MONITOR_NAMES,
  GCS_FAILSAFE_NAMES,
  THROTTLE_FAILSAFE_NAMES,
} from "../../tables/safetyNames"

/**
 * Holds the limits and choices that replace a multicopter's ordinary parameter definitions under
 * firmware 4.7. Each extended name table starts from the shared one and adds entries through
 * `withNames`; `optionsFromTable` then turns it into the option list stored under a parameter id.
 * The type leaves out id, label, description, category and notes, so an override can alter how a
 * value is limited or chosen but not what the parameter is called or how it is explained.
 */
type Overrides = Readonly<
  Record<string, Partial<Omit<ParameterDefinition, "id" | "label" | "description" | "category" | "notes">>>
>

/**
 * One text for the value 6 in the throttle, GCS and battery failsafe tables, so all three name the
 * action alike. The leading number is the parameter value and the rest is its label, as in the
 * other entries given to `withNames`.
 */
const AUTO_LANDING = "6 Auto DO_LAND_START/DO_RETURN_PATH_START or RTL"

export const THROTTLE_FAILSAFE_NAMES_47: NameTable = withNames(THROTTLE_FAILSAFE_NAMES, AUTO_LANDING)
export const GCS_FAILSAFE_NAMES_47: NameTable = withNames(GCS_FAILSAFE_NAMES, AUTO_LANDING)
/**
 * Unlike the two tables above, this one is also given an entry for 0. It serves both the low and
 * the critical battery action, so a change here shows up in both lists.
 */
export const BATTERY_FAILSAFE_ACTION_NAMES_47: NameTable = withNames(
  BATTERY_FAILSAFE_ACTION_NAMES,
  "0 Warn only",
  AUTO_LANDING,
)
/**
 * The highest number added here, 32, has to agree with the `maximum` of `BATT_MONITOR` below; a
 * new entry 33 would need that limit raised as well.
 */
export const BATTERY_MONITOR_NAMES_47: NameTable = withNames(
  BATTERY_MONITOR_NAMES,
  "30 INA3221",
  "31 Analog Current Only",
  "32 TIBQ76952-I2C",
)

/**
 * Keyed by parameter id, so a key has to match the id in the definitions exactly. Where new
 * choices go past the old upper limit, the maximum moves with them: `FLOW_TYPE` gains "10 SITL"
 * and a maximum of 10 together. `VTX_POWER` and `VTX_MAX_POWER` change limits only and leave their
 * choices alone.
 */
export const COPTER_47_OVERRIDES: Overrides = {
  VTX_POWER: { minimum: 1, maximum: 1000 },
  VTX_MAX_POWER: { minimum: 25, maximum: 1000 },
  FS_THR_ENABLE: { options: optionsFromTable(THROTTLE_FAILSAFE_NAMES_47) },
  FS_GCS_ENABLE: { options: optionsFromTable(GCS_FAILSAFE_NAMES_47) },
  BATT_FS_LOW_ACT: { options: optionsFromTable(BATTERY_FAILSAFE_ACTION_NAMES_47) },
  BATT_FS_CRT_ACT: { options: optionsFromTable(BATTERY_FAILSAFE_ACTION_NAMES_47) },
  BATT_MONITOR: { maximum: 32, options: optionsFromTable(BATTERY_MONITOR_NAMES_47) },
  FLOW_TYPE: { maximum: 10, options: optionsFromTable(withNames(OPTICAL_FLOW_TYPE_NAMES, "10 SITL")) },
}

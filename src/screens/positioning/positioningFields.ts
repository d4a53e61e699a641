// The parameters of the GPS receivers, the estimator and Remote ID: which they are, and which changes are allowed.
import type { WorkbookReference } from "../../contracts/reference"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { refuse } from "../../editing/guards"
import { nearestContext, oncePerTable, parametersById, parameterValue } from "../../editing/vehicleFacts"
import { judgeWorkbookValue, lookupWorkbookReference } from "../../metadata/workbook"
import { currentParameterName } from "../../parameters/aliases"
import { positioningTitle } from "./parameterTexts"

/**
 * `id` is the name that the vehicle itself uses, also on older firmware, and it is the one to
 * write to. `meta.id` is the same name.
 */
export type PositioningField = {
  readonly id: string
  readonly current: number
  readonly meta: WorkbookReference
  readonly title: string
}

/** `expected` is the value that the user saw when asking for the change. */
export type PositioningChange = { readonly id: string; readonly value: number; readonly expected: number }

/**
 * Anchored at both ends, so a longer name that only contains one of these doesn't match.
 * `GPS[12]?_` takes GPS_TYPE as well as GPS1_TYPE, and the next line takes the older form
 * GPS_TYPE2. A parameter left out here gets no field, and checkChanges then refuses to change it.
 */
export const POSITIONING_PARAMETER_PATTERN = new RegExp(
  `^(?:${[
    "DID_(?:ENABLE|MAVPORT|CANDRIVER|OPTIONS|BARO_ACC)",
    "GPS[12]?_(?:TYPE|AUTO_CONFIG|AUTO_SWITCH|PRIMARY|INJECT_TO|DRV_OPTIONS|HDOP_GOOD|RATE_MS|GNSS_MODE|DELAY_MS)",
    "GPS_(?:TYPE|RATE_MS|GNSS_MODE|DELAY_MS)2",
    "GPS[12]?_(?:CAN_NODEID|CAN_OVRIDE|POS_[XYZ]|MB_TYPE|MB_OFS_[XYZ])",
    "GPS_MB[12]_(?:TYPE|OFS_[XYZ])",
    "AHRS_EKF_TYPE|EK[23]_ENABLE|EK3_SRC[123]_YAW",
    "SERIAL[0-9]+_PROTOCOL",
  ].join("|")})$`,
)

/** Receivers that take a heading from two antennas. */
export const MOVING_BASELINE_GPS_TYPES: readonly number[] = [17, 18, 22, 23, 25, 26]
const BLEND = 2
/**
 * Counted in steps, not in the parameter's unit. In floating point 0.07 / 0.01 is slightly more
 * than 7 and must pass, while 0.075 / 0.01 is half a step off and is refused.
 */
const STEP_TOLERANCE = 1e-6

export const listPositioningFields = oncePerTable((vehicle): readonly PositioningField[] =>
  [...parametersById(vehicle).values()]
    .filter(({ id }) => POSITIONING_PARAMETER_PATTERN.test(id))
    .map(({ id, value }) => {
      // Older firmware has other names than the reference.
      const meta = { ...lookupWorkbookReference(currentParameterName(id), nearestContext(vehicle)), id }
      // The definition was looked up by the current name, but its id was set back to the vehicle's
      // own, so the title follows the name that this vehicle has.
      return { id, current: value, meta, title: positioningTitle(meta) }
    }),
)

/** Throws what speaks against the changes, each for itself and then all together. */
export function checkChanges(
  changes: readonly PositioningChange[],
  vehicle: RuntimeSnapshot,
  allowOutOfRange: boolean,
): void {
  // A map keeps one entry for each id, so it is smaller than the list if a parameter occurs twice.
  // Two values for one parameter are refused, as it would be unclear which one holds.
  const wanted = new Map(changes.map(({ id, value }) => [id, value]))
  if (changes.length === 0 || wanted.size < changes.length) refuse("修改为空或参数重复。")
  const fields = listPositioningFields(vehicle)
  for (const change of changes) {
    const field = fields.find(({ id }) => id === change.id)
    // An allowed change gives undefined here, and the loop goes on. The first refusal ends the
    // whole check, so no part of the list is accepted alone.
    refuse(refuseChange(change, field, allowOutOfRange))
  }
  // The value after the write: the wanted one, or else the vehicle's present one. Setting
  // GPS1_TYPE to 17 is refused while GPS_AUTO_SWITCH stays 2, but passes this rule if the same
  // list sets the switch to 1.
  const outcome = (id: string) => wanted.get(id) ?? parameterValue(vehicle, id)
  const types = ["GPS1_TYPE", "GPS2_TYPE", "GPS_TYPE", "GPS_TYPE2"].map(outcome)
  if (outcome("GPS_AUTO_SWITCH") === BLEND && MOVING_BASELINE_GPS_TYPES.some(type => types.includes(type)))
    refuse("移动基线定向不能使用 GPS 混合（Blend）。")
}

/**
 * Returns the first reason against a single change, or undefined. Rules that need several
 * parameters belong in checkChanges.
 */
function refuseChange(
  { id, value, expected }: PositioningChange,
  field: PositioningField | undefined,
  allowOutOfRange: boolean,
): string | undefined {
  // Covers two cases: a parameter that isn't among the fields, and one without a workbook
  // definition for this version.
  if (!field?.meta.available) return `${id}：缺少当前版本的精确参数定义。`
  // The vehicle's value may have moved since the user saw it. With a current value of 1 and an
  // expected 5 the change is refused, so a newer value isn't overwritten unseen.
  if (!Object.is(field.current, expected)) return `${id}：当前值已变化。`
  const refusal = judgeWorkbookValue(field.meta, value, allowOutOfRange)
  if (refusal) return refusal
  const { step, options, bitmask } = field.meta
  // A step that is missing or 0 skips the test, which also avoids a division by zero.
  if (step && Math.abs(value / step - Math.round(value / step)) > STEP_TOLERANCE)
    return `${id}：数值不符合工作簿步进 ${step}`
  // Applies only to parameters with a list of single choices. Bitmasks have options too, but their
  // value is a sum of bits and is exempt here.
  return options.length > 0 && !bitmask && !Number.isInteger(value) ? `${id}：枚举值须为整数。` : undefined
}

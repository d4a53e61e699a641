// A whole starting configuration from propellers and battery, for any generation of the firmware. The screen's own
// first tune (../initialTune.ts) rests on the same curves and draws more careful conclusions.
import { rounded } from "../../../basics/numbers"
import {
  BATTERY_CHEMISTRIES,
  type BatteryChemistry,
  hoverPrefixes,
  packVoltages,
  propellerCurves,
} from "../airframe"
import type { InitialTuneRow } from "../initialTune"

export { BATTERY_CHEMISTRIES, roundTo } from "../airframe"

export type InitialTuneParameterInput = {
  readonly propSizeInches: number
  readonly batteryCells: number
  readonly chemistry: BatteryChemistry
  /** ESCs that make the thrust linear by themselves. */
  readonly tmotorEscs?: boolean
  /** Also proposes failsafes and a fence. */
  readonly suggestedSafety?: boolean
  /**
   * Taken as 4 when absent. Below 4, each axis gets one rate filter in place of three, and no
   * safety rows are added.
   */
  readonly firmwareMajor?: number
  /** The vehicle's acceleration limits are named ACCEL and count centidegrees, not ACC and degrees. */
  readonly hasAccelPMax?: boolean
  /**
   * Chooses between ACRO_YAW_P and ACRO_Y_RATE; exactly one of them is proposed.
   */
  readonly hasAcroYawP?: boolean
  readonly quadplane?: boolean
}

/**
 * With an error the list is empty; without one the error is absent.
 */
export type InitialTuneParameters = {
  readonly parameters: readonly InitialTuneRow[]
  readonly error?: string
}

type Row = readonly [id: string, value: number, reason: string]
type Curves = ReturnType<typeof propellerCurves>

/**
 * Caps the curve for large propellers: at 40 inches the proposal is 0.8.
 */
const HIGHEST_THRUST_EXPO = 0.8
/** Degrees per second for each unit of ACRO_YAW_P. */
const RATE_PER_YAW_P = 45

/**
 * These are added as they stand, and isInitialTuneParamId compares their names whole.
 */
const SAFETY_ROWS: readonly Row[] = [
  ["BATT_FS_CRT_ACT", 1, "Land on a critical battery"],
  ["BATT_FS_LOW_ACT", 2, "Return to launch on a low battery"],
  ["FENCE_ACTION", 3, "Return to launch when the fence is breached"],
  ["FENCE_ALT_MAX", 120, "Maximum altitude, 120 m"],
  ["FENCE_ENABLE", 1, "Turn the geofence on"],
  ["FENCE_RADIUS", 150, "Fence radius, 150 m"],
  ["FENCE_TYPE", 7, "Altitude, circle and polygon fences"],
]

/**
 * The patterns span both prefixes and both generations of names, such as ATC_ACCEL_P_MAX and
 * Q_A_ACC_Y_MAX. A row with a new name needs a place here, or isInitialTuneParamId will not know
 * it.
 */
const INITIAL_TUNE_IDS = [
  /^(ACRO_(YAW_P|Y_RATE)|INS_(ACCEL|GYRO)_FILTER|BATT_(ARM|CRT|LOW)_VOLT)$/,
  /^(ATC|Q_A)_(ACC(EL)?_[PRY]_MAX|RAT_(PIT|RLL|YAW)_(FLT[DET]|FILT)|THR_MIX_MAN)$/,
  /^(MOT|Q_M)_(THST_(EXPO|HOVER)|(BAT_VOLT|PWM)_(MAX|MIN))$/,
]

/**
 * Tells whether the builder can propose this name for some vehicle, not whether it did so for the
 * present one.
 */
export const isInitialTuneParamId = (id: string): boolean =>
  INITIAL_TUNE_IDS.some(ids => ids.test(id)) || SAFETY_ROWS.some(([own]) => own === id)

/**
 * Checks the input, derives the propeller's curves once, and lets the helpers below turn them into
 * rows of id, value and reason. The plain case has 23 rows: one for acro yaw, three limits, nine
 * filters, five others and five voltages.
 */
export function buildInitialTuneParameters(input: InitialTuneParameterInput): InitialTuneParameters {
  const { propSizeInches, batteryCells, tmotorEscs, firmwareMajor = 4, quadplane = false } = input
  // Both checks come before any curve or voltage is worked out, and NaN and infinity fail them
  // too. Half a cell is refused, and so is a propeller of zero inches.
  if (!Number.isFinite(propSizeInches) || propSizeInches <= 0)
    return { parameters: [], error: "Prop size must be larger than zero." }
  if (!Number.isFinite(batteryCells) || batteryCells < 1)
    return { parameters: [], error: "Battery cell count must be at least 1." }

  // A quadplane keeps its hover parameters under Q_A and Q_M, a copter under ATC and MOT. Rows
  // that use neither prefix are the same for both.
  const { attitude, motors } = hoverPrefixes(quadplane)
  const curves = propellerCurves(propSizeInches)
  const prop = formatPropSize(propSizeInches)
  const rows: Row[] = [
    input.hasAcroYawP
      ? ["ACRO_YAW_P", curves.acroYawRate / RATE_PER_YAW_P, "Half the yaw acceleration limit, in stick terms"]
      : ["ACRO_Y_RATE", curves.acroYawRate, "Acro yaw rate — the 4.2+ name for the same setting (x45)"],
    ...accelerationRows(attitude, curves, prop, input.hasAccelPMax ?? true),
    ...(firmwareMajor >= 4 ? filterRows(attitude, curves) : singleFilterRows(attitude, curves)),
    [`${attitude}_THR_MIX_MAN`, 0.1, "Manual-flight throttle-vs-attitude priority"],
    ["INS_ACCEL_FILTER", 10, "Accelerometer filter, fixed at 10 Hz"],
    ["INS_GYRO_FILTER", curves.gyroHz, `Gyro filter for a ${prop} prop — bigger props, lower cutoff`],
    tmotorEscs
      ? [`${motors}_THST_EXPO`, 0.2, "Flat response, as T-Motor ESCs linearise thrust themselves"]
      : [
          `${motors}_THST_EXPO`,
          Math.min(curves.thrustExpo, HIGHEST_THRUST_EXPO),
          "Thrust curve for this prop size",
        ],
    [`${motors}_THST_HOVER`, 0.2, "Hover thrust starting guess — the FC learns the real value in flight"],
    ...batteryRows(motors, input),
  ]
  // Two more rows, which makes 25 in the plain case; the thrust curve above has already become a
  // flat 0.2.
  if (tmotorEscs)
    rows.push(
      [`${motors}_PWM_MIN`, 1100, "T-Motor ESC PWM range"],
      [`${motors}_PWM_MAX`, 1940, "T-Motor ESC PWM range"],
    )
  // All three conditions must hold. Firmware 3 and quadplanes get no safety rows even when they
  // are asked for; otherwise the seven rows raise 23 to 30.
  if (input.suggestedSafety && firmwareMajor >= 4 && !quadplane) rows.push(...SAFETY_ROWS)
  return { parameters: rows.map(([id, value, reason]) => ({ id, value, reason })) }
}

/**
 * Whole sizes are shown without a decimal: 10 gives "10in" and 9.5 gives "9.5in".
 */
const formatPropSize = (inches: number) => `${Number.isInteger(inches) ? inches : inches.toFixed(1)}in`

/**
 * The curves count in centidegrees. For 10 inches ATC_ACCEL_P_MAX is 116700, which under the ACC
 * name becomes 1167 degrees; name and divisor must change together.
 */
function accelerationRows(attitude: string, curves: Curves, prop: string, inCentidegrees: boolean): Row[] {
  const [name, divisor] = inCentidegrees ? ["ACCEL", 1] : ["ACC", 100]
  const limits = {
    Pitch: curves.rollPitchAcceleration,
    Roll: curves.rollPitchAcceleration,
    Yaw: curves.yawAcceleration,
  }
  // The first letter of the key goes into the parameter's name and the whole word into the reason,
  // so renaming a key would change the parameter.
  return Object.entries(limits).map(([axis, limit]) => [
    `${attitude}_${name}_${axis[0]}_MAX`,
    limit / divisor,
    `${axis} acceleration limit for a ${prop} prop`,
  ])
}

/**
 * Firmware 4 and later has three filters for each axis. With 10 inches the gyro filter is 42 Hz,
 * the halved ones are 21 Hz and yaw D gets 10.5 Hz.
 */
function filterRows(attitude: string, { gyroHz, rateFilterHz }: Curves): Row[] {
  const half = (filter: string): Row => [
    `${attitude}_RAT_${filter}`,
    rateFilterHz,
    "Half the gyro filter, so the rate loop sees a settled signal",
  ]
  return [
    half("PIT_FLTD"),
    [`${attitude}_RAT_PIT_FLTE`, 0, "No error filtering on pitch"],
    half("PIT_FLTT"),
    half("RLL_FLTD"),
    [`${attitude}_RAT_RLL_FLTE`, 0, "No error filtering on roll"],
    half("RLL_FLTT"),
    [
      `${attitude}_RAT_YAW_FLTD`,
      rounded(gyroHz / 4, 1),
      "A quarter of the gyro filter — yaw D is filtered harder than roll and pitch",
    ],
    [`${attitude}_RAT_YAW_FLTE`, 2, "Yaw error filter, fixed at 2 Hz"],
    half("YAW_FLTT"),
  ]
}

/**
 * Three rows stand in for the nine of filterRows, which is why firmware 3 ends up with 17 values
 * instead of 23.
 */
const singleFilterRows = (attitude: string, { rateFilterHz }: Curves): Row[] => [
  [`${attitude}_RAT_PIT_FILT`, rateFilterHz, "Rate filter (3.x single-filter firmware)"],
  [`${attitude}_RAT_RLL_FILT`, rateFilterHz, "Rate filter (3.x single-filter firmware)"],
  [`${attitude}_RAT_YAW_FILT`, 2, "Yaw rate filter (3.x single-filter firmware)"],
]

/**
 * The BATT_ names are the same for every vehicle, while the voltage range of the motors takes the
 * prefix. Four LiPo cells give 14.7 V for arming. All voltages are rounded to two decimals.
 */
function batteryRows(motors: string, { batteryCells, chemistry }: InitialTuneParameterInput): Row[] {
  const { maxCellV, minCellV } = BATTERY_CHEMISTRIES[chemistry]
  const { arm, critical, low, full, empty } = packVoltages(batteryCells, maxCellV, minCellV)
  return [
    ["BATT_ARM_VOLT", rounded(arm, 2), "Refuse to arm below this pack voltage"],
    ["BATT_CRT_VOLT", rounded(critical, 2), "Critical pack voltage"],
    ["BATT_LOW_VOLT", rounded(low, 2), "Low pack voltage"],
    [`${motors}_BAT_VOLT_MAX`, rounded(full, 2), `${batteryCells}S ${chemistry} fully charged`],
    [`${motors}_BAT_VOLT_MIN`, rounded(empty, 2), `${batteryCells}S ${chemistry} empty`],
  ]
}

// Which parameters are tuned, and in which group each stands. The hovering side of a QuadPlane has a copter's
// parameters under other prefixes, and follows the copter's rules.
import { deepFreeze } from "../../basics/snapshotStore"
import type { TableReference } from "../../contracts/reference"
import type { TuningGroupId, TuningSnapshot } from "../../contracts/tuning"

export const TUNING_GROUPS: TuningSnapshot["groups"] = deepFreeze([
  ["acro", "Acro 角速度控制"],
  ["angle", "姿态角控制"],
  ["alt", "高度控制"],
  ["loiter", "Loiter 定点 / 盘旋"],
  ["waypoint", "航点模式"],
  ["rtl", "返航模式"],
  ["performance", "滤波与飞行性能"],
  ["roll", "横滚 Roll"],
  ["pitch", "俯仰 Pitch"],
  ["yaw", "偏航 Yaw"],
  ["autotune", "AutoTune"],
  ["quick", "QuickTune"],
  ["battery", "初始配置 · 电池"],
])

/**
 * A group may have several rules, and the first rule that fits decides, so a broad pattern must
 * not stand before a narrower one of another group.
 */
type Rules = readonly (readonly [group: TuningGroupId, ids: RegExp])[]

/**
 * Tried before the vehicle's own rules, whatever the vehicle. HNTC[H2] covers both harmonic
 * notches.
 */
const SHARED_RULES: Rules = [
  ["performance", /^INS_(GYRO_FILTER|ACCEL_FILTER|HNTC[H2]_\w+)$/],
  ["battery", /^BATT_(ARM|LOW|CRT)_VOLT$/],
]

/**
 * Some settings are listed under two names, as with ROLL_LIMIT_DEG and LIM_ROLL_CD. An id that no
 * rule names is left out of the tuning table.
 */
const FIXED_WING_RULES: Rules = [
  ["acro", /^ACRO_((ROLL|PITCH|YAW)_RATE|LOCKING)$/],
  [
    "angle",
    /^(ROLL_LIMIT_DEG|LIM_ROLL_CD|PTCH_LIM_(MAX|MIN)_DEG|LIM_PITCH_(MAX|MIN)|(RLL|PTCH)2SRV_TCONST)$/,
  ],
  ["alt", /^TECS_(CLMB_MAX|SINK_MIN|SINK_MAX|TIME_CONST|THR_DAMP|PTCH_DAMP|VERT_ACC|SPDWEIGHT)$/],
  ["loiter", /^WP_LOITER_RAD$/],
  ["waypoint", /^(NAVL1_(PERIOD|DAMPING|XTRACK_I|LIM_BANK)|WP_(MAX_)?RADIUS|TRIM_ARSPD_CM|AIRSPEED_CRUISE)$/],
  ["rtl", /^(RTL_(ALTITUDE|RADIUS|CLIMB_MIN|AUTOLAND)|ALT_HOLD_RTL)$/],
  ["roll", /^RLL_RATE_/],
  ["pitch", /^PTCH_RATE_/],
  ["yaw", /^(YAW_RATE|YAW2SRV)_/],
  ["autotune", /^AUTOTUNE_(LEVEL|OPTIONS)$/],
]

/**
 * ATC_ parameters are spread over several groups, so their patterns spell out the rest of the
 * name. QuadPlane ids arrive here already renamed.
 */
const MULTICOPTER_RULES: Rules = [
  ["acro", /^ACRO_|^ATC_ACC(EL)?_[RPY]_MAX$/],
  ["angle", /^(ANGLE_MAX|ATC_(ANGLE_MAX|INPUT_TC|ANG_LIM_TC|RATE_[RPY]_MAX)|PILOT_Y_(RATE|RATE_TC|EXPO))$/],
  ["alt", /^(PILOT_((SPEED|SPD)_(UP|DN)|ACC(EL)?_Z|THR_FILT|THR_BHV)|THR_DZ|PSC_(ACCZ|D_ACC)_\w+)$/],
  ["loiter", /^LOIT_/],
  ["waypoint", /^(WPNAV|WP)_/],
  ["rtl", /^RTL_|^LAND_(SPEED|SPEED_HIGH|SPD_MS|SPD_HIGH_MS)$/],
  ["performance", /^ATC_(THR_MIX_(MAN|MIN|MAX)|ANGLE_BOOST)$/],
  ["performance", /^MOT_(THST_EXPO|THST_HOVER|HOVER_LEARN|BAT_VOLT_(MIN|MAX))$/],
  ["roll", /^ATC_RAT_RLL_|^ATC_ANG_RLL_P$/],
  ["pitch", /^ATC_RAT_PIT_|^ATC_ANG_PIT_P$/],
  ["yaw", /^ATC_RAT_YAW_|^ATC_ANG_YAW_P$/],
  ["autotune", /^AUTOTUNE_(AXES|AGGR|MIN_D|GMBK)$/],
]

/**
 * Only these prefixes are translated; other Q_ parameters get no group.
 */
const QUADPLANE_PREFIXES = [
  ["Q_A_", "ATC_"],
  ["Q_M_", "MOT_"],
  ["Q_AUTOTUNE_", "AUTOTUNE_"],
] as const

export const isQuickTuneId = (id: string): boolean => id.startsWith("QUIK_")

/** Nothing for a parameter that is not tuned on this vehicle. */
export function tuningGroupFor(
  id: string,
  context: TableReference,
  quad: boolean,
): TuningGroupId | undefined {
  // Whatever is not a Copter is measured by the fixed-wing rules.
  const isCopter = context.vehicle === "Copter"
  // Settled ahead of the rules, since none of them knows the script's ids.
  if (isQuickTuneId(id)) return isCopter || quad ? "quick" : undefined
  const group = groupBy(SHARED_RULES, id) ?? groupBy(isCopter ? MULTICOPTER_RULES : FIXED_WING_RULES, id)
  // The Plane's own rules go first. Without hovering motors the search ends here, so Q_ parameters
  // stay hidden.
  if (group || !quad) return group
  const prefixes = QUADPLANE_PREFIXES.find(([own]) => id.startsWith(own))
  // Q_A_RAT_RLL_P is looked up as ATC_RAT_RLL_P and lands in roll. replace changes only the first
  // occurrence, which startsWith has just shown to be the prefix.
  return prefixes && groupBy(MULTICOPTER_RULES, id.replace(prefixes[0], prefixes[1]))
}

/**
 * Defined below its user, which works because tuningGroupFor is not called while this module is
 * still loading.
 */
const groupBy = (rules: Rules, id: string) => rules.find(([, ids]) => ids.test(id))?.[0]

// The parameters that belong to each topic of tuning, in the order in which they are shown. Where a release renamed
// one, both names stand here: a vehicle has one of the two.
import { deepFreeze } from "../../../basics/snapshotStore"

export type AxisGroup = { readonly id: string; readonly label: string; readonly paramIds: readonly string[] }

type Ids = readonly string[]

/** `ids("NAVL1_", "PERIOD DAMPING")` are NAVL1_PERIOD and NAVL1_DAMPING. */
const ids = (prefix: string, endings: string): Ids =>
  Object.freeze(endings.split(" ").map(ending => prefix + ending))
/**
 * Keeps the order of the lists and does not remove duplicates, so a name must not stand in two
 * lists that are joined.
 */
const joined = (...lists: readonly Ids[]): Ids => Object.freeze(lists.flat())
/**
 * Flattens groups into plain names, so a group and its flat list cannot drift apart.
 */
const idsOf = (groups: readonly AxisGroup[]): Ids => joined(...groups.map(group => group.paramIds))
/**
 * Freezes the groups along with what they contain, since many readers share them.
 */
const groups = (...list: readonly AxisGroup[]): readonly AxisGroup[] => deepFreeze(list)

/**
 * The code is the part that stands in the parameters' names, while id and label are for the
 * screen.
 */
const AXES = [
  { id: "roll", label: "Roll", code: "RLL" },
  { id: "pitch", label: "Pitch", code: "PIT" },
  { id: "yaw", label: "Yaw", code: "YAW" },
] as const

/**
 * Asks for one list for each axis, with the codes RLL, PIT and YAW in turn.
 */
const perAxis = (listFor: (code: string) => Ids) =>
  groups(...AXES.map(({ id, label, code }) => ({ id, label, paramIds: listFor(code) })))
/**
 * Takes the terms first and the axis later, as perAxis needs it: rateTerms("P I")("RLL") gives
 * ATC_RAT_RLL_P and ATC_RAT_RLL_I.
 */
const rateTerms = (terms: string) => (code: string) => ids(`ATC_RAT_${code}_`, terms)

// ---- Multicopters

export const TUNING_FLIGHT_FEEL_PARAM_IDS = ids(
  "",
  "ATC_INPUT_TC ATC_ANGLE_MAX ANGLE_MAX PILOT_Y_RATE PILOT_Y_EXPO",
)
/**
 * Each limit stands here under both names, ACC and ACCEL, next to each other, so whichever the
 * vehicle has appears in the same place.
 */
export const TUNING_ACCEL_LIMIT_PARAM_IDS = ids(
  "ATC_",
  "ACC_R_MAX ACCEL_R_MAX ACC_P_MAX ACCEL_P_MAX ACC_Y_MAX ACCEL_Y_MAX",
)
export const TUNING_ACRO_PARAM_IDS = ids("ACRO_", "RP_RATE Y_RATE RP_EXPO Y_EXPO")
/**
 * THR_DZ has no PILOT_ prefix, so the last three names are written out whole.
 */
export const TUNING_PILOT_ALTHOLD_PARAM_IDS = joined(
  ids("PILOT_", "SPEED_UP SPD_UP SPEED_DN SPD_DN ACCEL_Z ACC_Z THR_FILT"),
  ["THR_DZ", "PILOT_TKOFF_ALT", "PILOT_TKO_ALT_M"],
)
export const TUNING_PILOT_LOITER_PARAM_IDS = ids(
  "LOIT_",
  "SPEED SPEED_MS ACC_MAX ACC_MAX_M ANG_MAX BRK_ACCEL BRK_ACC_M BRK_DELAY BRK_JERK BRK_JRK_M",
)
/**
 * Gathers the five topics above. A name added to one of them reaches this list and
 * TUNING_PARAM_IDS without further work.
 */
export const TUNING_RATE_PARAM_IDS = joined(
  TUNING_FLIGHT_FEEL_PARAM_IDS,
  TUNING_ACCEL_LIMIT_PARAM_IDS,
  TUNING_ACRO_PARAM_IDS,
  TUNING_PILOT_ALTHOLD_PARAM_IDS,
  TUNING_PILOT_LOITER_PARAM_IDS,
)

/**
 * Used for both the groups and the flat list below, so the two always hold the same rate gains.
 */
const rateGains = rateTerms("P I D FF")

export const TUNING_ANGLE_P_PARAM_IDS = ids("ATC_ANG_", "RLL_P PIT_P YAW_P")
/**
 * The angle gain leads each axis: roll has ATC_ANG_RLL_P, then ATC_RAT_RLL_P, I, D and FF.
 */
export const TUNING_PID_AXIS_GROUPS = perAxis(code => [`ATC_ANG_${code}_P`, ...rateGains(code)])
/**
 * The same 15 names as in the groups above, in another order: the three angle gains first, then
 * the rate gains axis by axis.
 */
export const TUNING_PID_GAIN_PARAM_IDS = joined(TUNING_ANGLE_P_PARAM_IDS, idsOf(perAxis(rateGains)))
/**
 * Kept apart from the main gains; the two sets meet again in TUNING_ALL_PID_PARAM_IDS.
 */
export const TUNING_ADVANCED_PID_AXIS_GROUPS = perAxis(rateTerms("D_FF IMAX PDMX SMAX"))
export const TUNING_ADVANCED_PID_PARAM_IDS = idsOf(TUNING_ADVANCED_PID_AXIS_GROUPS)
export const TUNING_ALL_PID_PARAM_IDS = joined(TUNING_PID_GAIN_PARAM_IDS, TUNING_ADVANCED_PID_PARAM_IDS)

const SENSOR_FILTERS = ids("INS_", "GYRO_FILTER ACCEL_FILTER")
const RATE_FILTERS = perAxis(rateTerms("FLTT FLTE FLTD"))
/**
 * Both notches share these endings. The master sliders leave out all of them but FREQ and BW.
 */
const NOTCH_SETTINGS = "ENABLE MODE REF FREQ BW HMNCS OPTS FM_RAT"

export const TUNING_FILTER_AXIS_GROUPS = groups(
  { id: "sensor", label: "Gyro & accelerometer", paramIds: SENSOR_FILTERS },
  ...RATE_FILTERS,
)
export const TUNING_NOTCH_AXIS_GROUPS = groups(
  { id: "notch", label: "Harmonic notch", paramIds: ids("INS_HNTCH_", NOTCH_SETTINGS) },
  { id: "notch2", label: "Harmonic notch 2", paramIds: ids("INS_HNTC2_", NOTCH_SETTINGS) },
)
export const TUNING_NOTCH_PARAM_IDS = idsOf(TUNING_NOTCH_AXIS_GROUPS)
/**
 * The filter strength slider scales this list, less the endings that masterPreview.ts excludes. A
 * new setting that is not a frequency must be excluded there too, or the slider will multiply it.
 */
export const TUNING_FILTER_PARAM_IDS = joined(SENSOR_FILTERS, TUNING_NOTCH_PARAM_IDS, idsOf(RATE_FILTERS))

/**
 * Copter names only; planes, rovers and submarines have totals of their own further down.
 */
export const TUNING_PARAM_IDS = joined(
  TUNING_RATE_PARAM_IDS,
  TUNING_ALL_PID_PARAM_IDS,
  TUNING_FILTER_PARAM_IDS,
)

/**
 * Leads from a roll parameter to its pitch partner, as from ATC_RAT_RLL_P to ATC_RAT_PIT_P. There
 * is no way back from pitch, and yaw has no entry. Each name contains RLL once, which matters
 * because replace changes only the first match.
 */
export const TUNING_ROLL_PITCH_LINK_MAP: Readonly<Record<string, string>> = Object.freeze(
  Object.fromEntries(
    ["ATC_ANG_RLL_P", ...ids("ATC_RAT_RLL_", "P I D FF D_FF IMAX PDMX SMAX FLTT FLTE FLTD")].map(roll => [
      roll,
      roll.replace("RLL", "PIT"),
    ]),
  ),
)

// ---- Planes

export const TUNING_PLANE_RATE_GROUPS = groups(
  { id: "roll", label: "Roll Rate", paramIds: ids("RLL_RATE_", "P I D FF IMAX") },
  { id: "pitch", label: "Pitch Rate", paramIds: ids("PTCH_RATE_", "P I D FF IMAX") },
)
/**
 * The names start differently, so the prefix is empty and each is written in full.
 */
export const TUNING_PLANE_ATTITUDE_PARAM_IDS = ids(
  "",
  "RLL2SRV_TCONST RLL2SRV_RMAX PTCH2SRV_TCONST PTCH2SRV_RLL",
)
/**
 * Both lists have the same prefix; together they form one run whose order is the order on the
 * screen.
 */
export const TUNING_PLANE_TECS_PARAM_IDS = joined(
  ids("TECS_", "CLMB_MAX SINK_MIN SINK_MAX TIME_CONST THR_DAMP PTCH_DAMP INTEG_GAIN SPDWEIGHT PITCH_MAX"),
  ids("TECS_", "PITCH_MIN RLL2THR VERT_ACC HGT_OMEGA SPD_OMEGA HDEM_TCONST PTCH_FF_V0 PTCH_FF_K"),
)
/**
 * Two prefixes are needed, as the approach and flare settings are named TECS_ without LAND_.
 */
export const TUNING_PLANE_TECS_LANDING_PARAM_IDS = joined(
  ids("TECS_LAND_", "ARSPD THR DAMP PMAX TCONST TDAMP IGAIN PDAMP"),
  ids("TECS_", "APPR_SMAX FLARE_HGT"),
)
export const TUNING_PLANE_TECS_TAKEOFF_PARAM_IDS = ids("TECS_", "TKOFF_IGAIN")
export const TUNING_PLANE_NAV_PARAM_IDS = ids("NAVL1_", "PERIOD DAMPING XTRACK_I LIM_BANK")
/**
 * The hover gains of a quadplane, under Q_A_RAT_ where a copter has ATC_RAT_. Their ids start with
 * q-, which keeps them distinct from the roll and pitch groups of forward flight.
 */
export const TUNING_PLANE_VTOL_RATE_GROUPS = groups(
  { id: "q-roll", label: "VTOL Roll", paramIds: ids("Q_A_RAT_RLL_", "P I D") },
  { id: "q-pitch", label: "VTOL Pitch", paramIds: ids("Q_A_RAT_PIT_", "P I D") },
  { id: "q-yaw", label: "VTOL Yaw", paramIds: ids("Q_A_RAT_YAW_", "P I D") },
)
export const TUNING_PLANE_VTOL_ANGLE_PARAM_IDS = ids("Q_A_ANG_", "RLL_P PIT_P YAW_P")
export const TUNING_PLANE_VTOL_POSITION_PARAM_IDS = ids("Q_P_", "POSXY_P VELXY_P POSZ_P ACCZ_P")
export const TUNING_PLANE_TRANSITION_PARAM_IDS = ids(
  "Q_",
  "TRANSITION_MS TRANS_DECEL TRANS_FAIL TRANS_FAIL_ACT RTL_MODE",
)
export const TUNING_PLANE_TILTROTOR_PARAM_IDS = ids(
  "Q_TILT_",
  "ENABLE MASK TYPE MAX RATE_UP RATE_DN YAW_ANGLE FIX_ANGLE FIX_GAIN WING_FLAP",
)
export const TUNING_PLANE_TAILSITTER_PARAM_IDS = joined(
  ids("Q_TAILSIT_", "ENABLE ANGLE ANG_VT INPUT RLL_MX MOTMX VFGAIN VHGAIN VHPOW GSCMAX GSCMIN GSCMSK"),
  ids("Q_TAILSIT_", "RAT_FW RAT_VT THR_VT VT_R_P VT_P_P VT_Y_P"),
)
/**
 * Holds the names for forward flight and for all VTOL layouts at once, although a single plane
 * will hardly have them all. Readers must expect names that the vehicle does not report.
 */
export const TUNING_PLANE_PARAM_IDS = joined(
  idsOf(TUNING_PLANE_RATE_GROUPS),
  TUNING_PLANE_ATTITUDE_PARAM_IDS,
  TUNING_PLANE_TECS_PARAM_IDS,
  TUNING_PLANE_TECS_LANDING_PARAM_IDS,
  TUNING_PLANE_TECS_TAKEOFF_PARAM_IDS,
  TUNING_PLANE_NAV_PARAM_IDS,
  idsOf(TUNING_PLANE_VTOL_RATE_GROUPS),
  TUNING_PLANE_VTOL_ANGLE_PARAM_IDS,
  TUNING_PLANE_VTOL_POSITION_PARAM_IDS,
  TUNING_PLANE_TRANSITION_PARAM_IDS,
  TUNING_PLANE_TILTROTOR_PARAM_IDS,
  TUNING_PLANE_TAILSITTER_PARAM_IDS,
)

// ---- Rovers and boats

export const TUNING_ROVER_STEERING_PARAM_IDS = ids("ATC_STR_RAT_", "P I D FF IMAX MAX")
export const TUNING_ROVER_SPEED_PARAM_IDS = joined(
  ids("ATC_SPEED_", "P I D FF IMAX"),
  ids("CRUISE_", "SPEED THROTTLE"),
)
export const TUNING_ROVER_NAV_PARAM_IDS = ids("WP_", "SPEED RADIUS")
/**
 * Three of the four begin with ATC_ but TURN_RADIUS does not, hence the empty prefix.
 */
export const TUNING_ROVER_TURN_PARAM_IDS = ids("", "ATC_TURN_MAX_G TURN_RADIUS ATC_ACCEL_MAX ATC_DECEL_MAX")
export const TUNING_ROVER_SAIL_PARAM_IDS = ids(
  "SAIL_",
  "ENABLE ANGLE_MIN ANGLE_MAX ANGLE_IDEAL HEEL_MAX NO_GO_ANGLE WNDSPD_MIN XTRACK_MAX LOIT_RADIUS",
)
/**
 * Separate from the sail settings above, since these are the terms of a controller and carry the
 * ATC_SAIL_ prefix.
 */
export const TUNING_ROVER_SAIL_HEEL_PID_PARAM_IDS = ids("ATC_SAIL_", "P I D FF IMAX FLTT FLTE FLTD SMAX")
export const TUNING_ROVER_WINDVANE_PARAM_IDS = ids(
  "WNDVN_",
  "TYPE SPEED_TYPE DIR_FILT SPEED_FILT TRUE_FILT DIR_OFS DIR_DZ SPEED_MIN CAL",
)
/**
 * The total for rovers and boats, with the sail and wind vane settings included for all of them.
 */
export const TUNING_ROVER_PARAM_IDS = joined(
  TUNING_ROVER_STEERING_PARAM_IDS,
  TUNING_ROVER_SPEED_PARAM_IDS,
  TUNING_ROVER_NAV_PARAM_IDS,
  TUNING_ROVER_TURN_PARAM_IDS,
  TUNING_ROVER_SAIL_PARAM_IDS,
  TUNING_ROVER_SAIL_HEEL_PID_PARAM_IDS,
  TUNING_ROVER_WINDVANE_PARAM_IDS,
)

// ---- Submarines

export const TUNING_SUB_RATE_GROUPS = groups(
  { id: "roll", label: "Roll Rate", paramIds: ids("ATC_RAT_RLL_", "P I D FF IMAX") },
  { id: "pitch", label: "Pitch Rate", paramIds: ids("ATC_RAT_PIT_", "P I D FF IMAX") },
  { id: "yaw", label: "Yaw Rate", paramIds: ids("ATC_RAT_YAW_", "P I FF IMAX") },
)
/**
 * A frozen copy of the copter's three angle gains, so a change to that list changes this one too.
 */
export const TUNING_SUB_ANGLE_PARAM_IDS = joined(TUNING_ANGLE_P_PARAM_IDS)
/**
 * The names come in pairs for the same gain, the D_ form first: D_POS_P with POSZ_P, D_VEL_P with
 * VELZ_P, D_ACC_P with ACCZ_P.
 */
export const TUNING_SUB_DEPTH_PARAM_IDS = joined(
  ids("PSC_", "D_POS_P POSZ_P D_VEL_P VELZ_P D_VEL_I VELZ_I D_VEL_D VELZ_D"),
  ids("PSC_", "D_ACC_P ACCZ_P D_ACC_I ACCZ_I D_ACC_D ACCZ_D"),
)
export const TUNING_SUB_PILOT_PARAM_IDS = joined(
  ids("PILOT_", "SPEED_UP SPEED_DN SPEED ACCEL_Z THR_FILT"),
  ids("SURFACE_", "DEPTH MAX_THR"),
)
export const TUNING_SUB_JOYSTICK_PARAM_IDS = ids(
  "JS_",
  "GAIN_DEFAULT GAIN_MAX GAIN_MIN GAIN_STEPS THR_GAIN LIGHTS_STEPS",
)
/**
 * Shares names such as ATC_RAT_RLL_P with the copter's total, so a name alone does not tell the
 * kind of vehicle.
 */
export const TUNING_SUB_PARAM_IDS = joined(
  idsOf(TUNING_SUB_RATE_GROUPS),
  TUNING_SUB_ANGLE_PARAM_IDS,
  TUNING_SUB_DEPTH_PARAM_IDS,
  TUNING_SUB_PILOT_PARAM_IDS,
  TUNING_SUB_JOYSTICK_PARAM_IDS,
)

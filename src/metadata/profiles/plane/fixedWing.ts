// How a plane flies on its wings: surfaces, airspeed, throttle and automatic flight.

import { type DefinitionRow, type Definitions, definitions } from "../../tables/definitions"
import { DISABLED_ENABLED_NAMES } from "../../tables/outputsNames"
import {
  AIRSPEED_SKIP_CAL_NAMES,
  AIRSPEED_TYPE_NAMES,
  AIRSPEED_USE_NAMES,
  AUTOTUNE_OPTION_BIT_NAMES,
  FIXED_WING_AUTOTUNE_AXIS_BIT_NAMES,
} from "./names"
import {
  AIRSPEED_NOTES,
  CONTROL_MIXING_NOTES,
  FIXED_WING_ATTITUDE_NOTES,
  FIXED_WING_AUTOTUNE_NOTES,
  FIXED_WING_RATE_GAIN_NOTES,
  PLANE_CRUISE_NOTES,
} from "./notes"

/**
 * Each row gives the parameter-name prefix, the axis name for display and the control surface that
 * turns the aircraft about that axis. The prefix goes straight into the keys, so "PTCH" yields
 * PTCH_RATE_P; changing it would change which parameters are described, while the other two words
 * only shape the text. The rows' order is also the order of the generated definitions: roll,
 * pitch, yaw. "as const" keeps the exact words in the type, so the compiler can reject a
 * comparison with an axis name that is not listed here, such as "yaw" in lower case.
 */
const AXES = [
  ["RLL", "Roll", "aileron"],
  ["PTCH", "Pitch", "elevator"],
  ["YAW", "Yaw", "rudder"],
] as const

/**
 * The rate gains are generated because the axes share the same five terms, ranges and steps. Three
 * axes times five rows give 15 definitions, from RLL_RATE_P to YAW_RATE_IMAX. flatMap joins the
 * rows into one flat list, the shape of the hand-written tables; plain map would leave three
 * nested lists. The DefinitionRow[] return type has each literal checked as a row. A range edited
 * here changes for all three axes at once, so a limit for one axis needs a branch. The notes are
 * passed once for the table, whereas the autotune rows, under the same "fixed-wing-pid" id, each
 * carry their own.
 */
export const SURFACE_RATE_GAINS: Definitions = definitions(
  "fixed-wing-pid",
  AXES.flatMap(([id, axis, surface]): DefinitionRow[] => {
    const loop = `Fixed-wing ${axis.toLowerCase()}-axis`
    // Ending of the feedforward description, full stop included, so the template that uses it must
    // add neither a space nor a stop. Roll and pitch read "rate feedforward gain (the dominant
    // term for surface aircraft)."; yaw reads just "rate feedforward gain." The test looks at the
    // display name "Yaw", not at the prefix "YAW", so rewording the display name in AXES means
    // changing it here too. An axis added to AXES would get the longer ending unless it is
    // excluded here as well.
    const dominant = axis === "Yaw" ? "." : " (the dominant term for surface aircraft)."
    // Each row holds the parameter name, its label, its options and its description, in that
    // order. For the yaw axis the first row becomes YAW_RATE_P, "Yaw Rate P Gain", 0 to 0.6 in
    // steps of 0.001, "Fixed-wing yaw-axis (rudder) rate-controller P gain." The D row has a step
    // ten times finer than P and I, 0.0001 against 0.001, because its whole range ends at 0.1.
    // Feedforward reaches 3, five times the top of P. IMAX is a limit on the integrator and not a
    // gain, so it has a range of its own, 0 to 1.
    return [
      [
        `${id}_RATE_P`,
        `${axis} Rate P Gain`,
        { range: [0, 0.6], step: 0.001 },
        `${loop} (${surface}) rate-controller P gain.`,
      ],
      [
        `${id}_RATE_I`,
        `${axis} Rate I Gain`,
        { range: [0, 0.6], step: 0.001 },
        `${loop} rate-controller I gain.`,
      ],
      [
        `${id}_RATE_D`,
        `${axis} Rate D Gain`,
        { range: [0, 0.1], step: 0.0001 },
        `${loop} rate-controller D gain.`,
      ],
      [
        `${id}_RATE_FF`,
        `${axis} Rate Feedforward`,
        { range: [0, 3], step: 0.001 },
        `${loop} rate feedforward gain${dominant}`,
      ],
      [
        `${id}_RATE_IMAX`,
        `${axis} Rate I Max`,
        { range: [0, 1], step: 0.01 },
        `${loop} rate-controller integrator limit.`,
      ],
    ]
  }),
  { notes: FIXED_WING_RATE_GAIN_NOTES },
)

// biome-ignore format: one definition a line
export const SURFACE_AUTOTUNE: Definitions = definitions("fixed-wing-pid", [
  ["AUTOTUNE_AXES", "Autotune Axes", { range: [0, 7], step: 1, names: FIXED_WING_AUTOTUNE_AXIS_BIT_NAMES, bits: true, notes: FIXED_WING_AUTOTUNE_NOTES }, "1-byte bitmap of axes to autotune."],
  ["AUTOTUNE_LEVEL", "Autotune Level", { range: [0, 10], step: 1, notes: FIXED_WING_AUTOTUNE_NOTES }, "Level of aggressiveness of pitch and roll PID gains. Lower values result in a 'softer' tune. Level 6 recommended for most planes. A value of 0 means to keep the current values of RMAX and TCONST for the controllers, tuning only the PID values."],
  ["AUTOTUNE_OPTIONS", "Autotune Options", { range: [0, 3], step: 1, names: AUTOTUNE_OPTION_BIT_NAMES, bits: true, notes: FIXED_WING_AUTOTUNE_NOTES }, "Filters that AutoTune leaves as they are."],
])

// biome-ignore format: one definition a line
export const ATTITUDE: Definitions = definitions("fixed-wing-attitude", [
  ["RLL2SRV_TCONST", "Roll Time Constant", { range: [0.4, 1], step: 0.1 }, "Time constant (s) from demanded to achieved roll angle. Lower is crisper; most models fly well around 0.5."],
  ["RLL2SRV_RMAX", "Maximum Roll Rate", { range: [0, 180], step: 1 }, "Maximum roll rate (deg/s) the attitude controller will demand. 0 disables the limit."],
  ["PTCH2SRV_TCONST", "Pitch Time Constant", { range: [0.4, 1], step: 0.1 }, "Time constant (s) from demanded to achieved pitch angle. Lower is crisper."],
  ["PTCH2SRV_RMAX_UP", "Maximum Pitch-Up Rate", { range: [0, 100], step: 1 }, "Fastest nose-up rate (deg/s) that the attitude controller demands. 0 disables the limit."],
  ["PTCH2SRV_RMAX_DN", "Maximum Pitch-Down Rate", { range: [0, 100], step: 1 }, "Fastest nose-down rate (deg/s) that the attitude controller demands. 0 disables the limit."],
  ["PTCH2SRV_RLL", "Turn Pitch Compensation", { range: [0.7, 1.5], step: 0.05 }, "How much up-elevator is added in a turn to hold the height."],
  ["ROLL_LIMIT_DEG", "Maximum Bank Angle", { range: [0, 90], step: 1 }, "Largest bank angle (deg) in stabilised modes. Modern name for LIM_ROLL_CD."],
  ["LIM_ROLL_CD", "Maximum Bank Angle (legacy, cdeg)", { range: [0, 9000], step: 10 }, "Legacy name (ArduPlane < 4.5) for the largest bank angle, in centidegrees; modern firmware reports ROLL_LIMIT_DEG in degrees."],
  ["PTCH_LIM_MAX_DEG", "Maximum Pitch Angle", { range: [0, 90], step: 1 }, "Highest nose-up angle (deg) in stabilised modes. Modern name for LIM_PITCH_MAX."],
  ["LIM_PITCH_MAX", "Maximum Pitch Angle (legacy, cdeg)", { range: [0, 9000], step: 10 }, "Legacy name (ArduPlane < 4.5) for the highest nose-up angle, in centidegrees; modern firmware reports PTCH_LIM_MAX_DEG in degrees."],
  ["PTCH_LIM_MIN_DEG", "Minimum Pitch Angle", { range: [-90, 0], step: 1 }, "Lowest nose-down angle (deg) in stabilised modes. Modern name for LIM_PITCH_MIN."],
  ["LIM_PITCH_MIN", "Minimum Pitch Angle (legacy, cdeg)", { range: [-9000, 0], step: 10 }, "Legacy name (ArduPlane < 4.5) for the lowest nose-down angle, in centidegrees; modern firmware reports PTCH_LIM_MIN_DEG in degrees."],
], { notes: FIXED_WING_ATTITUDE_NOTES })

// biome-ignore format: one definition a line
export const AIRSPEED: Definitions = definitions("airspeed", [
  ["ARSPD_TYPE", "Airspeed Sensor Type", { names: AIRSPEED_TYPE_NAMES }, "Type of airspeed sensor connected (0 = none / no airspeed sensor)."],
  ["ARSPD_USE", "Use Airspeed", { names: AIRSPEED_USE_NAMES }, "Whether the airspeed sensor feeds the automatic throttle modes (replaces THR_TRIM control)."],
  ["ARSPD_RATIO", "Airspeed Ratio", { range: [0], step: 0.1, notes: AIRSPEED_NOTES }, "Factor between the sensor's pressure and the airspeed. Calibration finds it."],
  ["ARSPD_AUTOCAL", "Automatic Ratio Calibration", { names: DISABLED_ENABLED_NAMES, notes: AIRSPEED_NOTES }, "Refine ARSPD_RATIO in flight by comparing airspeed with ground speed."],
  ["ARSPD_SKIP_CAL", "Skip Startup Calibration", { names: AIRSPEED_SKIP_CAL_NAMES }, "Whether the zero-wind calibration at power-up is left out."],
  ["AIRSPEED_MIN", "Minimum Airspeed", { range: [5, 100], step: 1, notes: AIRSPEED_NOTES }, "Lowest airspeed (m/s) in automatic throttle modes. Keep it well above the stall speed. Modern ArduPlane name for ARSPD_FBW_MIN."],
  ["ARSPD_FBW_MIN", "Minimum Airspeed (legacy)", { range: [5, 100], step: 1, notes: AIRSPEED_NOTES }, "Legacy name (ArduPlane < 4.5) for the lowest airspeed (m/s) in automatic throttle modes; modern firmware reports AIRSPEED_MIN."],
  ["AIRSPEED_MAX", "Maximum Airspeed", { range: [5, 100], step: 1, notes: AIRSPEED_NOTES }, "Highest airspeed (m/s) in automatic throttle modes. Modern ArduPlane name for ARSPD_FBW_MAX."],
  ["ARSPD_FBW_MAX", "Maximum Airspeed (legacy)", { range: [5, 100], step: 1, notes: AIRSPEED_NOTES }, "Legacy name (ArduPlane < 4.5) for the highest airspeed (m/s) in automatic throttle modes; modern firmware reports AIRSPEED_MAX."],
  ["AIRSPEED_CRUISE", "Cruise Airspeed", { range: [0], step: 0.1, notes: AIRSPEED_NOTES }, "Target cruise airspeed (m/s) in automatic throttle modes. Modern ArduPlane name for TRIM_ARSPD_CM."],
  ["TRIM_ARSPD_CM", "Cruise Airspeed (legacy, cm/s)", { range: [0], step: 10, notes: AIRSPEED_NOTES }, "Legacy name (ArduPlane < 4.5) for the target cruise airspeed, in cm/s; modern firmware reports AIRSPEED_CRUISE in m/s."],
  ["STALL_PREVENTION", "Stall Prevention", { names: DISABLED_ENABLED_NAMES, notes: AIRSPEED_NOTES }, "Limit the bank angle when the airspeed is too low for a tighter turn."],
])

// biome-ignore format: one definition a line
export const CRUISE: Definitions = definitions("cruise", [
  ["TRIM_THROTTLE", "Cruise Throttle", { range: [0, 100], step: 1 }, "Throttle (%) that holds level flight at cruise airspeed."],
  ["THR_MIN", "Minimum Throttle", { range: [-100, 100], step: 1 }, "Lowest throttle (%) in automatic modes; negative allows reverse thrust where supported."],
  ["THR_MAX", "Maximum Throttle", { range: [0, 100], step: 1 }, "Highest throttle (%) in automatic modes."],
  ["THR_SLEWRATE", "Throttle Slew Rate", { range: [0, 500], step: 1 }, "Maximum rate of throttle change in percent per second (0 disables the limit)."],
  ["THROTTLE_NUDGE", "Throttle Nudge", { names: DISABLED_ENABLED_NAMES }, "Let the throttle stick raise speed or throttle above cruise in automatic modes."],
  ["PTCH_TRIM_DEG", "Level-Flight Pitch Trim", { range: [-45, 45], step: 0.1 }, "Pitch angle (deg) of level flight at cruise airspeed. Modern name for TRIM_PITCH_CD."],
  ["TRIM_PITCH_CD", "Level-Flight Pitch Trim (legacy, cdeg)", { range: [-4500, 4500], step: 10 }, "Legacy name (ArduPlane < 4.5) for the pitch angle of level flight, in centidegrees; modern firmware reports PTCH_TRIM_DEG in degrees."],
], { notes: PLANE_CRUISE_NOTES })

// biome-ignore format: one definition a line
export const MIXING: Definitions = definitions("mixing", [
  ["KFF_RDDRMIX", "Rudder Mix", { range: [0, 1], step: 0.01 }, "Rudder added for each amount of aileron, to keep turns coordinated."],
  ["KFF_THR2PTCH", "Throttle-to-Pitch Mix", { range: [-5, 5], step: 0.01 }, "Pitch added as the throttle rises, to offset a thrust line that pitches the aircraft."],
  ["MIXING_GAIN", "Output Mixing Gain", { range: [0.5, 1.2], step: 0.01 }, "Gain of the mixers for elevons, V-tail and similar surfaces."],
  ["RUDD_DT_GAIN", "Rudder Differential-Thrust Gain", { range: [0, 100], step: 1 }, "How much the rudder input drives two motors apart, in percent."],
  ["FLAP_1_PERCNT", "Flap 1 Percentage", { range: [0, 100], step: 1 }, "Flap (%) applied below FLAP_1_SPEED."],
  ["FLAP_1_SPEED", "Flap 1 Speed", { range: [0, 100], step: 1 }, "Airspeed (m/s) at or below which FLAP_1_PERCNT of flap is applied."],
  ["FLAP_2_PERCNT", "Flap 2 Percentage", { range: [0, 100], step: 1 }, "Flap (%) applied below FLAP_2_SPEED."],
  ["FLAP_2_SPEED", "Flap 2 Speed", { range: [0, 100], step: 1 }, "Airspeed (m/s) at or below which FLAP_2_PERCNT of flap is applied."],
], { notes: CONTROL_MIXING_NOTES })

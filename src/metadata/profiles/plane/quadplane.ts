// QuadPlanes: planes with lift motors, tilting motors, or that sit on their tail.

import { FRAME_TYPE_NAMES } from "../../tables/airframes"
import { type DefinitionRow, type Definitions, definitions } from "../../tables/definitions"
import { AUTOTUNE_AXIS_BIT_NAMES, DISABLED_ENABLED_NAMES } from "../../tables/outputsNames"
import { QUADPLANE_FRAME_CLASS_NAMES, QUADPLANE_MOTOR_PWM_TYPE_NAMES } from "./names"
import {
  QUADPLANE_AUTOTUNE_NOTES,
  QUADPLANE_DSHOT_NOTES,
  QUADPLANE_ENABLE_NOTES,
  QUADPLANE_FRAME_NOTES,
  QUADPLANE_MOTOR_NOTES,
  VTOL_ANGLE_GAIN_NOTES,
  VTOL_ASSIST_NOTES,
  VTOL_FILTER_NOTES,
  VTOL_POSITION_NOTES,
  VTOL_RATE_GAIN_NOTES,
} from "./notes"

/**
 * Each pair holds the part that goes into the parameter name and the word used in labels and
 * descriptions. Both builders below walk this list, so its order is the order of their rows, and
 * an axis added here appears in both groups. The word "Yaw" also steers logic: the builders
 * compare against it to choose ranges and filters. Because of "as const" the words keep their
 * literal types, so the compiler rejects a comparison with a word that is not in the list, for
 * instance after a rename.
 */
const VTOL_AXES = [
  ["RLL", "Roll"],
  ["PIT", "Pitch"],
  ["YAW", "Yaw"],
] as const

/** Suffix, label, range of roll and pitch, range of yaw, step, description after "VTOL roll-axis". */
// biome-ignore format: one gain a line
const GAINS = [
  ["P", "P Gain", [0.01, 0.5], [0.1, 2.5], 0.005, "rate P gain."],
  ["I", "I Gain", [0.01, 2], [0.01, 1], 0.01, "rate I gain."],
  ["D", "D Gain", [0, 0.05], [0, 0.02], 0.001, "rate D gain."],
  ["FF", "Feedforward", [0, 0.5], [0, 0.5], 0.001, "rate feedforward gain."],
  ["IMAX", "I Max", [0, 1], [0, 1], 0.01, "integrator limit."],
] as const

/**
 * Crosses the three axes with the five gains into 15 rows, all gains of one axis before the next
 * axis. The inner map returns an array per axis and flatMap joins these into one flat list of
 * rows. For Pitch and D the result is Q_A_RAT_PIT_D, labelled "VTOL Pitch D Gain", with range 0 to
 * 0.05 and step 0.001. Roll and pitch share the first range and yaw takes the second, so
 * Q_A_RAT_YAW_P runs from 0.1 to 2.5 while Q_A_RAT_RLL_P runs from 0.01 to 0.5. The step is common
 * to all axes, so it must suit both ranges.
 */
export const VTOL_RATE_GAINS: Definitions = definitions(
  "vtol-pid",
  VTOL_AXES.flatMap(([id, axis]) =>
    GAINS.map(
      ([suffix, label, range, yawRange, step, description]): DefinitionRow => [
        `Q_A_RAT_${id}_${suffix}`,
        `VTOL ${axis} ${label}`,
        { range: axis === "Yaw" ? yawRange : range, step },
        `VTOL ${axis.toLowerCase()}-axis ${description}`,
      ],
    ),
  ),
  { notes: VTOL_RATE_GAIN_NOTES },
)

/**
 * Builds nine rows, three for each axis: a target filter, one further filter and a slew limit. The
 * rows are written out here and not taken from a table like the gains, because yaw differs in more
 * than its range: it gets an error filter, Q_A_RAT_YAW_FLTE, where roll and pitch get a D-term
 * filter, such as Q_A_RAT_RLL_FLTD. The return type on the callback makes the compiler check each
 * inner array as a definition row, including the two branches of the choice.
 */
export const VTOL_FILTERS: Definitions = definitions(
  "vtol-filters",
  VTOL_AXES.flatMap(([id, axis]): DefinitionRow[] => {
    // Decides two things below: the range of the target filter and which filter fills the second
    // row. For Roll it is false, giving 5 to 100 Hz and FLTD; for Yaw it is true, giving 1 to 50
    // Hz and FLTE. The slew limit does not depend on it and has the same range and step on all
    // axes.
    const yaw = axis === "Yaw"
    // The shared beginning of the three descriptions. The axis is put in lower case because it
    // stands inside a sentence, as in "VTOL roll-axis D-term filter frequency.", while the labels
    // keep the capital, as in "VTOL Roll D Filter". Only the displayed text is built from it; the
    // parameter names use the short axis part, so rewording it cannot change which parameter a row
    // describes.
    const loop = `VTOL ${axis.toLowerCase()}-axis`
    // The order is the same for each axis: target filter, then FLTE or FLTD, then slew limit. The
    // choice in the middle yields one whole row in either case, so no empty entry can end up in
    // the list, and flatMap removes just the outer array while the rows stay intact. The lower
    // bounds differ on purpose of meaning: FLTE may go down to 0 and SMAX uses 0 for disabled, but
    // FLTD starts at 5 Hz. A filter added as a fourth row here would appear on all three axes.
    return [
      [
        `Q_A_RAT_${id}_FLTT`,
        `VTOL ${axis} Target Filter`,
        { unit: "Hz", range: yaw ? [1, 50] : [5, 100], step: 1 },
        `${loop} target filter frequency.`,
      ],
      yaw
        ? [
            `Q_A_RAT_${id}_FLTE`,
            `VTOL ${axis} Error Filter`,
            { unit: "Hz", range: [0, 20], step: 1 },
            `${loop} error filter frequency.`,
          ]
        : [
            `Q_A_RAT_${id}_FLTD`,
            `VTOL ${axis} D Filter`,
            { unit: "Hz", range: [5, 100], step: 1 },
            `${loop} D-term filter frequency.`,
          ],
      [
        `Q_A_RAT_${id}_SMAX`,
        `VTOL ${axis} Slew Limit`,
        { range: [0, 200], step: 0.5 },
        `${loop} slew-rate limit (0 = disabled).`,
      ],
    ]
  }),
  { notes: VTOL_FILTER_NOTES },
)

// biome-ignore format: one definition a line
export const QUADPLANE_FRAME: Definitions = definitions("airframe", [
  ["Q_ENABLE", "QuadPlane Enable", { range: [0, 1], names: DISABLED_ENABLED_NAMES, reboot: true, notes: QUADPLANE_ENABLE_NOTES }, "Enables QuadPlane VTOL behavior on Plane builds. Leave at 0 for pure fixed-wing airframes."],
  ["Q_FRAME_CLASS", "QuadPlane Frame Class", { range: [0, 15], names: QUADPLANE_FRAME_CLASS_NAMES, reboot: true, notes: QUADPLANE_FRAME_NOTES }, "How many lift motors the QuadPlane has and how they are arranged."],
  ["Q_FRAME_TYPE", "QuadPlane Frame Type", { range: [0, 19], names: FRAME_TYPE_NAMES, reboot: true, notes: QUADPLANE_FRAME_NOTES }, "Arrangement of the lift motors within the frame class, such as X, Plus or H."],
])

// biome-ignore format: one definition a line
export const VTOL_ATTITUDE: Definitions = definitions("vtol-attitude", [
  ["Q_A_ANG_RLL_P", "VTOL Roll Angle P", { range: [3, 12], step: 0.1 }, "Roll rate asked for per degree of roll error while the lift motors fly the aircraft."],
  ["Q_A_ANG_PIT_P", "VTOL Pitch Angle P", { range: [3, 12], step: 0.1 }, "Pitch rate asked for per degree of pitch error while the lift motors fly the aircraft."],
  ["Q_A_ANG_YAW_P", "VTOL Yaw Angle P", { range: [3, 12], step: 0.1 }, "Yaw rate asked for per degree of heading error while the lift motors fly the aircraft."],
  ["Q_A_RATE_R_MAX", "VTOL Roll Rate Limit", { range: [0, 1080], step: 1, unit: "deg/s" }, "Fastest roll rate in VTOL flight. 0 disables the limit."],
  ["Q_A_RATE_RLL_MAX", "VTOL Roll Rate Limit (legacy)", { range: [0, 1080], step: 1, unit: "deg/s" }, "Other name of the VTOL roll rate limit; current firmware reports Q_A_RATE_R_MAX."],
  ["Q_A_RATE_P_MAX", "VTOL Pitch Rate Limit", { range: [0, 1080], step: 1, unit: "deg/s" }, "Fastest pitch rate in VTOL flight. 0 disables the limit."],
  ["Q_A_RATE_PIT_MAX", "VTOL Pitch Rate Limit (legacy)", { range: [0, 1080], step: 1, unit: "deg/s" }, "Other name of the VTOL pitch rate limit; current firmware reports Q_A_RATE_P_MAX."],
  ["Q_A_RATE_Y_MAX", "VTOL Yaw Rate Limit", { range: [0, 1080], step: 1, unit: "deg/s" }, "Fastest yaw rate in VTOL flight. 0 disables the limit."],
  ["Q_A_RATE_YAW_MAX", "VTOL Yaw Rate Limit (legacy)", { range: [0, 1080], step: 1, unit: "deg/s" }, "Other name of the VTOL yaw rate limit; current firmware reports Q_A_RATE_Y_MAX."],
  ["Q_A_ACCEL_R_MAX", "VTOL Roll Accel Limit", { range: [0, 180000], step: 1000, unit: "cd/s²" }, "Hardest roll acceleration that the controller asks for in VTOL flight. 0 disables the limit."],
  ["Q_A_ACCEL_P_MAX", "VTOL Pitch Accel Limit", { range: [0, 180000], step: 1000, unit: "cd/s²" }, "Hardest pitch acceleration that the controller asks for in VTOL flight. 0 disables the limit."],
  ["Q_A_ACCEL_Y_MAX", "VTOL Yaw Accel Limit", { range: [0, 72000], step: 1000, unit: "cd/s²" }, "Hardest yaw acceleration that the controller asks for in VTOL flight. 0 disables the limit."],
  ["Q_ANGLE_MAX", "VTOL Max Lean Angle", { range: [1000, 8000], step: 10, unit: "cdeg" }, "Largest lean angle in VTOL modes."],
], { notes: VTOL_ANGLE_GAIN_NOTES })

// biome-ignore format: one definition a line
export const LIFT_MOTORS: Definitions = definitions("outputs", [
  ["Q_M_PWM_TYPE", "Lift Motor PWM Type", { names: QUADPLANE_MOTOR_PWM_TYPE_NAMES, reboot: true, notes: QUADPLANE_DSHOT_NOTES }, "Signal that the flight controller sends to the ESCs of the lift motors."],
  ["Q_M_PWM_MIN", "Lift Motor PWM Minimum", { range: [0, 2000], step: 1, unit: "µs" }, "PWM sent to the lift-motor ESCs for zero throttle."],
  ["Q_M_PWM_MAX", "Lift Motor PWM Maximum", { range: [0, 2000], step: 1, unit: "µs" }, "PWM sent to the lift-motor ESCs for full throttle."],
  ["Q_M_SPIN_ARM", "Lift Motor Spin Armed", { range: [0, 1], step: 0.01 }, "Share of full thrust at which the lift motors turn once the vehicle is armed."],
  ["Q_M_SPIN_MIN", "Lift Motor Spin Minimum", { range: [0, 1], step: 0.01 }, "Share of full thrust below which the lift motors never go in VTOL flight."],
  ["Q_M_SPIN_MAX", "Lift Motor Spin Maximum", { range: [0, 1], step: 0.01 }, "Share of full thrust above which more throttle gives no more lift."],
  ["Q_M_THST_HOVER", "Hover Thrust", { range: [0.125, 0.6875], step: 0.01 }, "Share of full thrust that the aircraft needs to hover."],
  ["Q_M_BAT_VOLT_MAX", "Battery Compensation Maximum", { range: [0, 53], step: 0.1, unit: "V" }, "Voltage of the full battery, from which lost lift is made up for as it drains. 0 disables the compensation."],
  ["Q_M_BAT_VOLT_MIN", "Battery Compensation Minimum", { range: [0, 42], step: 0.1, unit: "V" }, "Voltage of the empty battery, below which no more lift is made up for. 0 disables the compensation."],
], { notes: QUADPLANE_MOTOR_NOTES })

// biome-ignore format: one definition a line
export const VTOL_POSITION: Definitions = definitions("vtol-position", [
  ["Q_P_POSXY_P", "VTOL Position P (horizontal)", { range: [0.5, 2], step: 0.01 }, "Speed asked for per metre of horizontal position error."],
  ["Q_P_POSZ_P", "VTOL Position P (vertical)", { range: [1, 3], step: 0.01 }, "Climb rate asked for per metre of height error."],
  ["Q_P_VELXY_P", "VTOL Velocity P (horizontal)", { range: [0.1, 6], step: 0.1 }, "Acceleration asked for per unit of horizontal speed error."],
  ["Q_P_VELXY_I", "VTOL Velocity I (horizontal)", { range: [0.02, 1], step: 0.01 }, "How quickly a lasting horizontal speed error, such as wind, is trimmed away."],
  ["Q_P_ACCZ_P", "VTOL Accel P (vertical)", { range: [0.2, 1.5], step: 0.05 }, "Thrust given per unit of vertical acceleration error."],
  ["Q_P_ACCZ_I", "VTOL Accel I (vertical)", { range: [0, 3], step: 0.05 }, "How quickly a lasting vertical acceleration error is trimmed away."],
  ["Q_WP_SPEED", "VTOL Waypoint Speed", { range: [10, 2000], step: 50, unit: "cm/s" }, "Horizontal speed between waypoints flown on the lift motors."],
  ["Q_WP_RADIUS", "VTOL Waypoint Radius", { range: [5, 1000], step: 1, unit: "cm" }, "Distance at which a waypoint flown on the lift motors counts as reached."],
  ["Q_WP_SPEED_UP", "VTOL Climb Speed", { range: [10, 1000], step: 50, unit: "cm/s" }, "Climb speed between waypoints flown on the lift motors."],
  ["Q_WP_SPEED_DN", "VTOL Descent Speed", { range: [10, 500], step: 10, unit: "cm/s" }, "Descent speed between waypoints flown on the lift motors."],
  ["Q_WP_ACCEL", "VTOL Waypoint Acceleration", { range: [50, 500], step: 10, unit: "cm/s²" }, "Horizontal acceleration between waypoints flown on the lift motors."],
], { notes: VTOL_POSITION_NOTES })

// biome-ignore format: one definition a line
export const VTOL_ASSIST: Definitions = definitions("vtol-assist", [
  ["Q_ASSIST_SPEED", "Assist Airspeed", { range: [-1, 100], step: 0.1, unit: "m/s" }, "Airspeed below which the lift motors help the wing. 0 never assists for speed; -1 switches assist off altogether."],
  ["Q_ASSIST_ANGLE", "Assist Attitude Error", { range: [0, 90], step: 1, unit: "deg" }, "Attitude error above which the lift motors help to right the aircraft. 0 disables this trigger."],
  ["Q_ASSIST_ALT", "Assist Altitude", { range: [0, 120], step: 1, unit: "m" }, "Height above ground below which the lift motors keep the aircraft from sinking. 0 disables this trigger."],
  ["Q_ASSIST_DELAY", "Assist Delay", { range: [0, 2], step: 0.1, unit: "s" }, "How long an assist condition must last before the lift motors help."],
  ["Q_ASSIST_OPTIONS", "Assist Options", { range: [0, 3], step: 1 }, "Recovery functions that assist leaves out, as a bitmask."],
  ["Q_AUTOTUNE_AXES", "VTOL AutoTune Axes", { range: [0, 15], step: 1, names: AUTOTUNE_AXIS_BIT_NAMES, bits: true, notes: QUADPLANE_AUTOTUNE_NOTES }, "Axes that QAUTOTUNE works on."],
  ["Q_AUTOTUNE_AGGR", "VTOL AutoTune Aggressiveness", { range: [0.05, 0.1], step: 0.01, notes: QUADPLANE_AUTOTUNE_NOTES }, "How far QAUTOTUNE lets the aircraft overshoot. Higher gives a tighter tune."],
  ["Q_AUTOTUNE_MIN_D", "VTOL AutoTune Minimum D", { range: [0.0001, 0.005], step: 0.0001, notes: QUADPLANE_AUTOTUNE_NOTES }, "Smallest D gain that QAUTOTUNE may choose."],
  ["Q_AUTOTUNE_GMBK", "VTOL AutoTune Gain Margin Backoff", { range: [0, 0.5], step: 0.05, notes: QUADPLANE_AUTOTUNE_NOTES }, "Fraction by which the gains found are reduced at the end, for a wider margin."],
], { notes: VTOL_ASSIST_NOTES })

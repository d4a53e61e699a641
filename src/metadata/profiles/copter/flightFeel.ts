// How a multicopter answers the sticks.
import { type Definitions, definitions } from "../../tables/definitions"
import { AUTOTUNE_NOTES, BASIC_TUNING_NOTES, RATE_TUNING_NOTES } from "../../tables/notes"
import { AUTOTUNE_AXIS_BIT_NAMES } from "../../tables/outputsNames"
import { GYRO_RATE_NAMES, LOOP_RATE_NAMES } from "../../tables/sensorsNames"

/**
 * These are full options and not plain names because each enabled mode needs a sentence on how it
 * treats FSTRATE_DIV. With gyros at 4 kHz and a divisor of 2, value 3 keeps the rate thread at 2
 * kHz at all times. Value 2 holds that rate from arming on and lets the divisor vary while
 * disarmed. Value 1 takes the divisor as a starting point and scales it even in flight, so the
 * rate may differ from 2 kHz. With 0 the thread is off and the divisor has no effect. The values
 * are what the parameter stores, so they must keep their numbers if the list is reordered.
 */
const FAST_RATE_OPTIONS = [
  { value: 0, label: "Disabled" },
  {
    value: 1,
    label: "Enabled — dynamic",
    description: "Divisor auto-scaled from FSTRATE_DIV to avoid overruns.",
  },
  {
    value: 2,
    label: "Enabled — fixed when armed",
    description: "Divisor fixed to FSTRATE_DIV on arming, dynamic when disarmed.",
  },
  { value: 3, label: "Enabled — fixed", description: "Divisor always fixed to FSTRATE_DIV." },
]

// biome-ignore format: one definition a line
export const FEEL_AND_LOITER: Definitions = definitions("tuning", [
  ["ATC_INPUT_TC", "Stick Feel Smoothing", { unit: "s", range: [0, 1], step: 0.01, notes: BASIC_TUNING_NOTES }, "Input shaping time constant for roll and pitch demand. Lower values feel crisper; higher values feel softer."],
  ["ANGLE_MAX", "Max Lean Angle", { unit: "cdeg", range: [1000, 8000], step: 100, notes: ["This value is stored in centidegrees. A value of 4500 means 45 degrees of maximum lean.", ...BASIC_TUNING_NOTES] }, "Maximum commanded lean angle in self-leveling modes (cdeg). Renamed to ATC_ANGLE_MAX in degrees on ArduPilot 4.7+; 4.6 and earlier still stream ANGLE_MAX in cdeg."],
  ["ATC_ANGLE_MAX", "Max Lean Angle", { unit: "deg", range: [10, 80], step: 1, notes: BASIC_TUNING_NOTES }, "Max lean angle in degrees (ArduPilot 4.7+ rename of ANGLE_MAX, with the unit shifted cdeg -> deg). 4.6 and earlier stream ANGLE_MAX in cdeg instead."],
  ["FIBER_TILT_T", "Fiber Tilt Time", { unit: "s", range: [0.1, 2], step: 0.05 }, "Time for a full roll/pitch stick deflection to drive the lean angle from level to the maximum (ANGLE_MAX) in Fiber mode. Smaller is a snappier tilt response, larger is smoother — the commanded tilt rate is ANGLE_MAX divided by this."],
  ["PILOT_Y_RATE", "Yaw Rate", { unit: "deg/s", range: [1, 500], step: 1, notes: BASIC_TUNING_NOTES }, "Yaw rate that a full yaw stick asks for."],
  ["PILOT_Y_EXPO", "Yaw Expo", { range: [-0.5, 1], step: 0.01, notes: BASIC_TUNING_NOTES }, "Softens the yaw stick around its centre. Higher is softer; 0 is linear."],
  ["PILOT_SPEED_UP", "Climb Speed", { unit: "cm/s", range: [50, 500], step: 10, notes: BASIC_TUNING_NOTES }, "Fastest climb that the pilot can ask for (cm/s). Renamed to PILOT_SPD_UP in m/s on ArduPilot 4.7+; 4.6 and earlier stream this name."],
  ["PILOT_SPD_UP", "Climb Speed", { unit: "m/s", range: [0.5, 5], step: 0.1, notes: BASIC_TUNING_NOTES }, "Fastest climb that the pilot can ask for, in m/s (ArduPilot 4.7+ rename of PILOT_SPEED_UP). 4.6 and earlier stream PILOT_SPEED_UP in cm/s instead."],
  ["PILOT_SPEED_DN", "Descent Speed", { unit: "cm/s", range: [0, 500], step: 10, notes: BASIC_TUNING_NOTES }, "Fastest descent that the pilot can ask for (cm/s). If 0, the PILOT_SPEED_UP value is used. Renamed to PILOT_SPD_DN in m/s on ArduPilot 4.7+."],
  ["PILOT_SPD_DN", "Descent Speed", { unit: "m/s", range: [0, 5], step: 0.1, notes: BASIC_TUNING_NOTES }, "Fastest descent that the pilot can ask for, in m/s (ArduPilot 4.7+ rename of PILOT_SPEED_DN). If 0, the PILOT_SPD_UP value is used."],
  ["PILOT_ACCEL_Z", "Vertical Accel", { unit: "cm/s²", range: [50, 500], step: 10, notes: BASIC_TUNING_NOTES }, "How quickly the climb rate follows the throttle stick (cm/s²). Renamed to PILOT_ACC_Z in m/s² on ArduPilot 4.7+."],
  ["PILOT_ACC_Z", "Vertical Accel", { unit: "m/s²", range: [0.5, 5], step: 0.1, notes: BASIC_TUNING_NOTES }, "How quickly the climb rate follows the throttle stick, in m/s² (ArduPilot 4.7+ rename of PILOT_ACCEL_Z)."],
  ["PILOT_THR_FILT", "Throttle Filter", { unit: "Hz", range: [0, 10], step: 0.5, notes: BASIC_TUNING_NOTES }, "Throttle filter cutoff (Hz) — active whenever altitude control is inactive; 0 to disable."],
  ["THR_DZ", "Throttle Deadzone", { unit: "PWM", range: [0, 300], step: 1, notes: BASIC_TUNING_NOTES }, "The deadzone above and below mid throttle, in PWM microseconds. Used in AltHold, Loiter and PosHold flight modes."],
  ["PILOT_TKOFF_ALT", "Takeoff Altitude", { unit: "cm", range: [0, 1000], step: 10, notes: BASIC_TUNING_NOTES }, "Altitude at which a take-off started with the throttle stick ends (cm). Renamed to PILOT_TKO_ALT_M in metres on ArduPilot 4.7+."],
  ["PILOT_TKO_ALT_M", "Takeoff Altitude", { unit: "m", range: [0, 10], step: 0.1, notes: BASIC_TUNING_NOTES }, "Altitude at which a take-off started with the throttle stick ends, in metres (ArduPilot 4.7+ rename of PILOT_TKOFF_ALT)."],
  ["LOIT_SPEED", "Loiter Max Speed", { unit: "cm/s", range: [20, 3500], step: 50, notes: BASIC_TUNING_NOTES }, "Fastest horizontal speed in Loiter (cm/s). Renamed to LOIT_SPEED_MS in m/s on ArduPilot 4.7+."],
  ["LOIT_SPEED_MS", "Loiter Max Speed", { unit: "m/s", range: [0.2, 35], step: 0.05, notes: BASIC_TUNING_NOTES }, "Fastest horizontal speed in Loiter, in m/s (ArduPilot 4.7+ rename of LOIT_SPEED)."],
  ["LOIT_ACC_MAX", "Loiter Correction Accel", { unit: "cm/s²", range: [100, 981], step: 1, notes: BASIC_TUNING_NOTES }, "Hardest acceleration with which Loiter corrects its position (cm/s²). Renamed to LOIT_ACC_MAX_M in m/s² on ArduPilot 4.7+."],
  ["LOIT_ACC_MAX_M", "Loiter Correction Accel", { unit: "m/s²", range: [1, 9.81], step: 0.01, notes: BASIC_TUNING_NOTES }, "Hardest acceleration with which Loiter corrects its position, in m/s² (ArduPilot 4.7+ rename of LOIT_ACC_MAX)."],
  ["LOIT_ANG_MAX", "Loiter Max Lean Angle", { unit: "deg", range: [0, 45], step: 1, notes: BASIC_TUNING_NOTES }, "Loiter maximum pilot-requested lean angle (deg). Set to 0 for 2/3 of the ATC_ANGLE_MAX limit; the vehicle lean is still bounded by ATC_ANGLE_MAX."],
  ["LOIT_BRK_ACCEL", "Loiter Braking Accel", { unit: "cm/s²", range: [25, 250], step: 1, notes: BASIC_TUNING_NOTES }, "How hard Loiter brakes once the sticks are centred (cm/s²). Renamed to LOIT_BRK_ACC_M in m/s² on ArduPilot 4.7+."],
  ["LOIT_BRK_ACC_M", "Loiter Braking Accel", { unit: "m/s²", range: [0.25, 2.5], step: 0.01, notes: BASIC_TUNING_NOTES }, "How hard Loiter brakes once the sticks are centred, in m/s² (ArduPilot 4.7+ rename of LOIT_BRK_ACCEL)."],
  ["LOIT_BRK_DELAY", "Loiter Brake Delay", { unit: "s", range: [0, 2], step: 0.1, notes: BASIC_TUNING_NOTES }, "Seconds between centring the sticks and the start of braking in Loiter."],
  ["LOIT_BRK_JERK", "Loiter Braking Jerk", { unit: "cm/s³", range: [500, 5000], step: 1, notes: BASIC_TUNING_NOTES }, "How abruptly braking sets in (cm/s³). Lower is gentler. Renamed to LOIT_BRK_JRK_M in m/s³ on ArduPilot 4.7+."],
  ["LOIT_BRK_JRK_M", "Loiter Braking Jerk", { unit: "m/s³", range: [5, 50], step: 0.01, notes: BASIC_TUNING_NOTES }, "How abruptly braking sets in, in m/s³ (ArduPilot 4.7+ rename of LOIT_BRK_JERK). Lower is gentler."],
])

// biome-ignore format: one definition a line
export const LOOP_AND_AUTOTUNE: Definitions = definitions("tuning", [
  ["SCHED_LOOP_RATE", "Main loop rate", { range: [50, 400], names: LOOP_RATE_NAMES, reboot: true }, "Scheduler / PID main loop frequency. Copter defaults to 400 Hz; lower rates ease CPU load on slow boards. Reboot required."],
  ["FSTRATE_ENABLE", "Fast rate thread", { options: FAST_RATE_OPTIONS, reboot: true, notes: ["FSTRATE_DIV only applies when the fast-rate thread is enabled; the actual rate = gyro rate ÷ divisor."] }, "Run the rate controller in a thread of its own, faster than the main loop."],
  ["FSTRATE_DIV", "Fast rate divisor", { range: [1, 10], step: 1, reboot: true }, "Divides the gyro rate to set the fast-rate thread frequency (rate = gyro rate ÷ divisor). E.g. at a 4 kHz gyro loop, divisor 2 gives a 2 kHz PID loop. Scaled per FSTRATE_ENABLE."],
  ["INS_GYRO_RATE", "Gyro update rate", { range: [0, 3], names: GYRO_RATE_NAMES, reboot: true }, "How often the gyros are read. Faster needs a board with processor time to spare."],
  ["INS_FAST_SAMPLE", "Fast sampling (IMU mask)", { range: [0, 7], step: 1 }, "Bitmask of which IMUs run fast gyro sampling. Bit 0 = first IMU. Most setups leave this at 1."],
  ["AUTOTUNE_AXES", "AutoTune Axes", { range: [0, 15], step: 1, names: AUTOTUNE_AXIS_BIT_NAMES, bits: true, notes: AUTOTUNE_NOTES }, "Axes that AutoTune works on."],
  ["AUTOTUNE_AGGR", "AutoTune Aggressiveness", { range: [0.05, 0.1], step: 0.01, notes: AUTOTUNE_NOTES }, "How far AutoTune lets the vehicle overshoot. Higher gives a tighter tune, lower a more forgiving one."],
  ["AUTOTUNE_MIN_D", "AutoTune Minimum D", { range: [0.0001, 0.005], step: 0.0001, notes: AUTOTUNE_NOTES }, "Smallest D gain that AutoTune may choose."],
  ["AUTOTUNE_GMBK", "AutoTune Gain Margin Backoff", { range: [0, 0.5], step: 0.05, notes: AUTOTUNE_NOTES }, "Fraction by which tuned P and D gains are reduced after rate and angle AutoTune steps complete. This provides extra stability margin by reducing gains slightly from the optimal values found during tuning. A value of 0.0 applies no reduction. A value of 0.25 reduces tuned gains by 25%."],
])

// biome-ignore format: one definition a line
export const ACRO_RATES: Definitions = definitions("acro", [
  ["ACRO_RP_RATE", "Acro Roll/Pitch Rate", { unit: "deg/s", range: [1, 1080], step: 1 }, "Roll and pitch rate that a full stick asks for in Acro."],
  ["ACRO_Y_RATE", "Acro Yaw Rate", { unit: "deg/s", range: [1, 1080], step: 1 }, "Yaw rate that a full stick asks for in Acro."],
  ["ACRO_RP_EXPO", "Acro Roll/Pitch Expo", { range: [-0.5, 1], step: 0.01 }, "Softens the roll and pitch sticks around their centre in Acro. 0 is linear."],
  ["ACRO_Y_EXPO", "Acro Yaw Expo", { range: [-1, 1], step: 0.01 }, "Softens the yaw stick around its centre in Acro. 0 is linear."],
], { notes: RATE_TUNING_NOTES })

// biome-ignore format: one definition a line
export const ACCELERATION_LIMITS: Definitions = definitions("tuning", [
  ["ATC_ACCEL_R_MAX", "Roll Accel Limit", { unit: "cd/s²", range: [1000, 220000], step: 100 }, "Hardest roll acceleration that the controller asks for (cd/s²). Renamed to ATC_ACC_R_MAX on ArduPilot master."],
  ["ATC_ACC_R_MAX", "Roll Accel Limit (master)", { unit: "deg/s²", range: [0, 1800], step: 1 }, "ArduPilot master rename for ATC_ACCEL_R_MAX, with the unit shifted cd/s² -> deg/s² (factor 100)."],
  ["ATC_ACCEL_P_MAX", "Pitch Accel Limit", { unit: "cd/s²", range: [1000, 220000], step: 100 }, "Hardest pitch acceleration that the controller asks for (cd/s²). Renamed to ATC_ACC_P_MAX on ArduPilot master."],
  ["ATC_ACC_P_MAX", "Pitch Accel Limit (master)", { unit: "deg/s²", range: [0, 1800], step: 1 }, "ArduPilot master rename for ATC_ACCEL_P_MAX, with the unit shifted cd/s² -> deg/s² (factor 100)."],
  ["ATC_ACCEL_Y_MAX", "Yaw Accel Limit", { unit: "cd/s²", range: [1000, 220000], step: 100 }, "Hardest yaw acceleration that the controller asks for (cd/s²). Renamed to ATC_ACC_Y_MAX on ArduPilot master."],
  ["ATC_ACC_Y_MAX", "Yaw Accel Limit (master)", { unit: "deg/s²", range: [0, 720], step: 1 }, "ArduPilot master rename for ATC_ACCEL_Y_MAX, with the unit shifted cd/s² -> deg/s² (factor 100)."],
], { notes: RATE_TUNING_NOTES })

// The rate controller of a multicopter: gains and filters of each axis, and the filters of its gyros.
import { type DefinitionRow, type Definitions, definitions } from "../../tables/definitions"
import { names, numbered } from "../../tables/nameTable"
import { FILTER_TUNING_NOTES, PID_TUNING_NOTES } from "../../tables/notes"
import { DISABLED_ENABLED_NAMES } from "../../tables/outputsNames"

/**
 * The id is the part that goes into a parameter id, the name the word that goes into labels and
 * descriptions.
 */
type Axis = readonly [id: string, name: string]

const ROLL: Axis = ["RLL", "Roll"]
const PITCH: Axis = ["PIT", "Pitch"]
const YAW: Axis = ["YAW", "Yaw"]
/**
 * Holds the same tuples as the constants above, not copies. RATE_GAINS relies on that when it
 * compares an axis with YAW.
 */
const AXES = [ROLL, PITCH, YAW]

/** Suffix, label, range of roll and pitch, range of yaw, step, description after "Roll-axis". */
// biome-ignore format: one gain a line
const GAINS = [
  ["P", "P Gain", 0.5, 2.5, 0.001, "rate P gain."],
  ["I", "I Gain", 2, 1, 0.001, "rate I gain."],
  ["D", "D Gain", 0.05, 0.02, 0.0001, "rate D gain."],
  ["FF", "Feedforward", 0.5, 0.5, 0.001, "rate feedforward gain."],
  ["D_FF", "D Feedforward", 0.02, 0.02, 0.0001, "derivative feedforward term."],
  ["IMAX", "I Max", 1, 1, 0.01, "integrator clamp."],
  ["PDMX", "PD Max", 1, 1, 0.01, "combined P and D output ceiling."],
  ["SMAX", "Slew Limit", 200, 200, 1, "slew-rate limit for the rate controller."],
] as const

/**
 * Crosses three axes with eight gains into 24 rows, all gains of one axis before the next axis.
 * Yaw with the suffix P becomes ATC_RAT_YAW_P, "Yaw P Gain", with a range of 0 to 2.5 and the
 * description "Yaw-axis rate P gain." The notes are given once for the whole table.
 */
export const RATE_GAINS: Definitions = definitions(
  "pid",
  AXES.flatMap(axis =>
    GAINS.map(([suffix, label, maximum, yawMaximum, step, description]): DefinitionRow => {
      const [id, name] = axis
      // Compares by identity, so a new tuple with the same text would get the range of roll and
      // pitch. The difference matters in both directions: yaw goes up to 2.5 instead of 0.5 for P,
      // but only to 1 instead of 2 for I.
      const range = [0, axis === YAW ? yawMaximum : maximum] as const
      return [`ATC_RAT_${id}_${suffix}`, `${name} ${label}`, { range, step }, `${name}-axis ${description}`]
    }),
  ),
  { notes: PID_TUNING_NOTES },
)

/**
 * The keys are the endings of the parameter ids, and filter takes its suffix type from them, so a
 * misspelt suffix does not compile. The number is the step in Hz, which is finer for the error
 * filter.
 */
const FILTERS = {
  FLTT: ["Target Filter", 1, "target filter frequency."],
  FLTE: ["Error Filter", 0.1, "error filter frequency."],
  FLTD: ["D Filter", 1, "D-term filter frequency."],
} as const

/**
 * Builds the row for one filter of one axis; PIT with FLTE gives ATC_RAT_PIT_FLTE, "Pitch Error
 * Filter", in steps of 0.1 Hz. The notes sit on the row and not on the table, because RATE_FILTERS
 * also holds notch indices, which carry none.
 */
const filter = ([id, name]: Axis, suffix: keyof typeof FILTERS): DefinitionRow => {
  const [label, step, description] = FILTERS[suffix]
  return [
    `ATC_RAT_${id}_${suffix}`,
    `${name} ${label}`,
    { unit: "Hz", range: [0, 200], step, notes: FILTER_TUNING_NOTES },
    `${name}-axis ${description}`,
  ]
}

/**
 * The value picks a notch filter by number and is not a frequency: 0 attaches none, 1 to 8 name
 * one. NTF belongs to the target filter and NEF to the error filter, so the roll axis gets
 * ATC_RAT_RLL_NTF and ATC_RAT_RLL_NEF.
 */
const notchIndex = ([id, name]: Axis, suffix: "NTF" | "NEF"): DefinitionRow => {
  const kind = suffix === "NTF" ? "Target" : "Error"
  return [
    `ATC_RAT_${id}_${suffix}`,
    `${name} ${kind} notch filter index`,
    { unit: "index", range: [0, 8], step: 1 },
    `Which configured notch filter the ${name.toLowerCase()} ${kind.toLowerCase()} filter uses. 0 attaches none.`,
  ]
}

/**
 * Written out in parts because the order is irregular: three filters each for roll and pitch, the
 * target filter of yaw, the six notch indices, and only then the error and D filters of yaw. A
 * plain loop over AXES would give the same 15 rows in another order.
 */
export const RATE_FILTERS: Definitions = definitions("filters", [
  ...[ROLL, PITCH].flatMap(axis => [filter(axis, "FLTT"), filter(axis, "FLTE"), filter(axis, "FLTD")]),
  filter(YAW, "FLTT"),
  ...AXES.flatMap(axis => [notchIndex(axis, "NTF"), notchIndex(axis, "NEF")]),
  filter(YAW, "FLTE"),
  filter(YAW, "FLTD"),
])

/**
 * Each text starts with the value that the parameter stores, so the number belongs to the meaning
 * and must not be renumbered to close a gap or to sort the list.
 */
const NOTCH_MODE_NAMES = names(
  "0 Fixed",
  "1 Throttle",
  "2 RPM Sensor",
  "3 ESC Telemetry",
  "4 Dynamic FFT",
  "5 Second RPM Sensor",
)

/**
 * The leading numbers are bit positions, one below the harmonic they stand for. Notching the first
 * and third harmonics sets bits 0 and 2, which makes 1 + 4 = 5. The first three are spelt out
 * because their endings differ from the "th" of the pattern.
 */
const NOTCH_HARMONIC_BIT_NAMES = names(
  "0 1st harmonic",
  "1 2nd harmonic",
  "2 3rd harmonic",
  ...numbered(3, 7, "#th harmonic", 4),
)

/**
 * Bit positions again, not values: a triple notch alone is 16 and a quintuple one 64. Double and
 * triple together make 17, which the description of the parameter says acts as double only.
 */
const NOTCH_OPTION_BIT_NAMES = names(
  "0 Double notch",
  "1 Multi-Source",
  "2 Update at loop rate",
  "3 Enable on all IMUs",
  "4 Triple notch",
  "5 Min freq on RPM failure",
  "6 Quintuple notch",
)

// biome-ignore format: one definition a line
export const SENSOR_FILTERS: Definitions = definitions("tuning", [
  ["INS_GYRO_FILTER", "Gyro filter", { unit: "Hz", range: [0, 256], step: 1 }, "Low-pass cutoff applied to the gyros before the rate controllers see them. Lower passes less noise at the cost of latency; bigger props generally want a lower cutoff."],
  ["INS_ACCEL_FILTER", "Accel filter", { unit: "Hz", range: [0, 256], step: 1 }, "Low-pass cutoff applied to the accelerometers."],
])

/** The autopilot has two notches of the same kind. */
export const HARMONIC_NOTCHES: Definitions = definitions("tuning", [
  ...notchRows("INS_HNTCH_", ""),
  ...notchRows("INS_HNTC2_", " 2"),
])

// biome-ignore format: one definition a line
function notchRows(prefix: string, suffix: string): DefinitionRow[] {
  // HARMONIC_NOTCHES calls this function further up in the file while the module loads. That works
  // because a function declaration is hoisted; as a const arrow function it would throw there. The
  // name tables that it reads are constants, so they must stay above that call. The prefix brings
  // its own underscore and the suffix its own leading space, giving INS_HNTC2_FREQ and "Notch
  // frequency floor 2". For the throttle floor, 80 Hz with a ratio of 0.7 lets the centre sink to
  // 56 Hz.
  return [
    [`${prefix}ENABLE`, `Harmonic notch${suffix}`, { names: DISABLED_ENABLED_NAMES, reboot: true }, "Enable the harmonic notch filter. Takes effect on the next reboot."],
    [`${prefix}MODE`, `Notch tracking mode${suffix}`, { names: NOTCH_MODE_NAMES }, "What tells the notch how fast the motors turn."],
    [`${prefix}REF`, `Notch reference${suffix}`, { range: [0, 1], step: 0.01 }, "Reference value for dynamic tracking. Zero DISABLES dynamic updates entirely. For throttle-based scaling this is the hover thrust; for RPM and ESC-telemetry tracking it is 1."],
    [`${prefix}FREQ`, `Notch frequency floor${suffix}`, { unit: "Hz", range: [10, 495], step: 1 }, `Frequency floor: nothing below it is notched, and the tracked centre never goes lower. In Fixed mode it is the centre itself, in Throttle mode the centre at the reference thrust, with a floor of this value times ${prefix}FM_RAT. Keep it below half the gyro backend rate.`],
    [`${prefix}BW`, `Notch bandwidth${suffix}`, { unit: "Hz", range: [5, 250], step: 1 }, "Notch width in Hz, typically set to half the base frequency. The ratio of frequency to bandwidth sets the notch quality factor and is fixed across harmonics."],
    [`${prefix}HMNCS`, `Notch harmonics${suffix}`, { names: NOTCH_HARMONIC_BIT_NAMES, bits: true, reboot: true }, "Which harmonics of the base frequency to notch. The first harmonic is the base frequency itself. Zero disables the filter. Takes effect on the next reboot."],
    [`${prefix}OPTS`, `Notch options${suffix}`, { names: NOTCH_OPTION_BIT_NAMES, bits: true }, "Double and triple notches attenuate more deeply across a wider band with less latency, suited to larger aircraft. Multi-Source attaches a notch to each detected noise source rather than to multiples of the base frequency. If both double and triple are set, only double takes effect."],
    [`${prefix}FM_RAT`, `Notch min freq ratio${suffix}`, { range: [0.1, 1], step: 0.01 }, "Lowest fraction of the configured frequency a throttle-based notch will track down to below the reference throttle. 1.0 means it never goes below the configured frequency; 0.7 allows 30% below. Lower notches carry more phase lag."],
  ]
}

// The ways in which a preset can be tied to the aircraft that it was saved on, and which parameters tie it so.
import { deepFreeze } from "../../basics/snapshotStore"
import { parameterImportExclusionCategory } from "../backup/importExclusion"
import { SERIAL_PORT_PATTERN } from "./serialPorts"

export type PresetDependencyClass = {
  /**
   * Must be unique in the table: the lookup takes the first match, and a report walks the whole
   * table, so a repeated id would list the same parameters twice. The switches that build
   * contexts, details and warnings compare against these ids as well. One renamed here alone would
   * fall into their default branches and lose its context and its own warning.
   */
  readonly id: string
  readonly label: string
  /**
   * Worded so that a yes means that the dependency exists, or for calibration that the values
   * stay. An unknown class gets a question built from its id.
   */
  readonly question: string
  /**
   * Empty for a class that isn't in the table, so whoever shows it must cope with having no text.
   */
  readonly rationale: string
}

/** In the order of reports. */
export const PRESET_DEPENDENCY_CLASSES = deepFreeze([
  {
    id: "serial-port",
    label: "Serial port position",
    question: "Does this preset depend on which serial port the device is wired to?",
    rationale:
      "SERIALn values only mean anything while the device stays on UART n. On a board where it is wired to a different UART, applying these writes configures the wrong port and leaves the real one untouched.",
  },
  {
    id: "battery-pack",
    label: "Battery pack (4S / 6S, capacity)",
    question: "Does this preset depend on the battery pack (cell count or capacity)?",
    rationale:
      "Voltage failsafe thresholds and capacity limits are per-pack. A 6S set of thresholds on a 4S pack never triggers; a 4S set on a 6S pack triggers immediately.",
  },
  {
    id: "frame",
    label: "Frame class / type",
    question: "Does this preset set the airframe layout itself?",
    rationale:
      "FRAME_CLASS / FRAME_TYPE rewrite the motor mixer. Applying them to a differently-shaped aircraft changes which motor spins which way.",
  },
  {
    id: "airframe-tune",
    label: "Airframe size / props",
    question: "Is this tune specific to the airframe size, weight, or props?",
    rationale:
      "Rate and angle gains, thrust expo, and hover throttle are measurements of one physical aircraft. They do not transfer to a different size or prop.",
  },
  {
    id: "output-mapping",
    label: "Motor / servo output mapping",
    question: "Does this preset depend on how the outputs are wired?",
    rationale:
      "SERVOn_FUNCTION and the output protocol settings describe one board’s wiring loom. Applying another aircraft’s mapping can send a motor signal to a servo pin.",
  },
  {
    id: "sensor-hardware",
    label: "Specific sensor hardware",
    question: "Does this preset assume specific sensor hardware is fitted?",
    rationale:
      "Rangefinder, optical-flow, GPS, proximity, and battery-monitor settings name a particular device and, for analog monitors, a particular board pin. An ARK Flow preset is wrong on a different flow sensor.",
  },
  {
    id: "can-bus",
    label: "CAN bus configuration",
    question: "Does this preset depend on the CAN bus setup?",
    rationale:
      "CAN driver/protocol assignments are per-board and per-peripheral. Applying them where no CAN peripheral is fitted enables a bus with nothing on it.",
  },
  {
    id: "calibration",
    label: "Per-airframe calibration",
    question: "This selection contains calibration values. Keep them?",
    rationale:
      "Compass offsets, accel scale/offsets, thermal calibration, and AHRS trims are measured on one physical board. They are never valid on another and are almost never wanted in a preset.",
  },
] as const satisfies readonly PresetDependencyClass[])

/**
 * Ties parameter ids to one class. The list of these is searched from the top and the first match
 * wins, so its order decides wherever two of them could claim the same id. That order is separate
 * from the order of reports: calibration is tried first but reported last.
 */
type Classifier = {
  /**
   * Taken from the table, so a misspelt class doesn't compile. That matters because a report is
   * gathered by walking the table: parameters under an id that it lacks would show up neither as a
   * dependency nor as unclassified. The reverse isn't checked: a class without a classifier
   * compiles and is simply never detected.
   */
  readonly classId: (typeof PRESET_DEPENDENCY_CLASSES)[number]["id"]
  /**
   * Sees the id and not the value, so a parameter has the same class on any aircraft. It is a
   * function rather than a pattern because calibration is decided by the rules for excluding
   * parameters from an import.
   */
  readonly matches: (paramId: string) => boolean
}

/**
 * The patterns need their own ^, since test() also finds a match in the middle of an id. Those
 * that end in an underscore take a whole family, as with SERVO1_TRIM, while one with $ takes exact
 * names: SERVO_RATE matches, a longer name that begins so doesn't. They must not carry the g or y
 * flag: test() would then remember its position and could answer differently for the same id next
 * time.
 */
const anyOf =
  (...patterns: readonly RegExp[]) =>
  (paramId: string) =>
    patterns.some(pattern => pattern.test(paramId))

/** The first that matches gives a parameter its class. */
export const PRESET_DEPENDENCY_CLASSIFIERS = deepFreeze<readonly Classifier[]>([
  { classId: "calibration", matches: paramId => parameterImportExclusionCategory(paramId) === "calibration" },
  { classId: "serial-port", matches: anyOf(SERIAL_PORT_PATTERN) },
  {
    classId: "battery-pack",
    matches: anyOf(
      /^BATT\d*_(LOW_VOLT|CRT_VOLT|ARM_VOLT|CAPACITY|LOW_MAH|CRT_MAH|ARM_MAH)$/,
      /^MOT_BAT_(VOLT_MAX|VOLT_MIN|CURR_MAX|CURR_TC)$/,
    ),
  },
  { classId: "frame", matches: anyOf(/^FRAME_(CLASS|TYPE)$/) },
  {
    classId: "airframe-tune",
    matches: anyOf(
      /^ATC_(RAT_(RLL|PIT|YAW)_|ANG_(RLL|PIT|YAW)_|ACCEL_[RPY]_MAX$|INPUT_TC$|THR_MIX_)/,
      /^MOT_(THST_EXPO|THST_HOVER|SPIN_MIN|SPIN_ARM|SPIN_MAX|HOVER_LEARN)$/,
      /^INS_(GYRO_FILTER|ACCEL_FILTER)$/,
      /^PSC_/,
    ),
  },
  {
    classId: "output-mapping",
    matches: anyOf(/^SERVO\d+_/, /^SERVO_(BLH_|DSHOT_|RATE$|32_ENABLE$)/, /^MOT_PWM_/),
  },
  {
    classId: "sensor-hardware",
    matches: anyOf(
      /^RNGFND\d+_/,
      /^FLOW_/,
      /^GPS\d*_/,
      /^PRX\d*_/,
      /^ARSPD\d*_/,
      /^EFI\d*_/,
      /^BARO\d*_(PROBE_EXT|EXT_BUS|PRIMARY)$/,
      /^BATT\d*_(MONITOR|VOLT_PIN|CURR_PIN|VOLT_MULT|AMP_PERVLT|AMP_OFFSET|I2C_ADDR|I2C_BUS|SERIAL_NUM)$/,
      /^COMPASS_(TYPEMASK|DISBLMSK|DEV_ID\d*|PRIO\d_ID|EXTERN\w*)$/,
    ),
  },
  { classId: "can-bus", matches: anyOf(/^CAN_/) },
])

/** A preset from a file may name a class that we don't know. */
export const presetDependencyClass = (id: string): PresetDependencyClass =>
  PRESET_DEPENDENCY_CLASSES.find(known => known.id === id) ?? {
    id,
    label: id,
    question: `Does this preset depend on ${id}?`,
    rationale: "",
  }

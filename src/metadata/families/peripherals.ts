// Definitions of peripherals that come in numbers: gimbals, rangefinders, relays; and the optical flow sensor.
import { type DefinitionRow, type Definitions, definitions } from "../tables/definitions"
import {
  MOUNT_MODE_NAMES,
  MOUNT_OPTION_BIT_NAMES,
  MOUNT_TYPE_NAMES,
  NO_YES_NAMES,
  OPTICAL_FLOW_OPTION_BIT_NAMES,
  OPTICAL_FLOW_TYPE_NAMES,
  RANGEFINDER_FUNCTION_NAMES,
  RANGEFINDER_ORIENTATION_NAMES,
  RANGEFINDER_PIN_NAMES,
  RANGEFINDER_STOP_PIN_NAMES,
  RANGEFINDER_TYPE_NAMES,
  RELAY_DEFAULT_NAMES,
  RELAY_FUNCTION_NAMES,
  RELAY_INVERTED_NAMES,
} from "../tables/peripheralNames"

/** The first one of a kind carries no number. */
const suffixOf = (instance: number): string => (instance === 1 ? "" : ` ${instance}`)
/**
 * Meant for instances 1 and 2: any number but 1 reads as "the second", so a third instance would
 * need its own wording here.
 */
const ordinalOf = (instance: number): string => (instance === 1 ? "the first" : "the second")

/**
 * The direction is the one in which the offset counts as positive, so a sensor 0.1 m below the
 * reference point has Z = 0.1. Both the rangefinder and the optical flow rows are built from this.
 */
const BODY_AXES = [
  ["X", "forward"],
  ["Y", "right"],
  ["Z", "down"],
] as const

/** Everything that every profile describes in the same way: two gimbals, a rangefinder, optical flow, six relays. */
export function buildPeripheralDefinitions(): Definitions {
  // All ids end up in one object, which works because each prefix carries its kind and number.
  // `map` also passes an index and the array to the relay builder, which takes the instance alone;
  // a second parameter there would receive the index.
  return {
    ...buildMountDefinitions(1),
    ...buildMountDefinitions(2),
    ...buildRangefinderDefinitions(1),
    ...buildOpticalFlowDefinitions(),
    ...Object.assign({}, ...[1, 2, 3, 4, 5, 6].map(buildRelayDefinitions)),
  }
}

/**
 * Small local builders make the rows that repeat by axis, closing over the prefix and wording of
 * this mount. Unlike the label, the id carries the number for the first mount too: `MNT1_TYPE` is
 * "Gimbal Driver", `MNT2_TYPE` is "Gimbal Driver 2".
 */
export function buildMountDefinitions(instance: number): Definitions {
  const prefix = `MNT${instance}_`
  const suffix = suffixOf(instance)
  const ordinal = ordinalOf(instance)

  // Both ends accept the full span, so a minimum may lie above zero. `limits("Pitch", 90)` gives
  // `MNT1_PITCH_MIN` and `MNT1_PITCH_MAX`, each from -90 to 90. The axis is upper-cased into the
  // id, so it must be the very word that the parameter uses.
  const limits = (axis: string, limit: number): DefinitionRow[] =>
    [
      ["MIN", "Min", "Minimum"],
      ["MAX", "Max", "Maximum"],
    ].map(([end, short, bound]) => [
      `${prefix}${axis.toUpperCase()}_${end}`,
      `${axis}${suffix} ${short}`,
      { range: [-limit, limit], step: 1 },
      `${bound} ${axis.toLowerCase()} angle (deg) for ${ordinal} mount.`,
    ])

  // The letters in these ids are rotations, not places: `MNT1_RETRACT_Y` is the pitch angle.
  // `name` goes into the id and the label, while `state` is the form that fits the sentence,
  // "retracted" beside "Retract".
  const position = (name: string, state: string): DefinitionRow[] =>
    [
      ["X", "Roll"],
      ["Y", "Pitch"],
      ["Z", "Yaw"],
    ].map(([letter, axis]) => [
      `${prefix}${name.toUpperCase()}_${letter}`,
      `${name}${suffix} ${axis}`,
      { range: [-180, 180], step: 1 },
      `${axis} angle (deg) commanded in the ${state} position.`,
    ])

  // The id part is passed separately, because `RLL` and `PTCH` cannot be made from the axis name
  // by upper-casing as in `limits`. This returns a single row, so it is listed below without a
  // spread.
  const lead = (id: string, axis: string): DefinitionRow => [
    `${prefix}LEAD_${id}`,
    `${axis} Lead Time${suffix}`,
    { range: [0, 0.2], step: 0.01 },
    `${axis} stabilization lead time (s) to compensate for gimbal response lag.`,
  ]

  // The rows keep the order in which they are written. The target system ID depends on default
  // mode 5 of the same mount, so the mode of mount 1 has no bearing on mount 2. For the RC rate, 0
  // is not standstill but the choice of angle control.
  return definitions("gimbal", [
    [
      `${prefix}TYPE`,
      `Gimbal Driver${suffix}`,
      {
        reboot: true,
        names: MOUNT_TYPE_NAMES,
        notes: [
          "Reboot after changing the driver. Serial gimbals also need a SERIALx_PROTOCOL assignment; Servo gimbals need SERVOx_FUNCTION mount roles.",
        ],
      },
      `Mount/gimbal driver for ${ordinal} mount. Pick the backend that matches your gimbal hardware.`,
    ],
    [
      `${prefix}DEFLT_MODE`,
      `Default Mode${suffix}`,
      { names: MOUNT_MODE_NAMES },
      "Mount mode entered on startup and when no other targeting command is active.",
    ],
    [
      `${prefix}RC_RATE`,
      `RC Control Rate${suffix}`,
      { range: [0, 90], step: 1 },
      "Rate (deg/s) at which RC input slews the gimbal in RC-targeting mode. 0 selects angle (non-rate) control.",
    ],
    ...limits("Pitch", 90),
    ...limits("Roll", 180),
    ...limits("Yaw", 180),
    ...position("Retract", "retracted"),
    ...position("Neutral", "neutral"),
    lead("RLL", "Roll"),
    lead("PTCH", "Pitch"),
    [
      `${prefix}OPTIONS`,
      `Gimbal Options${suffix}`,
      { bits: true, names: MOUNT_OPTION_BIT_NAMES },
      "Per-mount option flags.",
    ],
    [
      `${prefix}SYSID_DFLT`,
      `Target sysID${suffix}`,
      { range: [0, 255], step: 1, visibleWhen: { paramId: `${prefix}DEFLT_MODE`, in: [5] } },
      "MAVLink system ID the mount points at in SysID-targeting mode.",
    ],
  ])
}

/**
 * Writes the rows with bare ids and adds the number to ids and labels at the end. Metre and
 * centimetre rows are both produced, whatever the firmware: 0.2 m is 0.2 in `MIN` and 20 in
 * `MIN_CM`. Their labels are the same, so the id and the unit tell them apart.
 */
export function buildRangefinderDefinitions(instance: number): Definitions {
  const prefix = `RNGFND${instance}_`
  const suffix = suffixOf(instance)
  // Needs the full parameter id, because the final step puts the prefix on the id of a row and
  // leaves its fields alone. The result is an object to be spread into those fields.
  const whenType = (...types: number[]) => ({ visibleWhen: { paramId: `${prefix}TYPE`, in: types } })
  const analog = whenType(1)
  const pwm = whenType(5, 22)
  // The union of the two conditions above, for the pins that both kinds of sensor use. A type
  // number added to either of them belongs here too.
  const analogOrPwm = whenType(1, 5, 22)

  // biome-ignore format: one definition a line
  const rows: DefinitionRow[] = [
    ["TYPE", "Rangefinder Type", { reboot: true, names: RANGEFINDER_TYPE_NAMES, notes: ["Reboot after changing the type. Serial sensors also need a SERIALx_PROTOCOL = Rangefinder assignment; I2C sensors use the address below."] }, `Driver for ${ordinalOf(instance)} rangefinder/lidar. Pick the backend that matches your sensor.`],
    ["ORIENT", "Orientation", { names: RANGEFINDER_ORIENTATION_NAMES }, "Direction the sensor faces. Down is used for terrain/altitude; Forward for obstacle avoidance."],
    ["MIN", "Min Distance", { range: [0, 100], step: 0.01 }, "Minimum reliable distance (m). Readings below this are treated as out of range."],
    ["MAX", "Max Distance", { range: [0, 100], step: 0.01 }, "Maximum reliable distance (m). Readings above this are treated as out of range."],
    ["GNDCLR", "Ground Clearance", { range: [0.05, 1.5], step: 0.01 }, "Distance (m) the sensor reads when the vehicle is on the ground (mounting height)."],
    ["MIN_CM", "Min Distance", { range: [0, 10000], step: 1, unit: "cm" }, "Minimum reliable distance (cm). Pre-4.7 firmware; 4.7+ uses the metre-based Min Distance."],
    ["MAX_CM", "Max Distance", { range: [0, 10000], step: 1, unit: "cm" }, "Maximum reliable distance (cm). Pre-4.7 firmware; 4.7+ uses the metre-based Max Distance."],
    ["GNDCLEAR", "Ground Clearance", { range: [5, 127], step: 1, unit: "cm" }, "Distance (cm) the sensor reads on the ground (mounting height). Pre-4.7 firmware; 4.7+ uses the metre-based Ground Clearance."],
    ["ADDR", "I2C Address", { range: [0, 127], step: 1 }, "Bus address for I2C sensors (0 = default). Ignored by serial/CAN backends."],
    ...BODY_AXES.map(([axis, direction]): DefinitionRow => [`POS_${axis}`, `Position ${axis}`, { range: [-5, 5], step: 0.01 }, `Sensor ${axis} offset (m, ${direction}-positive) from the vehicle center of gravity.`]),
    ["PIN", "Analog/PWM Pin", { range: [-1, 127], names: RANGEFINDER_PIN_NAMES, ...analogOrPwm }, "ADC (analog) or PWM input pin the sensor is wired to."],
    ["FUNCTION", "Analog Function", { names: RANGEFINDER_FUNCTION_NAMES, ...analog }, "Transfer function applied to the analog voltage before scaling."],
    ["SCALING", "Analog Scaling", { step: 0.01, unit: "m/V", ...analog }, "Distance per volt (m/V) for analog sensors."],
    ["OFFSET", "Analog Offset", { step: 0.01, unit: "V", ...analog }, "Voltage (V) at zero distance for analog sensors."],
    ["RMETRIC", "Ratiometric", { names: NO_YES_NAMES, ...analog }, "Whether the analog sensor output scales with supply voltage."],
    ["STOP_PIN", "Stop Pin", { range: [-1, 127], names: RANGEFINDER_STOP_PIN_NAMES, ...analogOrPwm }, "Optional GPIO that powers the sensor down between reads (analog/PWM)."],
    ["PWRRNG", "Power-save Range", { range: [0, 32767], step: 1, unit: "m", ...pwm }, "Above this altitude (m) the PWM sensor is powered down to save energy. 0 disables."],
  ]
  // For instance 2, `POS_X` becomes `RNGFND2_POS_X` and its label "Position X 2". The fields and
  // the description pass through unchanged, which is why the type row works its ordinal in by
  // itself.
  return definitions(
    "rangefinder",
    rows.map(([id, label, fields, description]) => [prefix + id, label + suffix, fields, description]),
  )
}

// The driver needs more than its own setting, which newcomers learn the hard way.
const FLOW_TYPE_NOTES = [
  "Reboot after changing the type — the driver is only created at boot.",
  "DroneCAN (6) sensors also need the CAN bus itself: set CAN_P1_DRIVER=1 and CAN_D1_PROTOCOL=1, then reboot.",
  "Flow is only used for navigation once the EKF sources from it: EK3_SRC1_VELXY = 5 (OptFlow).",
  "Flow needs a height reference. A downward rangefinder (RNGFND1_ORIENT = 25) is what supplies it below a few metres.",
]

/**
 * There is one flow sensor, so the ids are written out in full and no instance is passed. A scaler
 * of 50 means a factor of 1.05, and the limits of ±800 mean 0.2 and 1.8. The yaw is in hundredths
 * of a degree, so 9000 is 90°; its range starts at -17999 because -18000 would be the same
 * direction as 18000.
 */
export function buildOpticalFlowDefinitions(): Definitions {
  // biome-ignore format: one definition a line
  return definitions("optical-flow", [
    ["FLOW_TYPE", "Optical Flow Type", { reboot: true, names: OPTICAL_FLOW_TYPE_NAMES, notes: FLOW_TYPE_NOTES }, "Driver for the optical flow sensor. Pick the backend that matches your sensor."],
    ...["X", "Y"].map((axis): DefinitionRow => [`FLOW_F${axis}SCALER`, `${axis} Scale Correction`, { range: [-800, 800], step: 1 }, `Parts-per-thousand scale correction for the sensor ${axis}-axis optical rate — corrects effective focal-length variation. Each +1 raises the ${axis} scale factor by 0.1%.`]),
    ["FLOW_ORIENT_YAW", "Yaw Alignment", { range: [-17999, 18000], step: 10, unit: "cdeg" }, "How far the sensor is yawed relative to the vehicle, in centi-degrees. A sensor whose X axis points to the right of the vehicle X axis has a positive angle."],
    ...BODY_AXES.map(([axis, direction]): DefinitionRow => [`FLOW_POS_${axis}`, `Position ${axis}`, { range: [-5, 5], step: 0.01, unit: "m" }, `${axis} position of the flow sensor's focal point in body frame (m, ${direction}-positive from the origin).`]),
    ["FLOW_ADDR", "Bus Address", { range: [0, 127], step: 1 }, "Selects between multiple possible I2C addresses for sensor types that offer them (PX4Flow accepts 0–7). Ignored by serial/CAN backends."],
    ["FLOW_OPTIONS", "Flow Options", { bits: true, names: OPTICAL_FLOW_OPTION_BIT_NAMES }, "Optical flow options. Set bit 0 when the sensor is roll/pitch stabilised, e.g. mounted on a gimbal."],
    ["FLOW_HGT_OVR", "Height Override", { range: [0, 2], step: 0.01, unit: "m" }, "Rover only: fixed height of the sensor above the ground (m), used instead of a rangefinder."],
  ])
}

/**
 * Four rows for one relay. The default state hangs on function 1, the plain relay, since other
 * functions are driven by their own feature. Inversion acts on the default as well: a relay that
 * defaults to on and is inverted starts with its pin low. A pin of -1 is a real setting, meaning
 * disabled, so the range has to begin there.
 */
export function buildRelayDefinitions(instance: number): Definitions {
  const prefix = `RELAY${instance}_`
  const relay = `relay ${instance}`
  // biome-ignore format: one definition a line
  return definitions("relays", [
    [`${prefix}FUNCTION`, `Relay ${instance} Function`, { names: RELAY_FUNCTION_NAMES, reboot: true }, `The function ${relay} is mapped to. Relay (1) is a plain GPIO output that you switch directly; the other functions are driven by the feature that owns them, such as parachute, camera or ICE.`],
    [`${prefix}PIN`, `Relay ${instance} Pin`, { range: [-1, 1015], step: 1, reboot: true }, `Digital GPIO pin number for ${relay}. Set to -1 to disable. The ArduPilot wiki page on GPIOs lists the pin numbers; AUXOUT pins are typically 50 and up.`],
    [`${prefix}DEFAULT`, `Relay ${instance} Default State`, { names: RELAY_DEFAULT_NAMES, visibleWhen: { paramId: `${prefix}FUNCTION`, in: [1] }, reboot: true }, `Power-on state for ${relay}. Applies only to the function Relay; INVERTED inverts this state too.`],
    [`${prefix}INVERTED`, `Relay ${instance} Inverted`, { names: RELAY_INVERTED_NAMES }, `Invert the output signal for ${relay}. When inverted, relay-on drives the pin low and relay-off drives it high. Note this also affects DEFAULT.`],
  ])
}

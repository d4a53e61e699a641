// Motors, lights, buzzer and onboard log of a multicopter.
import { type Definitions, definitions } from "../../tables/definitions"
import {
  LOG_BACKEND_NOTES,
  LOG_BITMASK_NOTES,
  LOG_FILE_NOTES,
  NOTIFY_BUZZER_NOTES,
  NOTIFY_LED_NOTES,
} from "../../tables/notes"
import {
  BLHELI_AUTO_NAMES,
  DISABLED_ENABLED_NAMES,
  DSHOT_ESC_NAMES,
  DSHOT_RATE_NAMES,
  LED_BRIGHTNESS_NAMES,
  LED_OVERRIDE_NAMES,
  LOG_BACKEND_NAMES,
  LOG_DISARMED_NAMES,
  MOTOR_PWM_TYPE_NAMES,
  OUTPUT_BIT_NAMES,
} from "../../tables/outputsNames"

/**
 * Describes the parameters for motor outputs, status LEDs, buzzer and onboard log as rows that
 * `definitions` turns into tables for `COPTER_PARAMETERS`. `MOTOR_PROTOCOL` and
 * `MOTORS_AND_SIGNALS` share the group "outputs" but are spread there at different places, with
 * the filter tables between them. Several maxima are full bitmasks: 4294967295 is 2^32 - 1, one
 * bit for each of 32 outputs, and 262143 is 2^18 - 1. JavaScript's bitwise operators yield signed
 * 32-bit numbers, so a full output mask becomes -1 unless `>>> 0` follows. The note below serves
 * both PWM endpoints, `MOT_PWM_MIN` and `MOT_PWM_MAX`.
 */
const PWM_ENDPOINT_NOTES = ["Review with the ESC calibration workflow whenever analog PWM endpoints change."]

// biome-ignore format: one definition a line
export const MOTOR_PROTOCOL: Definitions = definitions("outputs", [
  ["MOT_PWM_TYPE", "Motor PWM Type", { range: [0, 9], names: MOTOR_PWM_TYPE_NAMES, reboot: true, notes: ["DShot-based protocols do not use the normal all-at-once PWM ESC calibration flow.", "After changing the motor output protocol, reboot and repeat output verification before flight."] }, "Signal that the flight controller sends to the ESCs."],
])

// biome-ignore format: one definition a line
export const MOTORS_AND_SIGNALS: Definitions = definitions("outputs", [
  ["SERVO_DSHOT_RATE", "DShot Rate", { range: [0, 4], names: DSHOT_RATE_NAMES, reboot: true }, "How often DShot ESC frames are sent. 0 pins the rate to a fixed 1 kHz (for low loop rates); the rest are multiples of the main loop rate. Higher rates need a capable FC + ESC."],
  ["SERVO_DSHOT_ESC", "ESC type (DShot commands)", { range: [0, 4], names: DSHOT_ESC_NAMES, reboot: true }, "Which DShot command set/bit-width your ESC firmware understands. \"None\" disables ALL DShot special commands — including SERVO_BLH_RVMASK reverse-direction and 3D mode — even if those are otherwise configured. Only enable the \"+ Extended DShot Telemetry\" variants if your ESC firmware build actually supports EDT."],
  ["SERVO_BLH_AUTO", "BLHeli auto-enable", { range: [0, 1], names: BLHELI_AUTO_NAMES, reboot: true }, "Give every motor output ESC pass-through and telemetry without listing the outputs."],
  ["SERVO_BLH_MASK", "BLHeli pass-thru outputs", { range: [0, 4294967295], names: OUTPUT_BIT_NAMES, bits: true, reboot: true }, "Outputs whose ESCs can be reached by pass-through, besides those found automatically."],
  ["SERVO_BLH_BDMASK", "Bidirectional DShot (bdshot) outputs", { range: [0, 4294967295], names: OUTPUT_BIT_NAMES, bits: true, reboot: true }, "Per-output bitmask of channels running bidirectional DShot (RPM telemetry). Most boards support bdshot on the first 4 outputs only; some support 8. Requires a DShot protocol + BLHeli auto-enable."],
  ["SERVO_BLH_RVMASK", "Reverse motor direction (per output)", { range: [0, 4294967295], names: OUTPUT_BIT_NAMES, bits: true, reboot: true }, "Per-output bitmask: check an output to reverse that motor’s spin direction via DShot (BLHeli/AM32) without swapping wires. Requires SERVO_DSHOT_ESC set to your ESC type (not \"None\"), and a reboot after changing, to take effect."],
  ["SERVO_BLH_POLES", "Motor magnet poles", { range: [1, 127], step: 1, reboot: true }, "Number of motor magnet poles, used to convert ESC eRPM telemetry to real RPM. Most 5”-class motors have 14 poles."],
  ["MOT_PWM_MIN", "Motor PWM Minimum", { range: [0, 2200], step: 1, notes: PWM_ENDPOINT_NOTES }, "PWM sent to the ESCs for zero throttle."],
  ["MOT_PWM_MAX", "Motor PWM Maximum", { range: [0, 2200], step: 1, notes: PWM_ENDPOINT_NOTES }, "PWM sent to the ESCs for full throttle."],
  ["MOT_SPIN_ARM", "Motor Spin Armed", { range: [0, 1], step: 0.01, notes: ["Check that all motors start and keep turning at this value before relying on it."] }, "Share of full thrust at which the motors turn once the vehicle is armed."],
  ["MOT_SPIN_MIN", "Motor Spin Minimum", { range: [0, 1], step: 0.01, notes: ["This should stay above MOT_SPIN_ARM for a clean idle-to-flight transition."] }, "Share of full thrust below which the motors never go in flight."],
  ["MOT_SPIN_MAX", "Motor Spin Maximum", { range: [0, 1], step: 0.01, notes: ["Keep some headroom below 1.0, so that the controller can still correct the attitude at full throttle."] }, "Share of full thrust above which more throttle gives no more lift."],
  ["NTF_LED_TYPES", "Notification LED Drivers", { range: [0, 262143], notes: NOTIFY_LED_NOTES }, "Bitmask of the LED drivers that show the vehicle's state."],
  ["NTF_LED_LEN", "Notification LED Length", { range: [1, 256], step: 1, reboot: true, notes: NOTIFY_LED_NOTES }, "Number of LEDs on an addressable strip."],
  ["NTF_LED_BRIGHT", "Notification LED Brightness", { range: [0, 3], names: LED_BRIGHTNESS_NAMES, notes: NOTIFY_LED_NOTES }, "Brightness of the status LEDs."],
  ["NTF_LED_OVERRIDE", "Notification LED Source", { range: [0, 3], names: LED_OVERRIDE_NAMES, notes: NOTIFY_LED_NOTES }, "What decides the colours of the status LEDs."],
  ["NTF_BUZZ_TYPES", "Notification Buzzer Drivers", { range: [0, 7], notes: NOTIFY_BUZZER_NOTES }, "Bitmask of the buzzer drivers that sound alerts."],
  ["NTF_BUZZ_VOLUME", "Notification Buzzer Volume", { unit: "%", range: [0, 100], step: 1, notes: NOTIFY_BUZZER_NOTES }, "Volume of the buzzer."],
])

// biome-ignore format: one definition a line
export const LOGGING: Definitions = definitions("logging", [
  ["LOG_BACKEND_TYPE", "Log Backend", { range: [0, 4], names: LOG_BACKEND_NAMES, reboot: true, notes: LOG_BACKEND_NOTES }, "Where the onboard log is written."],
  ["LOG_BITMASK", "Log Bitmask", { range: [0, 4294967295], notes: LOG_BITMASK_NOTES }, "Bitmask of the data groups written to the onboard log."],
  ["LOG_FILE_DSRMROT", "Rotate Log on Disarm", { range: [0, 1], names: DISABLED_ENABLED_NAMES, notes: LOG_FILE_NOTES }, "Close the log at disarming, so that each flight gets a file of its own."],
  ["LOG_FILE_MB_FREE", "Minimum Free Space", { unit: "MB", range: [0, 8192], step: 1, notes: LOG_FILE_NOTES }, "Space kept free on the card. Old logs are deleted to make room."],
  ["LOG_REPLAY", "Replay Logging", { range: [0, 1], names: DISABLED_ENABLED_NAMES, notes: LOG_FILE_NOTES }, "Log the sensor data that lets a flight's position estimate be worked out again later."],
  ["LOG_DISARMED", "Log While Disarmed", { range: [0, 3], names: LOG_DISARMED_NAMES, notes: LOG_FILE_NOTES }, "Whether the log also runs while the vehicle is disarmed."],
])

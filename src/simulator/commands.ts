// How the vehicle answers commands, one function each. A command that is not in the table gets no answer, like
// one that never arrived.

import { rounded } from "../basics/numbers"
import type { MavlinkMessage, MessageOf } from "../contracts/messages"
import { MAV_CMD, MAV_RESULT, MAV_SEVERITY, MOTOR_TEST_ORDER } from "../protocol/enumerations"
import { MAVLINK_MESSAGE_IDS as IDS } from "../protocol/messageCatalogue"
import { type AccelerometerPostures, compassCalibration } from "./calibration"
import { notice, type Reply } from "./Reply"
import type { Telemetry } from "./telemetry/Telemetry"

/**
 * Everything a command function may use. It gets the bare parameters and builds its
 * acknowledgement through acknowledge, so it needn't know which command it serves.
 */
export type CommandContext = {
  readonly params: readonly number[]
  readonly acknowledge: (result: number) => MavlinkMessage
  readonly postures: AccelerometerPostures
  readonly telemetry: Telemetry
}

/**
 * The accept(...) entries are called while the module loads, before ACCEPTED below has a value.
 * That works because accept reads it only inside the function it returns, which runs when a
 * command arrives. Reading it earlier would throw.
 */
export const COMMANDS: ReadonlyMap<number, (context: CommandContext) => Reply[]> = new Map([
  [MAV_CMD.SET_MESSAGE_INTERVAL, setMessageInterval],
  [MAV_CMD.REQUEST_MESSAGE, requestMessage],
  [MAV_CMD.DO_MOTOR_TEST, testMotors],
  [MAV_CMD.PREFLIGHT_CALIBRATION, calibrate],
  [MAV_CMD.DO_START_MAG_CAL, calibrateCompass],
  [MAV_CMD.DO_ACCEPT_MAG_CAL, accept(206)],
  [MAV_CMD.DO_CANCEL_MAG_CAL, accept(206)],
  [MAV_CMD.SCRIPTING, controlScripts],
  [MAV_CMD.PREFLIGHT_REBOOT_SHUTDOWN, accept(105, 104, "Autopilot reboot requested.")],
  [MAV_CMD.PREFLIGHT_STORAGE, accept(106, 107, "Parameters reset to defaults.")],
  [MAV_CMD.RUN_PREARM_CHECKS, accept(108)],
])

const { ACCEPTED, DENIED, FAILED } = MAV_RESULT

/**
 * Makes a function for a command that needs no work: an acknowledgement and, if there is a text, a
 * warning after it. textSequence matters only together with a text.
 */
function accept(sequence: number, textSequence = 0, warning?: string) {
  return ({ acknowledge }: CommandContext): Reply[] => {
    const answer: Reply = [sequence, acknowledge(ACCEPTED)]
    return warning ? [answer, [textSequence, notice(warning, MAV_SEVERITY.WARNING)]] : [answer]
  }
}

/** The first sample comes with the answer; the others follow at the vehicle's own pace. */
const SAMPLE_SEQUENCES: ReadonlyMap<number, number> = new Map([
  [IDS.RC_CHANNELS, 91],
  [IDS.SYS_STATUS, 92],
  [IDS.ATTITUDE, 93],
  [IDS.GLOBAL_POSITION_INT, 94],
  [IDS.GPS_RAW_INT, 96],
  [IDS.DISTANCE_SENSOR, 97],
  [IDS.SERVO_OUTPUT_RAW, 98],
  [IDS.SCALED_IMU, 99],
  [IDS.ESC_TELEMETRY_1_TO_4, 98],
])

function setMessageInterval({ params, acknowledge, telemetry }: CommandContext): Reply[] {
  // Parameters travel as floating-point numbers, so an id is rounded before it is compared or
  // looked up.
  const messageId = Math.round(params[0] ?? 0)
  const answer: Reply = [90, acknowledge(ACCEPTED)]
  // Only the sign of the interval counts. A negative one stops the message; 0 and anything above
  // start it, whatever pace was asked for.
  if ((params[1] ?? 0) < 0) {
    telemetry.stop(messageId)
    return [answer]
  }
  telemetry.request(messageId)
  const sequence = SAMPLE_SEQUENCES.get(messageId)
  const sample = telemetry.sample(messageId)
  // The acknowledgement goes out even when there is no sample or no sequence number for the
  // message; the request for it has been made all the same.
  return sequence !== undefined && sample ? [answer, [sequence, sample]] : [answer]
}

/** What every simulated vehicle says about its board and firmware: version 4.6.0, official. */
export const DEMO_AUTOPILOT_VERSION: MessageOf<"AUTOPILOT_VERSION"> = Object.freeze({
  type: "AUTOPILOT_VERSION",
  capabilities: 127n,
  flightSwVersion: 0x040600ff,
  middlewareSwVersion: 0,
  osSwVersion: 0,
  boardVersion: 59 << 16,
  flightCustomVersion: new TextEncoder().encode("abcd1234"),
  middlewareCustomVersion: new Uint8Array(8),
  osCustomVersion: new Uint8Array(8),
  vendorId: 0,
  productId: 0,
  uid: 0x0123456789abcdefn,
})

function requestMessage({ params, acknowledge, telemetry }: CommandContext): Reply[] {
  const messageId = Math.round(params[0] ?? 0)
  // The version is a constant and the same for each vehicle. Anything else comes from the
  // telemetry, and an id without a sample there is answered with FAILED.
  const message = messageId === IDS.AUTOPILOT_VERSION ? DEMO_AUTOPILOT_VERSION : telemetry.sample(messageId)
  if (!message) return [[95, acknowledge(FAILED)]]
  return [
    [95, acknowledge(ACCEPTED)],
    [95, message],
  ]
}

function testMotors({ params, acknowledge }: CommandContext): Reply[] {
  // The second parameter is skipped. Missing ones count as 0, which also means that no motor count
  // is read as one motor.
  const [instance = 0, , throttle = 0, seconds = 0, motors = 0, order = 0] = params
  const count = Math.max(1, Math.round(motors))
  const target = Math.round(instance)
  // A count above 1 hides the single target: 4 gives "4 motors in sequence" and a time for each.
  // With one motor, instance 3 becomes "M3" in board order and "target 3" in any other.
  const which =
    count > 1
      ? `${count} motors in sequence`
      : Math.round(order) === MOTOR_TEST_ORDER.BOARD
        ? `M${target}`
        : `target ${target}`
  const each = count > 1 ? " each" : ""
  const text = `Motor test accepted for ${which} at ${rounded(throttle, 1)}% for ${rounded(seconds, 1)}s${each}.`
  return [
    [94, acknowledge(ACCEPTED)],
    [95, notice(text, MAV_SEVERITY.WARNING)],
  ]
}

function calibrate({ params, acknowledge, postures }: CommandContext): Reply[] {
  // The cases are tried in order and the first match wins, so this one comes before the
  // accelerometers even if both parameters are set.
  if (params[5] === 1)
    return [
      [110, acknowledge(ACCEPTED)],
      [111, notice("CompassMot calibration started.")],
      [112, notice("CompassMot: raise throttle to 50-75%.")],
    ]
  // The fourth parameter begins and ends a radio calibration. An autopilot obeys, and answers that it doesn't.
  if (params.every((value, index) => index === 3 || value === 0))
    return [[121, acknowledge(MAV_RESULT.UNSUPPORTED)]]
  // 1 begins the postures, whose messages carry 102 to 104 and so follow the acknowledgement with
  // 101.
  if (params[4] === 1) return [[101, acknowledge(ACCEPTED)], ...postures.start()]
  // 2 is acknowledged and nothing more. Any other combination gets no answer at all, and the
  // sender has to run into its timeout.
  return params[4] === 2 ? [[120, acknowledge(ACCEPTED)]] : []
}

/**
 * All replies are ready at once: acknowledgement, text, four progress messages with 360 to 363 and
 * the report with 364.
 */
function calibrateCompass({ acknowledge }: CommandContext): Reply[] {
  return [
    [201, acknowledge(ACCEPTED)],
    [202, notice("Compass calibration started. Rotate the vehicle through all axes.")],
    ...compassCalibration(),
  ]
}

function controlScripts({ params, acknowledge }: CommandContext): Reply[] {
  // Only 2 and 3 are accepted, and 3 is the one reported as a restart.
  const order = Math.round(params[0] ?? 0)
  return [
    [106, acknowledge(order === 2 || order === 3 ? ACCEPTED : DENIED)],
    [107, notice(order === 3 ? "Scripting restarted" : "Scripting stopped")],
  ]
}

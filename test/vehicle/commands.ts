// What the scripted vehicle does when it is told to. A test can answer any command in its own way:
//   vehicle.onCommand(400, 2)                          refuses to arm
//   vehicle.onCommand(209, ([motor]) => { ...; return 0 })
import { testMotors } from "./motors"
import type { ScriptedVehicle } from "./ScriptedVehicle"
import { telemetryNow } from "./telemetry"
import { messageName } from "./wire"

/** A MAV_RESULT, or what works it out. Nothing means that no acknowledgement is sent. */
export type CommandAnswer = number | ((params: readonly number[]) => number | undefined)

const ACCEPTED = 0
const UNSUPPORTED = 3
const FAILED = 4

export function serveCommands(vehicle: ScriptedVehicle): Map<number, CommandAnswer> {
  const answers = standardAnswers(vehicle)
  vehicle.on("COMMAND_LONG", ({ command, params }, { sender }) => {
    const answer = answers.get(Number(command)) ?? UNSUPPORTED
    const result = typeof answer === "number" ? answer : answer(params as readonly number[])
    if (result !== undefined) vehicle.acknowledge(Number(command), result, sender)
  })
  return answers
}

function standardAnswers(vehicle: ScriptedVehicle): Map<number, CommandAnswer> {
  const accept = () => ACCEPTED
  return new Map<number, CommandAnswer>([
    [
      176, // DO_SET_MODE
      ([, mode = 0]) => {
        vehicle.mode = mode
        return ACCEPTED
      },
    ],
    [209, testMotors(vehicle)], // DO_MOTOR_TEST
    [241, ([, , , , accelerometer]) => (accelerometer === 1 ? calibrateAccelerometer(vehicle) : ACCEPTED)],
    [
      245, // PREFLIGHT_STORAGE: 2 takes all parameters back to their defaults
      ([action]) => {
        if (action === 2)
          for (const [name, { defaultValue }] of vehicle.parameters) vehicle.setParameter(name, defaultValue)
        return ACCEPTED
      },
    ],
    [
      246, // PREFLIGHT_REBOOT_SHUTDOWN, once the acknowledgement is out
      () => {
        vehicle.later(() => vehicle.reboot(), 100)
        return ACCEPTED
      },
    ],
    [
      400, // COMPONENT_ARM_DISARM
      ([arm]) => {
        const refused = arm === 1 && vehicle.preArmFailures.length > 0
        if (refused) for (const failure of vehicle.preArmFailures) vehicle.text(`Arm: ${failure}`, 2)
        else vehicle.armed = arm === 1
        return refused ? FAILED : ACCEPTED
      },
    ],
    [
      401, // RUN_PREARM_CHECKS
      () => {
        for (const failure of vehicle.preArmFailures) vehicle.text(`PreArm: ${failure}`, 2)
        return ACCEPTED
      },
    ],
    [500, accept], // START_RX_PAIR
    [
      511, // SET_MESSAGE_INTERVAL
      ([id = 0, intervalUs = 0]) => {
        const name = messageName(id)
        if (name === undefined) return FAILED
        vehicle.stream(name, intervalUs / 1000)
        return ACCEPTED
      },
    ],
    [
      512, // REQUEST_MESSAGE
      ([id = 0]) => {
        const name = messageName(id)
        const fields =
          name === "AUTOPILOT_VERSION" ? vehicle.autopilotVersion : telemetryNow(vehicle, name ?? "")
        if (name === undefined || !fields) return FAILED
        vehicle.say(name, fields)
        return ACCEPTED
      },
    ],
    [
      520, // REQUEST_AUTOPILOT_CAPABILITIES
      () => {
        vehicle.say("AUTOPILOT_VERSION", vehicle.autopilotVersion)
        return ACCEPTED
      },
    ],
    [32000, accept], // CAN_FORWARD
    [42424, () => calibrateCompass(vehicle)],
    [42425, accept], // DO_ACCEPT_MAG_CAL
    [42426, accept], // DO_CANCEL_MAG_CAL
    [
      42428, // DO_SEND_BANNER
      () => {
        for (const line of vehicle.banner) vehicle.text(line)
        return ACCEPTED
      },
    ],
    [42650, accept], // FLASH_BOOTLOADER
    [42701, accept], // SCRIPTING
  ])
}

const ACCELCAL_VEHICLE_POS = 42429
const POSTURES = 6
const POSTURES_DONE = 16777215

/** Asks for one posture after the other; any acknowledgement from the ground says that it is taken. */
function calibrateAccelerometer(vehicle: ScriptedVehicle): number {
  let posture = 0
  const askForNext = () => {
    posture++
    const asked = posture > POSTURES ? POSTURES_DONE : posture
    vehicle.say("COMMAND_LONG", { command: ACCELCAL_VEHICLE_POS, params: [asked, 0, 0, 0, 0, 0, 0] })
    if (posture > POSTURES) vehicle.on("COMMAND_ACK", () => {})
  }
  vehicle.on("COMMAND_ACK", askForNext)
  vehicle.later(askForNext, 10)
  return ACCEPTED
}

const MAG_CAL_RUNNING = 2
const MAG_CAL_SUCCESS = 4

/** One compass, which takes a second. */
function calibrateCompass(vehicle: ScriptedVehicle): number {
  for (let percent = 0; percent <= 100; percent += 10)
    vehicle.later(
      () =>
        vehicle.say("MAG_CAL_PROGRESS", {
          cal_mask: 1,
          cal_status: MAG_CAL_RUNNING,
          completion_pct: percent,
          completion_mask: new Uint8Array(10).fill(255, 0, percent / 10),
        }),
      10 + percent * 10,
    )
  const report = {
    cal_mask: 1,
    cal_status: MAG_CAL_SUCCESS,
    fitness: 6.5,
    ofs: [12, -34, 56],
    diag: [1, 1, 1],
  }
  vehicle.later(() => vehicle.say("MAG_CAL_REPORT", report), 1100)
  return ACCEPTED
}

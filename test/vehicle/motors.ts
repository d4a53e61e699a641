// The scripted vehicle's motor test, as a real copter runs it. It calls itself armed from the first command on. A motor
// that was started keeps turning until the time of the last command is over, and then all stop together.
import type { ScriptedVehicle } from "./ScriptedVehicle"

/** Of a quad, by FRAME_TYPE: the motor at each place of the test order, which runs clockwise from the nose. */
const QUAD_MOTORS: Readonly<Record<number, readonly number[]>> = { 0: [3, 1, 4, 2], 1: [1, 4, 2, 3] }
const FUNCTION_OF_MOTOR_1 = 33
const ACCEPTED = 0

/** The answer to DO_MOTOR_TEST. `armedLongerMs` is for a copter that is slow to disarm. */
export function testMotors(
  vehicle: ScriptedVehicle,
  armedLongerMs = 0,
): (params: readonly number[]) => number {
  let ending = { cancel: () => {} }
  let atRest: ScriptedVehicle["telemetry"][string] | undefined
  const value = (name: string) => vehicle.parameters.get(name)?.value

  const drive = (place: number, percent: number) => {
    const outputs = vehicle.telemetry.SERVO_OUTPUT_RAW
    if (!outputs) return
    atRest ??= outputs
    const motor = QUAD_MOTORS[value("FRAME_TYPE") ?? 1]?.[place - 1] ?? place
    const servos = (outputs.servos as readonly number[]).map((pwm, index) =>
      value(`SERVO${index + 1}_FUNCTION`) === FUNCTION_OF_MOTOR_1 + motor - 1 ? 1000 + percent * 10 : pwm,
    )
    vehicle.telemetry.SERVO_OUTPUT_RAW = { ...outputs, servos }
  }
  const end = () => {
    if (atRest) vehicle.telemetry.SERVO_OUTPUT_RAW = atRest
    atRest = undefined
    ending = vehicle.later(() => {
      vehicle.armed = false
    }, armedLongerMs)
  }

  return ([place = 0, , percent = 0, seconds = 0]) => {
    vehicle.armed = true
    drive(place, percent)
    ending.cancel()
    ending = vehicle.later(end, seconds * 1000)
    return ACCEPTED
  }
}

/** "place:percent" of every start and stop that the vehicle has heard, oldest first. */
export const motorCommandsHeard = (vehicle: ScriptedVehicle): string[] =>
  vehicle
    .heard("COMMAND_LONG")
    .filter(({ command }) => command === 209)
    .map(({ params }) => params as readonly number[])
    .map(([place, , percent]) => `${place}:${percent}`)

/** A quad X with motors 1 to 4 on outputs 1 to 4. */
export function quadParameters(outputs = 8): Record<string, number> {
  const servos = Array.from({ length: outputs }, (_, index) =>
    Object.entries({
      FUNCTION: index < 4 ? FUNCTION_OF_MOTOR_1 + index : 0,
      MIN: 1100,
      TRIM: 1500,
      MAX: 1900,
      REVERSED: 0,
    }).map(([suffix, value]) => [`SERVO${index + 1}_${suffix}`, value] as const),
  )
  return {
    ...{ FRAME_CLASS: 1, FRAME_TYPE: 1, MOT_PWM_TYPE: 0, MOT_PWM_MIN: 1000, MOT_PWM_MAX: 2000 },
    ...{ MOT_SPIN_ARM: 0.1, MOT_SPIN_MIN: 0.15, MOT_SPIN_MAX: 0.95 },
    ...{ SERVO_DSHOT_ESC: 0, SERVO_BLH_RVMASK: 0, SERVO_BLH_3DMASK: 0, SERVO_BLH_BDMASK: 0 },
    ...Object.fromEntries(servos.flat()),
  }
}

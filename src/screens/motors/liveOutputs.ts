// What each motor does right now: the pulse that it is sent, and what its ESC reports.
import { hasBit } from "../../basics/bits"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { isLinkUp } from "../../editing/guards"
import { liveOutputLevel } from "../../runtime/outputs/liveOutputLevel"
import { type MotorOutput, type MotorSetup, readMotorSetup } from "./motorSetup"

/**
 * Joins a snapshot of the vehicle with its motor setup into one entry per output: pulse, percent
 * and ESC readings. It keeps nothing between calls. `readLiveMotors` makes one test of age from
 * the given time and uses it for pulses and telemetry alike. Old pulses are dropped, while old
 * telemetry is marked as not fresh.
 */
export type MotorTelemetryReading = {
  readonly fresh: boolean
  readonly rpm?: number
  /** °C */
  readonly temperature?: number | undefined
  readonly voltage?: number | undefined
  readonly current?: number | undefined
  readonly power?: number | undefined
}

export type MotorOutputStatus = MotorOutput & {
  readonly pwm: number | undefined
  /** 0 to 100. */
  readonly percent: number | undefined
  readonly telemetry: MotorTelemetryReading | undefined
}

export type LiveMotors = {
  readonly outputs: readonly MotorOutputStatus[]
  /** Of every output, the first at 0. Empty while the vehicle doesn't report them. */
  readonly pwm: readonly (number | undefined)[]
}

type IsFresh = (seenMs: number | undefined) => boolean

const FRESH_FOR_MS = 2000
/** With these protocols each output has a range of its own. */
const PWM_RANGE_AND_ANGLE = [8, 9]

export function readLiveMotors(vehicle: RuntimeSnapshot | undefined, nowMs: number): LiveMotors {
  if (!vehicle) return { outputs: [], pwm: [] }
  const setup = readMotorSetup(vehicle)
  // Needs a link, a time that isn't in the future and an age below the limit: 1999 ms is fresh,
  // 2000 ms isn't.
  const isFresh: IsFresh = seenMs =>
    isLinkUp(vehicle) && seenMs !== undefined && seenMs <= nowMs && nowMs - seenMs < FRESH_FOR_MS
  const { servoOutputs } = vehicle.liveVerification
  const pulses = isFresh(servoOutputs.lastSeenAtMs) ? servoOutputs.pwm : []
  const outputs = setup.outputs.map(output => {
    const channel = output.channelNumber
    // Channels count from 1, the list from 0. Without fresh pulses the list is empty and this is
    // undefined.
    const pwm = pulses[channel - 1]
    const telemetry = telemetryOf(vehicle, setup, channel, isFresh)
    return { ...output, pwm, percent: percentOf(setup, channel, pwm), telemetry }
  })
  return { outputs, pwm: pulses }
}

function percentOf({ value }: MotorSetup, output: number, pwm: number | undefined): number | undefined {
  // With protocol 8, output 3 is measured against SERVO3_MIN and SERVO3_MAX; with others, or when
  // the protocol is unknown, against MOT_PWM_MIN and MOT_PWM_MAX.
  const range = PWM_RANGE_AND_ANGLE.includes(value("MOT_PWM_TYPE") ?? 0) ? `SERVO${output}` : "MOT_PWM"
  // `||` rather than `??`: a limit of 0 is handed on as missing, just like one that is unknown.
  const [min, max] = [value(`${range}_MIN`) || undefined, value(`${range}_MAX`) || undefined]
  const { undriven, fraction } = liveOutputLevel({ pwm, min, max })
  // An unknown fraction stays undefined and 0 stays 0; 0.25 becomes 25.
  return undriven ? 0 : fraction && fraction * 100
}

function telemetryOf(
  { liveVerification, canBus }: RuntimeSnapshot,
  setup: MotorSetup,
  output: number,
  isFresh: IsFresh,
): MotorTelemetryReading | undefined {
  const esc = liveVerification.escTelemetry.escs.find(({ escNumber }) => escNumber === output)
  // Fresh direct telemetry wins. Only without it is the CAN bus searched.
  if (esc && isFresh(esc.lastSeenAtMs))
    return withPower({
      fresh: true,
      rpm: esc.rpm,
      temperature: esc.temperatureC,
      voltage: esc.voltageV,
      current: esc.currentA,
    })
  const [onBus, ...rivals] = canBus.escTelemetry.filter(({ escIndex }) =>
    drivesCanEsc(setup, output, escIndex),
  )
  // When several ESCs on the bus match one output, it can't be told whose values are right, so
  // none are shown. What remains is the mark that direct telemetry has gone old, if there ever was
  // any.
  if (!onBus || rivals.length > 0) return esc && { fresh: false }
  const { rpm, temperatureC: temperature, voltage, current } = onBus
  return withPower({ fresh: isFresh(onBus.lastSeenAtMs), rpm, temperature, voltage, current })
}

/**
 * Both must fit: the output's bit in the mask of a bus, and the index shifted by that bus's
 * offset. With an offset of 4, index 0 belongs to output 5, whose bit is 4. A bus with either
 * parameter unknown never matches.
 */
function drivesCanEsc({ value }: MotorSetup, output: number, escIndex: number): boolean {
  return [1, 2].some(bus => {
    const [mask, offset] = [value(`CAN_D${bus}_UC_ESC_BM`), value(`CAN_D${bus}_UC_ESC_OF`)]
    return (
      mask !== undefined &&
      offset !== undefined &&
      hasBit(mask, output - 1) &&
      escIndex + offset + 1 === output
    )
  })
}

function withPower(reading: MotorTelemetryReading): MotorTelemetryReading {
  const { voltage, current } = reading
  // Only a missing value leaves the power out; a current of 0 gives a power of 0. At 16 V and 5 A
  // it is 80 W.
  return voltage === undefined || current === undefined ? reading : { ...reading, power: voltage * current }
}

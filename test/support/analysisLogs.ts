// Flights with a known truth, for the analyses of filters, control loops and compasses. Like a real log, each
// begins long after power-up, so that an analysis which mixes up the two clocks finds nothing.
import { lookupEarthField } from "../../src/logreview/engine/compass/earthField"
import { rotateEarthToBody, type Vector } from "../../src/logreview/engine/vectors"
import { LogBuilder } from "./LogBuilder"

type Parameters = Readonly<Record<string, number | undefined>>

export const LOG_START_S = 1000
export const logMicros = (seconds: number): number => Math.round((LOG_START_S + seconds) * 1e6)

/** A parameter without a value is not logged. */
export function beginLog(parameters: Parameters = {}, banner = "ArduCopter V4.6.3 (3fc7011a)"): LogBuilder {
  const log = new LogBuilder()
    .define(20, "MSG", "QZ", "TimeUS,Message")
    .define(21, "PARM", "QNf", "TimeUS,Name,Value")
    .add("MSG", logMicros(0), banner)
  for (const [name, value] of Object.entries(parameters))
    if (value !== undefined) log.add("PARM", logMicros(0), name, value)
  return log
}

/** The same numbers from -0.5 to 0.5 in every run. */
function hiss(): () => number {
  let state = 1
  return () => {
    state = (state * 48271) % 2147483647
    return state / 2147483647 - 0.5
  }
}

/** A quadcopter whose first notch follows its ESCs. */
export const NOTCH_PARAMETERS = {
  INS_GYRO_FILTER: 80,
  INS_HNTCH_ENABLE: 1,
  INS_HNTCH_FREQ: 80,
  INS_HNTCH_BW: 20,
  INS_HNTCH_ATT: 40,
  INS_HNTCH_HMNCS: 3,
  INS_HNTCH_OPTS: 0,
  INS_HNTCH_FM_RAT: 1,
  INS_HNTCH_MODE: 3,
  INS_HNTCH_REF: 1,
  INS_HNTC2_ENABLE: 0,
  SERVO1_FUNCTION: 33,
  SERVO2_FUNCTION: 34,
  SERVO3_FUNCTION: 35,
  SERVO4_FUNCTION: 36,
}

export type Shaking = {
  readonly seconds?: number
  readonly parameters?: Parameters
  /** How strong the second harmonic is. */
  readonly overtone?: number
  /** By how many Hz the speed that the ESCs report wanders. */
  readonly drift?: number
}

/** Motors at 132 Hz, and a gyro at 1 kHz whose "filters" do nothing but take 3 ms. */
export function shakenFlight({
  seconds = 10,
  parameters,
  overtone = 0.3,
  drift = 0,
}: Shaking = {}): LogBuilder {
  const log = beginLog({ INS_RAW_LOG_OPT: 8, INS_GYR_ID: 2753028, ...NOTCH_PARAMETERS, ...parameters })
    .define(1, "GYR", "QBQfff", "TimeUS,I,SampleUS,GyrX,GyrY,GyrZ")
    .define(2, "ESC", "QBf", "TimeUS,Instance,RPM")
    .define(3, "VER", "QB", "TimeUS,FV")
    .add("VER", logMicros(0), 2)
  const noise = hiss()
  const rates: number[] = []
  for (let millis = 0; millis <= seconds * 1000; millis++) {
    const time = logMicros(millis / 1000)
    const turn = (2 * Math.PI * 132 * millis) / 1000
    rates.push(Math.sin(turn) + overtone * Math.sin(2 * turn) + 0.2 * noise())
    for (const [instance, rate = 0] of [rates[millis], rates[millis - 3]].entries())
      log.add("GYR", time, instance, time, rate, rate, rate)
    if (millis % 10 === 0)
      for (const motor of [0, 1, 2, 3])
        log.add("ESC", time, motor, 60 * (132 + drift * Math.sin(millis / 900 + motor)))
  }
  return log
}

export type Steering = {
  readonly seconds?: number
  /** The share of its error that the loop makes good in each round; 1 follows at once. */
  readonly agility?: number
  /** In rounds. */
  readonly lag?: number
  readonly flags?: number
  /** This round comes half a period late. */
  readonly lateRound?: number
  /** Only one round of so many is logged. */
  readonly logEvery?: number
  readonly banner?: string
  readonly throttle?: number
}

/** A roll loop at 400 Hz whose target steps once a second, to 1 rad/s in either direction and back. */
export function steeredFlight(steering: Steering = {}): LogBuilder {
  const {
    seconds = 10,
    agility = 1,
    lag = 0,
    flags = 0,
    lateRound,
    logEvery = 1,
    banner,
    throttle = 0.62,
  } = steering
  const log = beginLog({}, banner)
    .define(1, "PIDR", "QffffffB", "TimeUS,Tar,Act,Err,P,I,D,Flags")
    .define(2, "CTUN", "Qf", "TimeUS,ThO")
  const targetAt = (round: number) => [0, 1, 0, -1][Math.floor((round + 130) / 400) % 4] ?? 0
  let actual = 0
  for (let round = 0; round <= seconds * 400; round++) {
    const time = logMicros((round + (round === lateRound ? 0.5 : 0)) / 400)
    actual += agility * (targetAt(round - lag) - actual)
    const error = targetAt(round) - actual
    if (round % logEvery === 0) log.add("PIDR", time, targetAt(round), actual, error, error / 7, 0, 0, flags)
    if (round % 40 === 0) log.add("CTUN", time, throttle)
  }
  return log
}

export type Turning = {
  /** What the compass reads before any calibration, for the true field and the current. */
  readonly measure?: (field: Vector, amperes: number) => Vector
  readonly parameters?: Parameters
  /** How far the vehicle turns and tilts; 0 hovers. */
  readonly boldness?: number
}

const NEUTRAL_COMPASS = {
  COMPASS_SCALE: 0,
  ...Object.fromEntries(
    ["DIA", "ODI"].flatMap(kind => [..."XYZ"].map(axis => [`COMPASS_${kind}_${axis}`, 0])),
  ),
}

/** A minute of turns with a compass that flies with the offsets 5, 13, -18 and its logged scale. */
export function turningFlight({
  measure = field => field,
  parameters,
  boldness = 1,
}: Turning = {}): LogBuilder {
  const log = beginLog({ ...NEUTRAL_COMPASS, ...parameters })
    .define(1, "MAG", "QBfffffffffB", "TimeUS,I,MagX,MagY,MagZ,OfsX,OfsY,OfsZ,MOX,MOY,MOZ,Health")
    .define(2, "ATT", "Qfff", "TimeUS,Roll,Pitch,Yaw")
    .define(3, "GPS", "QBLL", "TimeUS,Status,Lat,Lng")
    .define(4, "BAT", "QBf", "TimeUS,Inst,Curr")
    .add("GPS", logMicros(0), 3, 45e7, 5e7)
  const earth = lookupEarthField(45, 5)
  const offsets = [5, 13, -18]
  for (let tenth = 0; tenth <= 600; tenth++) {
    const time = logMicros(tenth / 10)
    const angles = [40 * Math.sin(tenth / 17), 40 * Math.sin(tenth / 29), (tenth * 3) % 360]
    const [roll = 0, pitch = 0, yaw = 0] = angles.map(angle => angle * boldness)
    const amperes = 15 + 10 * Math.sin(tenth / 7)
    const raw = measure(rotateEarthToBody(earth, roll, pitch, yaw), amperes)
    const logged = raw.map((part, axis) => (part + (offsets[axis] ?? 0)) * (parameters?.COMPASS_SCALE || 1))
    log.add("ATT", time, roll, pitch, yaw)
    log.add("BAT", time, 0, amperes).add("BAT", time, 1, amperes / 10)
    log.add("MAG", time, 0, ...logged, ...offsets, 0, 0, 0, 1)
  }
  return log
}

// Pairs what a compass measured with what it should have measured: the earth's field, turned by the logged
// attitude. Compass, attitude and motor records are walked side by side, once.
import { shortestTurn } from "../../../basics/numbers"
import type { MagFitMotor } from "../../../contracts/logAnalyses"
import type { LogView } from "../LogView"
import { logsThrottleInPercent } from "../logEvents"
import type { RecordList } from "../RecordList"
import { recordTimes } from "../times"
import { rotateEarthToBody, type Vector } from "../vectors"
import { solveLinearSystem } from "./leastSquares"
import { type LoggedCalibration, toVector } from "./loggedCalibration"

/** Fields are in mG, in the vehicle's own frame. */
export type CompassSample = {
  /** On the log's own clock. */
  readonly time: number
  /** Without any calibration. */
  readonly raw: Vector
  readonly expected: Vector
  readonly logged: Vector
  /** The logged motor compensation, unless a new one is fitted. */
  readonly kept: Vector
  /** What a new one grows with: the current in A, or the throttle from 0 to 1. */
  readonly drive: number
}

export type Alignment = {
  readonly attitude: string
  readonly motor: MagFitMotor
  readonly calibration: LoggedCalibration
  readonly earth: Vector
}

const ATTITUDE_REACH_S = 0.2
const MOTOR_REACH_S = 0.5

/** A record that is unhealthy, incomplete or without partners gives no sample. */
export function alignSamples(
  view: LogView,
  records: RecordList,
  alignment: Alignment,
): readonly CompassSample[] {
  const { motor, calibration, earth } = alignment
  const attitudeAt = followAttitude(view.rows(alignment.attitude))
  const driveAt = followDrive(view, motor)
  const loggedAt = vectorReader(records, "MagX", "MagY", "MagZ")
  const offsetsAt = vectorReader(records, "OfsX", "OfsY", "OfsZ")
  const compensationAt = vectorReader(records, "MOX", "MOY", "MOZ")
  const health = records.column("Health")
  return Array.from(recordTimes(records)).flatMap((time, index) => {
    const [logged, offsets, compensation] = [loggedAt(index), offsetsAt(index), compensationAt(index)]
    if (Number.isNaN(time) || !logged || !offsets || !compensation || health[index] === 0) return []
    const attitude = attitudeAt(time)
    const drive = attitude ? driveAt(time) : Number.NaN
    if (!attitude || Number.isNaN(drive)) return []
    const scaled = solveLinearSystem(calibration.matrix, difference(logged, compensation))
    const raw = difference(toVector(scaled.map(value => value / calibration.scale)), offsets)
    const kept: Vector = motor === "keep" ? compensation : [0, 0, 0]
    return [{ time, raw, expected: rotateEarthToBody(earth, ...attitude), logged, kept, drive }]
  })
}

export function difference(one: Vector, other: Vector): Vector {
  return [one[0] - other[0], one[1] - other[1], one[2] - other[2]]
}

/** Roll, pitch and yaw between two records. The times asked for must not go back. */
function followAttitude(records: RecordList): (time: number) => Vector | undefined {
  const times = recordTimes(records)
  const timeOf = (index: number | undefined) => times[index ?? -1] ?? Number.NaN
  const inOrder = [...times.keys()]
    .filter(index => !Number.isNaN(timeOf(index)))
    .sort((one, other) => timeOf(one) - timeOf(other))
  const anglesAt = vectorReader(records, "Roll", "Pitch", "Yaw")
  let position = 0
  return time => {
    while (timeOf(inOrder[position + 1]) <= time) position++
    const before = inOrder[position] ?? -1
    const after = inOrder[position + 1] ?? before
    const [from, to] = [anglesAt(before), anglesAt(after)]
    const near = [before, after].every(index => Math.abs(timeOf(index) - time) <= ATTITUDE_REACH_S)
    if (!near || !from || !to) return undefined
    const span = timeOf(after) - timeOf(before)
    const share = span ? (time - timeOf(before)) / span : 0
    return toVector(from.map((angle, axis) => angle + shortestTurn((to[axis] as number) - angle) * share))
  }
}

/** NaN where no record is near. The times asked for must not go back. */
function followDrive(view: LogView, motor: MagFitMotor): (time: number) => number {
  if (motor === "keep") return () => 0
  const records = motor === "current" ? view.rows("BAT", {}, 0) : view.rows("CTUN")
  const values = records.column(motor === "current" ? "Curr" : "ThO")
  const whole = motor === "throttle" && logsThrottleInPercent(view.document.events) ? 100 : 1
  const times = recordTimes(records)
  let position = 0
  return time => {
    while ((times[position + 1] ?? Number.NaN) <= time) position++
    const near = Math.abs((times[position] ?? Number.NaN) - time) <= MOTOR_REACH_S
    return near ? (values[position] as number) / whole : Number.NaN
  }
}

/** Gives nothing for a record that lacks one of the three. */
function vectorReader(
  records: RecordList,
  ...fields: readonly string[]
): (index: number) => Vector | undefined {
  const columns = fields.map(field => records.column(field))
  return index => {
    const values = columns.map(column => column[index] ?? Number.NaN)
    return values.some(Number.isNaN) ? undefined : toVector(values)
  }
}

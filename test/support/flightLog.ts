// Flight logs for tests and measurements: a short flight with the usual mix of messages, and long ones made by
// flying the same again and again.
import { parseDataFlashBinary } from "../../src/logreview/engine/parseDataFlashBinary"
import { type FieldValue, LogBuilder } from "./LogBuilder"

type MessageRow = readonly [
  type: number,
  name: string,
  format: string,
  columns: string,
  perSecond: number,
  instances: number,
]

/** In about the shares of a real flight with raw gyro logging. */
const MIX: readonly MessageRow[] = [
  [1, "GYR", "QBQfff", "TimeUS,I,SampleUS,GyrX,GyrY,GyrZ", 1000, 2],
  [2, "ESC", "QBffffcfcf", "TimeUS,Instance,RPM,RawRPM,Volt,Curr,Temp,CTot,MotTemp,Err", 100, 4],
  [3, "RATE", "Qffffffffffff", "TimeUS,RDes,R,ROut,PDes,P,POut,YDes,Y,YOut,ADes,A,AOut", 400, 1],
  [4, "IMU", "QBffffffIIfBBHH", "TimeUS,I,GyrX,GyrY,GyrZ,AccX,AccY,AccZ,EG,EA,T,GH,AH,GHz,AHz", 25, 2],
  [5, "XKF1", "QBccCfffffffccce", "TimeUS,C,Roll,Pitch,Yaw,VN,VE,VD,dPD,PN,PE,PD,GX,GY,GZ,OH", 10, 2],
  [6, "BARO", "QBffcf", "TimeUS,I,Alt,Press,Temp,CRt", 10, 2],
  [7, "ATT", "QccccCCB", "TimeUS,DesRoll,Roll,DesPitch,Pitch,DesYaw,Yaw,AEKF", 10, 1],
]

/** Motors at 132 Hz and twice that, before the filters (gyro 0) and hardly any of it after them (gyro 1). */
export const MOTOR_HZ = 132

export function shortFlight(seconds: number): Uint8Array<ArrayBuffer> {
  const log = new LogBuilder()
  for (const [type, name, format, columns] of MIX) log.define(type, name, format, columns)
  log.define(20, "MSG", "QZ", "TimeUS,Message").define(21, "PARM", "QNff", "TimeUS,Name,Value,Default")
  log.add("MSG", 0, "ArduCopter V4.6.3 (3fc7011a)")
  for (const [name, value] of [
    ["INS_RAW_LOG_OPT", 8],
    ["INS_GYR_ID", 2753028],
  ] as const)
    log.add("PARM", 0, name, value, 0)
  for (let millis = 0; millis < seconds * 1000; millis++)
    for (const [, name, format, , perSecond, instances] of MIX) {
      if (millis % (1000 / perSecond)) continue
      for (let instance = 0; instance < instances; instance++)
        log.add(name, millis * 1000, ...values(name, format, instance, millis))
    }
  return log.build()
}

function values(name: string, format: string, instance: number, millis: number): readonly FieldValue[] {
  const turn = 2 * Math.PI * MOTOR_HZ * (millis / 1000)
  const shake = (Math.sin(turn) + 0.5 * Math.sin(2 * turn)) * (instance ? 0.01 : 1)
  if (name === "GYR") return [instance, millis * 1000, shake, shake / 2, shake / 4]
  const rest = Array.from(format.slice(1), (_, index) => (millis + index) % 100)
  return format[1] === "B" ? [instance, ...rest.slice(1)] : rest
}

/** The same records again and again, each time later, until the log has the size. */
export function repeatedFlight(flight: Uint8Array, size: number): Uint8Array<ArrayBuffer> {
  const { span, formats } = parseDataFlashBinary(flight)
  const timeFields = new Map<number, { readonly length: number; readonly places: readonly number[] }>(
    [...formats.values()].map(({ type, format, columns, length }) => {
      // Only leading fields, which is where they stand in every log.
      const second = format.startsWith("QBQ") && columns[2] === "SampleUS" ? [12] : []
      return [type, { length, places: columns[0] === "TimeUS" ? [3, ...second] : [] }]
    }),
  )
  timeFields.set(128, { length: 89, places: [] })
  const long = new Uint8Array(size)
  const view = new DataView(long.buffer)
  const periodUs = BigInt(Math.ceil(((span?.end ?? 1) - (span?.start ?? 0)) * 1e6) + 1000)
  let at = 0
  for (let round = 0n; at < size; round++) {
    const start = at
    long.set(flight.subarray(0, size - at), at)
    while (at - start < flight.length && at + 128 < size) {
      const kind = timeFields.get(long[at + 2] ?? 0)
      if (!kind || long[at] !== 0xa3) throw new Error(`The flight to repeat is damaged at byte ${at - start}`)
      for (const place of kind.places)
        view.setBigUint64(at + place, view.getBigUint64(at + place, true) + round * periodUs, true)
      at += kind.length
    }
    if (at + 128 >= size) break
  }
  return long
}

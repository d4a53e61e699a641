// The scripted vehicle's onboard logs, over the log messages. (As files they would stand in vehicle.files.)
import type { ScriptedVehicle } from "./ScriptedVehicle"

export type VehicleLog = {
  readonly id: number
  readonly bytes: Uint8Array
  /** Seconds since 1970, 0 when the vehicle had no clock. */
  readonly timeUtc?: number
}

const BYTES_PER_PACKET = 90
const PACKETS_PER_BEAT = 20
const BEAT_MS = 10

export function serveLogs(vehicle: ScriptedVehicle): void {
  let sending = { cancel: () => {} }

  vehicle.on("LOG_REQUEST_LIST", ({ start, end }) => {
    const { logs } = vehicle
    const last = { num_logs: logs.length, last_log_num: logs.at(-1)?.id ?? 0 }
    if (logs.length === 0) vehicle.say("LOG_ENTRY", last)
    for (const { id, bytes, timeUtc = 0 } of logs)
      if (id >= Number(start) && id <= Number(end))
        vehicle.say("LOG_ENTRY", { ...last, id, size: bytes.length, time_utc: timeUtc })
  })

  vehicle.on("LOG_REQUEST_DATA", ({ id, ofs, count }) => {
    sending.cancel()
    const log = vehicle.logs.find(one => one.id === id)
    if (!log) return
    const end = Math.min(log.bytes.length, Number(ofs) + Number(count))
    let next = Number(ofs)
    const sayMore = () => {
      for (let packet = 0; packet < PACKETS_PER_BEAT && next < end; packet++) {
        const data = log.bytes.slice(next, Math.min(end, next + BYTES_PER_PACKET))
        vehicle.say("LOG_DATA", { id: log.id, ofs: next, count: data.length, data })
        next += data.length
      }
      if (next < end) sending = vehicle.later(sayMore, BEAT_MS)
    }
    sayMore()
  })

  vehicle.on("LOG_REQUEST_END", () => sending.cancel())

  vehicle.on("LOG_ERASE", () => {
    sending.cancel()
    vehicle.logs = []
  })
}

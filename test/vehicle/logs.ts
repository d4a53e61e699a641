// The scripted vehicle's onboard logs, over the log messages. (As files they would stand in vehicle.files.)
// As a real one, it sends no packet to mark a log's end, ignores every request while it streams, and answers
// none while it is armed.
import type { ScriptedVehicle } from "./ScriptedVehicle"

export type VehicleLog = {
  readonly id: number
  /** None for a number that is missing on the card. */
  readonly bytes: Uint8Array
  /** Seconds since 1970, 0 when the vehicle had no clock. */
  readonly timeUtc?: number
  /** Still being written: the list gives the present as its time, until somebody asks for any of it. */
  readonly open?: boolean
}

const BYTES_PER_PACKET = 90
const BEAT_MS = 10
/** So long after it was asked for a missing log, it can read no other either. */
const UNREADABLE_MS = 5000
/** So long after an erase, the list still names the logs. */
const ERASE_MS = 5000
const LOG_DIRECTORY = "/APM/LOGS"

export function serveLogs(vehicle: ScriptedVehicle): void {
  let streaming: { readonly cancel: () => void } | undefined
  let unreadableUntilMs = 0
  const nowMs = vehicle.clock.nowMs
  const stop = () => {
    streaming?.cancel()
    streaming = undefined
  }
  vehicle.onReboot(stop)

  vehicle.on("LOG_REQUEST_LIST", ({ start, end }) => {
    if (streaming || vehicle.armed) return
    const { logs } = vehicle
    const last = { num_logs: logs.length, last_log_num: logs.at(-1)?.id ?? 0 }
    if (logs.length === 0) vehicle.say("LOG_ENTRY", last)
    for (const { id, bytes, timeUtc = 0, open } of logs) {
      const time_utc = open ? Math.floor(nowMs() / 1000) : timeUtc
      if (id >= Number(start) && id <= Number(end))
        vehicle.say("LOG_ENTRY", { ...last, id, size: bytes.length, time_utc })
    }
  })

  vehicle.on("LOG_REQUEST_DATA", ({ id, ofs, count }) => {
    const log = vehicle.logs.find(one => one.id === id)
    if (streaming || vehicle.armed || !log) return
    vehicle.logs = vehicle.logs.map(one => ({ ...one, open: false }))
    if (log.bytes.length === 0) unreadableUntilMs = nowMs() + UNREADABLE_MS
    const end = Math.min(log.bytes.length, Number(ofs) + Number(count))
    let next = Number(ofs)
    if (next >= end || nowMs() < unreadableUntilMs) {
      vehicle.say("LOG_DATA", { id: log.id, ofs: next, count: 0 })
      return
    }
    const sayMore = () => {
      for (let packet = 0; packet < vehicle.logPacketsPerBeat && next < end; packet++) {
        const data = log.bytes.slice(next, Math.min(end, next + BYTES_PER_PACKET))
        vehicle.say("LOG_DATA", { id: log.id, ofs: next, count: data.length, data })
        next += data.length
      }
      streaming = next < end ? vehicle.later(sayMore, BEAT_MS) : undefined
    }
    if (vehicle.logHeldMs > 0) streaming = vehicle.later(sayMore, vehicle.logHeldMs)
    else sayMore()
  })

  vehicle.on("LOG_REQUEST_END", stop)

  vehicle.on("LOG_ERASE", () => {
    if (vehicle.armed) return
    stop()
    vehicle.directories.add(LOG_DIRECTORY)
    for (const path of vehicle.files.keys())
      if (path.startsWith(`${LOG_DIRECTORY}/`)) vehicle.files.delete(path)
    vehicle.logs = vehicle.logs.map(({ id }) => ({ id, bytes: new Uint8Array() }))
    vehicle.later(() => {
      vehicle.logs = []
    }, ERASE_MS)
  })
}

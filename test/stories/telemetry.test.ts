// A link gets weak and good again, while pages, a log, a CAN bus and restarts want their part of it.
import { expect } from "vitest"
import { MAVLINK_MESSAGE_IDS, type MavlinkMessageName } from "../../src/protocol/messageCatalogue"
import { intervalsNeededBy, USUAL_INTERVALS } from "../../src/runtime/connection/liveTelemetryStreams"
import { linkVehicle } from "../support/meetVehicle"
import { serveCanBus } from "../vehicle/canBus"
import { playStories } from "./playStories"

/**
 * Puts a link through seven random steps under changing loss, then makes it good, shows one page
 * and ends the CAN forwarding and the log download. After a minute it counts for ten seconds how
 * often each message comes. What is due follows from the usual intervals, from those the page
 * needs and from whether the vehicle is armed; no stream may fall short of it.
 */
const PAGES = ["overview", "calibration", "receiver", "can"] as const
const PARAMETERS = Object.fromEntries(Array.from({ length: 300 }, (_, at) => [`PARAM_${at}`, at]))
const LOG = new Uint8Array(60_000).fill(7)
const MEASURED_MS = 10_000
/** The last step up may cost answers, so a flight does without it. */
const SHORTEST_IN_FLIGHT_US = 100_000

playStories(
  "a minute after a weak link got good again, every stream comes as often as it should",
  40,
  async story => {
    const { clock, random, pick, tell } = story
    // The older one answers without a name.
    const version = pick([[4, 7, 0, 255] as const, [4, 1, 5, 255] as const])
    const latencyMs = pick([5, 60, 300])
    const options = { version, latencyMs, parameters: PARAMETERS, logs: [{ id: 1, bytes: LOG }] }
    const { vehicle, runtime } = await linkVehicle(options, {}, clock)
    serveCanBus(vehicle)
    vehicle.logPacketsPerBeat = 1
    let loss = 0
    // Each message draws from the story's own random numbers. One message more or less therefore
    // changes all later choices of the same seed.
    const weakness = { where: () => random() < loss, lose: true } as const
    vehicle.whenSaying("*", weakness)
    vehicle.whenHearing("*", weakness)
    runtime.requestParameterList({ strategy: "auto" }).catch(() => {})

    const steps: Readonly<Record<string, () => unknown>> = {
      "another page opens": () => runtime.showPage(pick(PAGES)),
      "CAN starts": () => runtime.startCanBusForward(1).catch(() => {}),
      "CAN stops": () => runtime.stopCanBusForward(),
      "a log is read": () => runtime.downloadVerifiedOnboardLog(1, LOG.length).catch(() => {}),
      "the vehicle restarts": () => vehicle.reboot(pick([500, 3000, 10_000])),
      "it is armed": () => Object.assign(vehicle, { armed: true }),
      "it is disarmed": () => Object.assign(vehicle, { armed: false }),
    }
    for (let count = 0; count < 7; count++) {
      // A loss of 1 lets nothing through, for up to 15 s.
      loss = pick([0, 0.03, 0.1, 0.3, 1])
      const step = pick(Object.keys(steps) as [string])
      tell(`${loss * 100} % loss, ${step}`)
      void steps[step]?.()
      await clock.passAsync(random() * 15_000)
    }
    const page = pick(PAGES)
    tell(`a good link, and the page "${page}"`)
    loss = 0
    runtime.showPage(page)
    void runtime.stopCanBusForward()
    runtime.cancelOnboardLogDownload()
    // With the second below, this makes the minute. The two new streams get only that last second
    // before the count begins.
    await clock.passAsync(59_000)
    // Nothing has told so far whether these were asked for.
    Object.assign(vehicle.telemetry, { DISTANCE_SENSOR: {}, OPTICAL_FLOW: {} })
    await clock.passAsync(1000)

    const counts = new Map<string, number>()
    runtime.onMessage(({ message: { type } }) => counts.set(type, (counts.get(type) ?? 0) + 1))
    await clock.passAsync(MEASURED_MS)
    const late = ["HEARTBEAT", ...Object.keys(vehicle.telemetry)].filter(name => {
      const id = MAVLINK_MESSAGE_IDS[name as MavlinkMessageName]
      const usualUs = USUAL_INTERVALS.get(id) ?? Number.POSITIVE_INFINITY
      const neededUs = intervalsNeededBy(page).get(id) ?? Number.POSITIVE_INFINITY
      // The page's need wins over the limit in flight. A usual 50,000 µs becomes 100,000 when
      // armed, so 100 messages are due in 10 s; if the page needs 50,000, it is 200.
      const dueUs = Math.min(neededUs, Math.max(usualUs, vehicle.armed ? SHORTEST_IN_FLIGHT_US : 0))
      // One less is enough, as the window may open just after a message. A stream in neither table
      // has an infinite interval, so its bound is -1 and it is never late.
      return (counts.get(name) ?? 0) < Math.floor((MEASURED_MS * 1000) / dueUs) - 1
    })
    expect(late).toEqual([])
    vehicle.close()
    runtime.destroy()
  },
)

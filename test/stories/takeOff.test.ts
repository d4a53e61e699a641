// From the ground into the mission, while one answer of the vehicle gets lost.
import { expect } from "vitest"
import { FlightPlannerController } from "../../src/screens/planner/FlightPlannerController"
import { linkVehicle } from "../support/meetVehicle"
import type { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { playStories } from "./playStories"

/**
 * Flies one of three command lists through the planner, while the vehicle's first answer to one
 * command is lost. `serveFlight` plays the copter and notes when it last did something; the story
 * notes when the planner's promise settles. The longest time between the two must stay under two
 * heartbeats and the latency, so 2300 ms at 300 ms latency.
 */
const [TAKE_OFF, SET_MODE, START_MISSION, ARM] = [22, 176, 300, 400] as const
const [AUTO, GUIDED, LOITER] = [3, 4, 5] as const
const FAILED = 4
const HEARTBEAT_MS = 1000

type Command = readonly [id: number, ...params: number[]]
const COMMANDS = {
  arm: [ARM, 1],
  takeOff: [TAKE_OFF, 0, 0, 0, 0, 0, 0, 30],
  loiter: [SET_MODE, 1, LOITER],
  startMission: [START_MISSION],
} satisfies Record<string, Command>
const { arm, takeOff, loiter, startMission } = COMMANDS

const FLIGHTS: readonly [readonly Command[], ...(readonly Command[])[]] = [
  [arm, startMission],
  [arm, takeOff, startMission],
  [arm, takeOff, loiter, startMission],
]

playStories(
  "what the vehicle has done is known two heartbeats later, and the next command goes out",
  40,
  async story => {
    const { clock, random, pick, tell } = story
    const latencyMs = pick([5, 100, 300])
    const version = pick([[4, 7, 0, 255] as const, [4, 1, 0, 255] as const])
    const { vehicle, runtime } = await linkVehicle({ version, latencyMs }, {}, clock)
    const planner = new FlightPlannerController(clock, true)
    planner.attach(runtime)
    while (planner.getSnapshot().stale) await clock.passAsync(50)

    const lastDeed = serveFlight(vehicle)
    // A flight without this command loses nothing and runs undisturbed.
    const lost = pick([ARM, TAKE_OFF, SET_MODE, SET_MODE, START_MISSION])
    vehicle.whenSaying("COMMAND_ACK", { lose: true, times: 1, where: ({ command }) => command === lost })
    tell(`the first answer to ${lost} gets lost`)

    let longestMs = 0
    for (const [id, ...params] of pick(FLIGHTS)) {
      // At most 1.7 s, less than the 2 s a rise takes, so a command can reach a copter that is
      // still rising.
      await clock.passAsync(700 + 1000 * random())
      tell(`command ${id}`)
      let isKnown = false
      // The flag ends the loop on success and on failure. The empty catch only keeps a rejection
      // from counting as unhandled meanwhile; the await after the loop still fails the story.
      const known = planner.command(id, params).finally(() => (isKnown = true))
      known.catch(() => {})
      while (!isKnown) await clock.passAsync(50)
      await known
      longestMs = Math.max(longestMs, clock.nowMs() - lastDeed().atMs)
    }
    expect(longestMs).toBeLessThan(2 * HEARTBEAT_MS + latencyMs)
  },
)

/** A copter that rises a while after it was told to. Returns when it did last what it was asked for. */
function serveFlight(vehicle: ScriptedVehicle) {
  let isFlying = false
  let atMs = 0
  const done = () => {
    atMs = vehicle.clock.nowMs()
    return 0
  }
  // Counts as a deed twice: when the rise begins, which is answered at once, and 2 s later, when
  // the heartbeat starts to say that it flies.
  const rise = () => {
    vehicle.later(() => {
      isFlying = true
      done()
    }, 2000)
    return done()
  }
  vehicle.whenSaying("HEARTBEAT", { change: said => ({ ...said, system_status: isFlying ? 4 : 3 }) })
  vehicle.onCommand(ARM, () => {
    vehicle.armed = true
    return done()
  })
  vehicle.onCommand(SET_MODE, ([, mode = 0]) => {
    vehicle.mode = mode
    return done()
  })
  // No flight lists a change to GUIDED or AUTO, so unless the mode already fits, the planner has
  // to send it first.
  vehicle.onCommand(TAKE_OFF, () => (vehicle.armed && vehicle.mode === GUIDED && !isFlying ? rise() : FAILED))
  vehicle.onCommand(START_MISSION, () => {
    if (!vehicle.armed || vehicle.mode !== AUTO) return FAILED
    return isFlying ? done() : rise()
  })
  // A function, since `atMs` goes on changing after this returns.
  return () => ({ atMs })
}

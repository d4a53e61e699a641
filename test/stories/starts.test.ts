// Much of what is written counts only after the vehicle's next start, and screens ask for one until it has happened.
// Meanwhile vehicles restart, links stall, end and open again, computers sleep, and boards name themselves late.
import { beforeAll, expect } from "vitest"
import { awaitsRestart } from "../../src/editing/sinceStart"
import type { VehicleStarts } from "../../src/runtime/connection/VehicleStarts"
import { openLink } from "../support/meetVehicle"
import { loadWorkbookFromDisk } from "../support/workbook"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { playStories } from "./playStories"

// Writes one parameter four times, lets something disturb the vehicle, the link or the computer
// after each write, and then asks whether a restart is still awaited. The answer must be the
// opposite of `hasRestarted`, which the story sets itself whenever it reboots the vehicle. The map
// of vehicle starts is handed to each new runtime, so that it outlives the links. Loss is one
// shared variable that connecting and stalling change and set back to 0.
beforeAll(loadWorkbookFromDisk)

const HOUR_MS = 3_600_000

playStories("no restart is missed, and none invented", 40, async ({ clock, random, chance, pick, tell }) => {
  const upMs = 5000 + random() * HOUR_MS
  const vehicle = new ScriptedVehicle({ clock, latencyMs: pick([5, 60, 800]), parameters: { A: 0 }, upMs })
  let loss = 0
  vehicle.whenSaying("*", { where: () => chance(loss), lose: true })
  vehicle.whenHearing("*", { where: () => chance(loss), lose: true })

  const vehicleStarts: VehicleStarts = new Map()
  const connect = async () => {
    loss = pick([0, 0, 0.3])
    const isNamedLate = chance(0.3)
    tell(`connects, with ${loss} lost${isNamedLate ? " and the board named late" : ""}`)
    // Holds the board's name back until `name()` ends the rule, 15 s after the link opened.
    const name = vehicle.whenSaying("AUTOPILOT_VERSION", { where: () => isNamedLate, lose: true })
    const runtime = await openLink(vehicle, clock, { vehicleStarts })
    runtime.subscribe(() => {})
    runtime.requestParameterList({ strategy: "parameter-protocol" }).catch(() => {})
    await clock.passAsync(15_000, 100)
    name()
    loss = 0
    return runtime
  }
  let runtime = await connect()

  let hasRestarted = false
  const restart = (upMs = 500) => {
    tell("the vehicle restarts")
    hasRestarted = true
    vehicle.reboot(500 + random() * 5000, upMs)
  }
  const sleep = () => {
    tell("the computer sleeps")
    // Taken before the hour passes, to compare with the new time since start: 600 s before and 605
    // s now count as no restart, 600 s and 620 s as one.
    const wasUpMs = vehicle.upMs
    clock.correctWallClock(HOUR_MS)
    vehicle.age(HOUR_MS)
    if (!chance(0.3)) return
    const upMs = random() * HOUR_MS
    // One that has been on for as long again can't be told from one that never restarted.
    if (Math.abs(upMs - wasUpMs) > 10_000) restart(upMs)
  }
  const setClock = () => {
    tell("the computer's clock is set right")
    // Only the wall clock jumps. The vehicle doesn't age with it, and that must not look like a
    // restart.
    clock.correctWallClock(pick([HOUR_MS, -HOUR_MS]))
  }
  const stall = async () => {
    tell("the link stalls, and goes on with what was said before")
    const stallMs = pick([8000, 30_000, 90_000])
    // What is said in the next 500 ms is held back. The rule ends before all else gets lost, so
    // during the stall only old messages can come in.
    const holdNoMore = vehicle.whenSaying("*", { delayMs: stallMs })
    await clock.passAsync(500, 100)
    holdNoMore()
    loss = 1
    if (chance(0.3)) restart()
    await clock.passAsync(stallMs, 500)
    loss = 0
  }
  const shuffle = async () => {
    tell("messages overtake each other by seconds")
    const delayMs = pick([1500, 4000, 15_000])
    const inOrder = vehicle.whenSaying("*", { delayMs, where: () => chance(0.1) })
    // This falls into the middle of the 10 s in which messages overtake each other, so some from
    // before the restart can arrive after it.
    if (chance(0.3)) vehicle.later(restart, 5000)
    await clock.passAsync(10_000, 100)
    inOrder()
    await clock.passAsync(delayMs, 100)
  }
  const reconnect = async () => {
    tell("the link ends")
    if (chance(0.5)) vehicle.hangUp()
    await Promise.all([runtime.disconnect(), clock.passAsync(1500, 100)])
    runtime.destroy()
    // Happens after the old runtime is gone and before the next one opens, so no link sees it.
    pick([restart, sleep, setClock, () => {}])()
    clock.pass(pick([0, 3000, 60_000]))
    runtime = await connect()
  }

  for (let value = 1; value < 5; value++) {
    await clock.passAsync(7000, 100)
    void runtime.setParameter("A", value)
    await clock.passAsync(3000, 100)
    // Set back only after the write had its 3 s: a restart from an earlier round doesn't count for
    // this value.
    hasRestarted = false
    await pick([restart, sleep, setClock, stall, shuffle, reconnect, reconnect])()
    await clock.passAsync(10_000, 100)
    expect(awaitsRestart(runtime.getSnapshot(), () => true)).toBe(!hasRestarted)
  }
  vehicle.close()
})

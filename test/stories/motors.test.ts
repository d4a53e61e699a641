// Motors turn on the bench, over links that lose commands, end and open again, until the window closes.
import { expect } from "vitest"
import { SentCommands } from "../../src/runtime/commands/SentCommands"
import type { MotorTestRequest } from "../../src/runtime/motorTest/motorTestPolicy"
import { TurningMotors } from "../../src/runtime/motorTest/TurningMotors"
import { openLink } from "../support/meetVehicle"
import { quadParameters } from "../vehicle/motors"
import { ScriptedVehicle, type VehicleOptions } from "../vehicle/ScriptedVehicle"
import { playStories } from "./playStories"

/**
 * Plays six random steps of starts, stops and new links against a scripted copter, and notes in
 * `turned` each check that finds it armed when it should rest. The record of turning motors and
 * sent commands lives outside the runtime and is handed to each new one, so a new link can know
 * what the old one left running. Afterwards the story stops the test, hangs up and looks once
 * more; the list must have stayed empty.
 */
const RELEASES: readonly [VehicleOptions, VehicleOptions] = [
  { version: [4, 7, 0, 255] },
  { version: [4, 1, 0, 255] },
]
const REQUESTS: readonly [MotorTestRequest, ...MotorTestRequest[]] = [
  { outputChannel: 1 },
  { outputChannel: 2 },
  { runAllOutputsSimultaneous: true },
  { runAllOutputs: true },
]

playStories("no motor turns after a confirmed stop, and none is left turning", 40, async story => {
  const { clock, chance, pick, tell } = story
  const latencyMs = pick([5, 60, 300, 900])
  const vehicle = new ScriptedVehicle({ clock, latencyMs, parameters: quadParameters(), ...pick(RELEASES) })
  // Both loss rules read this for each command or answer, so a step changes it in both directions
  // at once. It is still 0 during the first connect.
  let loss = 0
  vehicle.whenSaying("COMMAND_ACK", { where: () => chance(loss), lose: true })
  vehicle.whenHearing("COMMAND_LONG", { where: () => chance(loss), lose: true })
  vehicle.whenHearing("COMMAND_LONG", { delayMs: latencyMs })
  const turned: string[] = []
  /** A copter calls itself armed for as long as a motor turns. */
  const expectRest = (when: string) => {
    if (vehicle.armed) turned.push(when)
  }

  const outliving = { turningMotors: new TurningMotors(clock), sentCommands: new SentCommands(190, clock) }
  const connect = async () => {
    tell("connects")
    const runtime = await openLink(vehicle, clock, outliving)
    runtime.requestParameterList({ strategy: "parameter-protocol" }).catch(() => {})
    await clock.passAsync(6000)
    return runtime
  }
  let runtime = await connect()

  let starts = 0
  const start = () => {
    const request = pick(REQUESTS)
    tell(`starts ${JSON.stringify(request)}`)
    starts++
    const level = { throttlePercent: 10, durationSeconds: 30 }
    const options = { expertMode: true, replaceRunningTest: true }
    runtime.runMotorTest({ ...request, ...level }, options).catch(() => tell("fails to start"))
  }
  const stop = () => {
    tell("stops")
    // A start that follows this stop may turn a motor rightly. With 2 starts at the stop and 3
    // when it is confirmed, nothing is checked.
    const startsBefore = starts
    void runtime.stopMotorTest().then(({ acknowledged }) => {
      tell(acknowledged ? "the stop is confirmed" : "the stop is not confirmed")
      if (acknowledged && starts === startsBefore) expectRest("after a confirmed stop")
    })
  }
  const reconnect = async () => {
    tell("the link ends")
    if (chance(0.5)) vehicle.hangUp()
    // The clock has to move while the runtime disconnects, since whatever waits for a timer would
    // otherwise never go on.
    await Promise.all([runtime.disconnect(), clock.passAsync(pick([1500, 5000]))])
    runtime.destroy()
    runtime = await connect()
    expectRest("over a new link")
  }

  for (let step = 0; step < 6; step++) {
    loss = pick([0, 0.3, 0.6])
    // The start stands here twice, so that half of the steps turn something.
    await pick([start, start, stop, reconnect])()
    await clock.passAsync(pick([50, 300, 1000, 4000]), 10)
  }
  tell("closes the window")
  await Promise.all([runtime.stopMotorTest(), clock.passAsync(3100, 10)])
  // It is read before the vehicle hangs up, so it tells how things stood while the link was open.
  // If a question was due, a motor that still turns isn't counted.
  const isAsked = outliving.turningMotors.held().closing !== undefined
  vehicle.hangUp()
  await clock.passAsync(latencyMs)
  if (!isAsked) expectRest("after a window that closed without a question")
  vehicle.close()
  expect(turned).toEqual([])
})

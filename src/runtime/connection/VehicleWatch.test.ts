// What the runtime makes of a vehicle that falls silent, restarts or is exchanged while the link stays up.
import { beforeAll, expect, test } from "vitest"
import { FakeScheduler } from "../../../test/support/FakeScheduler"
import { meetVehicle, openLink } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { ScriptedVehicle } from "../../../test/vehicle/ScriptedVehicle"
import { MAV_CMD } from "../../protocol/enumerations"
import type { ArduPilotRuntime } from "../ArduPilotRuntime"
import { HELD_IN_DOUBT } from "./heldInDoubt"

const REQUEST_MESSAGE = 512

beforeAll(loadWorkbookFromDisk)

/** Another board whose time since boot gives nothing away. */
const swapBoard = (vehicle: ScriptedVehicle, change: () => void) => {
  vehicle.silent = true
  change()
  vehicle.later(() => (vehicle.silent = false), 4500)
}

test.each<[string, (vehicle: ScriptedVehicle, clock: FakeScheduler) => void]>([
  ["a restart too short for a gap, which ends all streams", vehicle => vehicle.reboot(700)],
  ["a long restart", vehicle => vehicle.reboot(6000)],
  ["a restart in a gap, up again for longer than before", vehicle => vehicle.reboot(9000, 8000)],
  [
    "a restart while the computer slept, half an hour ago",
    (vehicle, clock) => {
      clock.correctWallClock(3_600_000)
      vehicle.reboot(100, 1_800_000)
    },
  ],
  ["another board that has been on for longer", vehicle => vehicle.exchange({ uid: 50 }, 2000, 90_000)],
  ["another board, switched on at the same time", vehicle => vehicle.exchange({ uid: 50 }, 2000, 7000)],
  ["another kind of vehicle", vehicle => vehicle.exchange({ type: 1, uid: 50 })],
  ["another kind without any gap", vehicle => (vehicle.type = 10)],
  ["another board", vehicle => swapBoard(vehicle, () => (vehicle.uid = 50))],
  ["other firmware", vehicle => swapBoard(vehicle, () => (vehicle.version = [4, 6, 3, 255]))],
])("reads board and table anew after %s", async (_name, happen) => {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { OLD: 1, KEPT: 2 }, upMs: 3000 })
  const firstOfRevision = new Map<number, unknown>()
  runtime.subscribe(({ vehicleRevision, parameters }) => {
    if (!firstOfRevision.has(vehicleRevision)) firstOfRevision.set(vehicleRevision, parameters.length)
  })
  vehicle.parameters.delete("OLD")
  vehicle.setParameter("KEPT", 3)
  happen(vehicle, clock)
  await clock.passAsync(12_000)
  expect(Object.fromEntries(firstOfRevision)).toEqual({ 0: 2, 1: 0 })
  const { parameters, hardware, liveVerification } = runtime.getSnapshot()
  expect(parameters).toMatchObject([{ id: "KEPT", value: 3 }])
  expect(hardware.board?.firmwareVersion).toBe(vehicle.version.slice(0, 3).join("."))
  expect(liveVerification.satisfiedSignals).toContain("rc-input")
  expect(runtime.getSnapshot()).not.toHaveProperty("staleLink")
  const written = runtime.setParameter("KEPT", 4)
  await clock.passAsync(100)
  await expect(written).resolves.toMatchObject({ confirmedValue: 4 })
})

test("a dropout reads nothing anew, and nothing is written until the board has shown to be the same", async () => {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { A: 1 } })
  const silences: boolean[] = []
  runtime.subscribe(
    ({ vehicleSilent }) => void (vehicleSilent !== silences.at(-1) && silences.push(vehicleSilent)),
  )
  vehicle.silent = true
  await clock.passAsync(6000)
  await expect(runtime.setParameter("A", 2)).rejects.toThrow("silent vehicle")
  const answerAgain = vehicle.whenSaying("AUTOPILOT_VERSION", { lose: true })
  vehicle.silent = false
  await clock.passAsync(2000)
  await expect(runtime.setParameter("A", 2)).rejects.toThrow("silent vehicle")
  answerAgain()
  await clock.passAsync(2000)
  void runtime.setParameter("A", 2)
  await clock.passAsync(100)
  expect(vehicle.heard("PARAM_SET")).toHaveLength(1)
  expect(silences).toEqual([false, true, false])
  expect(runtime.getSnapshot().vehicleRevision).toBe(0)
  expect(vehicle.heard("PARAM_REQUEST_LIST")).toHaveLength(1)
})

test.each<[string, (clock: FakeScheduler, vehicle: ScriptedVehicle) => unknown]>([
  ["the computer's clock is set forward", clock => clock.correctWallClock(3_600_000)],
  ["the computer's clock is set back", clock => clock.correctWallClock(-3_600_000)],
  [
    "the computer sleeps for an hour",
    (clock, vehicle) => {
      clock.correctWallClock(3_600_000)
      vehicle.age(3_600_000)
    },
  ],
  [
    "a simulator is slower than the clock",
    async (clock, vehicle) => {
      vehicle.every(() => vehicle.age(-250), 1000)
      await clock.passAsync(60_000)
    },
  ],
])("it stays the same vehicle when %s", async (_name, happen) => {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { A: 1 }, upMs: 3000 })
  await happen(clock, vehicle)
  await clock.passAsync(3000)
  expect(runtime.getSnapshot()).toMatchObject({ vehicleRevision: 0, vehicleSilent: false })
  vehicle.reboot(9000, 8000)
  await clock.passAsync(12_000)
  expect(runtime.getSnapshot().vehicleRevision).toBe(1)
})

test("a restart shows although it empties a link on which all came late before", async () => {
  const clock = new FakeScheduler()
  const vehicle = new ScriptedVehicle({ clock, parameters: { A: 1 } })
  const comeInTime = vehicle.whenSaying("*", { delayMs: 1500 })
  const runtime = await openLink(vehicle, clock)
  await clock.passAsync(40_000)
  comeInTime()
  vehicle.reboot(1500)
  await clock.passAsync(10_000)
  expect(runtime.getSnapshot().vehicleRevision).toBe(1)
})

// Every way to a vehicle, asked for while nobody knows which one listens.
const CHANGES: Readonly<Record<string, (runtime: ArduPilotRuntime) => Promise<unknown>>> = {
  "a command": runtime => runtime.reboot(),
  "a factory reset": runtime => runtime.resetParametersToDefaults(),
  "a motor test": runtime => runtime.sendCommand(MAV_CMD.DO_MOTOR_TEST, [1, 0, 5, 1, 1, 0, 0]),
  "a file's end": runtime => runtime.deleteRemotePath("/APM/scripts/a.lua", "file"),
  "the logs' end": runtime => runtime.eraseOnboardLogs(),
  "a signing key": runtime => runtime.sendSigningSetup(new Uint8Array(32).fill(7)),
  "a mission": runtime =>
    runtime.sendFlightPlanner({
      ...{ type: "MISSION_COUNT", target_system: 1, target_component: 1, count: 1, mission_type: 0 },
    }),
  corrections: runtime =>
    runtime.sendPositioning({ type: "GPS_RTCM_DATA", flags: 0, len: 1, data: new Uint8Array(180) }),
}

test.each([
  ["while it is silent", true],
  ["until who answers has named its board", false],
])("%s, nothing is sent that could change a vehicle, but its motor can be stopped", async (_name, silent) => {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { A: 1 } })
  vehicle.whenSaying("AUTOPILOT_VERSION", { lose: true })
  vehicle.silent = true
  await clock.passAsync(6000)
  vehicle.silent = silent
  await clock.passAsync(1500)
  const sent: string[] = []
  runtime.onSentMessage(({ message }) =>
    sent.push("command" in message ? `command ${message.command}` : message.type),
  )
  const ends = Object.entries(CHANGES).map(async ([name, change]) => [
    name,
    await change(runtime).catch(String),
  ])
  await runtime.sendCommand(MAV_CMD.DO_MOTOR_TEST, [1, 0, 0, 0, 1, 0, 0])
  expect(Object.fromEntries(await Promise.all(ends))).toEqual(
    Object.fromEntries(Object.keys(CHANGES).map(name => [name, `Error: ${HELD_IN_DOUBT}`])),
  )
  expect(sent).toEqual([`command ${MAV_CMD.DO_MOTOR_TEST}`])
})

test("a key can be sent to a vehicle that only looks silent because it doesn't sign", async () => {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { A: 1 } })
  const key = runtime.configureSigningFromPassphrase("secret", { requireSigned: true })
  await clock.passAsync(6000)
  expect(runtime.getSnapshot().vehicleSilent).toBe(true)
  await expect(runtime.reboot()).rejects.toThrow(HELD_IN_DOUBT)
  await runtime.sendSigningSetup(key)
  expect(vehicle.heard("SETUP_SIGNING")).toHaveLength(2)
})

test("log data counts as a heartbeat, and a late message is no restart", async () => {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { A: 1 } })
  vehicle.whenSaying("HEARTBEAT", { lose: true })
  vehicle.whenSaying("ATTITUDE", { delayMs: 7000, times: 1 })
  vehicle.every(() => vehicle.say("LOG_DATA"), 500)
  await clock.passAsync(8000)
  expect(runtime.getSnapshot()).toMatchObject({ vehicleSilent: false, vehicleRevision: 0 })
})

test("heartbeats that a link has held back for a minute ask each question once", async () => {
  const { clock, vehicle } = await meetVehicle({ parameters: { A: 1 } })
  const questions = () => vehicle.heard("COMMAND_LONG").filter(({ command }) => command === REQUEST_MESSAGE)
  const hearAgain = vehicle.whenSaying("*", { lose: true })
  await clock.passAsync(60_000)
  hearAgain()
  const before = questions().length
  for (let count = 0; count < 60; count++) vehicle.beat()
  await clock.passAsync(100)
  expect(questions().length - before).toBe(2)
})

test("the restart ends a reboot that was asked for, and a calibration that it cut short", async () => {
  const { clock, runtime } = await meetVehicle({ parameters: { A: 1 } })
  void runtime.runGuidedAction("calibrate-accelerometer")
  await clock.passAsync(500)
  void runtime.runGuidedAction("reboot-autopilot")
  await clock.passAsync(6000)
  expect(runtime.getSnapshot().guidedActions).toMatchObject({
    "reboot-autopilot": { status: "succeeded" },
    "calibrate-accelerometer": { status: "failed", summary: expect.stringContaining("restarted") },
    "request-parameters": { status: "succeeded" },
  })
})

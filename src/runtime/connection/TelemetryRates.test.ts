// What the vehicle is asked for, on links that carry it and on links that don't.
import { expect, test } from "vitest"
import { linkVehicle, type Meeting } from "../../../test/support/meetVehicle"
import { serveCanBus } from "../../../test/vehicle/canBus"
import type { ScriptedVehicle } from "../../../test/vehicle/ScriptedVehicle"
import type { Fields } from "../../../test/vehicle/wire"

const SET_MESSAGE_INTERVAL = 511
const RUN_PREARM_CHECKS = 401
const ATTITUDE = 30
const SCALED_IMU = 26
const SERVO_OUTPUT_RAW = 36
const RC_CHANNELS = 65
const MAG_CAL_REPORT = 192
/** The vehicle is told -1 µs. */
const NEVER_MS = -0.001
/** More is tried now and then, but seldom after two minutes. */
const SETTLED_MS = 120_000
const LOG = new Uint8Array(90_000).fill(7)

/** How often the vehicle was asked for a message, one after the other. */
const intervalsMs = (vehicle: ScriptedVehicle, messageId: number): number[] =>
  vehicle
    .heard("COMMAND_LONG")
    .filter(({ command }) => command === SET_MESSAGE_INTERVAL)
    .map(({ params }) => params as readonly number[])
    .flatMap(([id, intervalUs = 0]) => (id === messageId ? intervalUs / 1000 : []))

const attitudeMs = (vehicle: ScriptedVehicle): number => intervalsMs(vehicle, ATTITUDE).at(-1) ?? 0

test.each([
  ["a quick link keeps its rates", 20_000, 25],
  ["a slow link carries less", 1250, 200],
  ["a very slow one hardly any", 700, 1000],
])("%s, and commands are answered", async (_name, bytesPerS, intervalMs) => {
  const { clock, vehicle, runtime } = await linkVehicle({ bytesPerS })
  await clock.passAsync(10_000)
  // More is tried now and then.
  const asked: number[] = []
  let answers = 0
  for (let count = 0; count < 300; count++) {
    const answer = runtime.sendCommand(RUN_PREARM_CHECKS, [0, 0, 0, 0, 0, 0, 0], { waitForAck: true })
    answer.then(() => answers++).catch(() => {})
    await clock.passAsync(1010)
    asked.push(attitudeMs(vehicle))
  }
  expect(asked.toSorted((one, other) => one - other)[150]).toBe(intervalMs)
  expect(answers).toBeGreaterThan(270)
})

test("a quick link isn't slow because another station asks for less, and recovers from each weak spell, wholly on the ground", async () => {
  const { clock, vehicle } = await linkVehicle()
  await clock.passAsync(10_000)
  vehicle.stream("ATTITUDE", 250)
  await clock.passAsync(20_000)
  expect(attitudeMs(vehicle)).toBe(25)

  vehicle.armed = true
  let said = 0
  for (const spellMs of [60_000, 9000, 9000, 9000, 9000]) {
    const endSpell = vehicle.whenSaying("*", { where: () => ++said % 2 === 0, lose: true })
    await clock.passAsync(spellMs)
    expect(attitudeMs(vehicle)).toBeGreaterThan(100)
    endSpell()
    await clock.passAsync(60_000)
    expect(attitudeMs(vehicle)).toBe(100)
  }
  vehicle.armed = false
  await clock.passAsync(20_000)
  expect(attitudeMs(vehicle)).toBe(25)
})

test("what the user rarely wants to see doesn't make a link slow", async () => {
  const { clock, vehicle, runtime } = await linkVehicle()
  await clock.passAsync(5000)
  for (const id of [ATTITUDE, RC_CHANNELS]) void runtime.requestMessageInterval(id, 5_000_000)
  await clock.passAsync(30_000)
  expect(intervalsMs(vehicle, ATTITUDE)).toEqual([25, 5000])
  expect(intervalsMs(vehicle, SERVO_OUTPUT_RAW)).toEqual([100])
})

test("a vehicle that slowed down as its radio's buffer was full is taken back one step at the most, for a minute", async () => {
  const { clock, vehicle } = await linkVehicle()
  await clock.passAsync(10_000)
  const fullAtMs = clock.nowMs()
  for (const name of Object.keys(vehicle.telemetry)) {
    let saidAtMs = 0
    const isHeldBack = () => {
      const pauseMs = 600 - (clock.nowMs() - fullAtMs) / 25
      const isEarly = clock.nowMs() - saidAtMs < pauseMs
      if (!isEarly) saidAtMs = clock.nowMs()
      return isEarly
    }
    vehicle.whenSaying(name, { where: isHeldBack, lose: true })
  }
  await clock.passAsync(100_000)
  expect(Math.max(...intervalsMs(vehicle, ATTITUDE))).toBeLessThanOrEqual(100)
  expect(attitudeMs(vehicle)).toBe(25)
})

test("an open page gets what it can't do without over the slowest link, and no longer than it is open", async () => {
  const { clock, vehicle, runtime } = await linkVehicle({ bytesPerS: 700 })
  await clock.passAsync(SETTLED_MS)
  for (const [page, attitude, acceleration] of [
    ["calibration", 200, 200],
    ["overview", 1000, 1000],
  ] as const) {
    runtime.showPage(page)
    await clock.passAsync(5000)
    expect([attitudeMs(vehicle), intervalsMs(vehicle, SCALED_IMU).at(-1)]).toEqual([attitude, acceleration])
  }
})

test("a stream is asked for until the vehicle has answered, after ever longer pauses", async () => {
  const { clock, vehicle } = await linkVehicle()
  const isAbout =
    (...ids: number[]) =>
    ({ command, params }: Fields) =>
      command === SET_MESSAGE_INTERVAL && ids.includes((params as readonly number[])[0] ?? 0)
  vehicle.whenHearing("COMMAND_LONG", { where: isAbout(ATTITUDE), lose: true, times: 4 })
  vehicle.whenHearing("COMMAND_LONG", { where: isAbout(SCALED_IMU), lose: true })
  await clock.passAsync(60_000)
  expect(intervalsMs(vehicle, ATTITUDE)).toHaveLength(5)
  expect(intervalsMs(vehicle, SCALED_IMU)).toHaveLength(6)
  await clock.passAsync(320_000)
  expect(intervalsMs(vehicle, SCALED_IMU)).toHaveLength(16)
})

test("a table of which one value never comes gets most of the link for a while only", async () => {
  const { clock, vehicle, runtime } = await linkVehicle({ parameters: { A: 1, B: 2, C: 3 } })
  vehicle.whenSaying("PARAM_VALUE", { lose: true, where: ({ param_index }) => param_index === 1 })
  void runtime.requestParameterList({ strategy: "parameter-protocol" })
  await clock.passAsync(10_000)
  expect(attitudeMs(vehicle)).toBe(1000)
  await clock.passAsync(110_000)
  expect(attitudeMs(vehicle)).toBe(25)
})

test("a table that comes slowly, value by value, gets most of the link until it is complete", async () => {
  const { clock, vehicle, runtime } = await linkVehicle()
  vehicle.whenHearing("PARAM_REQUEST_LIST", { lose: true })
  void runtime.requestParameterList({ strategy: "parameter-protocol" })
  await clock.passAsync(2000)
  let index = 0
  const sayNext = () => {
    if (index === 100) return
    vehicle.say("PARAM_VALUE", { param_id: `P${index}`, param_index: index, param_count: 100, param_type: 9 })
    index++
  }
  vehicle.every(sayNext, 100)
  await clock.passAsync(8000)
  expect(attitudeMs(vehicle)).toBe(1000)
  await clock.passAsync(10_000)
  expect(runtime.getSnapshot().parameterStats.status).toBe("complete")
  expect(attitudeMs(vehicle)).toBe(25)
})

test("a compass calibration gets its reports, whoever began it, and they end some time after it", async () => {
  const { clock, vehicle } = await linkVehicle()
  vehicle.telemetry.MAG_CAL_REPORT = { cal_mask: 1, cal_status: 4 }
  await clock.passAsync(5000)
  expect(intervalsMs(vehicle, MAG_CAL_REPORT)).toEqual([1000, NEVER_MS])
  vehicle.whenHearing("COMMAND_LONG", { lose: true, times: 2 })
  vehicle.say("MAG_CAL_PROGRESS", { cal_mask: 1 })
  await clock.passAsync(9000)
  expect(intervalsMs(vehicle, MAG_CAL_REPORT).at(-1)).toBe(1000)
  await clock.passAsync(5000)
  expect(intervalsMs(vehicle, MAG_CAL_REPORT).at(-1)).toBe(NEVER_MS)
})

test("a log that fills the link gets it, until it is whole or given up", async () => {
  const { clock, vehicle, runtime } = await linkVehicle({ logs: [{ id: 1, bytes: LOG }] })
  vehicle.logPacketsPerBeat = 1
  await clock.passAsync(5000)
  for (const isGivenUp of [false, true]) {
    const log = runtime.downloadVerifiedOnboardLog(1, LOG.length).catch(() => undefined)
    await clock.passAsync(5000)
    expect(attitudeMs(vehicle)).toBe(1000)
    if (isGivenUp) runtime.cancelOnboardLogDownload()
    await clock.passAsync(20_000)
    expect((await log)?.bytes.length).toBe(isGivenUp ? undefined : LOG.length)
    expect(attitudeMs(vehicle)).toBe(25)
  }
})

test("a vehicle that takes its time to list its logs doesn't make the link slow", async () => {
  const { clock, vehicle, runtime } = await linkVehicle({ logs: [{ id: 1, bytes: LOG }] })
  vehicle.whenSaying("LOG_ENTRY", { delayMs: 3500 })
  await clock.passAsync(5000)
  const log = runtime.downloadVerifiedOnboardLog(1, LOG.length)
  await clock.passAsync(3400)
  expect(attitudeMs(vehicle)).toBe(25)
  await clock.passAsync(20_000)
  expect((await log).bytes).toHaveLength(LOG.length)
  expect(intervalsMs(vehicle, ATTITUDE)).toEqual([25])
})

test.each([
  ["quick link", 1, 5000],
  ["quick but distant one", 250, 120_000],
])("a CAN bus changes nothing on a %s", async (_name, latencyMs, readMs) => {
  const { clock, vehicle, runtime } = await linkVehicle({ latencyMs })
  serveCanBus(vehicle)
  // Autopilots break a few answers in a row, on any link.
  let frames = 0
  vehicle.whenSaying("CAN_FRAME", { where: () => ++frames % 9 === 0 && frames % 900 < 27, lose: true })
  // Its nodes speak up right after the start.
  await clock.passAsync(9900)
  await Promise.all([runtime.startCanBusForward(1), clock.passAsync(readMs, 2)])
  expect(runtime.getSnapshot().canBus.nodes.at(-1)?.parameters).toHaveLength(377)
  expect(attitudeMs(vehicle)).toBe(25)
})

test.each([
  ["its forwarding is stopped", ({ runtime }: Meeting) => runtime.stopCanBusForward()],
  ["the vehicle restarts", ({ vehicle }: Meeting) => vehicle.reboot()],
])("a CAN bus that telemetry leaves no room gets it, until %s", async (_name, end) => {
  const meeting = await linkVehicle({ bytesPerS: 2800 })
  const { clock, vehicle, runtime } = meeting
  serveCanBus(vehicle)
  await clock.passAsync(10_000)
  expect(attitudeMs(vehicle)).toBe(25)
  await Promise.all([runtime.startCanBusForward(1), clock.passAsync(45_000)])
  expect(runtime.getSnapshot().canBus.nodes.at(-1)?.parameters).toHaveLength(377)
  expect(attitudeMs(vehicle)).toBe(1000)
  vehicle.armed = true
  await clock.passAsync(5000)
  expect(attitudeMs(vehicle)).toBe(200)
  end(meeting)
  await clock.passAsync(20_000)
  expect(attitudeMs(vehicle)).toBe(25)
})

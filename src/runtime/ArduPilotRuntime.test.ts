// The runtime against a vehicle that speaks MAVLink: what it finds out, and from whom it lets itself be told.
import { expect, onTestFinished, test, vi } from "vitest"
import { linkVehicle, meetVehicle } from "../../test/support/meetVehicle"
import { encodeFrame, type Fields } from "../../test/vehicle/wire"
import { LiveTelemetryStreams } from "./connection/liveTelemetryStreams"

const SET_MESSAGE_INTERVAL = 511
const ATTITUDE = 30

/** The streams that the vehicle was asked for, by message id. */
const askedStreams = (commands: readonly Fields[]) =>
  commands
    .filter(({ command }) => command === SET_MESSAGE_INTERVAL)
    .map(({ params }) => (params as readonly number[]).slice(0, 2))

const ALL_STREAMS = LiveTelemetryStreams.map(({ messageId, intervalUs }) => [messageId, intervalUs])

test("identifies the vehicle by its heartbeat and asks for sixteen streams in order", async () => {
  const { clock, vehicle, runtime } = await linkVehicle({ type: 1, version: [4, 7, 1, 255], system: 7 })
  expect(runtime.getSnapshot()).not.toHaveProperty("vehicle")
  const found = runtime.waitForVehicle()
  await clock.passAsync(2500)
  await expect(found).resolves.toMatchObject({ vehicle: "ArduPlane", systemId: 7, armed: false })
  expect(askedStreams(vehicle.heard("COMMAND_LONG")).slice(0, 16)).toEqual(ALL_STREAMS)
  expect(ALL_STREAMS).toHaveLength(16)
  const { hardware, liveVerification } = runtime.getSnapshot()
  expect(hardware.board).toMatchObject({
    firmwareVersion: "4.7.1",
    reportedFirmwareString: "ArduPlane V4.7.1",
    firmwareGitHash: "8264a9b4",
    boardType: 140,
  })
  expect(liveVerification.satisfiedSignals).toEqual(["rc-input", "battery-telemetry"])
})

test("asks for the streams again after a gap, not after every heartbeat", async () => {
  const { clock, vehicle } = await linkVehicle()
  const asked = () => askedStreams(vehicle.heard("COMMAND_LONG")).filter(([id]) => id === ATTITUDE)
  await clock.passAsync(10_000)
  expect(asked()).toHaveLength(1)
  vehicle.silent = true
  await clock.passAsync(5000)
  vehicle.silent = false
  await clock.passAsync(3000)
  expect(asked()).toHaveLength(2)
})

test("asks again for a stream whose request got lost", async () => {
  const { clock, vehicle, runtime } = await linkVehicle()
  const isAboutBattery = ({ command, params }: Fields) =>
    command === SET_MESSAGE_INTERVAL && (params as readonly number[])[0] === 1
  vehicle.whenHearing("COMMAND_LONG", { where: isAboutBattery, lose: true, times: 2 })
  await clock.passAsync(5000)
  expect(runtime.getSnapshot().liveVerification.batteryTelemetry.verified).toBe(false)
  await clock.passAsync(5000)
  expect(runtime.getSnapshot().liveVerification.batteryTelemetry.verified).toBe(true)
})

test("follows mode and arming", async () => {
  const { clock, vehicle, runtime } = await linkVehicle()
  const shown: string[] = []
  runtime.subscribe(({ vehicle: seen }) => {
    const state = seen ? `${seen.flightMode} ${seen.armed ? "armed" : "safe"}` : "nobody"
    if (state !== shown.at(-1)) shown.push(state)
  })
  await clock.passAsync(1500)
  vehicle.armed = true
  await clock.passAsync(1000)
  vehicle.mode = 5
  await clock.passAsync(1000)
  vehicle.hangUp()
  await clock.passAsync(100)
  expect(shown).toEqual(["nobody", "Stabilize safe", "Stabilize armed", "Loiter armed", "nobody"])
})

test("lists what keeps the vehicle from arming, once each, until it is settled", async () => {
  const { clock, vehicle, runtime } = await linkVehicle()
  vehicle.telemetry = {}
  vehicle.preArmFailures = [
    "Compass not healthy",
    "Radio failsafe on, and this text is longer than one message",
  ]
  await clock.passAsync(10_000)
  const complaints = vehicle.preArmFailures.map(failure => `PreArm: ${failure}`)
  const { preArmStatus, statusTexts } = runtime.getSnapshot()
  expect(preArmStatus.healthy).toBe(false)
  // The latest first, also of those that come at the same moment: else the list would change with each repetition.
  expect(preArmStatus.issues.map(({ text }) => text)).toEqual([...complaints].reverse())
  expect(
    statusTexts
      .filter(({ text }) => text.startsWith("PreArm"))
      .map(({ text }) => text)
      .sort(),
  ).toEqual(complaints)

  vehicle.preArmFailures = []
  await clock.passAsync(12_000)
  expect(runtime.getSnapshot().preArmStatus).toEqual({ healthy: true, issues: [] })
})

test("names another maker's autopilot, and forgets it when a vehicle of its own answers", async () => {
  const { clock, vehicle, runtime } = await linkVehicle()
  vehicle.whenSaying("HEARTBEAT", { times: 1, change: fields => ({ ...fields, autopilot: 12 }) })
  await clock.passAsync(1100)
  expect(runtime.getSnapshot()).toMatchObject({ unsupportedAutopilot: { autopilot: 12, label: "PX4" } })
  await clock.passAsync(1000)
  expect(runtime.getSnapshot()).toMatchObject({ vehicle: { vehicle: "ArduCopter" } })
  expect(runtime.getSnapshot()).not.toHaveProperty("unsupportedAutopilot")
})

test("a tracker that is heard first is not the vehicle", async () => {
  const { clock, vehicle, runtime } = await linkVehicle()
  const tracker = { type: 5, autopilot: 3, mavlink_version: 3 }
  vehicle.sayBytes(encodeFrame("HEARTBEAT", tracker, { system: 2, component: 1, sequence: 0 }))
  await clock.passAsync(100)
  expect(runtime.getSnapshot()).not.toHaveProperty("vehicle")
  await clock.passAsync(1000)
  expect(runtime.getSnapshot()).toMatchObject({ vehicle: { systemId: 1, vehicle: "ArduCopter" } })
})

test("hears texts from the whole system, all else from the autopilot alone, nothing from strangers", async () => {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { RC1_MIN: 1100 } })
  await clock.passAsync(1000)
  vehicle.silent = true
  const voice = (system: number, component: number) => (name: string, fields: Fields) => {
    vehicle.silent = false
    vehicle.sayBytes(encodeFrame(name, fields, { system, component, sequence: 0 }))
    vehicle.silent = true
  }
  const says = (speak: ReturnType<typeof voice>, mark: number) => {
    speak("AUTOPILOT_VERSION", { flight_sw_version: (mark << 24) | 255 })
    speak("PARAM_VALUE", { param_id: "RC1_MIN", param_value: mark, param_type: 9, param_count: 1 })
    speak("GPS_RAW_INT", { fix_type: 3, satellites_visible: mark })
    speak("STATUSTEXT", { severity: 6, text: new TextEncoder().encode(`I am ${mark}`) })
    speak("HEARTBEAT", { type: 2, autopilot: 3, custom_mode: mark === 44 ? 5 : 6 })
  }
  const known = () => {
    const { hardware, parameters, liveVerification, statusTexts, vehicle: seen } = runtime.getSnapshot()
    return [
      hardware.board?.firmwareVersion,
      parameters[0]?.value,
      liveVerification.gpsReceiver.satellitesVisible,
      statusTexts[0]?.text,
      seen?.flightMode,
    ]
  }
  const heard: number[] = []
  runtime.onMessage(({ header }) => heard.push(header.systemId))
  says(voice(2, 1), 22)
  expect(known()).toEqual(["4.7.0", 1100, 10, expect.not.stringContaining("I am"), "Stabilize"])
  says(voice(1, 33), 33)
  expect(known()).toEqual(["4.7.0", 1100, 10, "I am 33", "Stabilize"])
  says(voice(1, 1), 44)
  expect(known()).toEqual(["44.0.0", 44, 44, "I am 44", "Loiter"])
  expect(heard.filter(systemId => systemId === 2)).toHaveLength(5)
  await clock.passAsync(0)
})

test("a signed link refuses a frame that is played back", async () => {
  const key = new Uint8Array(32).fill(9)
  const { clock, vehicle, runtime } = await linkVehicle()
  await clock.passAsync(1100)
  vi.setSystemTime(clock.nowUnixMs())
  onTestFinished(() => void vi.useRealTimers())
  vehicle.telemetry = {}
  vehicle.signingKey = key
  runtime.configureSigningFromKey(key, { requireSigned: true })
  // What was said before it had the key is still on its way.
  await clock.passAsync(10)
  const refused: string[] = []
  runtime.onSignatureRejection(({ reason }) => refused.push(reason))
  const tapped: Uint8Array[] = []
  const tap = vehicle.link({ deliver: bytes => tapped.push(bytes), hangUp: () => {} })
  vehicle.text("the real one")
  await clock.passAsync(10)
  expect(runtime.getSnapshot().statusTexts[0]?.text).toBe("the real one")

  tap.close()
  for (const frame of tapped) vehicle.sayBytes(frame)
  expect(refused).toEqual(tapped.map(() => "replay-timestamp"))
  expect(runtime.getSnapshot().statusTexts.filter(({ text }) => text === "the real one")).toHaveLength(1)
})

test("the parameter list stays the same object until a parameter changes", async () => {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { B: 2, A: 1 } })
  const { parameters } = runtime.getSnapshot()
  expect(parameters.map(({ id }) => id)).toEqual(["A", "B"])
  await clock.passAsync(1000)
  expect(runtime.getSnapshot().parameters).toBe(parameters)
  vehicle.changeParameter("B", 3)
  await clock.passAsync(10)
  expect(runtime.getSnapshot().parameters[1]?.value).toBe(3)
})

test("a lost link keeps the parameters, marked as old, until the vehicle is back", async () => {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { B: 2, A: 1 } })
  vehicle.hangUp()
  await clock.passAsync(100)
  const lost = runtime.getSnapshot()
  expect(lost).toMatchObject({
    connection: { kind: "disconnected", reason: "The vehicle hung up." },
    staleLink: { vehicle: { systemId: 1 }, downloaded: 2, total: 2 },
    parameters: [{ id: "A" }, { id: "B" }],
    hardware: { uartsFile: { status: "idle" } },
  })
  expect(lost).not.toHaveProperty("vehicle")

  await runtime.connect()
  const read = runtime.requestParameterList({ strategy: "parameter-protocol" })
  await clock.passAsync(2000)
  await read
  const back = runtime.getSnapshot()
  expect(back).toMatchObject({ vehicle: { systemId: 1 }, parameterStats: { status: "complete" } })
  expect(back).not.toHaveProperty("staleLink")
})

test("leaves nothing behind when it ends", async () => {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { A: 1 } })
  const command = runtime.sendCommand(42_000, [0, 0, 0, 0, 0, 0, 0], { waitForAck: true })
  const notice = runtime.waitForStatusText("never said", 60_000)
  const ends = Promise.allSettled([command, notice])
  await runtime.disconnect()
  runtime.destroy()
  vehicle.close()
  await clock.passAsync(60_000, 1000)
  expect(await ends).toMatchObject([{ status: "rejected" }, { status: "rejected" }])
  expect(clock.waiting).toBe(0)
})

test("a reboot whose answer is lost has succeeded once the vehicle is seen to restart", async () => {
  const { clock, vehicle, runtime } = await meetVehicle()
  vehicle.onCommand(246, () => void vehicle.reboot(500))
  await Promise.all([expect(runtime.reboot()).resolves.toBeUndefined(), clock.passAsync(4000)])
})

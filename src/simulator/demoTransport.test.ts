// A newcomer's first minutes: the whole runtime, connected to vehicles that aren't there.
import { beforeAll, expect, test } from "vitest"
import { FakeScheduler } from "../../test/support/FakeScheduler"
import { loadWorkbookFromDisk } from "../../test/support/workbook"
import { PROFILES } from "../metadata/profiles"
import { MavlinkCodec } from "../protocol/MavlinkCodec"
import { MavlinkSession } from "../protocol/MavlinkSession"
import { ArduPilotRuntime } from "../runtime/ArduPilotRuntime"
import { createDemoTransport } from "./demoTransport"

// Loaded once for all tests in the file, before the first runtime is created.
beforeAll(loadWorkbookFromDisk)

/**
 * Transport, session and runtime share one fake clock. With separate clocks an answer could be due
 * at a time that the waiting side never reaches.
 */
async function connect(kind: string) {
  const scheduler = new FakeScheduler()
  const transport = createDemoTransport(kind, { scheduler })
  const session = new MavlinkSession(transport, new MavlinkCodec(), undefined, { scheduler })
  const runtime = new ArduPilotRuntime(session, PROFILES.ArduCopter, {
    scheduler,
    // A frame is drawn 20 ms after it was asked for, the same as the step in which the clock is
    // moved below.
    requestFrame: draw => scheduler.schedule(draw, 20),
    metadataByVehicle: PROFILES,
  })
  await runtime.connect()
  // Not awaited, because the list arrives only while the clock moves. The catch keeps a failed
  // download from becoming an unhandled rejection; the test sees the outcome in the snapshot.
  runtime.requestParameterList().catch(() => undefined)
  await scheduler.passAsync(2000, 20)
  return { clock: scheduler, runtime }
}

// Each row names the kind of demo, the firmware it must report and the exact number of its
// parameters. A change to the simulated parameters has to be made here too.
test.each([
  ["demo", "ArduCopter", 1248],
  ["demo-plane", "ArduPlane", 1475],
  ["demo-rover", "ArduRover", 1273],
  ["demo-sub", "ArduSub", 1253],
])(
  "%s shows live values within 2 s, then all its parameters, and lets one be changed",
  async (kind, firmware, count) => {
    const { clock, runtime } = await connect(kind)
    const { vehicle, liveVerification: live, preArmStatus } = runtime.getSnapshot()
    expect(vehicle?.vehicle).toBe(firmware)
    expect(preArmStatus.healthy).toBe(true)
    const seen = [
      live.rcInput,
      live.batteryTelemetry,
      live.attitudeTelemetry,
      live.globalPosition,
      live.gyroSensor,
    ]
    expect(seen.map(({ verified }) => verified)).toEqual([true, true, true, true, true])

    // With the 2 s spent in connect, the whole list has 5 s of simulated time to arrive.
    await clock.passAsync(3000, 20)
    expect(runtime.getSnapshot().parameterStats).toMatchObject({
      status: "complete",
      downloaded: count,
      total: count,
    })
    // The promise is kept and awaited only after time has passed. Awaiting it at once would stand
    // still, since nobody else moves the clock.
    const writing = runtime.setParameter("BATT_LOW_VOLT", 14.6)
    await clock.passAsync(100)
    // Parameters travel as 32-bit floats, which can't hold 14.6 exactly. The confirmed value is
    // the nearest one, about 14.60000038.
    await expect(writing).resolves.toMatchObject({ confirmedValue: Math.fround(14.6) })

    // Screens call a link stale when its heartbeat stays away for four seconds.
    await clock.passAsync(10_000, 100)
    const { liveVerification: later } = runtime.getSnapshot()
    // After ten more seconds attitude may be at most one 100 ms step old, and the battery at most
    // a second.
    expect(clock.nowUnixMs() - (later.attitudeTelemetry.lastSeenAtMs ?? 0)).toBeLessThanOrEqual(100)
    expect(clock.nowUnixMs() - (later.batteryTelemetry.lastSeenAtMs ?? 0)).toBeLessThanOrEqual(1000)
    await runtime.disconnect()
    runtime.destroy()
    // No timer may be left once the runtime is gone, or a closed connection would go on working in
    // the background.
    expect(clock.waiting).toBe(0)
  },
)

test("its accelerometers are calibrated in six postures, its compass at once", async () => {
  const { clock, runtime } = await connect("demo")
  await clock.passAsync(3000, 20)
  const actions = () => runtime.getSnapshot().guidedActions
  // Starts the action, gives it 200 ms of simulated time for the answers and then waits for its
  // end. An action that needs longer would never settle here.
  const run = async (actionId: "calibrate-accelerometer" | "calibrate-compass") => {
    const running = runtime.runGuidedAction(actionId)
    await clock.passAsync(200, 10)
    await running
  }
  // In manual mode each posture waits for another run of the same action, so the loop below
  // confirms them one by one.
  runtime.useManualCalibrationSteps()
  // This first run only starts the calibration; the six runs in the loop confirm the postures.
  await run("calibrate-accelerometer")
  const labels: (string | undefined)[] = []
  for (let posture = 1; posture <= 6; posture++) {
    // Nobody is in a hurry: the vehicle goes on asking.
    await clock.passAsync(100_000, 1000)
    // The label is read before the run, so it names the posture that is about to be confirmed.
    labels.push(actions()["calibrate-accelerometer"].ctaLabel)
    await run("calibrate-accelerometer")
  }
  // The pattern removes the fixed words around the name: "Confirm Level Position" becomes "Level".
  expect(labels.map(label => label?.replace(/Confirm | Position/g, ""))).toEqual([
    "Level",
    "Left Side",
    "Right Side",
    "Nose Down",
    "Nose Up",
    "Back",
  ])
  // The sixth confirmation finds no further text, so the vehicle reports the end and stops asking.
  expect(actions()["calibrate-accelerometer"].status).toBe("succeeded")
  await run("calibrate-compass")
  expect(actions()["calibrate-compass"].status).toBe("succeeded")
})

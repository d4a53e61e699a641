// Motors of a scripted quad X turn for as long as they were told to, or until a stop. A story lists what the
// vehicle heard: seconds since the request, then "start" or "stop" and the place in the test order.
import { describe, expect, test } from "vitest"
import { FakeScheduler } from "../../../test/support/FakeScheduler"
import { meetVehicle } from "../../../test/support/meetVehicle"
import type { ScriptedVehicle } from "../../../test/vehicle/ScriptedVehicle"
import type { Fields } from "../../../test/vehicle/wire"
import type { MotorTestRequest } from "./motorTestPolicy"
import { TurningMotors } from "./TurningMotors"

const DO_MOTOR_TEST = 209
const QUAD = {
  FRAME_CLASS: 1,
  FRAME_TYPE: 1,
  SERVO1_FUNCTION: 33,
  SERVO2_FUNCTION: 34,
  SERVO3_FUNCTION: 35,
  SERVO4_FUNCTION: 36,
}
const LEVEL = { throttlePercent: 10, durationSeconds: 2 }
const M1: MotorTestRequest = { outputChannel: 1, ...LEVEL }
const SEQUENCE: MotorTestRequest = { runAllOutputs: true, ...LEVEL }
const TOGETHER: MotorTestRequest = { runAllOutputsSimultaneous: true, ...LEVEL }
const ACCEPTED = 0
const DENIED = 2

async function bench() {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: QUAD })
  const startMs = clock.nowUnixMs()
  const story: string[] = []
  vehicle.onCommand(DO_MOTOR_TEST, ([place, , throttle]) => {
    const seconds = Math.round((clock.nowUnixMs() - startMs) / 100) / 10
    story.push(`${seconds} ${throttle === 0 ? "stop" : "start"} ${place}`)
    return ACCEPTED
  })
  const state = () => runtime.getSnapshot().motorTest
  return { clock, vehicle, runtime, story, state }
}

test("one motor turns for its time, named by its place in the test order", async () => {
  const { clock, vehicle, runtime, state } = await bench()
  const started = runtime.runMotorTest({ ...M1, outputChannel: 2 })
  await clock.passAsync(10, 1)
  await started
  expect(vehicle.heard("COMMAND_LONG").at(-1)).toMatchObject({ params: [3, 0, 10, 2, 1, 0, 0] })
  expect(state()).toMatchObject({
    status: "running",
    activeOutputChannels: [2],
    selectedMotorNumber: 2,
    summary: "Motor test running on OUT2 / M2 at 10% for 2.0 seconds.",
  })
  await clock.passAsync(2200)
  expect(state().status).toBe("running")
  await clock.passAsync(100)
  expect(state()).toMatchObject({ status: "succeeded", activeOutputChannels: [] })
})

test("four motors turn one after the other", async () => {
  const { clock, runtime, story, state } = await bench()
  void runtime.runMotorTest(SEQUENCE)
  await clock.passAsync(12_000, 10)
  expect(story).toEqual(["0 start 1", "2.5 start 3", "5 start 4", "7.5 start 2"])
  expect(state()).toMatchObject({ status: "succeeded", selectedOutputCount: 4 })
})

test("a sequence stops at once on request, and starts no further motor", async () => {
  const { clock, runtime, story, state } = await bench()
  void runtime.runMotorTest(SEQUENCE)
  await clock.passAsync(3000, 10)
  const stopped = runtime.stopMotorTest()
  await clock.passAsync(10_000, 10)
  expect(await stopped).toEqual({ sent: true, acknowledged: true })
  expect(story).toEqual(["0 start 1", "2.5 start 3", "3 stop 3"])
  expect(state()).toMatchObject({ status: "failed", activeOutputChannels: [] })
  expect(await runtime.stopMotorTest()).toEqual({ sent: false, acknowledged: true })
})

test("a sequence ends with a restart of the vehicle", async () => {
  const { clock, vehicle, runtime, story, state } = await bench()
  void runtime.runMotorTest(SEQUENCE)
  await clock.passAsync(200, 10)
  vehicle.reboot(500)
  await clock.passAsync(10_000, 10)
  expect(story.filter(entry => entry.includes("start"))).toEqual(["0 start 1"])
  expect(state().status).toBe("idle")
})

test("all motors stop together, without waiting for each other's answers", async () => {
  const { clock, vehicle, runtime, story } = await bench()
  void runtime.runMotorTest(TOGETHER)
  await clock.passAsync(1000, 10)
  vehicle.whenSaying("COMMAND_ACK", { delayMs: 300 })
  const stopped = runtime.stopMotorTest()
  await clock.passAsync(1000, 10)
  expect(story).toEqual([
    ...["0 start 1", "0 start 3", "0 start 4", "0 start 2"],
    ...["1 stop 1", "1 stop 3", "1 stop 4", "1 stop 2"],
  ])
  expect(await stopped).toEqual({ sent: true, acknowledged: true })
})

const isMotorCommand = ({ command }: Fields) => command === DO_MOTOR_TEST

/** From now on no command of a motor test gets through. Call to end that. */
const deafen = (vehicle: ScriptedVehicle) =>
  vehicle.whenHearing("COMMAND_LONG", { lose: true, where: isMotorCommand })

test("all motors are told again when one of four answers is lost", async () => {
  const { clock, vehicle, runtime, story } = await bench()
  void runtime.runMotorTest(TOGETHER)
  await clock.passAsync(1000, 10)
  vehicle.whenSaying("COMMAND_ACK", { lose: true, times: 1, where: isMotorCommand })
  const stopped = runtime.stopMotorTest()
  await clock.passAsync(1000, 10)
  expect(await stopped).toEqual({ sent: true, acknowledged: true })
  expect(story.slice(4).join()).toBe(
    "1 stop 1,1 stop 3,1 stop 4,1 stop 2,1.4 stop 1,1.4 stop 3,1.4 stop 4,1.4 stop 2",
  )
})

test("the late answer to the start does not pass for the answer to the stop", async () => {
  const { clock, vehicle, runtime, story, state } = await bench()
  const delay = vehicle.whenSaying("COMMAND_ACK", { delayMs: 1000, where: isMotorCommand })
  const started = runtime.runMotorTest(M1)
  await clock.passAsync(500, 10)
  delay()
  vehicle.whenSaying("COMMAND_ACK", { lose: true, where: isMotorCommand })
  const stopped = runtime.stopMotorTest()
  await clock.passAsync(5000, 10)
  expect(await stopped).toEqual({ sent: true, acknowledged: false })
  await started
  expect(state().stopOverdue).toBe(true)
  vehicle.whenSaying("COMMAND_ACK", {})
  expect(story.at(-1)).toBe("5.3 stop 1")
})

test.each([
  ["", {}],
  [
    ", not even from old firmware, which doesn't say whom it answers",
    { target_system: 0, target_component: 0 },
  ],
])("the answer to a start that was given up stops no motor%s", async (_name, target) => {
  const { clock, vehicle, runtime, story, state } = await bench()
  const change = (answer: Fields) => ({ ...answer, ...target })
  vehicle.whenSaying("COMMAND_ACK", { change, delayMs: 3200, times: 1, where: isMotorCommand })
  vehicle.whenSaying("COMMAND_ACK", { change })
  const started = runtime.runMotorTest({ ...M1, durationSeconds: 30 }, { expertMode: true }).catch(String)
  await clock.passAsync(100, 10)
  const hear = deafen(vehicle)
  await clock.passAsync(5000, 10)
  expect([state().stopOverdue, ...story]).toEqual([true, "0 start 1"])
  hear()
  await clock.passAsync(2000, 10)
  expect(await started).toContain("Timed out waiting for DO_MOTOR_TEST")
  expect(story[1]).toBe("5.4 stop 1")
  expect(state().stopOverdue).toBeUndefined()
})

test("the late answers to a repeated stop don't pass for the answer to the next one", async () => {
  const { clock, vehicle, runtime, state } = await bench()
  const delay = vehicle.whenSaying("COMMAND_ACK", { delayMs: 1400, where: isMotorCommand })
  void runtime.runMotorTest(M1)
  await clock.passAsync(1500, 10)
  const stopped = runtime.stopMotorTest()
  await clock.passAsync(1450, 10)
  expect(await stopped).toEqual({ sent: true, acknowledged: true })
  delay()
  vehicle.whenSaying("COMMAND_ACK", { lose: true, where: isMotorCommand })
  void runtime.runMotorTest({ ...M1, durationSeconds: 5 }).catch(() => {})
  await clock.passAsync(100, 10)
  deafen(vehicle)
  void runtime.stopMotorTest()
  await clock.passAsync(3000, 10)
  expect(state().stopOverdue).toBe(true)
})

describe("a stop that nobody hears", () => {
  test("is repeated until it is answered, however long that takes", async () => {
    const { clock, vehicle, runtime, story, state } = await bench()
    void runtime.runMotorTest({ ...M1, durationSeconds: 30 }, { expertMode: true })
    await clock.passAsync(500, 10)
    const hear = deafen(vehicle)
    const stopped = runtime.stopMotorTest()
    clock.correctWallClock(3_600_000)
    await clock.passAsync(9500, 10)
    clock.correctWallClock(-3_600_000)
    expect(await stopped).toEqual({ sent: true, acknowledged: false })
    expect(state()).toMatchObject({ status: "failed", stopOverdue: true })
    hear()
    // Busy, so it may still turn.
    const change = (answer: Fields) => ({ ...answer, result: 1 })
    vehicle.whenSaying("COMMAND_ACK", { change, times: 1, where: isMotorCommand })
    await clock.passAsync(2000, 10)
    expect(story).toEqual(["0 start 1", "10.1 stop 1", "10.5 stop 1"])
    expect(state().stopOverdue).toBeUndefined()
    expect(await runtime.stopMotorTest()).toEqual({ sent: false, acknowledged: true })
  })

  test("is not repeated for longer than the motor can turn", async () => {
    const { clock, vehicle, runtime, story, state } = await bench()
    void runtime.runMotorTest(M1)
    await clock.passAsync(500, 10)
    const hear = deafen(vehicle)
    void runtime.stopMotorTest()
    await clock.passAsync(6000, 10)
    expect(state().stopOverdue).toBeUndefined()
    hear()
    await clock.passAsync(2000, 10)
    expect(story).toEqual(["0 start 1"])
  })

  test.each([
    ["", M1, 1, 100, ["0 start 1", "3.8 stop 1"]],
    [" of a sequence's second motor", SEQUENCE, 2, 5700, ["0 start 1", "5.5 start 3", "9.3 stop 3"]],
  ])(
    "follows by itself when the answer to the start%s was lost, too",
    async (_name, test, starts, ms, expected) => {
      const { clock, vehicle, runtime, story, state } = await bench()
      vehicle.whenSaying("COMMAND_ACK", { times: starts - 1, where: isMotorCommand })
      vehicle.whenSaying("COMMAND_ACK", { lose: true, times: 1, where: isMotorCommand })
      const started = runtime.runMotorTest({ ...test, durationSeconds: 5 }).catch(() => {})
      await clock.passAsync(ms, 10)
      const hear = deafen(vehicle)
      await clock.passAsync(3300, 10)
      hear()
      await clock.passAsync(2000, 10)
      await started
      expect(state().summary).toContain("Timed out waiting for DO_MOTOR_TEST")
      expect(story).toEqual(expected)
    },
  )

  test("comes before the next test, which starts only once it is answered", async () => {
    const { clock, vehicle, runtime, story, state } = await bench()
    const next = () =>
      runtime.runMotorTest({ ...M1, outputChannel: 2 }).then(
        () => "started",
        (error: Error) => error.message,
      )
    void runtime.runMotorTest({ ...M1, durationSeconds: 5 })
    await clock.passAsync(500, 10)
    const hear = deafen(vehicle)
    void runtime.stopMotorTest()
    await clock.passAsync(3100, 10)
    const refused = next()
    await clock.passAsync(3100, 10)
    expect(await refused).toContain("Motor test stop sent but not acknowledged")
    expect(state().status).toBe("failed")
    const started = next()
    await clock.passAsync(300, 10)
    hear()
    await clock.passAsync(500, 10)
    expect([await started, ...story]).toEqual(["started", "0 start 1", "7.3 stop 1", "7.3 start 3"])
  })

  test("comes before the same motor starts again, too", async () => {
    const { clock, vehicle, runtime, story } = await bench()
    const hear = deafen(vehicle)
    void runtime.runMotorTest(M1).catch(() => {})
    await clock.passAsync(3100, 10)
    void runtime.runMotorTest(M1, { replaceRunningTest: true })
    await clock.passAsync(100, 10)
    hear()
    await clock.passAsync(1000, 10)
    expect(story).toEqual(["3.4 stop 1", "3.4 start 1"])
  })

  test("goes out over the next link when this one breaks", async () => {
    const { clock, vehicle, runtime, story } = await bench()
    void runtime.runMotorTest({ ...M1, durationSeconds: 5 })
    await clock.passAsync(500, 10)
    vehicle.hangUp()
    await clock.passAsync(1000, 10)
    void runtime.connect()
    await clock.passAsync(1000, 10)
    expect(story).toEqual(["0 start 1", "1.7 stop 1"])
  })
})

test("a refused motor stops those that turn already, and says why", async () => {
  const { clock, vehicle, runtime, story, state } = await bench()
  vehicle.onCommand(DO_MOTOR_TEST, ([place, , throttle]) => {
    story.push(`${throttle === 0 ? "stop" : "start"} ${place}`)
    if (place !== 4 || throttle === 0) return ACCEPTED
    vehicle.later(() => vehicle.text("Motor Test: RC not calibrated", 2), 500)
    return DENIED
  })
  const failed = runtime.runMotorTest(TOGETHER).catch((error: Error) => error.message)
  await clock.passAsync(100, 10)
  expect(story).toEqual(["start 1", "start 3", "start 4", "stop 1", "stop 3", "stop 4"])
  await clock.passAsync(1100, 10)
  expect(await failed).toMatch("rejected DO_MOTOR_TEST (DENIED). Reason from autopilot: Motor Test: RC not")
  expect(state()).toMatchObject({ status: "failed", summary: await failed })
})

test("a slider moved to another motor stops the first one; on the same motor it only changes the level", async () => {
  const { clock, runtime, story } = await bench()
  const options = { replaceRunningTest: true }
  for (const request of [M1, { ...M1, throttlePercent: 12 }, { ...M1, outputChannel: 2 }]) {
    void runtime.runMotorTest(request, options)
    await clock.passAsync(500, 10)
  }
  expect(story).toEqual(["0 start 1", "0.5 start 1", "1 stop 1", "1 start 3"])
})

test("a replacement with other outputs is refused and leaves the running test alone", async () => {
  const { clock, runtime, state } = await bench()
  const some = (outputChannels: readonly number[]) => ({ ...TOGETHER, outputChannels })
  const options = { replaceRunningTest: true, allowMappedMotorSequence: true }
  void runtime.runMotorTest(some([1, 2]), options)
  await clock.passAsync(500, 10)
  await expect(runtime.runMotorTest(some([1, 3]), options)).rejects.toThrow(
    "Stop the current test before changing selected outputs.",
  )
  expect(state()).toMatchObject({ status: "running", activeOutputChannels: [1, 2] })
})

test("a disconnect first stops the motors, but does not wait for ever", async () => {
  const { clock, vehicle, runtime, story } = await bench()
  void runtime.runMotorTest(M1)
  await clock.passAsync(500, 10)
  vehicle.whenSaying("COMMAND_ACK", { lose: true })
  const startMs = clock.nowUnixMs()
  let endedAfterMs = 0
  runtime.disconnect().then(() => {
    endedAfterMs = clock.nowUnixMs() - startMs
  })
  await clock.passAsync(3000, 10)
  expect(story).toEqual(["0 start 1", "0.5 stop 1", "0.9 stop 1", "1.3 stop 1"])
  expect(endedAfterMs).toBe(1000)
})

test("a closing window is held for as long as a motor may turn", () => {
  const clock = new FakeScheduler()
  const motors = new TurningMotors(clock)
  motors.started(1, 5)
  expect(motors.held().closing).toContain("电机可能仍在转动")
  clock.pass(8000)
  expect(motors.held()).toEqual({})
})

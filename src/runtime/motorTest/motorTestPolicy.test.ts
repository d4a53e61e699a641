/*
 * Checks two decisions made before a motor is started: which place in the test order a motor gets,
 * and whether a requested test may run. Both are tables of cases, each fed straight into the
 * function under test, with no command sent. The second table builds its snapshots from shared
 * parameters and small changes to them, and passes a fixed time, so a case's outcome never hangs
 * on the real clock.
 */
import { expect, test } from "vitest"
import { COPTER, readySnapshot } from "../../../test/support/readySnapshot"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { resolveMotorTestSequence } from "./motorTestOrder"
import { evaluateMotorTestRequest, type MotorTestOptions, type MotorTestRequest } from "./motorTestPolicy"
import { IDLE_MOTOR_TEST } from "./motorTestStates"

// The rows take different routes to an answer. Y6 type 0 has no entry and falls back to the
// default order, V-tail (class 1, type 4) is missing from the table and is read from the motor
// layouts, and the bicopter ignores its type. Without a known order each motor keeps its own
// number and `mapped` is false.
test.each([
  ["quad X", 1, 1, [1, 3, 4, 2], true],
  ["quad plus", 1, 0, [2, 4, 1, 3], true],
  ["Y6, any type without its own order", 5, 0, [2, 5, 6, 4, 1, 3], true],
  ["Y6F", 5, 11, [3, 1, 5, 4, 2, 6], true],
  ["bicopter", 10, 0, [3, 1], true],
  ["quad V-tail, from its drawing", 1, 4, [1, 3, 4, 2], true],
  ["unknown frame", 99, 0, [1, 2, 3], false],
  ["no frame", undefined, 1, [1, 2], false],
])("test order of %s", (_name, frameClass, frameType, order, mapped) => {
  // The expected order also sets which motors are asked for: index 1 asks for M2, which on quad X
  // must give 3.
  const found = order.map((_, index) => resolveMotorTestSequence(frameClass, frameType, index + 1))
  expect(found).toEqual(order.map(sequence => ({ sequence, mapped })))
})

const NOW = 100_000
const QUAD = {
  FRAME_CLASS: 1,
  FRAME_TYPE: 1,
  SERVO1_FUNCTION: 33,
  SERVO2_FUNCTION: 34,
  SERVO3_FUNCTION: 35,
  SERVO4_FUNCTION: 36,
  SERVO5_FUNCTION: 0,
}
/**
 * Throttle and duration lie well within the limits, so a row that changes one of them can fail for
 * that reason alone.
 */
const ONE: MotorTestRequest = { outputChannel: 1, throttlePercent: 10, durationSeconds: 2 }
const ALL: MotorTestRequest = { runAllOutputs: true, throttlePercent: 10, durationSeconds: 2 }
const SOME: MotorTestRequest = { runAllOutputsSimultaneous: true, throttlePercent: 10, durationSeconds: 2 }
/**
 * OUT4 keeps its motor while OUT3 loses one, which leaves a hole in the numbering.
 */
const GAP = { ...QUAD, SERVO3_FUNCTION: 0 }
const armed = { vehicle: { ...COPTER, armed: true } }
/**
 * The vehicle still reports armed here, so only the age of the last test decides: at 4000 ms it is
 * excused, at exactly 5000 ms no longer.
 */
const testedAt = (completedAtMs: number) => ({
  ...armed,
  motorTest: { ...IDLE_MOTOR_TEST, status: "failed", completedAtMs } as const,
})
const running = { motorTest: { ...IDLE_MOTOR_TEST, status: "running" } } as const
const IN_PROGRESS = "A motor test is already in progress."
const ARMED = "The vehicle reports armed=true."
const NOT_IN_ORDER =
  "All-motor tests require a contiguous motor sequence starting at M1. Fix the motor mapping or use an individual motor slider."

// A row without a last element expects permission. `uncappedDuration` lifts the upper limit but
// still demands a finite number, hence the infinite case.
test.each<
  [string, Record<string, number>, Partial<RuntimeSnapshot>, MotorTestRequest, MotorTestOptions, string?]
>([
  ["one motor", QUAD, {}, ONE, {}],
  ["no link", QUAD, { connection: { kind: "idle" } }, ONE, {}, "The transport is not connected."],
  ["armed", QUAD, armed, ONE, {}, ARMED],
  ["armed by the test that ended 4 s ago", QUAD, testedAt(NOW - 4000), ONE, {}],
  ["armed, and the last test ended 5 s ago", QUAD, testedAt(NOW - 5000), ONE, {}, ARMED],
  ["while another test runs", QUAD, running, ONE, {}, IN_PROGRESS],
  ["in place of another test", QUAD, running, ONE, { replaceRunningTest: true }],
  [
    "an output without a motor",
    QUAD,
    {},
    { ...ONE, outputChannel: 5 },
    {},
    "OUT5 is not mapped as a motor output.",
  ],
  ["no output", QUAD, {}, { throttlePercent: 10, durationSeconds: 2 }, {}, "Select a mapped motor output."],
  ["all motors", QUAD, {}, ALL, {}],
  ["all motors with a gap", GAP, {}, ALL, {}, NOT_IN_ORDER],
  ["all motors with a gap that is wanted", GAP, {}, ALL, { allowMappedMotorSequence: true }],
  ["some motors", QUAD, {}, { ...SOME, outputChannels: [1, 3] }, { allowMappedMotorSequence: true }],
  [
    "a motor twice",
    QUAD,
    {},
    { ...SOME, outputChannels: [3, 3] },
    {},
    "Select one or more distinct mapped motor outputs.",
  ],
  [
    "some motors in turn",
    QUAD,
    {},
    { ...ALL, outputChannels: [1] },
    {},
    "Selected outputs require a simultaneous test without another selection mode.",
  ],
  [
    "too much throttle",
    QUAD,
    {},
    { ...ONE, throttlePercent: 100.5 },
    {},
    "Throttle must stay between 1 and 100 percent.",
  ],
  [
    "throttle that is no number",
    QUAD,
    {},
    { ...ONE, throttlePercent: Number.NaN },
    {},
    "Throttle must be set between 1 and 100 percent.",
  ],
  [
    "too long",
    QUAD,
    {},
    { ...ONE, durationSeconds: 5.5 },
    {},
    "Duration must stay between 0.1 and 5 seconds.",
  ],
  ["long, for experts", QUAD, {}, { ...ONE, durationSeconds: 5.5 }, { expertMode: true }],
  [
    "for ever",
    QUAD,
    {},
    { ...ONE, durationSeconds: Number.POSITIVE_INFINITY },
    { uncappedDuration: true },
    "Duration must be set at least 0.1 seconds.",
  ],
])("judges a test of %s", (_name, values, changes, request, options, reason) => {
  const { allowed, reasons } = evaluateMotorTestRequest(readySnapshot(values, changes), request, options, NOW)
  // The whole list is compared, so an additional reason fails the case too, although
  // `MotorTestService` reports just the first.
  expect(reasons).toEqual(reason === undefined ? [] : [reason])
  expect(allowed).toBe(reason === undefined)
})

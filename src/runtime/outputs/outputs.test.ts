/*
 * Runs the output code on snapshots built from a few parameters. The first tests go from
 * SERVOn_FUNCTION values to assignments and on to the notes; the plane tests feed such assignments
 * to the surface and group builders. The rest call the small helpers for reversal, levels and
 * reordering directly with plain values.
 */
import { expect, test } from "vitest"
import { COPTER, readySnapshot } from "../../../test/support/readySnapshot"
import { invertGuidedReorderMapping, isGuidedReorderComplete } from "./guidedReorder"
import { liveOutputLevel } from "./liveOutputLevel"
import { resolveMotorReverseEligibility } from "./motorReversal"
import { deriveOutputMappingSummary, deriveServoOutputAssignments } from "./outputMapping"
import { buildPlaneControlSurfaces } from "./planeControlSurfaces"
import { buildVehicleOutputSummary } from "./vehicleOutputs"

/**
 * Snapshots describe a copter unless this is passed, so the plane tests have to hand it over
 * explicitly.
 */
const PLANE = { ...COPTER, vehicle: "ArduPlane" } as const

/** SERVO1_FUNCTION and on. */
const servos = (...functions: readonly number[]) =>
  Object.fromEntries(functions.map((value, index) => [`SERVO${index + 1}_FUNCTION`, value]))

// 1.4 is read as the whole number 1, hence pass-through, and 94 is in no set, hence "other". On
// the bicopter, 33 is no motor because only 73 and 74 are. On the singlecopter, 33 and 36 stand
// for motors 1 and 4, which are fins, while 37 is M5.
test.each<[string, Record<string, number>, string]>([
  ["a quad's motors", servos(33, 34, 35, 36), "M1 M2 M3 M4"],
  ["receiver, LED strip and script", servos(1.4, 120, 94, 0), "pass-through peripheral other unused"],
  ["motors beyond the twelfth", servos(85, 160, 179), "M12 M13 M32"],
  ["a bicopter's two throttles", { FRAME_CLASS: 10, ...servos(73, 74, 33) }, "M1 M2 other"],
  ["a tricopter's tail servo", { FRAME_CLASS: 7, ...servos(39) }, "control-surface"],
  ["a singlecopter's fins", { FRAME_CLASS: 8, ...servos(33, 36, 37) }, "control-surface control-surface M5"],
])("finds %s", (_name, values, expected) => {
  const outputs = deriveServoOutputAssignments(readySnapshot(values))
  // Joined into one text, the kinds are checked together with their order and motor numbers.
  expect(
    outputs.map(({ kind, motorNumber }) => (kind === "motor" ? `M${motorNumber}` : kind)).join(" "),
  ).toBe(expected)
})

test("a plane has no frame class, and a motor function there is no motor", () => {
  // FRAME_CLASS is set on purpose: read as on a copter, it would change the label and the expected
  // motors.
  const snapshot = readySnapshot(
    { Q_ENABLE: 1, Q_TILT_ENABLE: 1, FRAME_CLASS: 1, ...servos(33) },
    { vehicle: PLANE },
  )
  const { airframe, outputs, notes } = deriveOutputMappingSummary(snapshot, "ArduPlane")
  expect(airframe).toMatchObject({ frameClassLabel: "Tiltrotor QuadPlane", frameTypeLabel: "—" })
  // The label comes from the function number alone, so it still says "Motor 1" although the kind
  // is "other".
  expect(outputs[0]).toMatchObject({ kind: "other", functionLabel: "Motor 1" })
  expect(notes[0]).toBe("FRAME_TYPE is not used for Tiltrotor QuadPlane airframes.")
})

/**
 * A quad expects four motors, functions 33 to 36.
 */
const QUAD_X = { FRAME_CLASS: 1, FRAME_TYPE: 1 }

// With 33 given twice, four outputs are mapped and the count fits, so only the missing M4 is
// noted. With function 0 on the fourth output both checks speak up. Without any outputs the frame
// is not compared at all.
test.each<[string, Record<string, number>, readonly string[]]>([
  [
    "nothing to say about a complete quad",
    { ...QUAD_X, ...servos(33, 34, 35, 36) },
    [
      "Frame geometry and primary output mapping look internally consistent in the current parameter snapshot.",
    ],
  ],
  [
    "a motor is missing",
    { ...QUAD_X, ...servos(33, 34, 35, 0) },
    ["Expected 4 motor outputs for Quad, but only 3 are mapped.", "Missing motor assignments: M4."],
  ],
  ["one motor is there twice", { ...QUAD_X, ...servos(33, 33, 34, 35) }, ["Missing motor assignments: M4."]],
  ["no outputs are known", QUAD_X, ["No SERVOx_FUNCTION parameters were available in the current snapshot."]],
])("notes: %s", (_name, values, notes) => {
  expect(deriveOutputMappingSummary(readySnapshot(values), "ArduCopter").notes).toEqual(notes)
})

test("half a pair of control surfaces is incomplete", () => {
  // 77 is the left elevon only, 19 the elevator and 70 the throttle.
  const outputs = deriveServoOutputAssignments(readySnapshot(servos(77, 19, 70), { vehicle: PLANE }))
  const { surfaces, incompleteCount } = buildPlaneControlSurfaces(outputs, channel => channel === 2)
  // The order is that of the surface groups, so the elevon comes last although it is on output 1.
  expect(surfaces).toEqual([
    {
      key: "elevator",
      label: "Elevator",
      channels: [{ channelNumber: 2, reversed: true }],
      status: "mapped",
    },
    {
      key: "throttle",
      label: "Throttle",
      channels: [{ channelNumber: 3, reversed: false }],
      status: "mapped",
    },
    {
      key: "elevon",
      label: "Elevon",
      channels: [{ channelNumber: 1, reversed: false, side: "Left" }],
      status: "incomplete",
      note: "Right side not mapped",
    },
  ])
  expect(incompleteCount).toBe(1)
})

test("groups a plane's outputs by what they steer", () => {
  // Output 3 has function 0, so it appears in no group and the configured count is 3 of 4.
  const outputs = deriveServoOutputAssignments(readySnapshot(servos(4, 2, 0, 90), { vehicle: PLANE }))
  const { groups, configuredCount } = buildVehicleOutputSummary("ArduPlane", outputs)
  expect(groups.map(group => [group.id, group.outputs.map(({ channelNumber }) => channelNumber)])).toEqual([
    ["primary", [1]],
    ["secondary", [2]],
    ["other", [4]],
  ])
  expect(configuredCount).toBe(3)
})

// Protocol 6 lies within the range 4 to 7. An omitted ESC type counts as 0, which blocks the
// reversal just as a protocol outside the range does.
test.each([
  [{ motPwmType: 6, dshotEscType: 1 }, true],
  [{ motPwmType: 6 }, false],
  [{ motPwmType: 0, dshotEscType: 1 }, false],
  [{}, false],
])("a motor with %j can be reversed: %s", (settings, canReverse) => {
  expect(resolveMotorReverseEligibility(settings).canReverse).toBe(canReverse)
})

// 900 is below the minimum, so the fraction is clamped to 0 and the limit is reported. A pwm of 0
// is below it too, but counts as undriven and not as a limit. With a limit missing, no fraction
// can be given.
test.each([
  [
    { pwm: 1500, min: 1000, max: 2000 },
    { pwm: 1500, fraction: 0.5, undriven: false, atLimit: false },
  ],
  [
    { pwm: 900, min: 1000, max: 2000 },
    { pwm: 900, fraction: 0, undriven: false, atLimit: true },
  ],
  [
    { pwm: 0, min: 1000, max: 2000 },
    { pwm: 0, undriven: true, atLimit: false },
  ],
  [
    { pwm: 1500, min: 1000 },
    { pwm: 1500, undriven: false, atLimit: false },
  ],
  [
    { min: 1000, max: 2000 },
    { undriven: false, atLimit: false },
  ],
])("level of %j", (output, level) => {
  expect(liveOutputLevel(output)).toEqual(level)
})

test("a reorder is complete when every motor has a place of its own", () => {
  // Two motors share position 1: the count of 2 fits, but there is only one distinct position.
  expect(isGuidedReorderComplete({ a: 1, b: 1 }, 2)).toBe(false)
  expect(isGuidedReorderComplete({ a: 1, b: 2 }, 2)).toBe(true)
  expect(invertGuidedReorderMapping({ a: 1, b: 2 })).toEqual({ 1: "a", 2: "b" })
})

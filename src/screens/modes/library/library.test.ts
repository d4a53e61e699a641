/*
 * Exercises the library through its index, on small snapshots built from parameter values and,
 * where needed, live pulses. Most groups are plain functions, so a test compares one answer with a
 * literal, often joined into a string to keep order visible. The exercises are run as a chain
 * instead: each state that comes back is fed into the next advance. There toBe is used on purpose,
 * since an unchanged state must be the very same object, while toMatchObject checks just the
 * fields that matter.
 */
import { describe, expect, test } from "vitest"
import { listParameters, readySnapshot } from "../../../../test/support/readySnapshot"
import { EMPTY_LIVE_VERIFICATION } from "../../../runtime/telemetry/liveVerification"
import {
  armSwitchTools,
  channelClaimTools,
  fiberModeTools,
  flightModeOptionTools,
  flightModeSlotForPwm,
  rcExerciseKit as kit,
  rcCalibrationTools,
  rcFunctionTools,
  rcLogicTools,
  rcMixerTools,
  stickDirectionTools,
  stickRoleTools,
} from "."

function vehicle(values: Record<string, number>, channels: number[] = []) {
  // Telemetry counts as verified as soon as one pulse is given, so leaving the pulses out is the
  // way to simulate a lost link. The first pulse belongs to channel 1.
  const rcInput = { verified: channels.length > 0, channelCount: channels.length, channels }
  return readySnapshot(values, { liveVerification: { ...EMPTY_LIVE_VERIFICATION, rcInput } })
}
const mode = (customMode: number, name: string, properties = 0) => ({
  customMode,
  name,
  properties,
  standardMode: 0,
})

test("a limit belongs to the position below it", () => {
  // Pairs on both sides of a limit, plus the outer edges: 750 and 2250 still have a position, 749
  // and 2251 have none. Each character of the expected string answers one pulse.
  const pwms = [749, 750, 1230, 1231, 1490, 1491, 1749, 1750, 2250, 2251]
  expect(pwms.map(pwm => flightModeSlotForPwm(pwm) ?? "-").join("")).toBe("-11234566-")
})

test("functions are read through drafts", () => {
  // Channel 3 holds an arm function too, yet isn't found, because the search covers the auxiliary
  // channels.
  const snapshot = vehicle({ RC3_OPTION: 153, RC6_OPTION: 46, RC7_OPTION: 154, RC9_OPTION: 153 })
  const { deriveArmSwitchAssignment, armSwitchAssignmentDrafts } = armSwitchTools
  expect(deriveArmSwitchAssignment(snapshot, { RC7_OPTION: "" })).toEqual({ channel: 7, airmode: true })
  // The text hides the vehicle's 154 on channel 7, so the search goes on to channel 9.
  expect(deriveArmSwitchAssignment(snapshot, { RC7_OPTION: "x" })).toEqual({ channel: 9, airmode: false })
  // Moving the switch clears the old channel before it sets the new one. The joined entries check
  // that order, which is the order of writing.
  expect(Object.entries(armSwitchAssignmentDrafts({ channel: 7, airmode: true }, 9, false)).join(" ")).toBe(
    "RC7_OPTION,0 RC9_OPTION,153",
  )
  // The vehicle has 46 on channel 6 and the draft puts it on 11 as well, so both rows are in
  // conflict and each names the other.
  const conflicts = rcFunctionTools.rcFunctionConflicts(
    rcFunctionTools.buildRcFunctionRows(snapshot, { RC11_OPTION: "46" }),
  )
  expect(conflicts.map(row => row.duplicateChannels)).toEqual([[11], [6]])
})

test("channels are claimed by sticks, the mode switch and functions", () => {
  // Yaw is moved to channel 1, where roll would be by default. The channel is then shown as yaw
  // alone, and channel 4 has no role.
  expect([...stickRoleTools.buildRcmapRoleByChannel(vehicle({ RCMAP_YAW: 1 }))].join(" ")).toBe(
    "1,Yaw 2,Pitch 3,Throttle",
  )
  // Without either parameter the channel is 5. FLTMODE_CH goes before MODE_CH even when it is 0,
  // which means no channel, so the 8 in the third case isn't used.
  const modeChannels = [{}, { MODE_CH: 8 }, { FLTMODE_CH: 0, MODE_CH: 8 }].map(values =>
    stickRoleTools.getModeChannelNumber(vehicle(values)),
  )
  expect(modeChannels).toEqual([5, 8, undefined])
  // Spreading the map shows its order: the mode channel first, then the options by channel.
  expect([
    ...channelClaimTools.deriveExternalChannelClaims(vehicle({ RC2_OPTION: 41, RC5_OPTION: 4 })),
  ]).toEqual([
    [5, ["Flight modes", "RC option — RTL"]],
    [2, ["Arm switch"]],
  ])
})

test("announced modes take the place of the catalogue", () => {
  // The second mode carries the lowest property bit and must be missing from the options.
  const availableModes = [mode(40, "FIBER"), mode(25, "SystemID", 1), mode(0, "STABILIZE")]
  const catalogOptions = [
    { value: 0, label: "Stabilize" },
    { value: 1, label: "Acro" },
  ]
  const options = flightModeOptionTools.buildFlightModeOptions({
    availableModes,
    catalogOptions,
    currentValue: 30,
  })
  // Three sources of a label in one list: the catalogue, the bare number for the unlisted present
  // value, and the announced name. "Acro" is absent, since the catalogue adds no modes once some
  // are announced.
  expect(options.map(({ label }) => label)).toEqual(["Stabilize", "Mode 30", "FIBER"])
  // An announced fibre mode brings its own number, 40, and the fixed 31 then no longer counts.
  // When just the parameter exists, as below, 31 does.
  expect(
    [40, 31].map(number => fiberModeTools.isFiberModeNumber({ availableModes, parameters: [] }, number)),
  ).toEqual([true, false])
  expect(fiberModeTools.isFiberModeNumber(vehicle({ FIBER_TILT_T: 1 }), 31)).toBe(true)
})

test("the RC logic is read and changed bit by bit", () => {
  const parameters = listParameters({
    RCL_ENABLE: 1,
    RCL1_FUNC: 94,
    RCL1_OPT: 48,
    RCL1_SRC: 6,
    RCL2_FUNC: 4,
    RCL2_OPT: 11,
  })
  // The third term exists in the drafts alone. It is still listed, with function 0, and takes up
  // its index, so the next free one is 4.
  const model = rcLogicTools.readRcLogicModel(parameters, { RCL3_SRC: "" })
  expect(model).toMatchObject({
    enabled: true,
    assignments: [
      { id: "rcl-1", channel: 6, levelMode: true, outputLevel: 1, lowPwm: 1700 },
      { id: "rcl-3", functionId: 0 },
    ],
    logicTerms: [{ id: "rcl-2", sourceType: "condition", inverted: true }],
    freeTermIndex: 4,
  })
  expect(rcLogicTools.encodeLevel(13, true, 9.4)).toBe(253)
  // Choosing the function that is already set leaves the options alone. A different one, as in the
  // next check, resets them to 0.
  expect(rcLogicTools.rcLogicUpdateDrafts(parameters, {}, 1, { functionId: 94 })).toEqual({ RCL1_FUNC: "94" })
  expect(rcLogicTools.rcLogicUpdateDrafts(parameters, {}, 1, { functionId: 4 })).toEqual({
    RCL1_FUNC: "4",
    RCL1_OPT: "0",
  })
  // The options go from 11 to 9, so just the bit worth 2 is cleared and the others survive the
  // change of source.
  expect(rcLogicTools.rcLogicUpdateLogicTermDrafts(parameters, {}, 2, { sourceType: "link" })).toEqual({
    RCL2_SRC: "0",
    RCL2_OPT: "9",
  })
  expect(rcLogicTools.rcLogicRemovePlan(parameters, 2).disable).toEqual({ RCL2_FUNC: "0" })
})

test("the mixer orders its functions and keeps its bands on the track", () => {
  const ordered = rcMixerTools.orderRcMixerFunctionCatalog(rcMixerTools.RC_MIXER_FUNCTION_CATALOG)
  expect(ordered.map(({ id }) => id)).toEqual([0, 18, 31, 46, 55, 22, 300, 301, 302, 303])
  // A band wider than the track is cut to its full width. One whose end lies before its start gets
  // width 0 at its start instead of a negative width.
  expect(rcMixerTools.computeBandGeometry(700, 2300)).toEqual({ leftPercent: 0, widthPercent: 100 })
  expect(rcMixerTools.computeBandGeometry(1500, 1000)).toEqual({ leftPercent: 50, widthPercent: 0 })
})

// The last row has a narrow range but an unfinished sweep, so no verdict is given yet. The second
// shows that the ends needn't be hit exactly.
test.each([
  [1100, 1900, true, "CH1: 1100..1900. Calibrate the radio."],
  [1007, 1991, true, undefined],
  [1200, 1500, false, undefined],
])("a sweep from %i to %i", (observedMin, observedMax, complete, verdict) => {
  expect(
    rcCalibrationTools.assessTransmitterCalibration({ channelNumber: 1, observedMin, observedMax, complete }),
  ).toBe(verdict)
})

// The trim is 1500: a pulse 150 away counts as moved, one 149 away is idle. The same pulse gives
// the opposite verdict once the channel is reversed. The throttle stays idle even at 2000.
test.each([
  ["pitch", 1350, false, "reversed"],
  ["pitch", 1350, true, "correct"],
  ["pitch", 1351, false, "idle"],
  ["throttle", 2000, false, "idle"],
] as const)("%s at %i, reversed: %s", (axisId, pwm, reversed, verdict) => {
  expect(stickDirectionTools.evaluateRcDirection({ axisId, pwm, reversed, trim: 1500 })).toBe(verdict)
})

describe("exercises", () => {
  test("the mode switch passes once each distinct mode was seen", () => {
    // Four positions with two distinct modes, so the targets are 1 and 3.
    const rover = (pwm: number) => vehicle({ MODE_CH: 1, MODE1: 0, MODE2: 0, MODE3: 4, MODE4: 4 }, [pwm])
    const started = kit.createModeSwitchExerciseState(rover(1000), "ArduRover")
    const advance = (state: typeof started, pwm: number) =>
      kit.advanceModeSwitchExerciseState(state, rover(pwm), "ArduRover")
    // One below the valid band: the reading is skipped and the state comes back as the same
    // object.
    expect(advance(started, 799)).toBe(started)
    // 1300 lies in position 2, which repeats a mode and is merely noted; 1400 lies in position 3,
    // a target. Position 1 stays open although the switch stood there at the start, because
    // starting doesn't count it.
    const halfway = [1300, 1400].reduce(advance, started)
    expect(halfway).toMatchObject({
      status: "running",
      targetSlots: [1, 3],
      unexpectedSlots: [2],
      currentTargetSlot: 1,
    })
    expect(advance(halfway, 1400)).toBe(halfway)
    expect(advance(halfway, 1000)).toMatchObject({ status: "passed", visitedSlots: [1, 3] })
    // Without the vehicle name the FLTMODE parameters are read, and this snapshot has none of
    // them.
    expect(kit.createModeSwitchExerciseState(rover(1000)).failureReason).toMatch(/^At least two distinct/)
  })

  test("the sticks pass at both ends, the throttle without its middle", () => {
    // Channel 3 is the throttle. It goes to 1000 when the others go to 1600, to show that it needs
    // no middle.
    const sticks = (pwm: number) => vehicle({}, [pwm, pwm, pwm === 1600 ? 1000 : pwm, pwm])
    const started = kit.createRcRangeExerciseState(sticks(1150))
    // With the default calibration 1849 is just short of the upper end and outside the middle, so
    // nothing is added to the low ends seen at the start.
    expect(kit.advanceRcRangeExerciseState(started, sticks(1849))).toBe(started)
    const atEnds = kit.advanceRcRangeExerciseState(started, sticks(1850))
    // The throttle is done after both ends, while roll still lacks its middle and is therefore the
    // target.
    expect(atEnds).toMatchObject({
      currentTargetAxis: "roll",
      axisProgress: { throttle: { completed: true } },
    })
    // 1600 is 100 from the trim, exactly the tolerance for a span of 1000.
    expect(kit.advanceRcRangeExerciseState(atEnds, sticks(1600)).status).toBe("passed")
    // No pulses means lost telemetry. The exercise fails but keeps what was observed so far.
    expect(kit.advanceRcRangeExerciseState(atEnds, vehicle({}))).toMatchObject({
      status: "failed",
      axisProgress: atEnds.axisProgress,
    })
  })

  // The third row moves 110, short of the minimum. The fourth moves 200, enough in general but not
  // for a throttle. In the last, channel 2 moves furthest, but its baseline of 1250 isn't centred,
  // so channel 1 wins for roll.
  test.each([
    [[1800, 1510], {}, 1],
    [[1800, 1520], {}, undefined],
    [[1610, 1250], {}, undefined],
    [[1700, 1250], { targetAxis: "throttle" }, undefined],
    [[1700, 2000], { targetAxis: "roll" }, 1],
  ] as const)("of %j with %j, channel %s has moved", (live, options, channel) => {
    expect(kit.detectDominantRcChannelChange(live, [1500, 1250], options)?.channelNumber).toBe(channel)
  })
})

/*
 * Exercises the library through the tool groups of its index, and the flight memory directly, with
 * expected numbers worked out by hand. Vehicles are stood in for by readySnapshot, which turns a
 * plain record of parameter values into a snapshot. Storage and clock are a Map and a variable, so
 * that the age of a flight can be changed within one test. The tables for hover learning and the
 * starting configuration run one check over many inputs.
 */
import { expect, test } from "vitest"
import { COPTER, readySnapshot } from "../../../../test/support/readySnapshot"
import type { RuntimeSnapshot } from "../../../contracts/vehicle"
import { deriveParameterDraftEntries } from "../../../parameters/drafts/draftEntries"
import {
  autotuneTools,
  filterBankTools,
  gyroFilterTools,
  hoverLearnTools,
  initialTuneTools,
  masterTuningTools,
  notchTools,
  tuningValueTools,
} from "."
import { createAutotunePersistence } from "./autotunePersistence"
import type { InitialTuneParameterInput } from "./initialParameters"

// Mask 3 stands for roll and pitch. Pitch differs by only 0.0000001 and counts as unchanged, and
// yaw was not flown, so its new D gain is not mentioned.
test("an AutoTune flight is complete only when every flown axis has new gains", () => {
  const saved = { ATC_RAT_RLL_P: 0.135, ATC_RAT_PIT_P: 0.135 }
  const after = readySnapshot({ ATC_RAT_RLL_P: 0.2, ATC_RAT_PIT_P: 0.1350001, ATC_RAT_YAW_D: 0.002 })
  expect(autotuneTools.compareAutotuneGains(saved, after, 3)).toEqual({
    changedAxes: ["Roll"],
    unchangedAxes: ["Pitch"],
    complete: false,
  })
  // With roll alone the flight is complete; with no axis flown it is not, although nothing is left
  // unchanged.
  expect([1, 0].map(mask => autotuneTools.compareAutotuneGains(saved, after, mask).complete)).toEqual([
    true,
    false,
  ])
  expect(autotuneTools.autotuneGainsToReset(after, 10)).toEqual([{ id: "ATC_RAT_YAW_D", from: 0.002, to: 0 }])
})

test("a flight is remembered for its own board and for 31 days, and a damaged entry is passed over", () => {
  const stored = new Map<string, string>()
  // The clock reads this variable at each call. The flight starts at hour 0 and the limit is 744
  // hours, so 743 is inside and 745 outside.
  let hours = 743
  const flights = createAutotunePersistence({
    available: () => true,
    storage: () => ({
      getItem: key => stored.get(key) ?? null,
      setItem: (key, text) => stored.set(key, text),
      removeItem: key => stored.delete(key),
    }),
    clock: { nowUnixMs: () => hours * 3_600_000 },
  })
  const board = (facts: object) => ({
    vehicle: COPTER,
    hardware: { board: facts } as RuntimeSnapshot["hardware"],
  })
  // One board has a uid and the other does not, which covers both forms of the key. The missing
  // vendor shows as the empty place between two colons below.
  const [named, nameless] = [board({ uid: "AB" }), board({ boardType: 1013, productId: 7 })]
  const flight = { axisMask: 3, startedAtMs: 0, gains: { ATC_RAT_RLL_P: 0.135 } }
  flights.saveAutotuneFlight(nameless, flight)
  // A lone brace makes JSON.parse throw, and loading must turn that into undefined.
  stored.set("nimbrel:autotune-flight:uid:AB", "{")
  expect([...stored.keys()][0]).toBe("nimbrel:autotune-flight:board:ArduCopter:1013::7")
  expect([nameless, named].map(flights.loadAutotuneFlight)).toEqual([flight, undefined])
  hours = 745
  // The outdated flight is removed by the very call that rejects it. The one entry left is the
  // damaged one.
  expect([flights.loadAutotuneFlight(nameless), stored.size]).toEqual([undefined, 1])
})

test("the filter bank lists the slots that the vehicle has", () => {
  // FILT2 is missing on purpose: it must appear neither in the options nor as the next free slot.
  const values = { FILT1_TYPE: 1, FILT1_NOTCH_FREQ: 80.25, FILT1_NOTCH_ATT: 40, FILT3_TYPE: 0 }
  const bank = filterBankTools.buildFilterBank(new Map(Object.entries(values)))
  expect(bank.nextFreeIndex).toBe(3)
  expect(filterBankTools.buildFilterIndexOptions(bank).map(({ label }) => label)).toEqual([
    "None",
    "FILT1 — Notch 80.3 Hz, 40 dB",
    "FILT3 — not configured",
  ])
})

test("filters follow from the gyro's cutoff, and a notch's reference from its mode", () => {
  // 85 / 2 is 42.5 and 85 / 4 is 21.25, rounded to 21.3. The last four are fixed and do not follow
  // the gyro.
  expect(gyroFilterTools.buildFiltersFromGyro(85).map(({ value }) => value)).toEqual([
    85, 42.5, 42.5, 21.3, 50, 50, 30, 2,
  ])
  expect([45, 46].map(hz => gyroFilterTools.exceedsDTermCeiling("ATC_RAT_RLL_FLTD", hz, 60))).toEqual([
    false,
    true,
  ])
  // Mode 1 takes the hover throttle to three decimals, mode 3 measures the frequency and takes 1,
  // and mode 4 has no recommendation.
  expect([1, 3, 4].map(mode => notchTools.documentedNotchRef(mode, 0.3456))).toEqual([0.346, 1, undefined])
})

// Math.fround gives the default as a 32-bit float would carry it. A bias that is present but zero
// still leaves the second flight to be flown.
test.each([
  [{}, "unknown"],
  [{ MOT_THST_HOVER: Math.fround(0.35) }, "flight-1"],
  [{ MOT_THST_HOVER: 0.28 }, "flight-1-review"],
  [{ ACC_ZBIAS_LEARN: 3, INS_ACC_VRFB_Z: 0 }, "flight-2"],
  [{ ACC_ZBIAS_LEARN: 1, INS_ACC2_VRFB_Z: 0.12 }, "flight-2-review"],
  [{ ACC_ZBIAS_LEARN: 2 }, "complete"],
])("with %j, hover learning is at %s", (values, stage) => {
  expect(hoverLearnTools.deriveHoverLearnState(readySnapshot(values)).stage).toBe(stage)
})

// The counts follow from 23 plain rows: seven more for safety, two more for the ESCs, six fewer
// with single filters, and none when the input is refused.
test.each<[Partial<InitialTuneParameterInput>, number, Record<string, number>]>([
  [{}, 23, { ACRO_Y_RATE: 135, ATC_ACCEL_P_MAX: 116700, ATC_RAT_YAW_FLTD: 10.5, BATT_ARM_VOLT: 14.7 }],
  [{ propSizeInches: 40, suggestedSafety: true }, 30, { MOT_THST_EXPO: 0.8, INS_GYRO_FILTER: 20 }],
  [
    { quadplane: true, hasAccelPMax: false, tmotorEscs: true },
    25,
    { Q_A_ACC_Y_MAX: 270, Q_M_THST_EXPO: 0.2 },
  ],
  [
    { firmwareMajor: 3, hasAcroYawP: true, suggestedSafety: true },
    17,
    { ACRO_YAW_P: 3, ATC_RAT_RLL_FILT: 21 },
  ],
  [{ batteryCells: 0.5 }, 0, {}],
])("the starting configuration for %j has %i values", (input, count, some) => {
  const { parameters } = initialTuneTools.buildInitialTuneParameters({
    propSizeInches: 10,
    batteryCells: 4,
    chemistry: "LiPo",
    ...input,
  })
  // Counting after the filter also proves that isInitialTuneParamId knows each proposed name.
  expect(parameters.filter(({ id }) => initialTuneTools.isInitialTuneParamId(id))).toHaveLength(count)
  expect(Object.fromEntries(parameters.map(({ id, value }) => [id, value]))).toMatchObject(some)
})

test("a control keeps to its bounds and its step, and the lean limit is typed in degrees", () => {
  const field = { id: "GAIN", definition: { maximum: 1, step: 0.05 } }
  expect([0.33, 1.5].map(value => tuningValueTools.normalizeTuningNumericValue(field, value))).toEqual([
    0.35, 1,
  ])
  // 30.456 degrees are 3045.6 centidegrees, stored as the whole number 3046.
  expect(tuningValueTools.applyTuningEditedValue({}, { id: "ANGLE_MAX" }, "30.456")).toEqual({
    ANGLE_MAX: "3046",
  })
})

test("the master sliders scale drafts and frequencies, but no switch of a notch", () => {
  const snapshot = readySnapshot({
    ATC_RAT_RLL_P: 0.1,
    ATC_RAT_PIT_P: 0.1,
    INS_HNTCH_FREQ: 80,
    INS_HNTCH_MODE: 1,
  })
  const preview = masterTuningTools.deriveMasterTuningPreview({
    snapshot,
    tuningMasterPiGain: 1,
    tuningMasterDGain: 1,
    tuningMasterFeedforwardGain: 1,
    tuningMasterPitchRatio: 1.2,
    tuningMasterFilterStrength: 2,
    parameterDraftEntries: deriveParameterDraftEntries(snapshot.parameters, { ATC_RAT_PIT_P: "0.2" }),
  })
  const staged = Object.fromEntries(
    preview.tuningMasterPreviewEntries.map(({ id, nextValue }) => [id, nextValue]),
  )
  // Pitch starts from its draft: 0.2 times 1.2 is 0.24. Roll keeps its value and so is not staged,
  // the frequency doubles, and the notch's mode stays 1.
  expect(staged).toEqual({ ATC_RAT_PIT_P: 0.24, INS_HNTCH_FREQ: 160 })
})

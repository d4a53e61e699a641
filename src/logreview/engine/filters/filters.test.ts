/*
 * Checks the filter code from single notches up to the advice built on them. The notch tests call
 * the section builder directly, and the model and noise tests build a log in memory and send it
 * through the normal reading code, so a change in log reading can fail them too. The capacity
 * tests need just a map of parameters and a firmware name. Expected numbers follow from the inputs
 * by hand calculation in most tables, so a changed fixture value usually means new expectations.
 */
import { describe, expect, test } from "vitest"
import {
  beginLog,
  LOG_START_S,
  logMicros,
  NOTCH_PARAMETERS,
  type Shaking,
  shakenFlight,
} from "../../../../test/support/analysisLogs"
import type { LogBuilder } from "../../../../test/support/LogBuilder"
import type { NoiseContext } from "../../../contracts/spectrum"
import { buildFilterContext } from "../filterContext"
import { openLogDocument } from "../LogDocument"
import { extractSensorStreams, loadSensor } from "../sensorStreams"
import { computeWelchSpectrum } from "../welchSpectrum"
import { analyzeNoise } from "./analyzeNoise"
import { CascadeMeter, harmonicNotchSections, type NotchConfig } from "./biquads"
import { buildFilterModel } from "./filterModel"
import { computeFilterModelResponse } from "./filterResponse"
import { computeNotchCapacity } from "./notchCapacity"

/**
 * Undefined stands for a parameter that the model is to find missing.
 */
type Changes = Record<string, number | undefined>

describe("the notches", () => {
  // These values put the minimum at 100 × 0.5 = 50 Hz, and the point where the notch disappears at
  // a quarter of that, 12.5 Hz. Version 1 would have no minimum.
  const plain = {
    freq: 100,
    bandwidth: 20,
    attenuation: 40,
    harmonics: 1,
    options: 0,
    minRatio: 0.5,
    version: 2,
  }
  const sectionsFor = (changed: Partial<NotchConfig>, centre: number) =>
    harmonicNotchSections({ ...plain, ...changed }, [centre], 1000)

  // The mask 0b10101 picks harmonics 1, 3 and 5, but 5 × 120 = 600 Hz lies above half of 1000 Hz
  // and drops out. The pair's spread is 40 / (32 × 80) = 1/64, which moves 80 Hz by 1.25 Hz each
  // way. For the second harmonic the scaled minimum is 100 Hz, above the wanted 60 Hz. A centre of
  // 12 Hz still clears half the bandwidth, so it is the 12.5 Hz limit that removes it.
  test.each<[string, Partial<NotchConfig>, number, number[]]>([
    ["stand at each chosen harmonic below half the rate", { harmonics: 0b10101 }, 120, [120, 360]],
    ["stand to both sides as a pair", { freq: 80, bandwidth: 40, options: 1 }, 80, [78.75, 81.25]],
    ["stay at their minimum", {}, 30, [50]],
    ["have a minimum for each harmonic if asked", { harmonics: 2, options: 32 }, 30, [100]],
    ["are gone below a quarter of it", {}, 12, []],
  ])("%s", (_name, changed, centre, expected) => {
    // A section's second coefficient is -2·cos(angle), so the arc cosine gives the place back
    // without measuring the response.
    const places = sectionsFor(changed, centre).map(
      ([, middle]) => (Math.acos(-middle / 2) * 1000) / (2 * Math.PI),
    )
    expect(places).toEqual(expected.map(hertz => expect.closeTo(hertz, 6)))
  })

  test("are as deep as configured, and fade out below their minimum", () => {
    const gainAt = (hertz: number, centre: number) =>
      new CascadeMeter(1000, Float64Array.of(hertz)).amplitude(sectionsFor({}, centre))[0]
    // 40 dB gives a depth of 0.1, and the amplitude at the centre is its square, 0.01.
    expect(gainAt(120, 120)).toBeCloseTo(0.01, 6)
    // Wanted at 30 Hz, the notch stays at 50 Hz. It has covered 17.5 of the 37.5 Hz between 12.5
    // and 50, so its depth is 1 - 0.42 = 0.58 and the amplitude about 0.336.
    expect(gainAt(50, 30)).toBeCloseTo((1 - (0.9 * 17.5) / 37.5) ** 2, 6)
  })
})

describe("the model", () => {
  /** Two seconds of everything that a notch can follow. */
  function trackedLog(changes: Changes, version = 2): LogBuilder {
    const log = beginLog({ ...NOTCH_PARAMETERS, ...changes })
      .define(1, "VER", "QB", "TimeUS,FV")
      .define(2, "ESC", "QBf", "TimeUS,Instance,RPM")
      .define(3, "RPM", "QBfB", "TimeUS,I,RPM,H")
      .define(4, "CTUN", "Qf", "TimeUS,ThO")
      .define(5, "FTN2", "QBffff", "TimeUS,Id,PkX,PkY,EnX,EnY")
      .define(6, "FTN", "QBBff", "TimeUS,I,NDn,NF1,NF2")
      .add("VER", logMicros(0), version)
    // The values stay the same at all three times, so the expected centres do not depend on how
    // the tracker fills in between samples.
    for (const time of [0, 1, 2].map(logMicros)) {
      // 6000 and 7200 rpm are 100 and 120 Hz, with a mean of 110. A throttle of 0.0625 against a
      // reference of 0.25 has the root 0.5, which halves the 80 Hz centre to 40.
      log.add("ESC", time, 0, 6000).add("ESC", time, 1, 7200).add("CTUN", time, 0.0625)
      // 5400 rpm is 90 Hz, doubled to 180 by a reference of 2. The second sensor has an `H` of 0,
      // and following it must give 0 instead of 150 Hz.
      log.add("RPM", time, 0, 5400, 1).add("RPM", time, 1, 9000, 0)
      // Weighted by energy, the peaks give (3 × 100 + 1 × 200) / 4 = 125 Hz. The `FTN` row with 7
      // belongs to another `I` and must not turn up among the first group's centres.
      log.add("FTN2", time, 0, 100, 200, 3, 1).add("FTN", time, 0, 2, 91, 92).add("FTN", time, 1, 1, 7, 0)
    }
    return log
  }
  const modelOf = (log: LogBuilder, instance = 0) =>
    buildFilterModel(buildFilterContext(openLogDocument(log.build())), { instance }, 1000)

  test.each<[string, Changes, number, number[]]>([
    ["nothing without a reference", { INS_HNTCH_REF: 0 }, 2, [80]],
    ["the mean of the ESCs", {}, 2, [110]],
    ["each ESC", { INS_HNTCH_OPTS: 2 }, 2, [100, 120]],
    ["the ESCs of its mask", { INS_HNTCH_ESCMSK: 2 }, 4, [120]],
    ["a speed sensor", { INS_HNTCH_MODE: 2, INS_HNTCH_REF: 2 }, 2, [180]],
    ["no sensor that is ill", { INS_HNTCH_MODE: 5 }, 2, [0]],
    ["the root of the throttle", { INS_HNTCH_MODE: 1, INS_HNTCH_REF: 0.25 }, 2, [40]],
    ["it down to the minimum in old firmware", { INS_HNTCH_MODE: 1, INS_HNTCH_FM_RAT: 0.75 }, 1, [60]],
    ["the logged frequency of each motor", { INS_HNTCH_MODE: 1, INS_HNTCH_OPTS: 2 }, 2, [91, 92]],
    ["the onboard FFT by its energies", { INS_HNTCH_MODE: 4, INS_HNTCH_OPTS: 2 }, 2, [125]],
  ])("follows %s", (_name, changes, version, centres) => {
    const model = modelOf(trackedLog(changes, version))
    // A refused model yields false here, which matches no list, so the row fails instead of
    // passing unnoticed. The time lies between two samples.
    expect(model.available && model.notches[0]?.at(LOG_START_S + 0.5)).toEqual(centres)
  })

  // Each row spoils one thing in a log that is otherwise accepted. The optional last entry picks
  // the gyro: the second one is refused because the plain options lack the bit for all IMUs.
  test.each<[string, LogBuilder, string, number?]>([
    [
      "a low-pass that changed",
      trackedLog({}).add("PARM", logMicros(1), "INS_GYRO_FILTER", 40),
      "缺少稳定的 INS_GYRO_FILTER",
    ],
    ["a group that may be on", trackedLog({ INS_HNTC2_ENABLE: undefined }), "缺少稳定的 INS_HNTC2_ENABLE"],
    ["a third group", trackedLog({ INS_HNTC3_ENABLE: 1 }), "日志启用了第三组陷波"],
    ["unknown filter code", trackedLog({}, 5), "VER.FV 滤波算法版本"],
    ["five notches in old firmware", trackedLog({ INS_HNTCH_OPTS: 64 }, 3), "五重陷波需要"],
    ["a source without data", trackedLog({ INS_HNTCH_MODE: 4 }), "INS_HNTCH_缺少机载 FFT"],
    ["a gyro that the notch may not filter", trackedLog({}), "所选传感器不是陀螺仪 1", 1],
  ])("refuses %s", (_name, log, reason, instance) => {
    expect(modelOf(log, instance)).toMatchObject({
      available: false,
      warnings: [expect.stringContaining(reason)],
    })
  })

  test("gives a low-pass its textbook gain, phase and delay", () => {
    // With the first group off, the low-pass is all that shapes the curves.
    const document = openLogDocument(
      shakenFlight({ seconds: 3, parameters: { INS_HNTCH_ENABLE: 0 } }).build(),
    )
    // An origin of 0 keeps the streams on the log's own clock, where the document's start and end,
    // passed as the range below, stand too.
    const { sensors } = extractSensorStreams(document.log, 0)
    const response = computeFilterModelResponse(buildFilterContext(document), sensors, document, 1024)
    if (!response.available) throw new Error(response.warnings[0])
    // 80 Hz is grid point 1600, within the first 2001 that thinning leaves whole.
    const cutoff = response.frequency.findIndex(hertz => hertz >= 80)
    // At its cutoff a second-order Butterworth filter has half the power, -3.01 dB, and lags by
    // 90°, which at 80 Hz is 3.125 ms.
    expect([response.gain[cutoff], response.phase[cutoff], response.delay[cutoff]]).toEqual(
      [-3.01, -90, 3.125].map(value => expect.closeTo(value, 2)),
    )
  })
})

describe("the noise analysis", () => {
  // Passing `choices` replaces the default altogether, so an empty object also takes away the H7.
  function analyze(shaking: Shaking, choices: Partial<NoiseContext> = { mcu: "H7" }, stream = 0) {
    const document = openLogDocument(shakenFlight(shaking).build())
    // Here the streams count from the start of the log, which is why the spectrum's range can be 0
    // to 10.
    const sensor = extractSensorStreams(document.log, document.start).sensors.map(loadSensor)[stream]
    if (!sensor) throw new Error("The flight lacks its gyro")
    const parameters = new Map(document.parameters.map(({ name, value }) => [name, value]))
    const spectrum = computeWelchSpectrum(sensor, { start: 0, end: 10 }, 1024)
    return analyzeNoise(spectrum, { parameters, firmware: [], ...choices }, buildFilterContext(document))
  }

  test("recommends filters for the motors, and predicts that they are gone", () => {
    const noise = analyze({ parameters: { INS_HNTCH_OPTS: 1 + 32 } })
    if (!noise.usable) throw new Error(noise.reason)
    expect(noise.fundamental.frequency).toBe(131.84)
    // The last value is the options: several sources, loop rate, triple and scaled minimum. The
    // double bit that the flight had set must go, because it would win over the triple one.
    expect(noise.recommendations.map(({ value }) => value)).toEqual([130, 30, 65, 1, 2 + 4 + 16 + 32])
    expect(noise).toMatchObject({ exportable: true, prediction: { windows: 18, totalWindows: 18 } })
    const { bin, amplitude } = noise.fundamental
    // A thousandth of the amplitude means at least 60 dB less.
    expect(noise.estimatedPost[bin]).toBeLessThan(amplitude / 1000)
  })

  test("offers no options and no export for an unknown processor", () => {
    // No firmware name and no chosen class leave the processor unknown, and the fifth
    // recommendation, the options, falls away.
    expect(analyze({}, {})).toMatchObject({ usable: true, exportable: false, recommendations: { length: 4 } })
  })

  test.each<[string, Shaking, number, string]>([
    ["a peak without a harmonic", { overtone: 0 }, 0, "孤立峰"],
    ["samples from behind the filters", {}, 1, "滤波前"],
    ["too few windows", { seconds: 4 }, 0, "不足 8 个"],
  ])("refuses %s", (_name, shaking, stream, reason) => {
    expect(analyze(shaking, {}, stream)).toMatchObject({
      usable: false,
      reason: expect.stringContaining(reason),
    })
  })
})

describe("the capacity for two harmonics", () => {
  // Options of 8 apply the notches to all IMUs, and both gyros are present and in use. That makes
  // 4 sources × 2 IMUs × 2 harmonics = 16 of 24; pairs would need 32.
  const twoImus = { INS_HNTCH_OPTS: 8, INS_GYR_ID: 1, INS_GYR2_ID: 2, INS_USE: 1, INS_USE2: 1 }
  // A mask of 5 holds two harmonics, and the double option makes pairs, so 4 notches are set
  // aside. Pairs in the first group then bring the total to 20, leaving 7 of 27.
  const secondGroup = { FFT_ENABLE: 1, INS_HNTC2_OPTS: 1, INS_HNTC2_HMNCS: 5 }

  test.each<[string, Changes, string, object]>([
    ["of a quadcopter", {}, "CUAV-NORA 0031", { board: "CUAV-NORA", mcu: "H7", selected: 3, remaining: 30 }],
    ["counts every IMU", twoImus, "airbotf4", { limit: 24, selected: 1, remaining: 8 }],
    ["counts the second group", secondGroup, "airlink", { other: 4, selected: 2, remaining: 7 }],
    ["is unknown beside a third", { INS_HNTC3_ENABLE: 1 }, "cuav-nora", { known: false }],
    ["is unknown on a small processor", {}, "aerofox-airspeed", { mcu: null, known: false }],
  ])("%s", (_name, changes, board, expected) => {
    const parameters = new Map(Object.entries({ ...NOTCH_PARAMETERS, ...changes }))
    expect(computeNotchCapacity({ parameters, firmware: [board] }, 2)).toMatchObject(expected)
  })

  // Just below the range, just above it, and a fraction within it. The empty parameters do not
  // matter, as the choices are checked first.
  test.each([0, 13, 2.5])("refuses %d sources", sources => {
    expect(() => computeNotchCapacity({ parameters: new Map(), firmware: [], sources }, 2)).toThrow("1–12")
  })
})

/*
 * Checks the way from a binary log to sensor streams, spectra and onboard peaks. The stream and
 * onboard tests write small logs record by record and send them through the real parser, so a
 * changed field name or format shows up here too. The spectrum tests skip the log and feed
 * computed sine waves straight to the analysis. Inputs are chosen so that the expected numbers can
 * be worked out by hand; whoever changes a sample count, rate or time has to work them out again.
 */
import { expect, test } from "vitest"
import { LogBuilder } from "../../../test/support/LogBuilder"
import type { SampleSegment, SensorStream } from "../../contracts/spectrum"
import { computePeriodogram, inverseFftReal, windowedFft } from "./fft"
import { extractOnboardFftTracks, summarizeOnboardFftPeaks } from "./onboardFft"
import { parseDataFlashBinary } from "./parseDataFlashBinary"
import { findOtherStage } from "./sensorIdentity"
import { extractSensorStreams, loadSensor, summarizeSensor } from "./sensorStreams"
import { psdDisplayValue } from "./spectrumValues"
import { rotateEarthToBody } from "./vectors"
import { computeWelchSpectrum } from "./welchSpectrum"

// ---- Streams

const GYRO = 1

function batchLog(parameters: Readonly<Record<string, number>>): LogBuilder {
  const log = new LogBuilder()
    .define(1, "PARM", "QNf", "TimeUS,Name,Value")
    .define(2, "ISBH", "QHBBHHQf", "TimeUS,N,type,instance,mul,smp_cnt,SampleUS,smp_rate")
    .define(3, "ISBD", "QHHaaa", "TimeUS,N,seqno,x,y,z")
  // Each parameter is written once, at time 0, so its value does not change during the log.
  for (const [name, value] of Object.entries(parameters)) log.add("PARM", 0, name, value)
  return log
}

/** `order`: the numbers that the data records carry; 64 samples need two of them. */
function addBatch(
  log: LogBuilder,
  number: number,
  instance: number,
  order: readonly number[],
  dataTime = 100,
) {
  // The header stands at time 50, promises 64 samples at 1000 Hz from 2,000,000 µs, and carries a
  // multiplier of 100 by which the stored numbers are divided.
  log.add("ISBH", 50, number, GYRO, instance, 100, 64, 2_000_000, 1000)
  // Every data record holds the same ramp from 0 to 31, so the seam between two records shows as a
  // fall back to 0.
  const samples = Array.from({ length: 32 }, (_, index) => index)
  for (const position of order) log.add("ISBD", dataTime, number, position, samples, samples, samples)
}

/**
 * The origin is second 1, so a batch sampled from second 2 must start at time 1.
 */
const streamsOf = (log: LogBuilder) => {
  const { sensors, warnings } = extractSensorStreams(parseDataFlashBinary(log.build()), 1)
  return { sensors: sensors.map(loadSensor), warnings }
}

// The last column counts the segments expected from the first batch: 1 when it is accepted, 0 when
// it is rejected. Data time 40 lies before the header's 50.
test.each([
  ["a complete batch becomes a segment", [0, 1], 100, 1],
  ["a batch with a missing record is left out", [0], 100, 0],
  ["a batch out of order is left out", [1, 0], 100, 0],
  ["data from before the header belongs to nobody", [0, 1], 40, 0],
])("%s", (_name, order, dataTime, segments) => {
  // Option 0 gives the known stage "pre", so no stage warning disturbs the count of warnings
  // below.
  const log = batchLog({ INS_LOG_BAT_OPT: 0 })
  addBatch(log, 0, 0, order, dataTime)
  // A second, sound batch of the same gyro keeps the stream in existence when the first one is
  // rejected.
  addBatch(log, 1, 0, [0, 1])
  const { sensors, warnings } = streamsOf(log)
  expect(sensors[0]?.segments.length).toBe(1 + segments)
  expect(sensors[0]?.segments[0]).toMatchObject({ time: 1, rate: 1000 })
  // Positions 31 to 33 straddle the seam: the last value of the first record, 31 / 100, then the
  // first two of the next.
  expect([...(sensors[0]?.segments[0]?.x ?? [])].slice(31, 34)).toEqual([0.31, 0, 0.01])
  expect(warnings.length).toBe(1 - segments)
})

// With option 4 and two gyro ids, instances 2 and 3 are the filtered copies of gyros 0 and 1.
// Option 2 logs one side only, so all four count as separate gyros. Without ids the copies cannot
// be told from further gyros, and no stage is claimed.
test.each([
  [
    "both sides of two gyros",
    { INS_LOG_BAT_OPT: 4, INS_GYR_ID: 9, INS_GYR2_ID: 9 },
    "pre 0, pre 1, post 0, post 1",
  ],
  ["only after the filters", { INS_LOG_BAT_OPT: 2 }, "post 0, post 1, post 2, post 3"],
  [
    "both sides of nobody knows how many",
    { INS_LOG_BAT_OPT: 4 },
    "unknown -, unknown -, unknown -, unknown -",
  ],
])("recognises %s", (_name, parameters, expected) => {
  const log = batchLog(parameters)
  for (const instance of [0, 1, 2, 3]) addBatch(log, instance, instance, [0, 1])
  const { sensors, warnings } = streamsOf(log)
  expect(sensors.map(({ stage, physicalInstance = "-" }) => `${stage} ${physicalInstance}`).join(", ")).toBe(
    expected,
  )
  const [first] = sensors
  const pairs = expected.startsWith("pre")
  // Instance 2 is the partner of instance 0, because 2 minus two sensors is physical gyro 0. In
  // the other cases no stream may be offered as a partner.
  expect(first && findOtherStage(sensors, first)?.id).toBe(pairs ? "batch:gyro:2" : undefined)
  // Each of the four unknown streams brings its own warning.
  expect(warnings.length).toBe(expected.startsWith("unknown") ? 4 : 0)
})

test("a missing sample parts the raw samples, and short runs are dropped", () => {
  const log = new LogBuilder().define(1, "GYR", "QBQfff", "TimeUS,I,SampleUS,GyrX,GyrY,GyrZ")
  // 40 samples, a gap, 31 samples, a gap, 32 samples.
  const missing = new Set([40, 72])
  // Numbers 0 to 39, 41 to 71 and 73 to 104 remain. A missing one doubles the step from 1000 to
  // 2000 µs, far beyond the allowed jitter of a quarter.
  for (let index = 0; index < 105; index++)
    if (!missing.has(index)) log.add("GYR", index * 1000, 0, index * 1000, index, 0, 0)
  const { sensors } = streamsOf(log)
  // GyrX carries the sample's number, so the first x tells where a run began. The run of 31 is one
  // short of the minimum of 32.
  expect(sensors[0]?.segments.map(({ x }) => `${x[0]} +${x.length}`)).toEqual(["0 +40", "73 +32"])
  // A loaded stream goes in here, so the counts come from the lengths of the x axes: 40 + 32 = 72.
  expect(sensors[0] && summarizeSensor(sensors[0])).toMatchObject({ batches: 2, samples: 72, rates: [1000] })
})

// ---- Spectra

function segment(time: number, rate: number, seconds: number, hertz = 100, amplitude = 1): SampleSegment {
  const x = Float64Array.from(
    { length: Math.round(seconds * rate) },
    (_, index) => amplitude * Math.sin((2 * Math.PI * hertz * index) / rate),
  )
  // All three axes share one array, so a change to one would show in the others.
  return { time, rate, x, y: x, z: x }
}

const stream = (...segments: SampleSegment[]): SensorStream => ({
  id: "raw:gyro:0",
  source: "raw",
  sensor: "gyro",
  instance: 0,
  stage: "unknown",
  label: "gyro",
  unit: "rad/s",
  segments,
})

test("the density of a tone holds its whole power", () => {
  // 4000 Hz over 1024 samples gives bins of 3.90625 Hz, and 1000 Hz falls exactly on bin 256, so
  // the peak can be compared closely.
  const { psd, resolution, frequency } = computeWelchSpectrum(
    stream(segment(0, 4000, 10, 1000, 3)),
    { start: 0, end: 10 },
    1024,
  )
  expect(frequency[psd.x.indexOf(Math.max(...psd.x))]).toBeCloseTo(1000, 6)
  // A sine of amplitude 3 has the mean power 9 / 2 = 4.5. Density is per hertz, hence the
  // multiplication by the bin width.
  expect(psd.x.reduce((sum, density) => sum + density, 0) * resolution).toBeCloseTo(3 ** 2 / 2, 2)
})

test("half-overlapping windows stay inside the range", () => {
  const ten = { start: 0, end: 10 }
  const whole = computeWelchSpectrum(stream(segment(0, 1000, 10)), ten)
  // 10,000 samples in windows of 256 that advance by 128 give floor(9744 / 128) + 1 = 77.
  expect([whole.windows, whole.frequency.length, whole.spectrogram.length]).toEqual([77, 128, 77])
  // Frames are dated by their middle: the second window starts at 0.128 s and reaches its centre
  // 0.128 s later.
  expect(whole.spectrogram[1]?.time).toBeCloseTo(0.256, 9)
  // Two seconds hold 2000 samples, and floor(1744 / 128) + 1 = 14.
  expect(computeWelchSpectrum(stream(segment(0, 1000, 10)), { start: 2, end: 4 }).windows).toBe(14)
})

test("rates that differ are never mixed, and the frames of the map never span a gap", () => {
  const range = { start: 0, end: 100 }
  // The rates 1000 and 1005 are close enough to be grouped, with 30 windows each. 1020 stays apart
  // with 38, and the larger group of 60 wins although its segments are shorter.
  const mixed = computeWelchSpectrum(
    stream(segment(0, 1000, 4), segment(10, 1005, 4), segment(20, 1020, 5)),
    range,
  )
  expect([mixed.rate, mixed.windows]).toEqual([1002.5, 60])
  expect(mixed.warnings[0]).toContain("1002.50 Hz 组（60 窗）；其余 1020.00 Hz / 38 窗 未混合")
  // Windows of 32 samples yield thousands of frames here, so the map has to be condensed, and that
  // must not join frames across the gap from 60 to 70 s.
  const long = computeWelchSpectrum(stream(segment(0, 1000, 60), segment(70, 1000, 30)), range, 32)
  expect(long.spectrogram.length).toBeLessThanOrEqual(240)
  expect(long.heatmap.filter(({ start, end }) => start < 60 && end > 61)).toEqual([])
})

// In order: not a power of two, above the largest size, an empty range, a range behind the data,
// and about 200 samples where 256 are needed.
test.each([
  [300, { start: 0, end: 1 }, "FFT 窗长须为 32–8192 的二次幂。"],
  [16384, { start: 0, end: 1 }, "FFT 窗长须为 32–8192 的二次幂。"],
  [256, { start: 1, end: 1 }, "请选择有效的分析时间区间。"],
  [256, { start: 5, end: 6 }, "所选时间内没有该传感器数据。"],
  [256, { start: 0, end: 0.2 }, "连续样本不足以覆盖当前 FFT 窗长；请缩短窗长或扩大区间。"],
])("a window of %i over %j is refused", (window, range, message) => {
  expect(() => computeWelchSpectrum(stream(segment(0, 1000, 1)), range, window)).toThrow(message)
})

test("transforms there and back", () => {
  const values = Float64Array.of(1, -2, 3, 0.5, 0, 7, 1, 1)
  // The values return unchanged only if no taper is applied, so the call leaves out the third
  // argument.
  const back = inverseFftReal(windowedFft(values, 8))
  values.forEach((value, index) => {
    expect(back[index]).toBeCloseTo(value, 12)
  })
  // One sample has no frequency resolution, and the bin width must be 0.
  expect(computePeriodogram(Float64Array.of(1), 100).binHz).toBe(0)
})

// Zero has no finite logarithm, so decibels stop at a floor of -300. The linear scale is a square
// root, and a slightly negative density must give 0 instead of NaN.
test.each([
  [0, "db", -300],
  [-1e-9, "linear", 0],
  [4, "linear", 2],
] as const)("shows a density of %d in %s as %d", (density, scale, shown) => {
  expect(psdDisplayValue(density, scale)).toBeCloseTo(shown, 9)
})

test("turns a vector from the earth into the body of a vehicle that points east", () => {
  const [x, y, z] = rotateEarthToBody([1, 0, 0], 0, 0, 90)
  // North lies to the left of a vehicle that points east, and the body's y axis points right,
  // hence -1. Adding 0 turns a negative zero into a plain one, which toEqual would otherwise tell
  // apart.
  expect([x, y, z].map(value => Math.round(value * 1e9) / 1e9 + 0)).toEqual([0, -1, 0])
})

// ---- Peaks found on board

test("follows the onboard peaks, with gaps where none was found", () => {
  const log = new LogBuilder()
    .define(1, "FTN1", "Qf", "TimeUS,PkAvg")
    .define(2, "FTN2", "QBfff", "TimeUS,Id,PkX,PkY,PkZ")
  // The 0 at second 2 stands for no peak found.
  for (const [second, peak] of [100, 120, 0, 130, 150].entries()) log.add("FTN1", second * 1_000_000, peak)
  // Id 3 reports only ones and must yield no track. Of Id 1, only the axis with 80 may remain.
  log.add("FTN2", 0, 3, 1, 1, 1).add("FTN2", 0, 1, 80, 0, 0)
  const tracks = extractOnboardFftTracks(parseDataFlashBinary(log.build()), 0)
  expect(tracks.map(({ id, axis, gap }) => [id, axis, gap])).toEqual([
    ["FTN1.PkAvg", "all", 2.5],
    ["FTN2[1].PkX", "x", 2.5],
  ])
  // The 0 must not count: (100 + 120 + 130 + 150) / 4 = 125, while including it would make the
  // minimum 0 and the count 5.
  expect(summarizeOnboardFftPeaks(tracks, { start: 0, end: 4 })[0]).toMatchObject({
    frequency: 125,
    min: 100,
    max: 150,
    count: 4,
  })
})

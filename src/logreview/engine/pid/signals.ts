// The signals of a control loop, and the small steps that every analysis of them begins with.
// Times stand on the log's own clock.
import type { NumericField, TimeRange } from "../../../contracts/logReview"
import type { LatencyEstimate } from "../../../contracts/pidAnalysis"
import { UNKNOWN_UNITS } from "../fieldUnits"
import { type LogView, listNumericFields } from "../LogView"
import type { RecordList } from "../RecordList"
import { recordTimes, timeInRange } from "../times"
import { runsWhile, sampleTrace, splitRuns, type Trace } from "../traces"

/** In the order of the records. */
export type LogSignal = Trace & { readonly id: string; readonly unit: string }

/** Two signals at the same times: what goes in (the target) and what comes out (the actual value). */
export type AlignedSamples = { readonly t: Float64Array; readonly x: Float64Array; readonly y: Float64Array }

/** A longer step than so many periods has lost a sample. */
const LONGEST_STEP = 1.75
const LONGEST_LAG_S = 0.1
const LONGEST_LAG_SAMPLES = 128

export function isKnownUnit(unit: string | undefined): boolean {
  return unit !== undefined && !UNKNOWN_UNITS.has(unit)
}

/** Whether the first two signals of a loop, its target and its actual value, can be compared. */
export function haveSameUnit([target, actual]: readonly { readonly unit: string }[]): boolean {
  return isKnownUnit(target?.unit) && target?.unit === actual?.unit
}

/** `id`: that of a numeric field. */
export function extractSignal(view: LogView, id: string, range: TimeRange): LogSignal {
  const field = listNumericFields(view).find(each => each.id === id)
  if (!field) throw new Error("所选信号不在当前日志中，请重新选择。")
  return readSignal(view, field, range)
}

export function readSignal({ document }: LogView, numeric: NumericField, range: TimeRange): LogSignal {
  const { key, field, label, unit } = numeric
  const records = document.records(key)
  const factor = document.group(key).fields.find(({ name }) => name === field)?.factor ?? 1
  const times = sampleTimes(records).map(time => (timeInRange(time, range) ? time : Number.NaN))
  const [time, value] = keepComplete(times, scaledColumn(records, field, factor))
  return { id: label, unit, time, value }
}

export function scaledColumn(records: RecordList, field: string, factor: number): Float64Array {
  const values = records.column(field)
  return factor === 1 ? values : values.map(value => value * factor)
}

/** Raw sensor samples say when they were taken, which is earlier than when they were written. */
function sampleTimes(records: RecordList): Float64Array {
  const isRaw = ["GYR", "ACC"].includes(records.name) && records.has("SampleUS")
  return isRaw ? records.column("SampleUS").map(micros => micros / 1e6) : recordTimes(records)
}

/** Of lists of one length, the places at which each has a number. */
export function keepComplete<Lists extends readonly Float64Array[]>(...lists: Lists): Lists {
  if (!lists.some(list => list.includes(Number.NaN))) return lists
  const lacking = new Uint8Array(lists[0]?.length ?? 0)
  for (const list of lists)
    for (let index = 0; index < list.length; index++) if (Number.isNaN(list[index])) lacking[index] = 1
  return lists.map(list => list.filter((_, index) => !lacking[index])) as unknown as Lists
}

export function sliceSamples({ t, x, y }: AlignedSamples, start: number, end: number): AlignedSamples {
  return { t: t.subarray(start, end), x: x.subarray(start, end), y: y.subarray(start, end) }
}

/** Whether any step between the times is not that of the rate. */
export function hasJitter(times: Float64Array, rate: number): boolean {
  return splitRuns(times, rate ? 1 / rate : 0).length > 1
}

/** Gives nothing where even the nearer point is more than `reach` seconds away. */
export function makeInterpolatingSampler(trace: Trace, reach: number): (time: number) => number | undefined {
  return time => sampleTrace(trace, time, (before, after) => Math.min(time - before, after - time) <= reach)
}

/** Evens out jitter, but makes up no lost sample: a gap, or time that goes back, begins another run. */
export function resampleUniform(samples: AlignedSamples, rate: number): readonly AlignedSamples[] {
  if (!rate) return []
  const period = 1 / rate
  return runsWhile(samples.t, step => step > 0 && step <= LONGEST_STEP * period).map(([start, end]) =>
    onGrid(sliceSamples(samples, start, end), period),
  )
}

function onGrid(run: AlignedSamples, period: number): AlignedSamples {
  const [first, last] = [run.t[0] as number, run.t.at(-1) as number]
  const length = 1 + Math.floor((last - first) / period + 1e-6)
  const [t, x, y] = [new Float64Array(length), new Float64Array(length), new Float64Array(length)]
  let before = 0
  for (let index = 0; index < length; index++) {
    const time = Math.min(last, first + index * period)
    while (before + 1 < run.t.length && (run.t[before + 1] as number) < time) before++
    const after = Math.min(before + 1, run.t.length - 1)
    const span = (run.t[after] as number) - (run.t[before] as number)
    const share = span ? (time - (run.t[before] as number)) / span : 0
    t[index] = time
    x[index] = (run.x[before] as number) + ((run.x[after] as number) - (run.x[before] as number)) * share
    y[index] = (run.y[before] as number) + ((run.y[after] as number) - (run.y[before] as number)) * share
  }
  return { t, x, y }
}

/** The lag at which the output is most like the input, while the input's size lies from `low` to `high`. */
export function estimateLatency(
  runs: readonly AlignedSamples[],
  rate: number,
  low = 0,
  high = Number.POSITIVE_INFINITY,
): LatencyEstimate | undefined {
  const inBand = runs.map(run => {
    const places: number[] = []
    run.x.forEach((input, index) => {
      if (Math.abs(input) >= low && Math.abs(input) <= high) places.push(index)
    })
    return { ...run, places }
  })
  let best: LatencyEstimate | undefined
  for (let lag = 0; lag <= Math.min(LONGEST_LAG_SAMPLES, Math.round(LONGEST_LAG_S * rate)); lag++) {
    const { correlation, count } = correlate(inBand, lag)
    if (count >= 32 && correlation > (best?.correlation ?? 0.3))
      best = { ms: (lag / rate) * 1000, correlation, count }
  }
  return best
}

function correlate(runs: readonly (AlignedSamples & { readonly places: readonly number[] })[], lag: number) {
  let [count, sumX, sumY, sumXX, sumYY, sumXY] = [0, 0, 0, 0, 0, 0]
  for (const { x, y, places } of runs)
    for (const place of places) {
      if (place + lag >= y.length) break
      const input = x[place] as number
      const output = y[place + lag] as number
      count++
      sumX += input
      sumY += output
      sumXX += input * input
      sumYY += output * output
      sumXY += input * output
    }
  const spread = Math.sqrt(Math.max(0, count * sumXX - sumX ** 2) * Math.max(0, count * sumYY - sumY ** 2))
  return { correlation: spread ? (count * sumXY - sumX * sumY) / spread : 0, count }
}

// Where a group of notches stood at any moment of a flight. It follows the throttle, a speed sensor, the ESCs or
// the onboard FFT, and the log holds what those said.
import { hasBit } from "../../../basics/bits"
import { mean, wholeNumbers } from "../../../basics/numbers"
import type { FilterContext, FilterMessage, MessageColumns } from "../../../contracts/spectrum"
import { buildTrace, sampleTrace, type Trace } from "../traces"
import { NOTCH_OPTIONS, type NotchConfig } from "./biquads"

export type NotchGroup = {
  /** 0 is the first group. */
  readonly index: number
  readonly config: NotchConfig
  readonly mode: number
  readonly reference: number
  /** Reads one more of the group's parameters. */
  readonly read: (suffix: string) => number | undefined
}

/** The centres in Hz at a time on the log's own clock. Nothing where the log does not say. */
export type CentresAt = (time: number) => readonly number[] | undefined

export type Tracking = { readonly source: string; readonly at: CentresAt } | { readonly reason: string }

export const TRACKING_MODES = { fixed: 0, throttle: 1, rpm1: 2, esc: 3, fft: 4, rpm2: 5 } as const

/** Both texts go without the group's prefix. */
export function trackNotches(context: FilterContext, group: NotchGroup): Tracking {
  const { mode, config } = group
  if (mode === TRACKING_MODES.fixed || group.reference === 0)
    return { source: "固定中心频率", at: () => [config.freq] }
  if (mode === TRACKING_MODES.esc) return trackEscs(message(context, "ESC"), group)
  if (mode === TRACKING_MODES.fft) return trackOnboardFft(context, config)
  if (mode !== TRACKING_MODES.throttle) return trackRpmSensor(message(context, "RPM"), group)
  return isMultiSource(config)
    ? trackEachMotor(message(context, "FTN"), group)
    : trackThrottle(context, group)
}

function trackEscs(records: MessageColumns, { config, read }: NotchGroup): Tracking {
  const mask = config.version >= 4 ? (read("ESCMSK") ?? 0) : 0
  const hertz = column(records, "RPM").map(rpm => rpm / 60)
  const traces = traceEach(records, "Instance", hertz)
    .filter(({ instance, trace }) => trace.time.length > 0 && (!mask || hasBit(mask, instance)))
    .map(({ trace }) => trace)
  if (!traces.length) return { reason: "ESC 跟踪缺少电调 RPM 数据。" }
  const each = isMultiSource(config)
  return {
    source: `ESC RPM / 60 · ${each ? "多源" : "平均"}`,
    at: sampling(traces, values => (each ? values : [mean(values)]).map(value => limited(value, config))),
  }
}

function trackRpmSensor(records: MessageColumns, { mode, config, reference }: NotchGroup): Tracking {
  const sensor = mode === TRACKING_MODES.rpm1 ? 1 : 2
  const [instances, health] = [column(records, "I"), column(records, "H")]
  const speeds = records.numbers.has("I")
    ? column(records, "RPM").map((rpm, index) => {
        if (instances[index] !== sensor - 1) return Number.NaN
        return health[index] === 0 ? -1 : rpm
      })
    : column(records, `rpm${sensor}`)
  const trace = buildTrace(records.time, speeds)
  if (!trace.time.length) return { reason: `缺少 RPM${sensor} 跟踪数据。` }
  const centre = (rpm: number) => limited(rpm > 0 ? (rpm * reference) / 60 : 0, config)
  return { source: `RPM${sensor}`, at: sampling([trace], values => values.map(centre)) }
}

function trackOnboardFft(context: FilterContext, config: NotchConfig): Tracking {
  const [average, peaks] = [message(context, "FTN1"), message(context, "FTN2")]
  const traces = isMultiSource(config)
    ? traceEach(peaks, "Id", weightedPeaks(peaks)).map(({ trace }) => trace)
    : [buildTrace(average.time, column(average, "PkAvg"))]
  if (!traces.length || traces.some(({ time }) => !time.length)) return { reason: "缺少机载 FFT 跟踪数据。" }
  return {
    source: "机载 FFT 峰值",
    at: sampling(traces, values => values.map(value => limited(value, config))),
  }
}

function weightedPeaks(records: MessageColumns): Float64Array {
  const [peaksY, energiesX, energiesY] = [
    column(records, "PkY"),
    column(records, "EnX"),
    column(records, "EnY"),
  ]
  return column(records, "PkX").map((x, index) => {
    const [y, weightX, weightY] = [peaksY[index] as number, energiesX[index] || 0, energiesY[index] || 0]
    return weightX > 0 && weightY > 0 ? (x * weightX + y * weightY) / (weightX + weightY) : (x + y) / 2
  })
}

/** No log holds the thrust of each motor, but it holds the frequencies that the vehicle made of them. */
function trackEachMotor(records: MessageColumns, { index: group }: NotchGroup): Tracking {
  const groups = column(records, "I")
  const counts = column(records, "NDn").map((count, index) => (groups[index] === group && count) || 0)
  const most = counts.reduce((largest, count) => Math.max(largest, count), 0)
  if (most < 1) return { reason: "多源油门模型缺少 FTN 实际跟踪频率，未用总油门代替各电机。" }
  // A damaged count must not ask for millions of traces: one that the message lacks says as much.
  const traces = wholeNumbers(1, Math.min(most, records.numbers.size)).map(notch =>
    traceWhere(records, column(records, `NF${notch}`), index => (counts[index] as number) >= notch),
  )
  return { source: "FTN 已记录的多源油门中心频率", at: sampling(traces, values => values) }
}

function trackThrottle(context: FilterContext, { config, reference }: NotchGroup): Tracking {
  const trace = throttleTrace(context)
  if (!trace?.time.length) return { reason: "缺少可确认的油门跟踪数据。" }
  const centre = (throttle: number) => {
    const share = Math.sqrt(Math.max(0, throttle) / reference)
    return config.freq * (config.version >= 2 ? share : Math.max(config.minRatio, share))
  }
  return { source: "总油门平方根跟踪", at: sampling([trace], values => values.map(centre)) }
}

/** Only in a copter's log is CTUN the throttle of the motors that the notch follows. */
function throttleTrace(context: FilterContext): Trace | undefined {
  const [rate, tuning] = [message(context, "RATE"), message(context, "CTUN")]
  if (rate.numbers.has("AOut")) return buildTrace(rate.time, column(rate, "AOut"))
  const texts = message(context, "MSG").texts.get("Message") ?? []
  if (!texts.some(text => text.includes("ArduCopter"))) return undefined
  return buildTrace(tuning.time, column(tuning, "ThO"))
}

/** The first filter code never went below the configured frequency. Later ones fade the notch out there. */
function limited(frequency: number, { version, freq }: NotchConfig): number {
  return version >= 2 ? Math.abs(frequency) : Math.max(frequency, freq)
}

function isMultiSource({ options }: NotchConfig): boolean {
  return (options & NOTCH_OPTIONS.multiSource) !== 0
}

function sampling(traces: readonly Trace[], centres: (values: number[]) => readonly number[]): CentresAt {
  return time => {
    const values = traces.flatMap(trace => sampleTrace(trace, time) ?? [])
    return values.length === traces.length ? centres(values) : undefined
  }
}

/** One trace for each value of the field that tells instances apart, the lowest first. */
function traceEach(records: MessageColumns, field: string, values: Float64Array) {
  const instances = column(records, field)
  return [...new Set(instances)]
    .filter(Number.isFinite)
    .sort((one, other) => one - other)
    .map(instance => ({
      instance,
      trace: traceWhere(records, values, index => instances[index] === instance),
    }))
}

function traceWhere(records: MessageColumns, values: Float64Array, keep: (index: number) => boolean): Trace {
  return buildTrace(
    records.time,
    values.map((value, index) => (keep(index) ? value : Number.NaN)),
  )
}

const NO_COLUMNS: MessageColumns = {
  count: 0,
  time: new Float64Array(0),
  numbers: new Map(),
  texts: new Map(),
}

function message({ log }: FilterContext, name: FilterMessage): MessageColumns {
  return log.messagesByType.get(name) ?? NO_COLUMNS
}

function column({ numbers, count }: MessageColumns, field: string): Float64Array {
  return numbers.get(field) ?? new Float64Array(count).fill(Number.NaN)
}

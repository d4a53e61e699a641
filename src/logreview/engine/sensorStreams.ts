// Finds the fast, evenly sampled sensor data of a log. Only the places of the samples are noted when a log is
// opened; the samples themselves are read when a spectrum asks for them.
import type { TimeRange } from "../../contracts/logReview"
import type {
  AxisValues,
  SensorIdentity,
  SensorKind,
  SensorSource,
  SensorStream,
  SensorSummary,
} from "../../contracts/spectrum"
import { readBatches } from "./batchSamples"
import { type ParsedLog, recordsOf } from "./ParsedLog"
import { readRawSamples } from "./rawSamples"
import { identifySensor } from "./sensorIdentity"

/**
 * Describes one unbroken, evenly spaced stretch without holding its values. Time and rate are
 * enough to place every sample, which is why a gap has to start a new segment.
 */
export type StoredSegment = {
  readonly time: number
  readonly rate: number
  readonly samples: number
  /**
   * Fetches the three axes when called. Keep it uncalled while only times or counts are needed.
   */
  readonly read: () => AxisValues
}

export type StoredStream = SensorIdentity & { readonly segments: readonly StoredSegment[] }

export type StoredStreams = {
  readonly sensors: readonly StoredStream[]
  readonly warnings: readonly string[]
}

/**
 * The prefix completes the field names: "Gyr" leads to GyrX, GyrY and GyrZ.
 */
const RAW_MESSAGES: readonly (readonly [message: string, sensor: SensorKind, prefix: string])[] = [
  ["GYR", "gyro", "Gyr"],
  ["ACC", "accel", "Acc"],
]

/** Times count from `origin`, in seconds on the log's own clock. */
export function extractSensorStreams(log: ParsedLog, origin: number): StoredStreams {
  const streams = new Map<string, { readonly identity: SensorIdentity; readonly segments: StoredSegment[] }>()
  // Finds the list of a stream, or starts one. The sensor is identified only on the first request
  // for an id, and callers push into the very list that is stored.
  const segmentsOf = (source: SensorSource, sensor: SensorKind, instance: number): StoredSegment[] => {
    const id = `${source}:${sensor}:${instance}`
    const stream = streams.get(id) ?? {
      identity: identifySensor(log, source, sensor, instance),
      segments: [],
    }
    streams.set(id, stream)
    return stream.segments
  }

  const batches = readBatches(log, origin)
  for (const { sensor, instance, segment } of batches)
    if (segment) segmentsOf("batch", sensor, instance).push(segment)
  // An instance without an even run still gets a stream here. It is dropped from the result for
  // having no segments, but its unknown stage is still warned about.
  for (const [message, sensor, prefix] of RAW_MESSAGES)
    for (const [instance, segments] of readRawSamples(recordsOf(log, message), prefix, origin)) {
      // Pushed one by one, because spreading a very long list into a single call can exceed the
      // engine's limit on arguments.
      const stream = segmentsOf("raw", sensor, instance)
      for (const segment of segments) stream.push(segment)
    }

  const rejected = batches.filter(batch => !batch.segment).length
  // The order of time matters later: summarizeSensor takes the start from the first segment.
  const sensors = [...streams.values()].map(({ identity, segments }) => ({
    ...identity,
    segments: segments.sort((one, other) => one.time - other.time),
  }))
  return {
    sensors: sensors.filter(({ segments }) => segments.length > 0),
    warnings: [...rejectedWarning(rejected), ...stageWarnings(sensors)],
  }
}

/**
 * The first sample stands at `time` itself, so 64 samples at 1000 Hz from second 1 end at 1.063,
 * not 1.064.
 */
export function lastSampleTime({ time, rate, samples }: StoredSegment): number {
  return time + (samples - 1) / rate
}

/**
 * Keeps whole segments that touch the range, both ends included. They are not cut, so samples
 * outside the range may come along.
 */
export function segmentsInRange({ segments }: StoredStream, range: TimeRange): readonly StoredSegment[] {
  return segments.filter(segment => lastSampleTime(segment) >= range.start && segment.time <= range.end)
}

/**
 * Reads every segment it is given, so narrow the stream beforehand to save memory. The `read`
 * functions are left out of the result, as a message between threads cannot carry functions.
 */
export function loadSensor(stream: StoredStream): SensorStream {
  return { ...stream, segments: stream.segments.map(({ time, rate, read }) => ({ time, rate, ...read() })) }
}

/** What the screen is told of a stream. The samples stay where they are. */
export function summarizeSensor(stream: StoredStream | SensorStream): SensorSummary {
  const { segments, ...identity } = stream
  // Stored segments know their count, while loaded ones are measured by their x axis.
  const lengths = segments.map(segment => ("samples" in segment ? segment.samples : segment.x.length))
  // The end lies one sample step behind the last sample, unlike lastSampleTime. The latest end is
  // searched for, since a long early segment may outlast a later one. An empty stream gives zeros.
  return {
    ...identity,
    batches: segments.length,
    maxSegmentSamples: lengths.reduce((longest, length) => Math.max(longest, length), 0),
    samples: lengths.reduce((sum, length) => sum + length, 0),
    start: segments[0]?.time ?? 0,
    end: segments.reduce(
      (end, { time, rate }, index) => Math.max(end, time + (lengths[index] ?? 0) / rate),
      0,
    ),
    rates: [...new Set(segments.map(({ rate }) => Math.round(rate)))],
  }
}

function rejectedWarning(rejected: number): readonly string[] {
  if (!rejected) return []
  return [`${rejected} 个 Batch 数据块不完整、顺序异常或采样定义无效，已排除；不跨缺口拼接。`]
}

/**
 * Gives one line for each stream, whereas rejected batches share a single line with their number.
 */
function stageWarnings(sensors: readonly SensorIdentity[]): readonly string[] {
  return sensors
    .filter(({ stage }) => stage === "unknown")
    .map(({ label }) => `${label}：缺少稳定日志选项或传感器数量，未推断滤波阶段。`)
}

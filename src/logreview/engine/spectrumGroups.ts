// Chooses the samples of a spectrum: whole windows inside the range, all at one sample rate. Segments of
// different rates are never mixed, since their frequencies would not line up.
import type { TimeRange } from "../../contracts/logReview"
import type { SampleSegment, SensorStream } from "../../contracts/spectrum"
import { countWindows } from "./fft"
import type { StoredSegment } from "./sensorStreams"

export type SegmentWindows = {
  readonly segment: SampleSegment
  /** The first sample inside the range. */
  readonly first: number
  readonly windows: number
}

export type RateGroup = {
  /** The rate of its slowest segment, in Hz. */
  readonly rate: number
  readonly members: SegmentWindows[]
  windows: number
}

/** As a share of the group's rate. */
const SAME_RATE = 0.01

/** The group with the most windows first; of two equal ones, the slower. */
export function groupByRate(
  stream: SensorStream,
  range: TimeRange,
  windowSize: number,
): readonly RateGroup[] {
  const inRange = stream.segments.filter(
    ({ time, rate, x }) => time <= range.end && time + x.length / rate >= range.start,
  )
  if (!inRange.length) throw new Error("所选时间内没有该传感器数据。")
  const groups: RateGroup[] = []
  for (const segment of inRange.sort((one, other) => one.rate - other.rate)) {
    const member = { segment, ...layWindows({ ...segment, samples: segment.x.length }, range, windowSize) }
    if (!member.windows) continue
    const group = groups.find(({ rate }) => Math.abs(segment.rate - rate) <= SAME_RATE * rate)
    if (group) {
      group.members.push(member)
      group.windows += member.windows
    } else groups.push({ rate: segment.rate, members: [member], windows: member.windows })
  }
  if (!groups.length) throw new Error("连续样本不足以覆盖当前 FFT 窗长；请缩短窗长或扩大区间。")
  return groups.sort((one, other) => other.windows - one.windows)
}

/** Windows overlap by half. */
export function layWindows(
  { time, rate, samples }: Omit<StoredSegment, "read">,
  range: TimeRange,
  windowSize: number,
): Omit<SegmentWindows, "segment"> {
  const first = Math.max(0, Math.ceil((range.start - time) * rate))
  const last = Math.min(samples, Math.floor((range.end - time) * rate) + 1)
  return { first, windows: countWindows(last - first, windowSize) }
}

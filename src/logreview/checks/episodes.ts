// Finds what lasts, and what counts up, in the points of a signal. Neither reaches across skipped records, time
// that does not advance, a long silence or the end of an armed interval.
import { clamp, median } from "../../basics/numbers"
import type { SignalPoints } from "./checkSignals"

export type Episode = {
  readonly start: number
  readonly end: number
  readonly samples: number
  /** The value furthest from 0. */
  readonly peak: number
  readonly peakTime: number
  readonly interval: number
}

export type CounterSteps = {
  /** When the counter rose, and by how much. */
  readonly steps: readonly { readonly t: number; readonly v: number }[]
  readonly total: number
  /** How often it fell. */
  readonly resets: number
}

const SHORTEST_GAP_S = 0.05
const LONGEST_GAP_S = 2

/** The longest silence within an episode: three usual steps. */
export function episodeGap({ t, interval }: SignalPoints): number {
  const steps: number[] = []
  for (let index = 1; index < t.length; index++) {
    const step = (t[index] as number) - (t[index - 1] as number)
    if (step > 0 && interval[index] === interval[index - 1]) steps.push(step)
  }
  return clamp(3 * median(steps), SHORTEST_GAP_S, LONGEST_GAP_S)
}

export function findEpisodes(
  points: SignalPoints,
  matches: (value: number, index: number) => boolean,
  gap = episodeGap(points),
): readonly Episode[] {
  const { t, v, interval } = points
  const episodes: Episode[] = []
  let current: Episode | undefined
  for (let index = 0; index < t.length; index++) {
    const [time, value] = [t[index] as number, v[index] as number]
    if (!matches(value, index)) {
      current = undefined
      continue
    }
    const goesOn = current && follows(points, index) && time - (t[index - 1] as number) <= gap
    const before: Episode =
      current && goesOn
        ? current
        : { start: time, end: time, samples: 0, peak: value, peakTime: time, interval: interval[index] ?? 0 }
    if (current && goesOn) episodes.pop()
    const isPeak = Math.abs(value) > Math.abs(before.peak)
    current = {
      ...before,
      end: time,
      samples: before.samples + 1,
      ...(isPeak ? { peak: value, peakTime: time } : {}),
    }
    episodes.push(current)
  }
  return episodes
}

export function counterSteps(points: SignalPoints): CounterSteps {
  const { t, v } = points
  const steps: { t: number; v: number }[] = []
  let resets = 0
  for (let index = 1; index < t.length; index++) {
    if (!follows(points, index)) continue
    const rise = (v[index] as number) - (v[index - 1] as number)
    if (rise < 0) resets++
    if (rise > 0) steps.push({ t: t[index] as number, v: rise })
  }
  return { steps, total: steps.reduce((sum, step) => sum + step.v, 0), resets }
}

/** Whether a point continues the one before it. */
function follows({ t, interval, breakBefore }: SignalPoints, index: number): boolean {
  return (
    index > 0 &&
    !breakBefore[index] &&
    (t[index] as number) > (t[index - 1] as number) &&
    interval[index] === interval[index - 1]
  )
}

// Which time each window of a heat map covers. Neighbours meet half-way; where the samples have a long gap, the
// map has one too.
import { median } from "../../basics/numbers"
import type { HeatmapFrame, SpectrogramFrame, SpectrumResult } from "../../contracts/spectrum"

export type HeatmapCell = { readonly time: number; readonly left: number; readonly right: number }

export type HeatmapLayout = {
  readonly frames: readonly (SpectrogramFrame | HeatmapFrame)[]
  readonly cells: readonly HeatmapCell[]
  /** Frames further apart than this do not touch. */
  readonly longestStep: number
  readonly start: number
  readonly end: number
}

const LONGEST_STEP = 2.5

export function layHeatmap(result: SpectrumResult): HeatmapLayout | undefined {
  const frames: readonly (SpectrogramFrame | HeatmapFrame)[] = heatmapFrames(result)
  const half = result.windowSize / (2 * result.rate)
  const startOf = (frame: SpectrogramFrame | HeatmapFrame) =>
    "start" in frame ? frame.start : frame.time - half
  const endOf = (frame: SpectrogramFrame | HeatmapFrame) => ("end" in frame ? frame.end : frame.time + half)
  const steps = frames.slice(1).map(({ time }, index) => time - (frames[index]?.time ?? time))
  const longestStep = LONGEST_STEP * (median(steps.filter(step => step > 0)) || 2 * half)
  const [first, last] = [frames[0], frames.at(-1)]
  if (!first || !last) return undefined
  const border = (frame: SpectrogramFrame, neighbour: SpectrogramFrame | undefined, own: number) =>
    neighbour && Math.abs(neighbour.time - frame.time) <= longestStep
      ? (neighbour.time + frame.time) / 2
      : own
  const cells = frames.map((frame, index) => ({
    time: frame.time,
    left: border(frame, frames[index - 1], startOf(frame)),
    right: border(frame, frames[index + 1], endOf(frame)),
  }))
  return { frames, cells, longestStep, start: startOf(first), end: endOf(last) }
}

/** The detailed frames, or the thinned ones of a result that has no others. */
export function heatmapFrames(result: SpectrumResult): readonly (SpectrogramFrame | HeatmapFrame)[] {
  return result.heatmap.length ? result.heatmap : result.spectrogram
}

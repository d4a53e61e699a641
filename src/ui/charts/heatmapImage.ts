// Paints a heat map pixel by pixel: smooth in both directions, and empty where nothing was sampled.
import type { HeatmapLayout } from "./heatmapCells"
import { HEATMAP_PIXELS, heatmapIndex } from "./palette"

export type HeatmapPicture = {
  readonly layout: HeatmapLayout
  /** The value of each frame and bin, as it is shown. */
  readonly values: readonly Float64Array[]
  readonly colorRange: readonly [low: number, high: number]
  readonly width: number
  readonly height: number
  /** The time at a share of the width, and the bin, with its fraction, at a share of the height from below. */
  readonly timeAt: (share: number) => number
  readonly binAt: (share: number) => number
}

export function paintHeatmap(picture: HeatmapPicture): ImageData {
  const { layout, values, colorRange, width, height, timeAt, binAt } = picture
  const image = new ImageData(width, height)
  const pixels = new Uint32Array(image.data.buffer)
  const [low, high] = colorRange
  const bins = Float64Array.from({ length: height }, (_, row) => binAt(1 - (row + 0.5) / height))
  const stretched: Float64Array[] = []
  let frame = 0
  for (let column = 0; column < width; column++) {
    const time = timeAt((column + 0.5) / width)
    while ((layout.cells[frame + 1]?.time ?? Number.POSITIVE_INFINITY) < time) frame++
    const pair = framesAt(layout, frame, time)
    if (!pair) continue
    // Many columns lie between the same two frames.
    stretched[pair.before] ??= stretch(values[pair.before], bins)
    stretched[pair.after] ??= stretch(values[pair.after], bins)
    const before = stretched[pair.before] as Float64Array
    const after = stretched[pair.after] as Float64Array
    for (let row = 0; row < height; row++) {
      const early = before[row] as number
      const value = early + ((after[row] as number) - early) * pair.share
      pixels[row * width + column] = HEATMAP_PIXELS[heatmapIndex((value - low) / (high - low))] as number
    }
  }
  return image
}

/** A frame's values at the height of each row of pixels. */
function stretch(values: Float64Array = new Float64Array(1), bins: Float64Array): Float64Array {
  const last = values.length - 1
  return bins.map(each => {
    const bin = Math.min(last, Math.max(0, each))
    const below = values[Math.floor(bin)] as number
    const above = values[Math.min(Math.floor(bin) + 1, last)] as number
    return below + (above - below) * (bin % 1)
  })
}

type FramePair = { readonly before: number; readonly after: number; readonly share: number }

/** The two frames around a moment. Nothing in a gap. */
function framesAt({ cells, longestStep }: HeatmapLayout, frame: number, time: number): FramePair | undefined {
  const cell = cells[frame]
  const next = cells[frame + 1]
  if (!cell || time < (cells[0]?.left ?? 0) || time > (cells.at(-1)?.right ?? 0)) return undefined
  if (!next || time <= cell.time) return { before: frame, after: frame, share: 0 }
  if (next.time - cell.time <= longestStep)
    return { before: frame, after: frame + 1, share: (time - cell.time) / (next.time - cell.time) }
  const nearest = time <= (cell.right + next.left) / 2 ? frame : frame + 1
  const { left, right } = nearest === frame ? cell : next
  return time >= left && time <= right ? { before: nearest, after: nearest, share: 0 } : undefined
}

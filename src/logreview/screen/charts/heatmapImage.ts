// Paints a heat map pixel by pixel: smooth in both directions, and empty where nothing was sampled.
import type { HeatmapLayout } from "./heatmapCells"
import { HEATMAP_COLORS, heatmapIndex } from "./palette"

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
  const [low, high] = colorRange
  const lastBin = (values[0]?.length ?? 1) - 1
  const bins = Float64Array.from({ length: height }, (_, row) =>
    Math.min(lastBin, Math.max(0, binAt(1 - (row + 0.5) / height))),
  )
  let frame = 0
  for (let column = 0; column < width; column++) {
    const time = timeAt((column + 0.5) / width)
    while ((layout.cells[frame + 1]?.time ?? Number.POSITIVE_INFINITY) < time) frame++
    const pair = framesAt(layout, frame, time)
    const before = values[pair?.before ?? -1]
    const after = values[pair?.after ?? -1]
    if (!pair || !before || !after) continue
    for (let row = 0; row < height; row++) {
      const bin = bins[row] as number
      const below = Math.floor(bin)
      const above = Math.min(below + 1, lastBin)
      const fraction = bin - below
      const early = (before[below] as number) * (1 - fraction) + (before[above] as number) * fraction
      const late = (after[below] as number) * (1 - fraction) + (after[above] as number) * fraction
      const value = early + (late - early) * pair.share
      const color = heatmapIndex((value - low) / (high - low)) * 3
      const pixel = (row * width + column) * 4
      image.data[pixel] = HEATMAP_COLORS[color] as number
      image.data[pixel + 1] = HEATMAP_COLORS[color + 1] as number
      image.data[pixel + 2] = HEATMAP_COLORS[color + 2] as number
      image.data[pixel + 3] = 255
    }
  }
  return image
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

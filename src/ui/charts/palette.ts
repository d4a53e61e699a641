// The colours of all log charts.

/** By position: the X, Y and Z axis first, then onboard tracks and further series. */
export const CHART_PALETTE = [
  "#b9f535",
  "#50b9ff",
  "#fc8d64",
  "#cc9bff",
  "#fbd45a",
  "#43ddbd",
  "#ff78be",
  "#c5d3e8",
] as const

export function paletteColor(index: number): string {
  return CHART_PALETTE[index % CHART_PALETTE.length] ?? CHART_PALETTE[0]
}

export const CHART_COLORS = {
  background: "#101510",
  grid: "rgb(255 255 255 / 7%)",
  frame: "rgb(255 255 255 / 14%)",
  text: "rgb(255 255 255 / 62%)",
  cursor: "rgb(255 255 255 / 55%)",
  tooltip: "rgb(10 12 10 / 90%)",
  tooltipText: "rgb(255 255 255 / 88%)",
} as const

const HEATMAP_SIZE = 1024
const HEATMAP_STOPS = [
  [59, 76, 192],
  [98, 130, 234],
  [141, 176, 254],
  [184, 208, 249],
  [221, 221, 221],
  [245, 196, 173],
  [244, 154, 123],
  [222, 96, 77],
  [180, 4, 38],
] as const

/** From low to high: red, green and blue of each colour, one after the other. */
export const HEATMAP_COLORS: Uint8ClampedArray = Uint8ClampedArray.from(
  { length: HEATMAP_SIZE * 3 },
  (_, index) => {
    const position = (Math.floor(index / 3) / (HEATMAP_SIZE - 1)) * (HEATMAP_STOPS.length - 1)
    const stop = Math.min(HEATMAP_STOPS.length - 2, Math.floor(position))
    const from = HEATMAP_STOPS[stop]?.[index % 3] ?? 0
    const to = HEATMAP_STOPS[stop + 1]?.[index % 3] ?? 0
    return Math.round(from + (to - from) * (position - stop))
  },
)

/** The same colours, each as one pixel of an image. */
export const HEATMAP_PIXELS: Uint32Array = new Uint32Array(
  Uint8Array.from({ length: HEATMAP_SIZE * 4 }, (_, index) =>
    index % 4 < 3 ? (HEATMAP_COLORS[Math.floor(index / 4) * 3 + (index % 4)] ?? 0) : 255,
  ).buffer,
)

/** Which colour a share from 0 to 1 has. Runs for every pixel, where Math.round() takes most of the time. */
export function heatmapIndex(share: number): number {
  return (Math.min(1, Math.max(0, share)) * (HEATMAP_SIZE - 1) + 0.5) | 0
}

export function heatmapColor(index: number): string {
  const [red, green, blue] = HEATMAP_COLORS.subarray(index * 3, index * 3 + 3)
  return `rgb(${red} ${green} ${blue})`
}

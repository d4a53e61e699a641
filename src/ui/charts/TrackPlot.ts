// The flight from above, without a map.
import { extent, shortestTurn, toRadians } from "../../basics/numbers"
import type { GpsTrack } from "../../contracts/logReview"
import { CHART_COLORS, CHART_PALETTE } from "./palette"
import { type Position, setupCanvas } from "./surface"

const MARGIN = 40
const SMALLEST_SPAN = 0.00001

/**
 * Turns the points into degrees east of the first point and degrees of latitude, fits them into
 * the canvas with one scale, and marks the start and the place at the cursor time.
 */
export function TrackPlot(canvas: HTMLCanvasElement, track: GpsTrack | undefined, cursorTime: number): void {
  const { context, width, height } = setupCanvas(canvas)
  context.fillStyle = CHART_COLORS.text
  const [first] = track?.points ?? []
  if (!track || !first) {
    context.fillText("日志中没有有效 GPS 定位轨迹", 25, 45)
    return
  }
  const meanLatitude = track.points.reduce((sum, { lat }) => sum + lat, 0) / track.points.length
  // A degree of longitude gets shorter away from the equator, at 60° latitude to half. One factor,
  // from the mean latitude, serves the whole track.
  const shrink = Math.cos(toRadians(meanLatitude))
  // By the shortest turn, a track across the 180th meridian stays in one piece.
  const places = track.points.map(({ lat, lon }) => ({ x: shortestTurn(lon - first.lon) * shrink, y: lat }))
  const across = spread(places.map(({ x }) => x))
  const up = spread(places.map(({ y }) => y))
  // The smaller of the two scales serves both directions, so the track fits without being
  // distorted.
  const scale = Math.min((width - 2 * MARGIN) / across.span, (height - 2 * MARGIN) / up.span)
  const toPixels = ({ x, y }: Position): Position => ({
    x: width / 2 + (x - across.middle) * scale,
    y: height / 2 - (y - up.middle) * scale,
  })
  const dot = (place: Position, radius: number, color: string) => {
    const { x, y } = toPixels(place)
    context.fillStyle = color
    context.beginPath()
    context.arc(x, y, radius, 0, 2 * Math.PI)
    context.fill()
  }

  context.strokeStyle = CHART_PALETTE[0]
  context.lineWidth = 2
  context.lineJoin = "round"
  context.beginPath()
  // The first lineTo on an empty path only sets the starting point, so no moveTo is needed.
  for (const place of places) context.lineTo(toPixels(place).x, toPixels(place).y)
  context.stroke()

  // The last point not later than the cursor. Before the first point the search gives -1, and the
  // marker waits at the start.
  const reached = Math.max(
    0,
    track.points.findLastIndex(({ time }) => time <= cursorTime),
  )
  const [start, now] = [places[0], places[reached]]
  if (start) dot(start, 4, CHART_PALETTE[1])
  if (now) dot(now, 6, "#fff")
  const { lat, lon } = track.points[reached] ?? first
  context.fillStyle = CHART_COLORS.text
  context.fillText(`N ↑ · GPS ${track.instance} · ${lat.toFixed(6)}, ${lon.toFixed(6)}`, 12, 20)
  context.fillText("离线轨迹 · 蓝点为起点 · 白点为时间游标", 12, height - 12)
}

function spread(values: readonly number[]): { readonly span: number; readonly middle: number } {
  const [low, high] = extent(values)
  // A track that does not move in one direction has a span of 0, by which the scale would be
  // divided. The smallest span takes its place.
  return { span: high - low || SMALLEST_SPAN, middle: (low + high) / 2 }
}

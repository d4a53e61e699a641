// The drawing area of a chart. What follows the pointer is painted over the finished picture and taken away
// again piece by piece: a chart is drawn anew only when its data or its view have changed.
import { clamp } from "../../basics/numbers"
import { CHART_COLORS } from "./palette"

export type Area = { readonly x: number; readonly y: number; readonly width: number; readonly height: number }
export type Position = { readonly x: number; readonly y: number }

export type Surface = {
  readonly canvas: HTMLCanvasElement
  readonly context: CanvasRenderingContext2D
  /** In layout pixels, like everything that is drawn. */
  readonly width: number
  readonly height: number
  /** Device pixels for each of them. */
  readonly ratio: number
}

/** Buttons beside a chart call these on its canvas. */
export type ChartCanvas = HTMLCanvasElement & {
  lrZoom?: (factor: number) => void
  lrAuto?: () => void
  lrAlign?: () => void
}

const USUAL_WIDTH = 900
const SMALLEST_WIDTH = 300
const USUAL_HEIGHT = 230
const FINEST_RATIO = 2
const HANDLERS = [
  "onwheel",
  "ondblclick",
  "onpointerdown",
  "onpointermove",
  "onpointerup",
  "onpointercancel",
  "onpointerleave",
  "onkeydown",
  "onkeyup",
  "onblur",
] as const

/** Another chart may have been here before: nothing of it stays. */
export function setupCanvas(canvas: ChartCanvas): Surface {
  addEventListener("wheel", noteScroll, { passive: true })
  for (const handler of HANDLERS) canvas[handler] = null
  for (const action of ["lrZoom", "lrAuto", "lrAlign"] as const) delete canvas[action]
  const width = Math.max(SMALLEST_WIDTH, canvas.clientWidth || USUAL_WIDTH)
  const height = Number(canvas.dataset.height ?? USUAL_HEIGHT)
  const ratio = Math.min(FINEST_RATIO, globalThis.devicePixelRatio || 1)
  canvas.width = Math.round(width * ratio)
  canvas.height = Math.round(height * ratio)
  canvas.style.height = `${height}px`
  const context = canvas.getContext("2d")
  if (!context) throw new Error("This browser cannot draw on a canvas.")
  context.scale(ratio, ratio)
  context.fillStyle = CHART_COLORS.background
  context.fillRect(0, 0, width, height)
  context.font = fontOf(canvas, 12)
  return { canvas, context, width, height, ratio }
}

export function fontOf(canvas: HTMLCanvasElement, size: number): string {
  return `${size}px ${getComputedStyle(canvas).fontFamily || "sans-serif"}`
}

/** Right even while the layout stretches the element. */
export function pointerPosition({ canvas, width, height }: Surface, event: MouseEvent): Position {
  const box = canvas.getBoundingClientRect()
  return {
    x: ((event.clientX - box.left) * width) / (box.width || width),
    y: ((event.clientY - box.top) * height) / (box.height || height),
  }
}

export function contains(area: Area, { x, y }: Position): boolean {
  return x >= area.x && x <= area.x + area.width && y >= area.y && y <= area.y + area.height
}

/** In pixels, each way. A shorter drag is a click. */
export const SMALLEST_DRAG = 6

/** The rectangle between two corners, cut to the plot. */
export function draggedArea(plot: Area, from: Position, to: Position): Area {
  const inside = ({ x, y }: Position) => ({
    x: clamp(x, plot.x, plot.x + plot.width),
    y: clamp(y, plot.y, plot.y + plot.height),
  })
  const [one, other] = [inside(from), inside(to)]
  const [left, top] = [Math.min(one.x, other.x), Math.min(one.y, other.y)]
  return { x: left, y: top, width: Math.abs(one.x - other.x), height: Math.abs(one.y - other.y) }
}

/** Turns of the wheel that follow each other so quickly are one. */
const SAME_TURN_MS = 400
let scrolledAtMs = Number.NEGATIVE_INFINITY

function noteScroll({ defaultPrevented, timeStamp }: WheelEvent): void {
  if (!defaultPrevented) scrolledAtMs = timeStamp
}

/** Who scrolls the page wants to get past a chart that comes under the pointer, and not to zoom it. */
export const isScrolling = ({ timeStamp }: WheelEvent): boolean => timeStamp - scrolledAtMs < SAME_TURN_MS

/** Above 1 zooms out. One turn changes a span by at most a half. */
export function wheelFactor(event: WheelEvent, height: number): number {
  const unit = event.deltaMode === 1 ? 16 : event.deltaMode === 2 ? height : 1
  return Math.exp(clamp(event.deltaY * unit, -200, 200) * 0.002)
}

/** Something that is painted over the picture, and all that it covers. */
export type Mark = { readonly area: Area; readonly paint: (context: CanvasRenderingContext2D) => void }

export class MarkLayer {
  readonly #surface: Surface
  readonly #picture = document.createElement("canvas")
  #covered: Area[] = []

  /** Keeps the picture as it is now. */
  constructor(surface: Surface) {
    this.#surface = surface
    this.#picture.width = surface.canvas.width
    this.#picture.height = surface.canvas.height
    this.#picture.getContext("2d")?.drawImage(surface.canvas, 0, 0)
  }

  /** In place of the marks that were there. */
  show(marks: readonly Mark[]): void {
    this.clear()
    for (const mark of marks) this.add(mark)
  }

  add({ area, paint }: Mark): void {
    const { context } = this.#surface
    context.save()
    paint(context)
    context.restore()
    this.#covered.push(area)
  }

  clear(): void {
    const { context, ratio, canvas } = this.#surface
    context.save()
    context.resetTransform()
    for (const { x, y, width, height } of this.#covered) {
      const left = clamp(Math.floor(x * ratio) - 1, 0, canvas.width)
      const top = clamp(Math.floor(y * ratio) - 1, 0, canvas.height)
      const across = Math.min(canvas.width - left, Math.ceil(width * ratio) + 3)
      const down = Math.min(canvas.height - top, Math.ceil(height * ratio) + 3)
      if (across > 0 && down > 0)
        context.drawImage(this.#picture, left, top, across, down, left, top, across, down)
    }
    context.restore()
    this.#covered = []
  }
}

export function lineMark(from: Position, to: Position, dash: readonly number[] = []): Mark {
  return {
    area: { x: from.x - 1, y: from.y - 1, width: to.x - from.x + 2, height: to.y - from.y + 2 },
    paint: context => {
      context.strokeStyle = CHART_COLORS.cursor
      context.setLineDash([...dash])
      strokeLine(context, from, to)
    },
  }
}

/** The rectangle that a drag spans. */
export function selectionMark(area: Area, color: string): Mark {
  return {
    area,
    paint: context => {
      context.fillStyle = color
      context.fillRect(area.x, area.y, area.width, area.height)
    },
  }
}

const LINE_HEIGHT = 18
const TOOLTIP_PADDING = 12
const TOOLTIP_DISTANCE = 12

export type TooltipPlace = {
  readonly x: number
  readonly top: number
  readonly narrowest?: number
}

/** Right of the pointer, but never across the edge. */
export function tooltipMark(surface: Surface, lines: readonly string[], place: TooltipPlace): Mark {
  const { context } = surface
  const text = Math.max(...lines.map(line => context.measureText(line).width))
  const width = Math.min(surface.width - 12, Math.max(place.narrowest ?? 0, text + 20))
  const height = lines.length * LINE_HEIGHT + TOOLTIP_PADDING
  const x = clamp(place.x + TOOLTIP_DISTANCE, 4, Math.max(4, surface.width - width - 4))
  const y = place.top
  return {
    area: { x, y, width, height },
    paint: () => {
      context.fillStyle = CHART_COLORS.tooltip
      context.strokeStyle = CHART_COLORS.frame
      context.beginPath()
      context.roundRect(x + 0.5, y + 0.5, width - 1, height - 1, 4)
      context.fill()
      context.stroke()
      context.fillStyle = CHART_COLORS.tooltipText
      lines.forEach((line, index) => {
        context.fillText(line, x + 10, y + TOOLTIP_PADDING / 2 + 13 + index * LINE_HEIGHT, width - 20)
      })
    },
  }
}

export function strokeLine(context: CanvasRenderingContext2D, from: Position, to: Position): void {
  context.beginPath()
  context.moveTo(from.x, from.y)
  context.lineTo(to.x, to.y)
  context.stroke()
}

/** Runs `paint` with everything outside the area cut off. */
export function clipped(
  context: CanvasRenderingContext2D,
  { x, y, width, height }: Area,
  paint: () => void,
): void {
  context.save()
  context.beginPath()
  context.rect(x, y, width, height)
  context.clip()
  paint()
  context.restore()
}

export type Point = readonly [x: number, y: number]

/** Lifts the pen where a value is missing, and where two points lie further apart than `gap`. */
export function strokePoints(
  context: CanvasRenderingContext2D,
  points: readonly Point[],
  toPixels: (x: number, y: number) => Position,
  gap = Number.POSITIVE_INFINITY,
): void {
  context.beginPath()
  let latest: number | undefined
  for (const [x, y] of points) {
    if (!Number.isFinite(x) || !Number.isFinite(y)) {
      latest = undefined
      continue
    }
    const place = toPixels(x, y)
    if (latest === undefined || x - latest > gap) context.moveTo(place.x, place.y)
    else context.lineTo(place.x, place.y)
    latest = x
  }
  context.stroke()
}

/** The nearest point that has a value; of two equally near, the earlier. */
export function nearestPoint<Near extends Point>(points: readonly Near[], x: number): Near | undefined {
  let nearest: Near | undefined
  for (const point of points) {
    if (!Number.isFinite(point[1])) continue
    if (!nearest || Math.abs(point[0] - x) < Math.abs(nearest[0] - x)) nearest = point
  }
  return nearest
}

/** Callers may copy the text from there, for those who cannot see the tooltip. */
export function tellHover(canvas: HTMLCanvasElement, lines: readonly string[]): void {
  canvas.dataset.hover = lines.join(" · ")
}

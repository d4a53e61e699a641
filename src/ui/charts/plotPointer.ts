// The mouse over a map that zooms in both directions: the wheel zooms about the pointer, a drag chooses a
// rectangle, and a plain move reads the value below.
import { pointWithKeys } from "./keyPointer"
import {
  type Area,
  contains,
  draggedArea,
  isScrolling,
  MarkLayer,
  type Position,
  pointerPosition,
  SMALLEST_DRAG,
  type Surface,
  selectionMark,
  tellHover,
  tooltipMark,
  wheelFactor,
} from "./surface"

export type PlotPointing = {
  /** Answers whether it could. If not, the wheel scrolls the page. */
  readonly zoom: (factor: number, across: number, up: number) => boolean
  readonly redraw: () => void
  /** Corners as shares of the plot: from the lower left one to the upper right one. */
  readonly select: (from: Position, to: Position) => void
  readonly describe: (across: number, up: number) => string
}

/** Replaces the handlers of an earlier drawing. */
export function followPlotPointer(
  surface: Surface,
  plot: Area,
  { zoom, redraw, select, describe }: PlotPointing,
): void {
  const { canvas } = surface
  const marks = new MarkLayer(surface)
  const shares = ({ x, y }: Position): Position => ({
    x: (x - plot.x) / plot.width,
    y: 1 - (y - plot.y) / plot.height,
  })
  let dragStart: Position | undefined

  pointWithKeys(surface, plot, marks)
  canvas.onwheel = event => {
    const position = pointerPosition(surface, event)
    if (!contains(plot, position) || isScrolling(event)) return
    const { x, y } = shares(position)
    if (zoom(wheelFactor(event, surface.height), x, y)) event.preventDefault()
  }
  canvas.onpointerdown = event => {
    const position = pointerPosition(surface, event)
    if (event.button !== 0 || !contains(plot, position)) return
    dragStart = position
    canvas.setPointerCapture(event.pointerId)
  }
  canvas.onpointermove = event => {
    const position = pointerPosition(surface, event)
    if (dragStart) {
      marks.show([selectionMark(draggedArea(plot, dragStart, position), "rgb(255 255 255 / 19%)")])
      return
    }
    canvas.style.cursor = contains(plot, position) ? "crosshair" : "default"
    if (!contains(plot, position)) return marks.clear()
    const text = describe(shares(position).x, shares(position).y)
    tellHover(canvas, [text])
    marks.show([tooltipMark(surface, [text], { x: position.x, top: 38 })])
  }
  canvas.onpointerup = event => {
    if (!dragStart) return
    const { x, y, width, height } = draggedArea(plot, dragStart, pointerPosition(surface, event))
    dragStart = undefined
    if (width > SMALLEST_DRAG && height > SMALLEST_DRAG)
      select(shares({ x, y: y + height }), shares({ x: x + width, y }))
    redraw()
  }
  canvas.onpointercancel = () => {
    dragStart = undefined
    redraw()
  }
  canvas.onpointerleave = () => {
    if (!dragStart) marks.clear()
  }
}

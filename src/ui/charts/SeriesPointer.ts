// The mouse over a series chart. Over an axis it moves or zooms that axis alone; over the plot it reads values,
// zooms about the pointer and chooses a rectangle.
import { clamp, extent } from "../../basics/numbers"
import type { DrawnAxis } from "./drawSeriesChart"
import { isFromKeys, pointWithKeys } from "./keyPointer"
import { formatLogNumber } from "./numbers"
import { openZeroDialog } from "./openZeroDialog"
import { CHART_PALETTE } from "./palette"
import { TOP } from "./seriesScale"
import {
  type Area,
  contains,
  draggedArea,
  isScrolling,
  lineMark,
  MarkLayer,
  nearestPoint,
  type Position,
  pointerPosition,
  SMALLEST_DRAG,
  type Surface,
  selectionMark,
  tellHover,
  tooltipMark,
  wheelFactor,
} from "./surface"
import { centeredSpan, type Span, zoomFreely } from "./zoomSpan"

const TOOLTIP_TOP = 53
const AXIS_GESTURES = "滚轮缩放此轴 · 拖动调整零点 · 双击标题输入零点"
const AXIS_KEYS = "+ / - 缩放此轴 · Enter 输入零点"

/** While an axis is dragged, every move draws the chart anew: the drag outlives the drawing. */
type AxisDrag = { readonly id: string; readonly from: Position; readonly span: Span }
/**
 * Keyed by canvas rather than held in a private field: each move redraws, and the redraw builds a
 * new SeriesPointer that has to find the drag begun by an earlier one. Being weak, the map does
 * not keep a removed canvas alive.
 */
const axisDrags = new WeakMap<HTMLCanvasElement, AxisDrag>()

export type SeriesActions = {
  readonly x: Span
  readonly scientific: boolean
  readonly redraw: () => void
  readonly zoomAll: (factor: number, across: number, up: number) => void
  readonly showTime: (time: Span) => void
  readonly showValues: (id: string, span: Span) => void
  readonly setZero: (id: string, zero: number) => void
}

/**
 * Serves one drawing. Its spans are those the axes were drawn with, so after changing one through
 * the actions it must call redraw, which puts a new instance with current spans in its place.
 */
export class SeriesPointer {
  readonly #surface: Surface
  readonly #plot: Area
  readonly #axes: readonly DrawnAxis[]
  readonly #actions: SeriesActions
  readonly #marks: MarkLayer
  /**
   * Set from press to release while a rectangle is chosen. A private field is enough here, since
   * moving the rectangle only renews the marks and does not redraw the chart.
   */
  #bandStart: Position | undefined

  constructor(surface: Surface, plot: Area, axes: readonly DrawnAxis[], actions: SeriesActions) {
    this.#surface = surface
    this.#plot = plot
    this.#axes = axes
    this.#actions = actions
    this.#marks = new MarkLayer(surface)
  }

  /**
   * Handlers are assigned as properties, so those of the next drawing replace these. With
   * addEventListener they would pile up with every redraw and act on old spans.
   */
  listen(): void {
    const { canvas } = this.#surface
    canvas.onwheel = event => this.#wheel(event)
    canvas.onpointerdown = event => this.#press(event)
    canvas.onpointermove = event => this.#move(event)
    canvas.onpointerup = event => this.#release(event)
    canvas.onpointercancel = () => this.#giveUp()
    canvas.onpointerleave = () => {
      // While a rectangle is being chosen it stays visible even if the pointer leaves the canvas.
      if (!this.#bandStart) this.#marks.clear()
    }
    canvas.ondblclick = event => this.#askForZero(event)
    const areas = [this.#plot, ...this.#axes.map(({ zone }) => zone)]
    const [left, right] = extent(areas.flatMap(({ x, width }) => [x, x + width]))
    // The keys reach from the leftmost to the rightmost edge of plot and axes, at the height of
    // the plot, so that they can point at an axis too.
    pointWithKeys(this.#surface, { ...this.#plot, x: left, width: right - left }, this.#marks)
  }

  #axisAt(position: Position): DrawnAxis | undefined {
    return this.#axes.find(({ zone }) => contains(zone, position))
  }

  /** From the left and from below, each from 0 to 1. */
  #shares({ x, y }: Position): Position {
    const { x: left, y: top, width, height } = this.#plot
    // Pixels count downwards, so y is turned round: in a plot from 48 to 264, a position at 156
    // gives 108 / 216 = 0.5, and one at 48 gives 1. Positions outside are clamped to the nearest
    // edge.
    return { x: clamp((x - left) / width, 0, 1), y: clamp((top + height - y) / height, 0, 1) }
  }

  #wheel(event: WheelEvent): void {
    const position = pointerPosition(this.#surface, event)
    const factor = wheelFactor(event, this.#surface.height)
    const { x, y } = this.#shares(position)
    const axis = this.#axisAt(position)
    // This has to come before preventDefault: a wheel event outside the areas, or one that belongs
    // to scrolling, is left to the browser.
    if ((!axis && !contains(this.#plot, position)) || isScrolling(event)) return
    event.preventDefault()
    if (axis) {
      this.#actions.showValues(axis.series.id, zoomFreely(axis.span, factor, y))
      this.#actions.redraw()
    } else this.#actions.zoomAll(factor, x, y)
  }

  #press(event: PointerEvent): void {
    const { canvas } = this.#surface
    const from = pointerPosition(this.#surface, event)
    const axis = this.#axisAt(from)
    if (event.button !== 0 || (!axis && !contains(this.#plot, from))) return
    // With the pointer captured, moves and the release still arrive here after it has left the
    // canvas.
    canvas.setPointerCapture(event.pointerId)
    if (axis) axisDrags.set(canvas, { id: axis.series.id, from, span: axis.span })
    else this.#bandStart = from
  }

  #move(event: PointerEvent): void {
    const { canvas } = this.#surface
    const position = pointerPosition(this.#surface, event)
    const drag = axisDrags.get(canvas)
    if (drag) {
      const [low, high] = drag.span
      // Measured from the press, with the span of that moment, so repeated moves do not add up.
      // Dragging down by half the plot's height adds half the span to both ends: -1 to 11 becomes
      // 5 to 17, and the curve follows the pointer down.
      const moved = ((position.y - drag.from.y) / this.#plot.height) * (high - low)
      this.#actions.showValues(drag.id, [low + moved, high + moved])
      this.#actions.redraw()
    } else if (this.#bandStart) {
      this.#marks.show([selectionMark(this.#band(position), `${CHART_PALETTE[0]}30`)])
    } else this.#hover(position, isFromKeys(event) ? AXIS_KEYS : AXIS_GESTURES)
  }

  #hover(position: Position, axisHint: string): void {
    const { canvas } = this.#surface
    const axis = this.#axisAt(position)
    if (axis) {
      canvas.style.cursor = "ns-resize"
      const { label, unit } = axis.series
      const lines = [`${label} · ${unit || "无单位"}`, axisHint]
      this.#show(position, lines, false)
    } else if (contains(this.#plot, position)) {
      canvas.style.cursor = "crosshair"
      this.#show(position, this.#readings(position), true)
    } else {
      canvas.style.cursor = "default"
      this.#marks.clear()
    }
  }

  #readings(position: Position): readonly string[] {
    const { x, scientific } = this.#actions
    const time = x[0] + (x[1] - x[0]) * this.#shares(position).x
    const write = (value: number) => formatLogNumber(value, scientific, true)
    const values = this.#axes.flatMap(({ series: { points, label, unit } }) => {
      const nearest = nearestPoint(points, time)
      // A series without a nearest point adds no line, rather than an empty reading.
      return nearest ? [`${label}: ${write(nearest[1])} ${unit}`] : []
    })
    return [`${write(time)} s`, ...values]
  }

  #show({ x }: Position, lines: readonly string[], withCursor: boolean): void {
    const { y, height } = this.#plot
    tellHover(this.#surface.canvas, lines)
    const tooltip = tooltipMark(this.#surface, lines, { x, top: TOOLTIP_TOP })
    this.#marks.show(withCursor ? [lineMark({ x, y }, { x, y: y + height }), tooltip] : [tooltip])
  }

  #release(event: PointerEvent): void {
    const start = this.#bandStart
    this.#bandStart = undefined
    const dragged = axisDrags.delete(this.#surface.canvas)
    if (start) this.#zoomInto(start, pointerPosition(this.#surface, event))
    // A rectangle too small to zoom still needs the redraw, which removes its mark. A release that
    // ends neither gesture changes nothing.
    if (start || dragged) this.#actions.redraw()
  }

  #zoomInto(start: Position, end: Position): void {
    // Both sides must be longer than the limit, so a click or a nearly straight stroke does not
    // zoom.
    if (Math.abs(end.x - start.x) <= SMALLEST_DRAG || Math.abs(end.y - start.y) <= SMALLEST_DRAG) return
    const [one, other] = [this.#shares(start), this.#shares(end)]
    // Clamping can bring two distant positions to the same share, for instance a drag from the
    // plot's edge outwards. The resulting span would be empty, and later divisions by its length
    // would fail.
    if (one.x === other.x || one.y === other.y) return
    // Minimum and maximum make the direction of the drag irrelevant. Shares 0.5 and 1 of a span
    // from 0 to 10 give 5 to 10.
    const within = ([low, high]: Span, from: number, to: number): Span => [
      low + (high - low) * Math.min(from, to),
      low + (high - low) * Math.max(from, to),
    ]
    this.#actions.showTime(within(this.#actions.x, one.x, other.x))
    for (const { series, span } of this.#axes)
      this.#actions.showValues(series.id, within(span, one.y, other.y))
  }

  #giveUp(): void {
    const { canvas } = this.#surface
    const drag = axisDrags.get(canvas)
    axisDrags.delete(canvas)
    this.#bandStart = undefined
    // The span from the press undoes the moves already shown. A rectangle has changed no span yet,
    // so for it the redraw alone is enough.
    if (drag) this.#actions.showValues(drag.id, drag.span)
    this.#actions.redraw()
  }

  #band(end: Position): Area {
    return draggedArea(this.#plot, this.#bandStart ?? end, end)
  }

  #askForZero(event: MouseEvent): void {
    const position = pointerPosition(this.#surface, event)
    const axis = this.#axisAt(position)
    if (!axis || position.y > TOP) return
    const { series, span, zero } = axis
    openZeroDialog(series, zero, value => {
      const next = centeredSpan(span, value)
      // A huge value swallows the span in rounding: 1e300 - 6 and 1e300 + 6 are the same number.
      // The negated comparison also refuses NaN. Nothing has been stored at this point, so the
      // chart keeps its old zero and span.
      if (!(next[0] < next[1])) return false
      this.#actions.setZero(series.id, value)
      this.#actions.showValues(series.id, next)
      this.#actions.redraw()
      return true
    })
  }
}

// The keyboard over a chart. The keys steer a cross that the chart takes for its pointer: the arrows, Home and End
// move it (with Shift, by single pixels), + and - are the wheel, and Enter is a double click on the title above it.
import { clamp } from "../../basics/numbers"
import { ARROW_STEPS } from "../keyboard"
import { CHART_COLORS } from "./palette"
import type { Area, Mark, MarkLayer, Position, Surface } from "./surface"

const STEP_PX = 10
const ARM_PX = 7
const JUMPS: Readonly<Record<string, readonly [right: number, down: number]>> = {
  Home: [Number.NEGATIVE_INFINITY, 0],
  End: [Number.POSITIVE_INFINITY, 0],
}
const WHEEL_TURNS: Readonly<Record<string, number>> = { "+": -100, "=": -100, "-": 100 }

/** A zoom draws the chart anew: the cross outlives the drawing. */
const crosses = new WeakMap<HTMLCanvasElement, Position>()

export const isFromKeys = ({ pointerType }: PointerEvent): boolean => pointerType === "keys"

/** The cross stays inside `area`, and is painted with the chart's own `marks`. */
export function pointWithKeys(surface: Surface, area: Area, marks: MarkLayer): void {
  const { canvas } = surface
  const cross = () => crosses.get(canvas) ?? { x: area.x + area.width / 2, y: area.y + area.height / 2 }
  const move = (right: number, down: number) => {
    // One pixel inside: the browser rounds the place of a wheel event.
    const x = clamp(cross().x + right, area.x + 1, area.x + area.width - 1)
    const y = clamp(cross().y + down, area.y + 1, area.y + area.height - 1)
    crosses.set(canvas, { x, y })
    // A chart with many axes is wider than its card.
    canvas.parentElement?.scrollTo({ left: x - canvas.parentElement.clientWidth / 2 })
    canvas.dispatchEvent(new PointerEvent("pointermove", { ...eventAt(surface, x, y), pointerType: "keys" }))
    marks.add(crossMark(x, y))
  }

  canvas.tabIndex = 0
  canvas.onblur = () => marks.clear()
  canvas.onkeydown = event => {
    if (event.altKey || event.ctrlKey || event.metaKey) return
    const step = ARROW_STEPS[event.key] ?? JUMPS[event.key]
    const deltaY = WHEEL_TURNS[event.key]
    const pixels = event.shiftKey ? 1 : STEP_PX
    const { x, y } = cross()
    if (step) move(step[0] * pixels, step[1] * pixels)
    else if (deltaY)
      // Nobody else hears it: it scrolls nothing.
      canvas.dispatchEvent(new WheelEvent("wheel", { ...eventAt(surface, x, y), deltaY, bubbles: false }))
    else if (event.key === "Enter")
      canvas.dispatchEvent(new MouseEvent("dblclick", eventAt(surface, x, area.y / 2)))
    else return
    event.preventDefault()
  }
  // The reading shows when the focus arrives, and again on the new picture after a zoom.
  canvas.onkeyup = ({ key }) => {
    if (key === "Tab" || key in WHEEL_TURNS) move(0, 0)
  }
}

/** A dark rim keeps it legible on a light heat map. */
function crossMark(x: number, y: number): Mark {
  const bars = (context: CanvasRenderingContext2D, color: string, arm: number, half: number) => {
    context.fillStyle = color
    context.fillRect(x - arm, y - half, 2 * arm, 2 * half)
    context.fillRect(x - half, y - arm, 2 * half, 2 * arm)
  }
  return {
    area: { x: x - ARM_PX, y: y - ARM_PX, width: 2 * ARM_PX, height: 2 * ARM_PX },
    paint: context => {
      bars(context, CHART_COLORS.background, ARM_PX, 2)
      bars(context, CHART_COLORS.tooltipText, ARM_PX - 1, 1)
    },
  }
}

function eventAt({ canvas, width, height }: Surface, x: number, y: number): MouseEventInit {
  const box = canvas.getBoundingClientRect()
  return {
    clientX: box.left + (x * box.width) / width,
    clientY: box.top + (y * box.height) / height,
    bubbles: true,
  }
}

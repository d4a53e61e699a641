/*
 * Draws the charts on a real canvas in a browser page and operates them with mouse, wheel and key
 * events. Each test gets a new canvas, 1000 pixels wide, and the helpers act on it through a
 * shared variable. What happened is read from the view the chart changes, from the hover text on
 * the canvas, or by comparing whole pictures. The positions in the tests depend on the layout of
 * the plots, so moving a plot means working them out again.
 */
import { beforeEach, expect, test } from "vitest"
import { userEvent } from "vitest/browser"
import { sleep } from "../../basics/deadlines"
import type { HeatmapFrame, SpectrumResult } from "../../contracts/spectrum"
import { LineChart } from "./LineChart"
import { SeriesChart, type SeriesChartView } from "./SeriesChart"
import { SpectrogramPlot } from "./SpectrogramPlot"
import type { ChartCanvas } from "./surface"

let canvas: ChartCanvas

beforeEach(() => {
  document.body.innerHTML = `<canvas data-height="300" style="display:block;width:1000px"></canvas>`
  canvas = document.querySelector("canvas") as ChartCanvas
})

/** Answers whether the browser may still do something with it, such as scroll the page. */
function send(type: string, x: number, y: number, more: WheelEventInit = {}): boolean {
  const box = canvas.getBoundingClientRect()
  const at = { clientX: box.left + x, clientY: box.top + y, bubbles: true, cancelable: true, ...more }
  // dispatchEvent returns false as soon as a handler has called preventDefault.
  return canvas.dispatchEvent(type === "wheel" ? new WheelEvent(type, at) : new PointerEvent(type, at))
}

const picture = () => canvas.toDataURL()

// ---- Series: the first axis stands left of 92, the second right of 908, and the plot from 48 to 264

const ramp = (id: string, top: number) => ({
  id,
  label: id,
  unit: "V",
  color: "#b9f535",
  points: Array.from({ length: 11 }, (_, index) => [index, (index * top) / 10] as const),
})

/**
 * Returns a function that reads the view afresh on each call, so a test can ask for the spans
 * after every gesture. Rounding hides the exact margins of the automatic spans.
 */
function drawSeries() {
  const view: SeriesChartView = {}
  SeriesChart(canvas, [ramp("one", 10), ramp("two", 100)], view, { start: 0, end: 10 })
  const rounded = () =>
    [view.x, view.axes?.get("one"), view.axes?.get("two")].map(span => span?.map(Math.round).join())
  // There is no real pointer that could be captured.
  canvas.setPointerCapture = () => {}
  return rounded
}

test("the wheel zooms everything over the plot, and over an axis only that axis", () => {
  const spans = drawSeries()
  expect(spans()).toEqual(["0,10", "-1,11", "-8,108"])
  // 950 lies on the second axis and 156 halfway up the plot, so the span grows evenly about its
  // middle, 50: from 116 to 174, a factor of 1.5.
  send("wheel", 950, 156, { deltaY: 1000 })
  expect(spans()).toEqual(["0,10", "-1,11", "-37,137"])
  // The same turn backwards divides all spans by 1.5. The second axis thereby returns to -8 to
  // 108, while time shrinks to about 6.7 seconds around 5.
  send("wheel", 500, 156, { deltaY: -1000 })
  expect(spans()).toEqual(["2,8", "1,9", "-8,108"])
  canvas.lrAuto?.()
  expect(spans()).toEqual(["0,10", "-1,11", "-8,108"])
})

test("an axis follows the pointer until it is let go, and goes back when the drag is cancelled", () => {
  const spans = drawSeries()
  send("pointerdown", 50, 100)
  send("pointermove", 50, 150)
  send("pointermove", 50, 208)
  // The pointer is 108 pixels below the press, half of the plot's 216, which adds half the span of
  // 12. The move in between must not count twice.
  expect(spans()).toEqual(["0,10", "5,17", "-8,108"])
  send("pointercancel", 50, 208)
  expect(spans()[1]).toBe("-1,11")
})

test("a rectangle becomes the view, unless it is too small", () => {
  const spans = drawSeries()
  send("pointerdown", 500, 60)
  // Only 6 pixels across, so the rectangle is dropped in spite of its height of 140.
  send("pointerup", 506, 200)
  expect(spans()[0]).toBe("0,10")
  send("pointerdown", 500, 156)
  // From the middle of the plot to its upper right corner, which leaves the later half of the time
  // and the upper half of both axes.
  send("pointerup", 908, 48)
  expect(spans()).toEqual(["5,10", "5,11", "50,108"])
})

test("the pointer leaves nothing behind, and reads the raw values", () => {
  drawSeries()
  // Taken before the pointer comes near, as the picture that must return once it has left.
  const clean = picture()
  send("pointermove", 500, 100)
  expect(canvas.dataset.hover).toBe("5 s · one: 5 V · two: 50 V")
  expect(picture()).not.toBe(clean)
  send("pointermove", 300, 200)
  send("pointerleave", 0, 0)
  expect(picture()).toBe(clean)
})

test("an axis shows another value as 0, as long as its scale can hold it", () => {
  const spans = drawSeries()
  const dialog = () => document.querySelector("dialog")
  const enter = (value: string) => {
    const field = dialog()?.querySelector("input")
    if (field) field.value = value
    // Unlike submit(), requestSubmit() checks the fields and fires the submit event, as pressing
    // the button would.
    dialog()?.querySelector("form")?.requestSubmit()
  }
  send("dblclick", 50, 20)
  enter("1e300")
  expect(dialog()?.querySelector("input")?.validationMessage).toBe("此数值过大，无法保留当前缩放比例。")
  // Setting a value by script fires no input event, so the test sends the one that typing would
  // cause.
  dialog()?.querySelector("input")?.dispatchEvent(new Event("input"))
  enter("50")
  // The dialog is gone and the span of 12 is now centred on 50.
  expect([dialog(), spans()[1]]).toEqual([null, "44,56"])
})

test("the keys read values, zoom one axis and ask for its zero, and leave nothing behind", async () => {
  const spans = drawSeries()
  const clean = picture()
  canvas.focus()
  await userEvent.keyboard("{ArrowRight>8/}{Shift>}{ArrowRight>2/}{/Shift}")
  // The time depends on the pixel the keys have reached and may be slightly off 6, but the values
  // come from the nearest sample and are exact.
  expect(canvas.dataset.hover).toMatch(/^6\.00\d* s · one: 6 V · two: 60 V$/)
  canvas.blur()
  expect(picture()).toBe(clean)
  canvas.focus()
  // End reaches the second axis, minus widens that axis alone, and Enter opens the dialog for its
  // zero.
  await userEvent.keyboard("{End}-{Enter}")
  expect(spans()).toEqual(["0,10", "-1,11", "-21,121"])
  expect(document.querySelector("dialog")?.textContent).toContain("two / V")
  await userEvent.keyboard("{Escape}")
})

test("a chart leaves nothing behind for the next one on its canvas", () => {
  drawSeries()
  LineChart(canvas, [], { start: 0, end: 1 })
  const clean = picture()
  // Neither the zoom function nor the wheel may bring the series chart back over the line chart
  // that replaced it.
  canvas.lrZoom?.(2)
  send("wheel", 500, 100, { deltaY: 100 })
  expect(picture()).toBe(clean)
})

// ---- Heat map: the plot stands from 70 to 980 and from 30 to 235

test("the map stays empty where nothing was sampled, and leaves the wheel to whoever scrolls past", async () => {
  const psd = { x: Float64Array.of(1, 1, 1), y: Float64Array.of(1, 1, 1), z: Float64Array.of(1, 1, 1) }
  const frame = (start: number): HeatmapFrame => ({ start, end: start + 1, time: start + 0.5, psd })
  const times = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9]
  // Frames cover 0 to 10 and 90 to 100 seconds. Over the 910 pixels of the plot, 500 falls at
  // about 47 seconds, inside the gap, and 100 at about 3.3, in the frame centred on 3.5.
  const heatmap = [...times, ...times.map(time => time + 90)].map(frame)
  const result = { heatmap, rate: 6, windowSize: 6, resolution: 1, sensor: { unit: "rad/s" } }
  SpectrogramPlot(canvas, result as unknown as SpectrumResult, "x", "linear", density => density)
  // getImageData counts device pixels, while the positions in the test are CSS pixels.
  const { devicePixelRatio: ratio } = globalThis
  const colorAt = (x: number) => [
    ...(canvas.getContext("2d")?.getImageData(x * ratio, 100 * ratio, 1, 1).data ?? []),
  ]
  expect(colorAt(500)).toEqual([16, 21, 16, 255])
  expect(colorAt(100)).toEqual([59, 76, 192, 255])
  send("pointermove", 500, 100)
  expect(canvas.dataset.hover).toBe("此时间格没有采样")
  send("pointermove", 100, 100)
  expect(canvas.dataset.hover).toBe("3.5 s · 2 Hz · 1 rad/s/√Hz")

  const turn = (deltaY: number) => send("wheel", 500, 100, { deltaY })
  // Both turns come in quick succession and are left to the page, even the second, which could
  // zoom in.
  const scrolls = [turn(100), turn(-100)]
  await sleep(500)
  // After the pause the map takes the wheel. Zooming in has to come first, because a map already
  // shown whole refuses to zoom out.
  expect([...scrolls, turn(-100), turn(100)]).toEqual([true, true, false, false])
})

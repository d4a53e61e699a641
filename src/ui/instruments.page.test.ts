// The dial and the model in a real page.
import { beforeEach, expect, test } from "vitest"
import { drawCorvaneAttitude } from "./attitudeDial"
import { createQuadModelView } from "./quadModel/QuadModelView"

beforeEach(() => document.body.replaceChildren())

const add = <Name extends "canvas" | "div">(name: Name, style = ""): HTMLElementTagNameMap[Name] => {
  const element = document.createElement(name)
  element.setAttribute("style", style)
  document.body.append(element)
  return element
}

test("the dial shows sky above the horizon and ground below, and tells it to screen readers", () => {
  const dial = add("canvas", "width:220px")
  const colourAt = (x: number, y: number) => {
    const pixel = dial.getContext("2d")?.getImageData(x * devicePixelRatio, y * devicePixelRatio, 1, 1).data
    return [...(pixel ?? [])].slice(0, 3)
  }
  const [sky, ground] = [
    [0x28, 0x3f, 0x49],
    [0x42, 0x41, 0x31],
  ]
  drawCorvaneAttitude(dial, 0, 0, -10)
  expect([colourAt(150, 90), colourAt(150, 120)]).toEqual([sky, ground])
  drawCorvaneAttitude(dial, 0, 40, 359.96)
  expect([colourAt(150, 90), colourAt(150, 140)]).toEqual([sky, sky])
  const label = "姿态：滚转 0 度，俯仰 40 度，航向 360.0 度"
  expect(dial.getAttribute("aria-label")).toBe(label)
  drawCorvaneAttitude(dial, Number.NaN, 0, 0)
  expect(dial.getAttribute("aria-label")).toBe(label)
})

test("the model stands in its container until it is disposed of", async () => {
  const container = add("div", "width:300px;height:200px")
  const view = createQuadModelView(container)
  const canvas = container.querySelector("canvas")
  view.updateAttitude(1.5, -2, 90)
  expect(canvas?.dataset.attitude).toBe("[1.5,-2,90]")
  expect([canvas?.clientWidth, canvas?.clientHeight]).toEqual([300, 200])
  view.dispose()
  expect(container.childElementCount).toBe(0)
})

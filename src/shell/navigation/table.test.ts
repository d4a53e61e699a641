import { describe, expect, test } from "vitest"
import { offeredEntries, type PageId, pageAfterLinkChange, pageStillOffered, type Situation } from "./table"

const linked: Situation = {
  linkUp: true,
  expert: false,
  vehicle: "ArduCopter",
  network: false,
  calibrating: false,
  keeps: () => false,
  isLoaded: () => true,
}

const labels = (change: Partial<Situation>) =>
  offeredEntries({ ...linked, ...change }).map(({ label }) => label)

describe("the navigation", () => {
  test("offers six pages without a vehicle", () => {
    expect(labels({ linkUp: false })).toEqual(["飞行概览", "视频流", "日志解析", "文档", "软件设置", "反馈"])
  })

  test.each([
    ["a copter", {}, 23],
    ["a plane, which mixes no motors", { vehicle: "ArduPlane" }, 22],
    ["expert mode", { expert: true }, 28],
    ["expert mode and a network", { expert: true, network: true }, 29],
    ["a recording whose link has ended", { linkUp: false, keeps: (page: PageId) => page === "inspector" }, 7],
    ["a calibration whose link has dropped", { linkUp: false, calibrating: true }, 23],
  ])("counts the pages with %s", (_name, change, count) => {
    expect(labels(change)).toHaveLength(count)
  })

  test("leaves out what isn't built", () => {
    expect(labels({ isLoaded: page => page === "docs" || page === "power" })).toEqual(["电池配置", "文档"])
  })
})

test.each<[name: string, page: PageId, change: Partial<Situation>, expected: PageId]>([
  ["opens the overview when a vehicle comes", "docs", {}, "overview"],
  ["lets a log be read on", "log-review", {}, "log-review"],
  ["never leaves the flashing of firmware", "firmware", { linkUp: false }, "firmware"],
  ["goes back to the documentation when the vehicle goes", "power", { linkUp: false }, "docs"],
  ["stays where no vehicle is needed", "feedback", { linkUp: false }, "feedback"],
  [
    "stays with what the link has left",
    "inspector",
    { linkUp: false, keeps: page => page === "inspector" },
    "inspector",
  ],
  ["holds on to a running calibration", "docs", { linkUp: false, calibrating: true }, "calibration"],
])("after a change of the link: %s", (_name, page, change, expected) => {
  expect(pageAfterLinkChange(page, { ...linked, ...change })).toBe(expected)
})

test.each<[page: PageId, change: Partial<Situation>, expected: PageId]>([
  ["parameters", { expert: false }, "overview"],
  ["parameters", { expert: true }, "parameters"],
  ["outputs", { vehicle: "ArduPlane" }, "overview"],
  ["network", { expert: true }, "overview"],
  ["power", {}, "power"],
])("%s with %o gives %s", (page, change, expected) => {
  expect(pageStillOffered(page, { ...linked, ...change })).toBe(expected)
})

import { describe, expect, test } from "vitest"
import recorded from "../../../../test/recordings/missionReadBacks.json"
import { itemTexts, polygonZone, typedItem, withoutItem, withSwappedItems } from "./edits"
import { mapArea, mapDistance } from "./measures"
import {
  FENCE,
  ITEM_FIELDS,
  MISSION,
  type MissionItem,
  type Plan,
  type PlanKind,
  planPoint,
  validateMissionItems,
} from "./missionItems"
import { exportFence, exportPlan, importFence, importPlan } from "./planFiles"
import { matchesReadBack } from "./readBack"

const item = (change: Partial<MissionItem> = {}): MissionItem => ({ ...planPoint(30, 120), ...change })
const HOME = item({ frame: 0 })
const corners = (count: number, param1 = count) =>
  Array<MissionItem>(count).fill(item({ command: 5001, param1 }))

describe("validation", () => {
  test.each<[string, Plan, number, string]>([
    ["too many items", Array(1001).fill(HOME), MISSION, "任务类型无效或超过 1000 项。"],
    ["no Home", [item()], MISSION, "第 0 项必须是海拔高度坐标系的计划 Home。"],
    ["a latitude beyond the pole", [HOME, item({ lat: 95 })], MISSION, "第 1 项的坐标、命令或数值无效。"],
    ["a broken parameter 5", [HOME, item({ command: 93, frame: 2, lat: 5.5 })], MISSION, "第 1 项的坐标"],
    ["a waypoint without a place", [HOME, item({ frame: 2 })], MISSION, "位置航点不能使用任务参数坐标系。"],
    ["a number that no float holds", [HOME, item({ param1: 1e39 })], MISSION, "数值超出飞控传输精度范围。"],
    ["a fence in a mission", [HOME, ...corners(3)], MISSION, "任务不能含围栏或集结点：请删除第 1 项"],
    ["a waypoint in a fence", [HOME], FENCE, "围栏仅支持包含/排除的多边形和圆形。"],
    ["a missing corner", corners(3, 4), FENCE, "多边形围栏顶点数量不完整。"],
    ["a circle without a radius", [item({ command: 5003 })], FENCE, "圆形围栏半径必须大于 0 米。"],
  ])("refuses %s", (_name, items, kind, text) => {
    expect(() => validateMissionItems(items, kind)).toThrow(text)
  })
})

describe("files", () => {
  const mission = [HOME, item({ lat: 1e-7, param4: Number.NaN })]

  test("a mission is written exactly, and read from any white space", () => {
    const text = exportPlan(mission)
    const lines = ["0 1 0 16 0 0 0 0 30 120 30 1", "1 0 3 16 0 0 0 NaN 1e-7 120 30 1"]
    expect(text).toBe(`QGC WPL 110\n${lines.join("\n").replaceAll(" ", "\t")}\n`)
    expect(importPlan(`\ufeff${text.replaceAll("\t", "  ").replaceAll("\n", "\r\n\r\n")}`)).toEqual(mission)
    expect(exportPlan([])).toBe("QGC WPL 110\n\n")
  })

  test.each([
    ["1 0 3 16 0 0 0 0 30 120 30 1", "文件缺少第 0 项（计划 Home）。"],
    ["2 0 3 16 0 0 0 0 30 120 30 1", "第 2 行：航点序号或格式无效。"],
    ["0 1 0 16 0 0 0 0 30 120 nan 1", "第 2 行：航点序号或格式无效。"],
    ["0 1 0 16 0 0 0 0 30 120 0", "第 2 行：航点序号或格式无效。"],
  ])("the line %s refuses the file", (line, reason) =>
    expect(() => importPlan(`QGC WPL 110\n${line}`)).toThrow(reason),
  )

  test("every exported fence can be imported, and nothing else", () => {
    const fence = [item({ command: 5004, param1: 50, param4: Number.NaN })]
    expect(importFence(exportFence(fence))).toEqual(fence)
    expect(() => importFence('{"items":[]}')).toThrow("围栏文件格式无效。")
    expect(() => importFence('{"type":"CorvaneFence","items":[null]}')).toThrow("第 0 项的坐标")
  })
})

// Each row: the kind of plan, the vehicle's verdict, what was written and what came back.
test.each([
  ["copter", { same: 44, different: 23, refused: 12 }],
  ["plane", { same: 43, different: 23, refused: 13 }],
] as const)("the read-backs of a real %s", (vehicle, expected) => {
  const counts = { same: 0, different: 0, refused: 0 }
  for (const [kind, result, written, read] of recorded[vehicle] as [PlanKind, number, string, string][]) {
    const plan = (text: string) => [...(kind === MISSION ? [HOME] : []), ...text.split(", ").map(parseItem)]
    counts[
      result !== 0 ? "refused" : matchesReadBack(plan(written), plan(read), kind) ? "same" : "different"
    ]++
  }
  expect(counts).toEqual(expected)
})

test.each([
  ["comes back with one item more", [HOME, item(), item(), item()]],
  ["comes back with a point 220 m off", [HOME, item(), item({ lat: 30.002 })]],
])("a plan that %s is not the one that was written", (_name, read) => {
  expect(matchesReadBack([HOME, item(), item()], read, MISSION)).toBe(false)
})

const parseItem = (text: string) =>
  item(Object.fromEntries(text.split(" ").map((word, index) => [ITEM_FIELDS[index], Number(word)])))

describe("edits", () => {
  const jump = (param1: number) => item({ command: 177, param1 })

  test("a corner takes its whole polygon along, and no other", () => {
    const second = polygonZone([HOME, HOME, HOME, HOME], true)
    expect(withoutItem([...corners(3), ...second, ...corners(3)], FENCE, 5)).toEqual([
      ...corners(3),
      ...corners(3),
    ])
  })

  test("no edit makes a jump miss its target", () => {
    const mission = [HOME, item(), jump(1), item({ alt: 99 }), jump(3)]
    expect(() => withSwappedItems(mission, MISSION, 3, 2)).toThrow("请先修改跳转目标")
    expect(() => withoutItem(mission, MISSION, 1)).toThrow("请先移除跳转指令")
    expect(withoutItem(mission, MISSION, 2)).toEqual([HOME, item(), item({ alt: 99 }), jump(2)])
  })

  test("an empty field never moves a waypoint, and a mistyped P4 is not taken for an empty one", () => {
    const typed = (change: object) => typedItem({ ...itemTexts(item()), ...change })
    expect(() => typed({ alt: " " })).toThrow("请输入有效的坐标和高度。")
    expect(typed({ command: "93", alt: "", param4: "" })).toMatchObject({ alt: 0, param4: Number.NaN })
    expect(() => validateMissionItems([HOME, typed({ param4: "9o" })])).toThrow("第 1 项的坐标")
  })
})

test("lengths and areas, also across the date line", () => {
  expect(mapDistance({ lat: 0, lon: 0 }, { lat: 0, lon: 1 })).toBeCloseTo(111_195.08, 2)
  const square = [0, 1, 1, 0].map((lat, index) => ({ lat, lon: index < 2 ? 179.5 : -179.5 }))
  expect(mapArea(square) / 1e6).toBeCloseTo(12_364, 0)
})

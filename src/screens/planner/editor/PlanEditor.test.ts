import { expect, test } from "vitest"
import { FakeScheduler } from "../../../../test/support/FakeScheduler"
import { FlightPlannerController } from "../FlightPlannerController"
import { FRAME, ITEM_COMMAND, planPoint } from "../plan/missionItems"
import { PlanEditor } from "./PlanEditor"

function open() {
  const planner = new FlightPlannerController(new FakeScheduler())
  const editor = new PlanEditor({ planner, say: () => {} })
  const plan = [
    { ...planPoint(30, 120, 0), frame: FRAME.seaLevel },
    planPoint(30, 120.1),
    planPoint(30, 120.1),
  ]
  planner.setPlan(plan)
  return { planner, editor, plan }
}

test("a text that was typed and not saved outlasts a look at another item or page, and refuses the write", () => {
  const { planner, editor, plan } = open()
  const write = () => editor.refuseUnsaved()
  editor.select(2)
  editor.type("alt", "45")
  editor.select(1)
  editor.leave()
  editor.changeItem(2, { lat: 30.1 })
  const refusal = "第 2 项有未保存的修改；请先保存此项，或改回原值。"
  expect(write).toThrow(refusal)
  expect(editor.view).toMatchObject({ selected: 2, texts: { lat: "30.1", alt: "45" } })
  editor.type("alt", "30")
  expect(write).not.toThrow()
  editor.type("alt", "50")
  expect(write).toThrow(refusal)
  editor.saveTyped()
  expect(write).not.toThrow()
  expect(planner.getSnapshot().plans[0].map(({ alt }) => alt)).toEqual([0, 30, 50])
  editor.type("alt", "60")
  editor.store(plan)
  expect(write).not.toThrow()
})

test.each([
  [FRAME.home, "0", "30"],
  [FRAME.seaLevel, "30", "30"],
])("a landing counted from %d begins at %s m, and becomes a waypoint at %s m again", (frame, low, high) => {
  const { editor } = open()
  editor.select(2)
  editor.type("frame", String(frame))
  editor.type("command", String(ITEM_COMMAND.land))
  expect(editor.view.texts?.alt).toBe(low)
  editor.saveTyped()
  editor.type("command", String(ITEM_COMMAND.waypoint))
  expect(editor.view.texts?.alt).toBe(high)
})

test("a circle that is refused still waits for its rim", () => {
  const { planner, editor } = open()
  editor.chooseTool("fence-circle")
  editor.clickMap({ lat: 30, lon: 120 })
  expect(() => editor.clickMap({ lat: 30, lon: 120 })).toThrow("圆形围栏半径必须大于 0 米。")
  editor.clickMap({ lat: 30.001, lon: 120 })
  expect(planner.getSnapshot().plans[1][0]?.param1).toBeCloseTo(111, 0)
})

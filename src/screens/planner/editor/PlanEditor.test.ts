import { expect, test } from "vitest"
import { FakeScheduler } from "../../../../test/support/FakeScheduler"
import { FlightPlannerController } from "../FlightPlannerController"
import { planPoint } from "../plan/missionItems"
import { PlanEditor } from "./PlanEditor"

test("a text that was typed and not saved outlasts a look at another item or page, and refuses the write", () => {
  const planner = new FlightPlannerController(new FakeScheduler())
  const editor = new PlanEditor({ planner, say: () => {} })
  const write = () => editor.refuseUnsaved()
  planner.setPlan([{ ...planPoint(30, 120, 0), frame: 0 }, planPoint(30, 120.1), planPoint(30, 120.2)])
  editor.select(1)
  editor.type("alt", "45")
  editor.select(2)
  editor.leave()
  editor.changeItem(1, { lat: 30.1 })
  const refusal = "第 1 项有未保存的修改；请先保存此项，或改回原值。"
  expect(write).toThrow(refusal)
  expect(editor.view).toMatchObject({ selected: 1, texts: { lat: "30.1", alt: "45" } })
  editor.type("alt", "30")
  expect(write).not.toThrow()
  editor.type("alt", "50")
  expect(write).toThrow(refusal)
  editor.saveTyped()
  expect(write).not.toThrow()
  expect(planner.getSnapshot().plans[0][1]).toMatchObject({ lat: 30.1, alt: 50 })
})

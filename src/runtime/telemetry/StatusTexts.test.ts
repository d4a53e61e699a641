import { expect, test } from "vitest"
import { FakeScheduler } from "../../../test/support/FakeScheduler"
import { StatusTexts } from "./StatusTexts"

test("what the vehicle has said outlives a link that is slow again and again", () => {
  const texts = new StatusTexts(new FakeScheduler())
  texts.addVehicleText("error", "Crash: Disarming")
  for (let time = 0; time < 600; time++) {
    texts.addOwnLine("info", "The link is slow.")
    texts.addOwnLine("info", "Telemetry comes at its usual rates again.")
  }
  expect(texts.entries.map(({ text }) => text)).toEqual([
    "Telemetry comes at its usual rates again.",
    "The link is slow.",
    "Crash: Disarming",
  ])
})

/*
 * Opens a question for a parameter change, lets something happen to the vehicle or its link, and
 * expects the write to be refused. Only the dialog is replaced; the runtime and the question code
 * are the real ones, driven by the meeting's clock.
 */
import { beforeAll, expect, test, vi } from "vitest"
import { type Meeting, meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { dialogs } from "../../ui/dialogs"
import { installVehicleQuestions } from "./vehicleQuestions"

beforeAll(loadWorkbookFromDisk)

test.each<[string, string, number, (meeting: Meeting) => unknown]>([
  ["the link, about a range", "ATC_RAT_RLL_P", 5, ({ runtime }) => runtime.disconnect()],
  ["the link, about propellers", "SERVO1_FUNCTION", 34, ({ runtime }) => runtime.disconnect()],
  ["a silence", "ATC_RAT_RLL_P", 5, ({ vehicle }) => (vehicle.silent = true)],
  ["a restart", "ATC_RAT_RLL_P", 5, ({ vehicle }) => vehicle.reboot(500)],
  ["the vehicle's arming", "ATC_RAT_RLL_P", 5, ({ vehicle }) => (vehicle.armed = true)],
])("an open question ends with %s, and nothing is written", async (_name, id, value, happen) => {
  const meeting = await meetVehicle({ parameters: { ATC_RAT_RLL_P: 0.135, SERVO1_FUNCTION: 33 } })
  const { clock, vehicle, runtime } = meeting
  installVehicleQuestions(runtime)
  const asked = vi.spyOn(dialogs, "confirm").mockImplementation(
    (_question, options) =>
      new Promise(resolve => {
        // Nothing but the abort signal answers this dialog, so a question that isn't ended would
        // stay open.
        options?.signal?.addEventListener("abort", () => resolve(false))
      }),
  )
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it comes.
  const refused = expect(runtime.setParameter(id, value)).rejects.toThrow("已取消")
  await clock.passAsync(100)
  expect(asked).toHaveBeenCalledOnce()
  happen(meeting)
  await clock.passAsync(7000)
  await refused
  expect(vehicle.heard("PARAM_SET")).toEqual([])
  asked.mockRestore()
})

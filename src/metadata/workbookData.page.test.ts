import { expect, test } from "vitest"
import { lookupWorkbookReference } from "./workbook"
import { loadWorkbook, workbookState } from "./workbookData"

test("a page loads the workbook that is shipped with it", async () => {
  await loadWorkbook()
  expect(workbookState()).toEqual({ phase: "ready" })
  expect(lookupWorkbookReference("ACRO_BAL_PITCH", { vehicle: "Copter", version: "4.7" }).maximum).toBe(3)
})

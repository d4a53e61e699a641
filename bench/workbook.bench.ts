// Screens look up some thousand parameters at once, and every keystroke in a value field looks up one.
import { bench } from "vitest"
import { lookupWorkbookReference } from "../src/metadata/workbook"
import { loadWorkbookFromDisk } from "../test/support/workbook"

await loadWorkbookFromDisk()

bench("look up a plain parameter", () => {
  lookupWorkbookReference("ACRO_BAL_PITCH", { vehicle: "Copter", version: "4.7" })
})

bench("look up the parameter with the most settings", () => {
  lookupWorkbookReference("SERVO1_FUNCTION", { vehicle: "Plane", version: "4.7" })
})

// Screens look up some thousand parameters at once, and every keystroke in a value field looks up one.
import { lookupWorkbookReference } from "../src/metadata/workbook"
import { loadWorkbookFromDisk } from "../test/support/workbook"
import { benchTime } from "./figures"

await loadWorkbookFromDisk()

benchTime("Workbook: 1,000 look-ups of the parameter with the most settings", () => {
  for (let round = 0; round < 1000; round++)
    lookupWorkbookReference("SERVO1_FUNCTION", { vehicle: "Plane", version: "4.7" })
})

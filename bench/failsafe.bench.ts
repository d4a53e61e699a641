// The failsafe screen sorts the whole table anew whenever a parameter changes.
import { AT_REST } from "../src/editing/EditingController"
import { parametersById } from "../src/editing/vehicleFacts"
import { listFailsafeGroups } from "../src/screens/failsafe/failsafeGroups"
import { failsafePage } from "../src/screens/failsafe/failsafePage"
import defaults from "../test/recordings/parameterDefaults.json"
import { listParameters } from "../test/support/readySnapshot"
import { loadWorkbookFromDisk } from "../test/support/workbook"
import { benchTime } from "./figures"

// Times one full redraw of the failsafe page, from the parameter list through the grouping to the
// markup, with no window involved. The workbook and the list are prepared once as the module
// loads, so neither counts towards the figure. Of 100 rounds the fastest is recorded.
await loadWorkbookFromDisk()
const context = { vehicle: "Plane", version: "4.7" } as const
const parameters = listParameters({ ...defaults.Plane, Q_ENABLE: 1 })

benchTime(`Failsafe: cards and markup from ${parameters.length} parameters`, draw, { under: 8 }, 100)

function draw(): void {
  // A new array for each round, so nothing remembered by the array's identity can shorten the
  // later ones.
  const groups = listFailsafeGroups(parametersById({ parameters: [...parameters] }), context)
  const state = { ...AT_REST, rebootRequired: false, blocked: "", notice: "", identity: 0, connected: true }
  const snapshot = { ...state, groups, context }
  failsafePage(snapshot, "behavior", "")
}

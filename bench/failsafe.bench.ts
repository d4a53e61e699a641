// The failsafe screen sorts the whole table anew whenever a parameter changes. Aim for under 8 ms.
import { bench } from "vitest"
import { AT_REST } from "../src/editing/EditingController"
import { parametersById } from "../src/editing/vehicleFacts"
import { listFailsafeGroups } from "../src/screens/failsafe/failsafeGroups"
import { failsafePage } from "../src/screens/failsafe/failsafePage"
import defaults from "../test/recordings/parameterDefaults.json"
import { listParameters } from "../test/support/readySnapshot"
import { loadWorkbookFromDisk } from "../test/support/workbook"

await loadWorkbookFromDisk()
const context = { vehicle: "Plane", version: "4.7" } as const
const parameters = listParameters({ ...defaults.Plane, Q_ENABLE: 1 })

bench(`the failsafe cards of a plane with ${parameters.length} parameters, and their markup`, () => {
  const groups = listFailsafeGroups(parametersById({ parameters: [...parameters] }), context)
  const snapshot = { ...AT_REST, groups, context, blocked: "", notice: "", identity: 0, connected: true }
  failsafePage(snapshot, "behavior", "")
})

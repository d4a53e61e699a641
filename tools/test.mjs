// npm test: every check there is, quick ones first. It goes on after a failure, so that one run shows them all.
import { buildIfChanged } from "./build.mjs"
import { prepare } from "./prepare.mjs"
import { endWithFailure, run, StepFailed } from "./run.mjs"

// Of a log that somebody reads later, often only its end is kept: failures alone stand there.
const REPORTER = process.stdout.isTTY ? "default" : "minimal"
const VITEST = ["node_modules/vitest/vitest.mjs", "run", `--reporter=${REPORTER}`]
const CHECKS = [
  () => run("check the types", "npm", ["run", "--silent", "types"]),
  () => run("check format and style", "npm", ["run", "--silent", "lint"]),
  () => run("test the parts", "node", [...VITEST, "--project", "unit", "--project", "page"]),
  async () => {
    await buildIfChanged()
    await run("test the application", "node", [...VITEST, "--project", "app"])
  },
]

try {
  await prepare()
  const failures = []
  for (const check of CHECKS) {
    await check().catch(failure => failures.push(failure))
  }
  if (failures.length > 0) throw new StepFailed(failures.map(failure => failure.message).join("\n"))
  console.log("All checks passed.")
} catch (failure) {
  endWithFailure(failure)
}

// npm run bench: measures how fast things are. Nothing here can fail on a busy machine, so nothing here is a test.
import { buildIfChanged } from "./build.mjs"
import { prepare } from "./prepare.mjs"
import { endWithFailure, run } from "./run.mjs"

try {
  await prepare()
  await buildIfChanged()
  await run("measure", "node", ["node_modules/vitest/vitest.mjs", "bench", "--run", "--project", "unit"])
} catch (failure) {
  endWithFailure(failure)
}

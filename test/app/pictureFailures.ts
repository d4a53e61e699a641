// A text that didn't come tells little. When a test fails, its message also names a picture of what was there instead.
import { resolve } from "node:path"
import { afterAll, afterEach, type RunnerTask } from "vitest"
import { openApplications } from "./startApplication"

const FOLDER = ".cache/failures"

afterEach(({ task }) => pictureFailure(task))
// What fails before the first test belongs to none.
// biome-ignore lint/correctness/noEmptyPattern: vitest accepts nothing else in its place.
afterAll(({}, suite) => pictureFailure(suite))

async function pictureFailure({ name, result }: RunnerTask): Promise<void> {
  const error = result?.errors?.[0]
  if (!error) return
  for (const [index, { page }] of [...openApplications].entries()) {
    const path = resolve(FOLDER, `${name.replace(/[^\p{L}\p{N}]+/gu, "-")}${index || ""}.png`)
    await page.screenshot({ path, timeout: 10_000 }).then(
      () => (error.message += `\nThe window at that moment: ${path}`),
      () => {},
    )
  }
}

// A start that can't complete ends with code 1 and one sentence that says what to do.
import { mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { buildIfChanged } from "../../tools/build.mjs"
import { startHost } from "./startApplication"

test.each([
  ["there is no browser", "data", { PATH: "" }, "install Chromium"],
  [
    "there is no display",
    "data",
    { NIMBREL_DESKTOP_HEADLESS: "", DISPLAY: "", WAYLAND_DISPLAY: "" },
    "set DISPLAY",
  ],
  ["the folder can't be made", "file/data", {}, "choose another one with --user-data-dir"],
])("says what to do when %s", async (_name, userDataFolder, environment, sentence) => {
  await buildIfChanged()
  const folder = await mkdtemp(join(tmpdir(), "corvane-start-"))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  await writeFile(join(folder, "file"), "")
  const host = startHost(join(folder, userDataFolder), environment)
  expect(await host.ended).toBe(1)
  await expect(host.failed).rejects.toThrow(sentence)
})

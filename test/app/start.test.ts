// A start that can't complete ends with code 1 and one sentence that says what to do. One that can ends in order.
import { once } from "node:events"
import { watch } from "node:fs"
import { readdir, stat, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { buildIfChanged } from "../../tools/build.mjs"
import { scratchFolder } from "../support/scratchFolder"
import { startApplication, startHost } from "./startApplication"

// Runs the real host as a child process and judges it by its exit code, what it says on standard
// error and the files it leaves. The failing starts use the host alone, as there is no page to
// attach to. The last start goes through the whole application and is ended by a signal while it
// saves.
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
  const folder = scratchFolder()
  // An ordinary file stands where "file/data" needs a folder, so that folder can't be made. The
  // rows with "data" are not touched by it.
  await writeFile(join(folder, "file"), "")
  const host = startHost(join(folder, userDataFolder), environment)
  expect(await host.ended).toBe(1)
  await expect(host.failed).rejects.toThrow(sentence)
})

test("a log that is being saved is whole, although its terminal was closed", async () => {
  const [userDataFolder, logs] = [scratchFolder(), scratchFolder()]
  await writeFile(join(userDataFolder, "log-download-directory.json"), JSON.stringify(logs))
  const app = await startApplication({ userDataFolder, hostScript: "tools/start.mjs" })
  const log = { name: "2026-01-02-03-04-05.bin", size: 2 ** 24 }
  const folder = watch(logs)
  // Listening begins before the save is asked for, or its first change could be missed.
  const hasBegun = once(folder, "change")
  await app.page.evaluate(
    ({ name, size }) => void nimbrelDesktop?.logs?.save(name, new Uint8Array(size)),
    log,
  )
  await hasBegun
  await app.close("SIGHUP")
  folder.close()
  // The list must match exactly, so a partial file left beside the log fails too.
  expect([await app.ended, await readdir(logs)]).toEqual([0, [log.name]])
  expect((await stat(join(logs, log.name))).size).toBe(log.size)
})

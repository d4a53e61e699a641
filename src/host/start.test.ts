/*
 * Checks the two decisions at the beginning of a start: whether this process may run as the host
 * of a folder, and which options apply. Each test gets a fresh temporary folder, which serves as
 * the user's data folder for the claims and as the application's folder for the options. What a
 * test writes there decides the outcome, and the folder is removed afterwards.
 */
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { SingleInstance } from "./SingleInstance"
import { readStartOptions } from "./startOptions"

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "corvane-host-"))
})
afterEach(() => rm(folder, { recursive: true, force: true }))

// The process id left in the file belongs to this very test, so it is alive. The claim must
// succeed all the same, as nothing answers on the port.
test("one host runs per folder, and a second start calls the first", async () => {
  // Left by a host that was killed; nobody listens on this port.
  await writeFile(
    join(folder, "running.json"),
    JSON.stringify({ port: 1, secret: "", processId: process.pid }),
  )
  let calls = 0
  let isEnding = false
  const first = await SingleInstance.claim(folder, () => {
    calls += 1
    // The one that comes while this one ends takes over.
    if (isEnding) void first?.release()
    // True keeps the folder, and the newcomer gets undefined. False lets the newcomer claim it,
    // once the release above has gone through.
    return !isEnding
  })
  expect(first).toBeDefined()
  expect(await SingleInstance.claim(folder, () => true)).toBeUndefined()
  expect(calls).toBe(1)
  isEnding = true
  const next = await SingleInstance.claim(folder, () => true)
  expect(next).toBeDefined()
  await next?.release()
})

// The claims start without waiting for each other, so they compete for an empty folder. Which one
// wins is left open.
test("of several starts at once one wins", async () => {
  const claims = await Promise.all([1, 2, 3, 4].map(() => SingleInstance.claim(folder, () => true)))
  const winners = claims.filter(claim => claim !== undefined)
  expect(winners).toHaveLength(1)
  await winners[0]?.release()
})

test("a packaged build ignores the developer's settings", async () => {
  // Both variables are set so that the data folder comes out the same way on Linux and Windows.
  // macOS reads neither, which is why the second check looks just at the folder's last name.
  const environment = {
    NIMBREL_DESKTOP_DEV_SERVER_URL: "http://localhost:5173/",
    NIMBREL_DESKTOP_DEVTOOLS: "1",
    XDG_CONFIG_HOME: folder,
    APPDATA: folder,
  }
  expect(readStartOptions(["--user-data-dir=/data"], environment, folder)).toMatchObject({
    userDataFolder: expect.stringMatching(/[\\/]data$/),
    developmentServer: "http://localhost:5173/",
    developerTools: true,
  })
  // This folder alone turns the run into a packaged one. The environment stays as it was, yet the
  // development server and the tools are gone from the result.
  await mkdir(join(folder, "web/dist"), { recursive: true })
  expect(readStartOptions([], environment, folder)).toEqual({
    userDataFolder: expect.stringMatching(/[\\/]Nimbrel$/),
    contentRoot: join(folder, "web", "dist"),
    serviceOrigin: "",
    packaged: expect.objectContaining({ resourcesFolder: join(folder, "resources") }),
    developerTools: false,
    headless: false,
  })
})

// The first row loses its trailing slash and keeps its port. The second has the wrong scheme, and
// the third is no complete URL.
test.each([
  ["https://service.example:8443/", "https://service.example:8443"],
  ["http://service.example", ""],
  ["service.example", ""],
])("takes %s as the service's origin %j", (NIMBREL_SERVICE_ORIGIN, origin) => {
  expect(readStartOptions([], { NIMBREL_SERVICE_ORIGIN }, folder).serviceOrigin).toBe(origin)
})

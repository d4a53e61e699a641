// What the host does for the page, with stand-ins for the product's service and the system's programs.

import { createHash } from "node:crypto"
import { mkdir, mkdtemp, readdir, readFile, rm } from "node:fs/promises"
import type { RequestListener } from "node:http"
import { tmpdir } from "node:os"
import { delimiter, join } from "node:path"
import { build } from "vite"
import { afterAll, beforeAll, expect, test } from "vitest"
import type {} from "../../src/shell/facade"
import { readTlog } from "../support/readTlog"
import { type StandInService, standInProgram, standInService } from "../support/standIns"
import { type Application, startApplication } from "./startApplication"
import { userOf } from "./user"

/**
 * The text is repeated until 300,000 bytes are full. The manifest takes its size and hash from
 * this same buffer, so the two can't drift apart.
 */
const PACKAGE = Buffer.alloc(300_000, "program")
const MANIFEST = {
  schema: 1,
  version: "1.1.0",
  notes: "修复若干问题。",
  artifacts: [
    {
      platform: "linux",
      arch: "x64",
      kind: "AppImage",
      file: "releases/1.1.0/corvane.AppImage",
      size: PACKAGE.length,
      sha256: createHash("sha256").update(PACKAGE).digest("hex"),
    },
  ],
}
/**
 * Runs inside the map frame and tries three things there: a bridge of its own, its parent's
 * bridge, and the secret that the page stored. Each attempt gives the value, "nothing" when it is
 * absent, or "refused" when reading it throws, and the list goes to the parent as strings.
 */
const MAP_PAGE = `<script>
const reach = read => { try { return read() ?? "nothing" } catch { return "refused" } }
const found = [() => window.nimbrelDesktop, () => parent.nimbrelDesktop, () => localStorage.secret].map(reach)
parent.postMessage(found.map(String), "*")
</script>`

/**
 * While true, the service sends 150,000 of the 300,000 bytes and never ends the response, which
 * holds the download at 50%.
 */
let stallsPackage = false
/**
 * The map addresses here have a "public" segment that the page's own requests lack, so an answer
 * arrives only if the host has rewritten the path. An address that matches none of the first three
 * cases gets the package.
 */
const answer: RequestListener = ({ url }, response) => {
  if (url === "/Configurator/maps/public/tianditu/vec/1/1/0") {
    response.writeHead(200, { "content-type": "image/png" }).end("tile")
  } else if (url === "/Configurator/maps/public/amap/frame") {
    const headers = { "content-type": "text/html", "content-security-policy": "frame-ancestors 'self'" }
    response.writeHead(200, headers).end(MAP_PAGE)
  } else if (url?.endsWith("latest.json")) response.end(JSON.stringify(MANIFEST))
  else if (stallsPackage) response.write(PACKAGE.subarray(0, PACKAGE.length / 2))
  else response.end(PACKAGE)
}

let folder: string
let service: StandInService
let app: Application
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "corvane-services-"))
  await mkdir(join(folder, "logs"))
  // Stands in for the folder dialog: it adds a line to "dialogs" each time it is asked, and prints
  // the logs folder as the user's choice.
  await standInProgram(join(folder, "zenity"), `echo asked >> "${folder}/dialogs"; echo "${folder}/logs"`)
  // Copies the file only if it is executable, so "opened" appears only when the downloaded package
  // was made runnable before it was handed over.
  await standInProgram(join(folder, "xdg-open"), `test -x "$1" && cp "$1" "${folder}/opened"`)
  service = await standInService(folder, answer)
  const host = { ssr: "test/app/packagedHost.ts", outDir: "dist/packaged" }
  // Has to finish before the application starts, because the host script named below is what this
  // build writes.
  await build({ configFile: "vite.host.config.ts", logLevel: "warn", build: host })
  const environment = { ...service.environment, PATH: `${folder}${delimiter}${process.env.PATH}` }
  app = await startApplication({ environment, hostScript: "dist/packaged/packagedHost.js" })
})
afterAll(async () => {
  await app.close()
  service.close()
  await rm(folder, { recursive: true, force: true })
})

const { press } = userOf(() => app.page)
const sees = (text: string) => app.page.getByText(text, { exact: true }).waitFor()
const connect = () => app.page.evaluate(() => corvaneLive?.connect("demo", {}))
const WAIT = { timeout: 20_000 }

test("offers an update by itself, but neither downloads it nor prints while a vehicle is connected", async () => {
  await sees("发现新版本 1.1.0")
  await connect()
  await press("立即更新")
  await sees("请先断开飞控连接，再安装软件更新。")
  await press("确定")
  // Looks at the disk as well as the message: the refused update must not even have made its
  // folder.
  expect(await readdir(app.userDataFolder)).not.toContain("updates")
  await expect(app.page.evaluate(() => corvaneLive?.printPage())).rejects.toThrow("请先断开飞控，再打印。")
})

// Needs the connection that the test before left open, and ends it at the close, since the next
// test installs an update and that is refused while a vehicle is connected.
test("asks for the log folder once, and saves recordings there", async () => {
  await app.page.waitForFunction(() => corvaneLive?.tlogRecording.getSnapshot().connected)
  for (const _recording of [1, 2]) {
    await app.page.evaluate(() => corvaneLive?.tlogRecording.start())
    // Stops only once a frame has been counted, so that neither recording is empty.
    await app.page.waitForFunction(() => corvaneLive?.tlogRecording.getSnapshot().frames)
    await app.page.evaluate(() => corvaneLive?.tlogRecording.stop())
  }
  const names = await readdir(join(folder, "logs"))
  // Two recordings but one line in "dialogs": the second start used the folder chosen at the
  // first.
  expect([names.length, await readFile(join(folder, "dialogs"), "utf8")]).toEqual([2, "asked\n"])
  expect(readTlog(await readFile(join(folder, "logs", names[0] ?? "")))[0]?.[0]).toBe(0xfd)
  await app.page.evaluate(() => corvaneLive?.disconnect())
})

test("a reload ends a download and removes it; a whole one reaches the system", async () => {
  const update = async () => {
    await press("软件设置")
    await press("检查更新")
    await press("立即更新")
  }
  stallsPackage = true
  await update()
  await sees("50%")
  await expect.poll(() => app.page.title(), WAIT).toBe("50% · Corvane Configurator")
  await app.page.reload()
  // Polled, because the host removes the partial file in its own time after the reload.
  await expect.poll(() => readdir(join(app.userDataFolder, "updates")), WAIT).toEqual([])
  stallsPackage = false
  await update()
  await sees("更新包已下载并校验，已打开安装界面。请按系统提示完成安装。")
  await press("确定")
  // The system's program runs as a process of its own, so its copy may appear, or become complete,
  // only after the message is shown.
  await expect.poll(async () => PACKAGE.equals(await readFile(join(folder, "opened"))), WAIT).toBe(true)
})

test("brings tiles after a link within the page, and keeps map pages away from the bridge and the keys", async () => {
  const found = await app.page.evaluate(async () => {
    // Changes the page's address without loading it anew. The bridge call for the tile, made
    // afterwards, must still be answered.
    location.hash = "main"
    localStorage.secret = "key"
    const tile = await nimbrelDesktop?.maps.tile("/Configurator/maps/tianditu/vec/1/1/0")
    const frame = document.createElement("iframe")
    // The frame is loaded under the name localhost, and the results below show that this makes it
    // a different origin from the page. Its storage is then separate, and reaching into its parent
    // throws.
    frame.src = `http://localhost:${location.port}/Configurator/maps/amap/frame`
    document.body.append(frame)
    return {
      tile: new TextDecoder().decode(tile?.bytes),
      reached: await new Promise(resolve => addEventListener("message", ({ data }) => resolve(data))),
      atOwnOrigin: await (await fetch("/Configurator/maps/amap/frame")).text(),
    }
  })
  // The three reaches in order: the frame has no bridge, its parent's is refused, and its own
  // storage holds no secret. The same map page requested at the page's own origin gives a refusal
  // text instead of the map.
  expect(found).toEqual({
    tile: "tile",
    reached: ["nothing", "refused", "nothing"],
    atOwnOrigin: "地图宿主无效。",
  })
})

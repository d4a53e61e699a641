// The application's own window: what it shows, what it keeps, and what it keeps out.
import { once } from "node:events"
import { chmod, mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { connect } from "node:net"
import { tmpdir } from "node:os"
import { delimiter, join } from "node:path"
import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { WebSocket } from "ws"
import { type Application, startApplication, startHost } from "./startApplication"

let folder: string
let app: Application
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "corvane-window-"))
  // Stands in for the system's browser, and writes down what it is asked to open.
  const opener = join(folder, "xdg-open")
  // Appends its first argument as one line, so the file lists the opened addresses in order.
  await writeFile(opener, `#!/bin/sh\necho "$1" >> "${folder}/opened"\n`)
  await chmod(opener, 0o755)
  // The folder comes first, so its xdg-open is found before the system's. The rest of PATH stays,
  // as the browser must still be found.
  const path = `${folder}${delimiter}${process.env.PATH}`
  app = await startApplication({ userDataFolder: join(folder, "data"), environment: { PATH: path } })
})
afterAll(async () => {
  await app.close()
  // close() keeps a user-data folder that was passed in, so it is removed here with everything
  // else, after the application has ended.
  await rm(folder, { recursive: true, force: true })
})

test("shows the interface, whose page reaches the host", async () => {
  expect(await app.page.title()).toBe("Corvane Configurator")
  expect(await app.page.evaluate(() => nimbrelDesktop?.listSerialPorts())).toBeInstanceOf(Array)
})

test("fails with the host's own sentence where a service refuses", async () => {
  // The main window asks for what belongs to a separate video window. The refusal has to cross the
  // bridge as a rejection that still holds the host's words.
  const asking = app.page.evaluate(() => nimbrelDesktop?.video.setAlwaysOnTop(false))
  await expect(asking).rejects.toThrow("只有独立视频窗口可以更改置顶。")
})

test("keeps its page when a link leads to a web site, and opens new windows outside", async () => {
  const address = app.page.url()
  await app.page.evaluate(() => {
    const link = (id: string, target: string) =>
      `<a id="${id}" target="${target}" href="https://example.com/${id}">${id}</a>`
    document.body.insertAdjacentHTML("beforeend", link("plain", "_self") + link("outside", "_blank"))
  })
  await app.page.evaluate(() => document.getElementById("plain")?.click())
  await app.page.evaluate(() => void open("ftp://example.com/other-scheme"))
  // This click comes last on purpose: the comparison below wants its address as the sole line, so
  // it fails if one of the two before it was handed over.
  await app.page.evaluate(() => document.getElementById("outside")?.click())
  // The file doesn't exist until the opener first runs, and a failed read counts as empty
  // meanwhile.
  await expect
    .poll(() => readFile(join(folder, "opened"), "utf8").catch(() => ""))
    .toBe("https://example.com/outside\n")
  expect(app.page.url()).toBe(address)
  await expect.poll(() => app.page.context().pages().length).toBe(1)
})

test("runs no script that stands in the markup", async () => {
  const hasRun = await app.page.evaluate(() => {
    const script = document.createElement("script")
    script.textContent = "document.body.dataset.inline = 'ran'"
    // A browser runs an inline script during the append, if it runs it at all, so the mark can be
    // looked for right away.
    document.body.append(script)
    return "inline" in document.body.dataset
  })
  expect(hasRun).toBe(false)
})

test("opens the bridge to nobody but its own page", async () => {
  const { address, origin, secret } = await watchHandshake(app.page)
  // The unchanged values must succeed first. Each refusal below then comes from the one thing that
  // differs: the secret, the origin or the host name.
  expect(await tryBridge(address, origin, secret)).toBe("open")
  expect(await tryBridge(address, origin, "0".repeat(64))).toBe("refused")
  expect(await tryBridge(address, "https://example.com", secret)).toBe("refused")
  expect(await tryBridge(address, origin, secret, { host: "example.com" })).toBe("refused")
  // An empty frame shares its parent's origin, so a look at the origin alone would not keep it
  // out. The bridge has to be missing in its window.
  const framed = await app.page.evaluate(() => {
    const frame = document.body.appendChild(document.createElement("iframe"))
    return typeof (frame.contentWindow as Window & { nimbrelDesktop?: unknown }).nimbrelDesktop
  })
  expect(framed).toBe("undefined")
})

test("outlives a stranger who breaks off", async () => {
  const { address, origin } = await watchHandshake(app.page)
  const { hostname, port } = new URL(address)
  const stranger = connect(Number(port), hostname)
  const request = ["GET / HTTP/1.1", `Host: ${hostname}:${port}`, `Origin: ${origin}`, "Connection: Upgrade"]
  // The two empty strings give the blank line that ends the headers. The origin is right, but no
  // secret is sent, and the host answers 403.
  stranger.write([...request, "Upgrade: websocket", "", ""].join("\r\n"))
  const [refusal] = await once(stranger, "data")
  expect(String(refusal)).toContain("403")
  // Sends a reset in place of an orderly end, which can reach the host as a socket error. The call
  // below shows that the host still serves its page.
  stranger.resetAndDestroy()
  expect(await app.page.evaluate(() => nimbrelDesktop?.listSerialPorts())).toBeInstanceOf(Array)
})

test("leaves a second start to the first", async () => {
  // The same user-data folder makes this a second start. It ends with 0, not as a failure, and the
  // first one goes on answering.
  expect(await startHost(app.userDataFolder).ended).toBe(0)
  expect(await app.page.evaluate(() => nimbrelDesktop?.listSerialPorts())).toBeInstanceOf(Array)
})

test("says where a file was saved, and that another one was not", async () => {
  const { page } = app
  const save = (name: string) =>
    page.evaluate(name => corvaneLive?.parameterTableFiles.save(name, "A,1"), name)
  await save("a.param")
  await page.getByText("已保存 · /").waitFor()
  // As when the user cancels, or the disk is full.
  const browser = await page.context().browser()?.newBrowserCDPSession()
  await browser?.send("Browser.setDownloadBehavior", { behavior: "deny" })
  await save("b.param")
  await page.getByText("文件未保存 · b.param").waitFor()
  // count() doesn't wait, so it is asked after the new message has appeared. The old success must
  // not stand beside the failure.
  expect(await page.getByText("已保存").count()).toBe(0)
})

test("before it is closed during a flash it names all that would be lost, and the page goes on", async () => {
  const { page } = app
  // Without a listener, playwright accepts the closing, and may be quicker than the host.
  page.on("dialog", () => undefined)
  // A browser lets a page object only once it has been used.
  await page.locator("#main").click({ position: { x: 5, y: 5 } })
  // Not awaited here: the flash stays busy until the page gets the event "flashed", which is sent
  // near the end of the test.
  const flash = page.evaluate(() => {
    const untilTold = new Promise<void>(resolve =>
      addEventListener("flashed", () => resolve(), { once: true }),
    )
    return corvaneLive?.firmware.run("刷写", () => untilTold, true)
  })
  // The closing goes another way, and may overtake the flash.
  await page.waitForFunction(() => corvaneLive?.firmware.getSnapshot().busy)
  expect(await page.evaluate(() => corvaneLive?.canRestartForUpdate())).toContain("请等待固件操作完成")
  await page.evaluate(() => {
    const { flightPlanner, plannerTools } = corvaneLive ?? {}
    const place = plannerTools?.planPoint(30, 120)
    // Two places make a plan that would be lost too, so the question has a second thing to name.
    if (place) flightPlanner?.setPlan([{ ...place, frame: 0 }, place])
  })
  // With this option close() runs the page's own check and doesn't wait for the page to go, so the
  // test can answer the question.
  await page.close({ runBeforeUnload: true })
  // A dot doesn't match a line break, so the flash must be named on one line and the plan on the
  // next.
  await page.getByText(/固件操作正在进行。.*\n.*规划会丢失。/).waitFor()
  await page.getByRole("button", { name: "取消", exact: true }).click()
  await page.evaluate(() => dispatchEvent(new Event("flashed")))
  // The flash can finish only in a page that is still alive, which shows that cancelling kept it.
  await flash
})

test("remembers the page's settings, and ends with its window", async () => {
  await app.page.evaluate(() => localStorage.setItem("kept", "yes"))
  // Without runBeforeUnload the page is closed without a question, although the plan from the test
  // before may still be unsaved.
  await app.page.close()
  expect(await app.ended).toBe(0)
  // Takes the place of the ended application, so that the next test and afterAll work with the one
  // that runs.
  app = await startApplication({ userDataFolder: app.userDataFolder })
  expect(await app.page.evaluate(() => localStorage.getItem("kept"))).toBe("yes")
})

test("tells a crash of the browser from a closed window", async () => {
  const session = await app.page.context().browser()?.newBrowserCDPSession()
  const processes = await session?.send("SystemInfo.getProcessInfo")
  const browser = processes?.processInfo.find(({ type }) => type === "browser")
  // If no browser process was found, NaN makes process.kill throw, so no other process is hit by
  // mistake.
  process.kill(browser?.id ?? Number.NaN, "SIGKILL")
  expect(await app.ended).toBe(1)
})

/** What the page sends when it connects to the host. */
async function watchHandshake(page: Page) {
  // The page connects while it loads, so both listeners are set before the reload. Whatever a test
  // had added to the page is gone afterwards.
  const session = await page.context().newCDPSession(page)
  await session.send("Network.enable")
  const address = new Promise<string>(resolve =>
    session.once("Network.webSocketCreated", ({ url }) => resolve(url)),
  )
  const headers = new Promise<Record<string, string>>(resolve =>
    session.once("Network.webSocketWillSendHandshakeRequest", ({ request }) => resolve(request.headers)),
  )
  await page.reload()
  const { Origin: origin = "", "Sec-WebSocket-Protocol": secret = "" } = await headers
  return { address: await address, origin, secret }
}

/**
 * Offers the secret as the WebSocket subprotocol, the same place from which watchHandshake reads
 * it. It never rejects: a failed handshake and an unreachable address both give "refused", which
 * is why a try that opens has to come first.
 */
function tryBridge(
  address: string,
  origin: string,
  secret: string,
  headers: Record<string, string> = {},
): Promise<"open" | "refused"> {
  return new Promise(resolve => {
    const socket = new WebSocket(address, secret, { origin, headers })
    socket.once("open", () => {
      socket.close()
      resolve("open")
    })
    socket.once("error", () => resolve("refused"))
  })
}

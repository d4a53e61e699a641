// Starts the real application, without a visible window, and attaches to its real page:
//
//   const app = await startApplication()
//   await app.page.getByRole("button", { name: "连接" }).click()
//   await app.close()
//
// `app.page` is a page of playwright-core. Each start has a fresh user-data folder, which close() removes; pass a
// folder of your own to keep it over several starts. What is outdated is built first, so nothing else must run
// before. To look at what a test does: `await app.page.screenshot({ path: "/tmp/look.png" })`.
import { type ChildProcess, spawn } from "node:child_process"
import { mkdtemp, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as pause } from "node:timers/promises"
import { type Browser, chromium, type Page } from "playwright-core"
// Brings the names of the bridge, which tests use inside the page.
import type {} from "../../src/contracts/desktop"
import { buildIfChanged } from "../../tools/build.mjs"

export type Application = {
  readonly page: Page
  readonly userDataFolder: string
  /** Resolves with the exit code when the application has ended. */
  readonly ended: Promise<number | null>
  readonly close: (signal?: NodeJS.Signals) => Promise<void>
}

export type ApplicationOptions = {
  readonly userDataFolder?: string
  readonly environment?: Readonly<Record<string, string>>
  /** What Node runs in place of the built host. */
  readonly hostScript?: string
}

/** Those whose window can be looked at, should a test fail. */
export const openApplications = new Set<Application>()

export async function startApplication(options: ApplicationOptions = {}): Promise<Application> {
  await buildIfChanged()
  const userDataFolder = options.userDataFolder ?? (await mkdtemp(join(tmpdir(), "corvane-test-")))
  const portFile = join(userDataFolder, "browser", "DevToolsActivePort")
  await rm(portFile, { force: true })
  const host = startHost(userDataFolder, options.environment, options.hostScript)
  const browser = await Promise.race([attach(portFile), host.failed])
  const page = await mainPage(browser)
  const app: Application = {
    page,
    userDataFolder,
    ended: host.ended,
    async close(signal = "SIGTERM") {
      openApplications.delete(app)
      host.process.kill(signal)
      await host.ended
      await browser.close()
      if (!options.userDataFolder) await rm(userDataFolder, { recursive: true, force: true })
    },
  }
  openApplications.add(app)
  return app
}

export type Host = {
  readonly process: ChildProcess
  readonly ended: Promise<number | null>
  /** Rejects with the host's last words when it ends. */
  readonly failed: Promise<never>
}

/** The host alone, for tests of starts that go wrong. */
export function startHost(
  userDataFolder: string,
  environment: ApplicationOptions["environment"] = {},
  script = "dist/host/main.js",
): Host {
  const host = spawn(process.execPath, [script, `--user-data-dir=${userDataFolder}`], {
    env: { ...process.env, NIMBREL_DESKTOP_HEADLESS: "1", NIMBREL_DESKTOP_DEVTOOLS: "1", ...environment },
    stdio: ["ignore", "inherit", "pipe"],
  })
  let lastWords = ""
  host.stderr.on("data", chunk => {
    lastWords += chunk
  })
  const kill = () => host.kill("SIGKILL")
  process.once("exit", kill)
  const ended = new Promise<number | null>(resolve => host.once("close", code => resolve(code)))
  const failed = ended.then(code => {
    process.off("exit", kill)
    throw new Error(`The application ended with code ${code}. ${lastWords}`)
  })
  failed.catch(() => undefined)
  return { process: host, ended, failed }
}

async function attach(portFile: string): Promise<Browser> {
  for (;;) {
    const [port] = (await readFile(portFile, "utf8").catch(() => "")).split("\n")
    if (port) return await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
    await pause(20)
  }
}

/** The page is there when the interface has replaced the window's first, empty one. */
async function mainPage(browser: Browser): Promise<Page> {
  const context = browser.contexts()[0]
  if (!context) throw new Error("The browser has no window")
  const page = context.pages()[0] ?? (await context.waitForEvent("page"))
  await page.waitForURL(address => address.pathname === "/corvane.html", { waitUntil: "load" })
  return page
}

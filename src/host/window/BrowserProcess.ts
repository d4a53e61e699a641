// The installed browser as a process of ours: how it is started, and how it ends.
import { type ChildProcess, spawn } from "node:child_process"
import type { Readable, Writable } from "node:stream"
import { chineseEnvironment } from "../system/chineseEnvironment"
import { DevToolsPipe } from "./DevToolsPipe"
import { prepareProfile } from "./prepareProfile"

export type BrowserSettings = {
  readonly executable: string
  /** Its profile: local storage, cache, window places. */
  readonly profileFolder: string
  /** Without a visible window, for tests on machines that have no display. */
  readonly headless: boolean
  /** Also opens a debugging port on the loopback address. */
  readonly debuggingPort: boolean
  /** Whether a page may be loaded again. */
  readonly canReload: boolean
}

export type WindowFrame = { readonly address: string; readonly width: number; readonly height: number }

export type BrowserEnd = {
  /** It ended by itself, in good order. */
  readonly isOrderly: boolean
  readonly reason: string
}

const LANGUAGE = "zh-CN"
/** A browser that is asked to close gets this long before it is killed. */
const CLOSE_MS = 1500

export class BrowserProcess {
  readonly pipe: DevToolsPipe
  readonly ended: Promise<BrowserEnd>
  readonly #process: ChildProcess

  /** A browser starts with its first window. */
  constructor(settings: BrowserSettings, firstWindow: WindowFrame) {
    const ownArguments = [
      "--remote-debugging-pipe",
      ...(settings.debuggingPort ? ["--remote-debugging-port=0"] : []),
      ...(settings.headless ? ["--headless=new", "--disable-dev-shm-usage"] : []),
    ]
    prepareProfile(settings.profileFolder)
    const child = spawn(settings.executable, [...ownArguments, ...windowArguments(settings, firstWindow)], {
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
      // A group of its own: Ctrl+C in the terminal reaches the host alone, which ends the browser in order.
      detached: process.platform !== "win32",
      env: chineseEnvironment(),
    })
    this.#process = child
    const [, , errors, writing, reading] = child.stdio
    this.pipe = new DevToolsPipe(writing as Writable, reading as Readable)
    this.ended = browserEnd(child, errors as Readable)
  }

  async close(): Promise<void> {
    this.pipe
      .session()
      .send("Browser.close")
      .catch(() => undefined)
    const deadline = setTimeout(() => this.kill(), CLOSE_MS)
    await this.ended
    clearTimeout(deadline)
  }

  kill(): void {
    this.#process.kill("SIGKILL")
  }
}

/** A browser that runs already takes these over from a second call and opens one more window. */
export function windowArguments(settings: BrowserSettings, frame: WindowFrame): readonly string[] {
  const isRoot = process.platform === "linux" && process.getuid?.() === 0
  return [
    `--app=${frame.address}`,
    `--window-size=${frame.width},${frame.height}`,
    `--user-data-dir=${settings.profileFolder}`,
    // A hidden window whose heartbeat slows down would set off the vehicle's failsafe.
    "--disable-background-timer-throttling",
    "--disable-renderer-backgrounding",
    "--disable-backgrounding-occluded-windows",
    // Without a usable graphics card, as in a virtual machine, a window has no 3D otherwise. A headless one always has.
    "--enable-unsafe-swiftshader",
    // The browser's own dialogs speak Chinese too. Linux asks the environment instead, see below.
    `--lang=${LANGUAGE}`,
    "--no-first-run",
    "--no-default-browser-check",
    "--hide-crash-restore-bubble",
    // Nothing secret is kept in this profile, so don't ask for the user's key ring.
    "--password-store=basic",
    // A browser that asks for an account, or keeps extensions, would do so in the middle of our window.
    "--disable-sync",
    "--disable-extensions",
    // Edge may start itself anew for an older Windows, and the new one doesn't know the debugging pipe.
    "--edge-skip-compat-layer-relaunch",
    // A translated page would lose its texts to the browser.
    "--disable-features=Translate,msForceBrowserSignIn",
    // The sandbox refuses to work for root. The second one spares the window a bar that says so.
    ...(isRoot ? ["--no-sandbox", "--test-type"] : []),
  ]
}

function browserEnd(child: ChildProcess, errors: Readable): Promise<BrowserEnd> {
  let lastWords = ""
  errors.on("data", (chunk: Buffer) => {
    lastWords = (lastWords + chunk.toString()).slice(-2000)
  })
  return new Promise(resolve => {
    child.once("error", failure => resolve({ isOrderly: false, reason: failure.message }))
    child.once("exit", (code, signal) => {
      const reason = signal ? `signal ${signal}` : `exit code ${code}`
      const lastLine = lastWords.trim().split("\n").at(-1) ?? ""
      resolve({ isOrderly: code === 0, reason: code === 0 || !lastLine ? reason : `${reason}: ${lastLine}` })
    })
  })
}

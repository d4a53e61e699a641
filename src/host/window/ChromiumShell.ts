// Shows the application's windows with an installed browser in application mode. The browser is ours alone: it has
// its own profile, and every page in it that the host didn't open (Ctrl+N, Ctrl+T, pop-ups) is closed at once.
import { spawn } from "node:child_process"
import { randomUUID } from "node:crypto"
import { sleep } from "../../basics/deadlines"
import { OPENING_PATH } from "../web/LocalWebHost"
import { BrowserProcess, type BrowserSettings, type WindowFrame, windowArguments } from "./BrowserProcess"
import { ChromiumWindow, type WindowSetup } from "./ChromiumWindow"
import type { DesktopShell, DesktopWindow, ShellEvents, WindowOptions } from "./DesktopShell"
import type { DevToolsSession } from "./DevToolsPipe"
import { setWindowBounds } from "./windowBounds"

type Target = { readonly targetId: string; readonly url: string; readonly openerId?: string }
type OpenedPage = { readonly session: DevToolsSession; readonly sessionId: string; readonly targetId: string }

/** So long a busy browser may take for a window that its second start has asked of it. */
const SECOND_WINDOW_MS = 10_000
/** So long a browser that starts itself anew may take until its profile is free again. */
const RESTART_MS = 5000

export class ChromiumShell implements DesktopShell {
  readonly #settings: BrowserSettings
  readonly #events: ShellEvents
  readonly #script: WindowSetup["script"]
  readonly #version: string
  readonly #awaited = new Map<string, (page: OpenedPage) => void>()
  /** By debugging session. */
  readonly #windows = new Map<string, ChromiumWindow>()
  /** By debugging session, for pages that are no windows of their own. */
  readonly #onDetached = new Map<string, () => void>()
  #browser: BrowserProcess | undefined
  #closing = false

  constructor(
    settings: BrowserSettings,
    events: ShellEvents,
    script: WindowSetup["script"],
    version: string,
  ) {
    this.#settings = settings
    this.#events = events
    this.#script = script
    this.#version = version
  }

  async openWindow(options: WindowOptions): Promise<DesktopWindow> {
    try {
      return await this.#openWindow(options)
    } catch (failure) {
      // On Windows the first start after the browser's own update ends so: the new one doesn't know our pipe.
      if (process.platform !== "win32" || this.#browser) throw failure
      await sleep(RESTART_MS)
      if (this.#closing) throw failure
      return this.#openWindow(options)
    }
  }

  async #openWindow(options: WindowOptions): Promise<DesktopWindow> {
    // The window begins with an empty page of the same origin, which tells us by its address that it is ours.
    const address = new URL(`${OPENING_PATH}?${randomUUID()}`, options.address).href
    const opened = new Promise<OpenedPage>(resolve => this.#awaited.set(address, resolve))
    const frame = { address, width: options.width, height: options.height }
    const isFirst = !this.#browser
    const browser = this.#browser ?? this.#start(frame)
    const asked = isFirst ? opened : this.#askForWindow(browser, frame, opened)
    const browserEnd = browser.ended.then(({ reason }) => {
      throw new Error(`The browser ended before its window opened (${reason}).`)
    })
    const { session, sessionId, targetId } = await Promise.race([opened, asked, browserEnd]).finally(() =>
      this.#awaited.delete(address),
    )
    const window = new ChromiumWindow(session, targetId, options)
    this.#windows.set(sessionId, window)
    const { canReload, headless } = this.#settings
    const setup = {
      options,
      script: this.#script,
      onWebLink: this.#events.onWebLink,
      version: this.#version,
      canReload,
      needsSystemFileChooser: !headless && process.platform === "linux",
    }
    const closed = new Promise<never>((_resolve, reject) => {
      window.onClosed(() => reject(new Error("窗口已关闭。")))
    })
    // A running browser ignores the size that it is asked for. It refuses for a window that it opens maximised.
    const { width, height } = options
    const sized = isFirst ? undefined : setWindowBounds(session, { width, height }).catch(() => undefined)
    await Promise.race([Promise.all([sized, window.load(setup)]), closed, browserEnd])
    return window
  }

  async close(): Promise<void> {
    this.#closing = true
    await this.#browser?.close()
  }

  async #askForWindow(
    browser: BrowserProcess,
    frame: WindowFrame,
    opened: Promise<OpenedPage>,
  ): Promise<OpenedPage> {
    if (!this.#settings.headless) return startAgain(this.#settings, frame)
    const { address: url, width, height } = frame
    await browser.pipe.session().send("Target.createTarget", { url, width, height, newWindow: true })
    return opened
  }

  #start(frame: WindowFrame): BrowserProcess {
    const browser = new BrowserProcess(this.#settings, frame)
    this.#browser = browser
    const whole = browser.pipe.session()
    whole.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      void this.#meet(browser, sessionId, targetInfo)
    })
    whole.on("Target.detachedFromTarget", ({ sessionId }) => this.#forget(sessionId))
    this.#followDownloads(whole)
    // Pages wait for us at their start, so that none can run before we know whose it is.
    const onlyPages = [{ type: "page" }, { exclude: true }]
    whole
      .send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: onlyPages,
      })
      .catch(() => undefined)
    void browser.ended.then(({ isOrderly, reason }) => {
      this.#browser = undefined
      const windows = [...this.#windows.values()]
      this.#windows.clear()
      for (const window of windows) window.closed()
      // Whoever waits for the first window hears of it there.
      if (this.#closing || (windows.length === 0 && this.#awaited.size > 0)) return
      if (isOrderly || windows.length === 0) this.#events.onQuit()
      else this.#events.onCrashed(reason)
    })
    return browser
  }

  /** The files still go where the user's browser would put them. */
  #followDownloads(whole: DevToolsSession): void {
    const addresses = new Map<string, string>()
    whole.on("Browser.downloadWillBegin", ({ guid, url }) => addresses.set(guid, url))
    whole.on("Browser.downloadProgress", ({ guid, state, filePath }) => {
      const address = addresses.get(guid)
      if (address === undefined || state === "inProgress") return
      addresses.delete(guid)
      this.#events.onDownloadEnded(address, state === "completed" ? filePath : undefined)
    })
    whole
      .send("Browser.setDownloadBehavior", { behavior: "default", eventsEnabled: true })
      .catch(() => undefined)
  }

  async #meet(
    browser: BrowserProcess,
    sessionId: string,
    { targetId, url: address, openerId }: Target,
  ): Promise<void> {
    const session = browser.pipe.session(sessionId)
    const resume = session.send("Runtime.runIfWaitingForDebugger").catch(() => undefined)
    const resolve = this.#awaited.get(address)
    if (resolve) {
      await resume
      resolve({ session, sessionId, targetId })
      return
    }
    const opener = [...this.#windows.values()].find(window => window.targetId === openerId)
    const detached = new Promise<void>(resolve => this.#onDetached.set(sessionId, resolve))
    if (opener?.floating.adopt(session, detached)) return
    // On macOS this is what a click on the browser's icon does while no window is open.
    if (this.#windows.size === 0 && this.#awaited.size === 0 && !this.#closing) this.#events.onActivated()
    // Closed and resumed together, or the page that opened it would hang.
    const close = browser.pipe.session().send("Target.closeTarget", { targetId })
    await Promise.all([resume, close.catch(() => undefined)])
  }

  #forget(sessionId: string): void {
    this.#onDetached.get(sessionId)?.()
    this.#onDetached.delete(sessionId)
    const window = this.#windows.get(sessionId)
    if (!window) return
    this.#windows.delete(sessionId)
    window.closed()
    if (this.#windows.size === 0 && !this.#closing) this.#events.onLastWindowClosed()
  }
}

/** The second start hands its window over to the browser that runs, and ends. Fails when no window came of it. */
function startAgain(settings: BrowserSettings, frame: WindowFrame): Promise<never> {
  return new Promise((_resolve, reject) => {
    const fail = (reason: string) => reject(new Error(`无法打开新窗口，请重试或重新打开软件。（${reason}）`))
    const browser = spawn(settings.executable, windowArguments(settings, frame), { stdio: "ignore" })
    browser.once("error", ({ message }) => fail(message))
    browser.once("exit", (code, signal) =>
      setTimeout(fail, SECOND_WINDOW_MS, signal ? `signal ${signal}` : `exit code ${code}`),
    )
  })
}

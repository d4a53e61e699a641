// One window of the browser, from its first empty page on.
import keepBrowserOut from "../page/keepBrowserOut?script"
import type { DesktopWindow, WindowOptions } from "./DesktopShell"
import type { DevToolsSession } from "./DevToolsPipe"
import { FloatingWindow } from "./FloatingWindow"
import { guardRequests, isWebLink } from "./navigationRules"
import { useSystemFileChooser } from "./systemFileChooser"
import { setWindowBounds, windowBounds } from "./windowBounds"

export type WindowSetup = {
  readonly options: WindowOptions
  /** Gives the script that runs before the page's own. */
  readonly script: (window: DesktopWindow) => string
  readonly onWebLink: (address: string) => void
  readonly version: string
  /** For developers, whose page changes under the window. */
  readonly canReload: boolean
  readonly needsSystemFileChooser: boolean
}

export class ChromiumWindow implements DesktopWindow {
  readonly bridge: DesktopWindow["bridge"]
  readonly address: string
  readonly targetId: string
  readonly floating = new FloatingWindow(this)
  readonly session: DevToolsSession
  readonly #title: string
  readonly #closeListeners: (() => void)[] = []
  #currentAddress = ""
  #mayLoad = true
  #mayClose = false

  constructor(session: DevToolsSession, targetId: string, { address, bridge, title }: WindowOptions) {
    this.#title = title
    this.session = session
    this.targetId = targetId
    this.address = address
    this.bridge = bridge
  }

  currentAddress(): string {
    return this.#currentAddress
  }

  onClosed(listener: () => void): void {
    this.#closeListeners.push(listener)
  }

  /** The browser has closed the window. */
  closed(): void {
    for (const listener of this.#closeListeners) listener()
  }

  async show(): Promise<void> {
    await (this.floating.session?.send("Page.bringToFront") ?? this.restore())
  }

  setAlwaysOnTop(onTop: boolean): Promise<void> {
    return this.floating.set(onTop)
  }

  isAlwaysOnTop(): boolean {
    return this.floating.session !== undefined
  }

  async restore(): Promise<void> {
    const { windowState } = await windowBounds(this.session)
    if (windowState === "minimized") await setWindowBounds(this.session, { windowState: "normal" })
    await this.session.send("Page.bringToFront")
  }

  async evaluate(expression: string, { asUser = false } = {}): Promise<unknown> {
    const { result, exceptionDetails } = await this.session.send("Runtime.evaluate", {
      expression,
      userGesture: asUser,
      awaitPromise: true,
      returnByValue: true,
    })
    if (!exceptionDetails) return result.value
    // What follows the first line is the stack.
    throw new Error(exceptionDetails.exception?.description?.split("\n")[0] ?? exceptionDetails.text)
  }

  /** A browser's window has no bar in the taskbar, but its title stands there. */
  setProgress(ratio: number | undefined): void {
    const prefix = ratio === undefined ? "" : `${Math.floor(ratio * 100)}% · `
    // The page may be between two documents. The next one brings its own title.
    this.#setTitle(prefix + this.#title).catch(() => undefined)
  }

  onNewPage(listener: () => void): void {
    this.session.on("Page.lifecycleEvent", ({ name, frameId }) => {
      if (frameId === this.targetId && (name === "init" || name === "load")) listener()
    })
  }

  /** Shows the window's page, guarded and with its bridge. Resolves when it has loaded. */
  async load(setup: WindowSetup): Promise<void> {
    const { options, script, onWebLink, version, canReload, needsSystemFileChooser } = setup
    const session = this.session
    this.#followAddress()
    const openOutside = (url: string) => {
      if (isWebLink(url) && !options.confined) onWebLink(url)
    }
    session.on("Page.windowOpen", ({ url }) => openOutside(url))
    // A middle click, or one with Ctrl or Shift.
    session.on("Page.frameRequestedNavigation", ({ url, disposition }) => {
      if (disposition === "newTab" || disposition === "newWindow") openOutside(url)
    })
    await Promise.all([
      // Escape would stop the loading, and leave the window empty.
      session.send("Input.setIgnoreInputEvents", { ignore: true }),
      session.send("Page.enable"),
      session.send("Page.setLifecycleEventsEnabled", { enabled: true }),
      session.send("Page.addScriptToEvaluateOnNewDocument", { source: script(this) }),
      session.send("Page.addScriptToEvaluateOnNewDocument", { source: keepBrowserOut }),
      // A map's page may link to its terms, but opens nothing that the user hasn't clicked.
      keepBrowserOutOfFrames(session, frame =>
        frame.on("Page.windowOpen", ({ url, userGesture }) => userGesture && openOutside(url)),
      ),
      guardRequests(session, this.targetId, options, version, () => this.#mayLoad),
      this.#letCrashedPageReload(),
      needsSystemFileChooser && useSystemFileChooser(session),
    ])
    const loaded = new Promise<void>(resolve => {
      session.on("Page.lifecycleEvent", ({ name, frameId }) => {
        if (name !== "load" || frameId !== this.targetId || this.#currentAddress !== options.address) return
        this.#mayLoad = canReload
        resolve()
      })
    })
    const { errorText } = await session.send("Page.navigate", { url: options.address })
    if (errorText) throw new Error(`${options.address} does not open: ${errorText}`)
    await loaded
    await session.send("Input.setIgnoreInputEvents", { ignore: false })
    this.#askBeforeClosing()
    // Without this, going back would show the empty page that the window began with. That does no harm.
    await session.send("Page.resetNavigationHistory").catch(() => undefined)
    await this.#setTitle(this.#title)
  }

  async #setTitle(title: string): Promise<void> {
    await this.evaluate(`document.title = ${JSON.stringify(title)}`)
  }

  /** A page that has crashed has nothing left to lose, and is of no use until it is loaded anew. */
  async #letCrashedPageReload(): Promise<void> {
    this.session.on("Inspector.targetCrashed", () => {
      this.#mayLoad = true
    })
    await this.session.send("Inspector.enable")
  }

  /**
   * A page that must not be cut off objects to being closed. The browser would now ask, and hold back all that the page
   * does, heartbeats included. So its question is answered at once, and the page asks in its own words.
   */
  #askBeforeClosing(): void {
    this.session.on("Page.javascriptDialogOpening", async ({ type }) => {
      if (type !== "beforeunload") return
      try {
        await this.session.send("Page.handleJavaScriptDialog", { accept: this.#mayClose })
        if (this.#mayClose || !(await this.evaluate("corvaneLive.confirmClosing()"))) return
        this.#mayClose = true
        await this.session.send("Page.close")
      } catch {
        // The window has been closed meanwhile, from the host's side.
      }
    })
  }

  #followAddress(): void {
    this.session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#currentAddress = frame.url + (frame.urlFragment ?? "")
    })
    this.session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId === this.targetId) this.#currentAddress = url
    })
  }
}

/** The page of another origin, such as a map's, is a target of its own, and hears the keys while it has the focus. */
async function keepBrowserOutOfFrames(
  session: DevToolsSession,
  onFrame: (frame: DevToolsSession) => void,
): Promise<void> {
  session.on("Target.attachedToTarget", async ({ sessionId, targetInfo }) => {
    const frame = session.child(sessionId)
    if (targetInfo.type === "worker")
      return void frame.send("Runtime.runIfWaitingForDebugger").catch(() => undefined)
    onFrame(frame)
    // Where a page could not be had, the browser shows its own, in which no script is installed.
    frame.on("Page.frameNavigated", ({ frame: { unreachableUrl } }) => {
      if (unreachableUrl)
        frame.send("Runtime.evaluate", { expression: keepBrowserOut }).catch(() => undefined)
    })
    // The frame may be gone already.
    const ready = [
      frame.send("Page.enable"),
      frame.send("Page.addScriptToEvaluateOnNewDocument", { source: keepBrowserOut }),
      keepBrowserOutOfFrames(frame, onFrame),
      frame.send("Runtime.runIfWaitingForDebugger"),
    ]
    await Promise.allSettled(ready)
  })
  // Workers wait at their start like frames, even when the filter leaves them out, and then nobody would resume them:
  // neither the heartbeat nor the log review would run.
  await session.send("Target.setAutoAttach", {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: "iframe" }, { type: "worker" }, { exclude: true }],
  })
}

// One window of the browser, from its first empty page on.
import type { DesktopWindow, WindowOptions } from "./DesktopShell"
import type { DevToolsSession } from "./DevToolsPipe"
import { guardRequests, isWebLink } from "./navigationRules"

export type WindowSetup = {
  readonly options: WindowOptions
  /** Gives the script that runs before the page's own. */
  readonly script: (window: DesktopWindow) => string
  readonly onWebLink: (address: string) => void
  readonly version: string
}

export class ChromiumWindow implements DesktopWindow {
  readonly bridge: DesktopWindow["bridge"]
  readonly address: string
  readonly #session: DevToolsSession
  readonly #targetId: string
  readonly #closeListeners: (() => void)[] = []
  #currentAddress = ""

  constructor(session: DevToolsSession, targetId: string, { address, bridge }: WindowOptions) {
    this.#session = session
    this.#targetId = targetId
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
    const { windowId, bounds } = await this.#session.send("Browser.getWindowForTarget")
    if (bounds.windowState === "minimized") {
      await this.#session.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "normal" } })
    }
    await this.#session.send("Page.bringToFront")
  }

  /** Shows the window's page, guarded and with its bridge. Resolves when it has loaded. */
  async load({ options, script, onWebLink, version }: WindowSetup): Promise<void> {
    const session = this.#session
    this.#followAddress()
    session.on("Page.windowOpen", ({ url }) => {
      if (isWebLink(url)) onWebLink(url)
    })
    // A middle click, or one with Ctrl or Shift.
    session.on("Page.frameRequestedNavigation", ({ url, disposition }) => {
      if ((disposition === "newTab" || disposition === "newWindow") && isWebLink(url)) onWebLink(url)
    })
    await Promise.all([
      session.send("Page.enable"),
      session.send("Page.setLifecycleEventsEnabled", { enabled: true }),
      session.send("Page.addScriptToEvaluateOnNewDocument", { source: script(this) }),
      guardRequests(session, this.#targetId, options.address, version),
    ])
    const loaded = new Promise<void>(resolve => {
      session.on("Page.lifecycleEvent", ({ name, frameId }) => {
        if (name === "load" && frameId === this.#targetId && this.#currentAddress === options.address)
          resolve()
      })
    })
    const { errorText } = await session.send("Page.navigate", { url: options.address })
    if (errorText) throw new Error(`${options.address} does not open: ${errorText}`)
    await loaded
    // Without this, going back would show the empty page that the window began with.
    await session.send("Page.resetNavigationHistory")
    const title = JSON.stringify(options.title)
    await session.send("Runtime.evaluate", { expression: `document.title = ${title}` })
  }

  #followAddress(): void {
    this.#session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#currentAddress = frame.url + (frame.urlFragment ?? "")
    })
    this.#session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId === this.#targetId) this.#currentAddress = url
    })
  }
}

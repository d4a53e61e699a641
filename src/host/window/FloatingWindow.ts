// A browser can't keep a window above the others, but it does so with a picture-in-picture window. So a window goes
// on top by opening one and minimising itself; its page fills the new one when it appears. However that one is
// closed, the ordinary window comes back.
import type { DesktopWindow } from "./DesktopShell"
import type { DevToolsSession } from "./DevToolsPipe"
import { setWindowBounds, windowBounds } from "./windowBounds"

export type FloatingOwner = Pick<DesktopWindow, "evaluate"> & {
  readonly session: DevToolsSession
  readonly restore: () => Promise<void>
}

type Floating = { readonly session: DevToolsSession; readonly closed: Promise<void> }

const OPEN = "documentPictureInPicture.requestWindow().then(() => true)"
const CLOSE = "documentPictureInPicture.window?.close()"

export class FloatingWindow {
  readonly #owner: FloatingOwner
  #floating: Floating | undefined
  #onAdopted: (() => void) | undefined
  #lastChange: Promise<unknown> = Promise.resolve()

  constructor(owner: FloatingOwner) {
    this.#owner = owner
  }

  /** Of the window on top, while there is one. */
  get session(): DevToolsSession | undefined {
    return this.#floating?.session
  }

  set(onTop: boolean): Promise<void> {
    const change = this.#lastChange.then(() => (onTop ? this.#open() : this.#close()))
    this.#lastChange = change.catch(() => undefined)
    return change
  }

  /** Offers a page that the owner has opened. False for any but the one that the host asked for. */
  adopt(session: DevToolsSession, detached: Promise<void>): boolean {
    if (!this.#onAdopted || this.#floating) return false
    const closed = detached.then(async () => {
      this.#floating = undefined
      // The owner may have gone with it.
      await this.#owner.restore().catch(() => undefined)
    })
    this.#floating = { session, closed }
    this.#onAdopted()
    return true
  }

  async #open(): Promise<void> {
    if (this.#floating) return
    const adopted = new Promise<void>(resolve => {
      this.#onAdopted = resolve
    })
    try {
      await Promise.all([this.#owner.evaluate(OPEN, { asUser: true }), adopted])
    } catch (cause) {
      throw new Error("当前浏览器无法将窗口置顶。", { cause })
    } finally {
      this.#onAdopted = undefined
    }
    await this.#takeOwnersPlace()
  }

  /** Left alone, it would get the size of the browser's first window, whatever the page asks for. */
  async #takeOwnersPlace(): Promise<void> {
    const { windowState: _state, ...place } = await windowBounds(this.#owner.session)
    if (this.session) await setWindowBounds(this.session, place).catch(() => undefined)
    if (this.session) await setWindowBounds(this.#owner.session, { windowState: "minimized" })
  }

  async #close(): Promise<void> {
    if (this.#floating) await Promise.all([this.#floating.closed, this.#owner.evaluate(CLOSE)])
  }
}

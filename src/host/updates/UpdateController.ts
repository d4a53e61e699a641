// Updates for one main window: a check soon after it has loaded, and one whenever its user asks. A check belongs
// to the page in which it began.
import { Turns } from "../../basics/Turns"
import type { UpdatePromptMessage } from "../../contracts/desktop"
import type { RequestHandlers } from "../bridge/answerRequest"
import type { BridgeSender } from "../bridge/BridgeSender"
import { isAtOwnAddress } from "../bridge/senderChecks"
import type { DesktopWindow } from "../window/DesktopShell"
import { UpdateCheck, type UpdateHost } from "./UpdateCheck"
import { UpdatePrompts } from "./UpdatePrompts"

type UpdateWindow = Pick<DesktopWindow, "evaluate" | "setProgress" | "onNewPage" | "onClosed">

const FIRST_CHECK_MS = 3000

export class UpdateController {
  readonly #window: UpdateWindow
  readonly #host: UpdateHost
  readonly #pages = new Turns()
  readonly #firstCheck: NodeJS.Timeout
  readonly prompts: UpdatePrompts
  #running: Promise<void> | undefined
  #closed = false

  constructor(window: UpdateWindow, host: UpdateHost, send: (message: UpdatePromptMessage) => void) {
    this.#window = window
    this.#host = host
    this.prompts = new UpdatePrompts(send)
    this.#firstCheck = setTimeout(() => void this.check(false), FIRST_CHECK_MS)
    window.onNewPage(() => this.#leavePage())
    window.onClosed(() => void this.close())
  }

  /** Resolves when the check has ended, with all its prompts; at once while another one runs. */
  async check(manual: boolean): Promise<void> {
    if (this.#running || this.#closed) return
    const page = { window: this.#window, prompts: this.prompts, isCurrent: this.#pages.join() }
    this.#running = new UpdateCheck(this.#host, page).run(manual)
    await this.#running
    this.#running = undefined
  }

  accepts(sender: BridgeSender): boolean {
    return Object.is(sender.window, this.#window) && isAtOwnAddress(sender)
  }

  /** Resolves when a download that was under way has been removed. */
  async close(): Promise<void> {
    this.#closed = true
    clearTimeout(this.#firstCheck)
    this.#leavePage()
    await this.#running
  }

  #leavePage(): void {
    this.#pages.begin()
    this.prompts.close()
  }
}

/** `newest` gives the controller of the main window that was opened last. */
export function updateService(newest: () => UpdateController | undefined): RequestHandlers {
  return {
    "updates.check": async sender => {
      const controller = newest()
      if (!controller?.accepts(sender)) throw new Error("更新操作仅允许主窗口。")
      await controller.check(true)
    },
    "updates.reply": (sender, id, response, checkboxChecked) => {
      const controller = newest()
      if (controller?.accepts(sender)) controller.prompts.take({ id, response, checkboxChecked })
    },
  }
}

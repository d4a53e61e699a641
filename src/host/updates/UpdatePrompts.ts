// The host's questions, shown by the page. One is open at a time, and each is answered exactly once: by the user, or
// as if cancelled when it is closed or replaced.
import { randomUUID } from "node:crypto"
import type { UpdatePromptMessage, UpdatePromptReply } from "../../contracts/desktop"

export type Prompt = Omit<Extract<UpdatePromptMessage, { readonly kind: "prompt" }>, "kind" | "id">

type OpenPrompt = {
  readonly id: string
  readonly buttons: number
  readonly cancelId: number
  readonly resolve: (reply: UpdatePromptReply) => void
}

export class UpdatePrompts {
  readonly #send: (message: UpdatePromptMessage) => void
  #open: OpenPrompt | undefined

  constructor(send: (message: UpdatePromptMessage) => void) {
    this.#send = send
  }

  ask(prompt: Prompt): Promise<UpdatePromptReply> {
    this.close()
    const id = randomUUID()
    const buttons = prompt.buttons.length
    const cancelId = prompt.cancelId ?? buttons - 1
    return new Promise(resolve => {
      this.#open = { id, buttons, cancelId, resolve }
      this.#send({ kind: "prompt", id, ...prompt, cancelId })
    })
  }

  async notice(detail: string): Promise<void> {
    await this.ask({ title: "Configurator 更新", detail, buttons: ["确定"] })
  }

  showProgress(percent: number): void {
    if (this.#open) this.#send({ kind: "progress", id: this.#open.id, percent })
  }

  /** Whatever is no possible answer to the open prompt is ignored. */
  take({ id, response, checkboxChecked }: UpdatePromptReply): void {
    const open = this.#open
    if (!open || id !== open.id || typeof checkboxChecked !== "boolean") return
    if (!Number.isInteger(response) || response < 0 || response >= open.buttons) return
    this.#open = undefined
    open.resolve({ id, response, checkboxChecked })
  }

  close(): void {
    if (!this.#open) return
    const { id, cancelId } = this.#open
    this.#send({ kind: "close", id })
    this.take({ id, response: cancelId, checkboxChecked: false })
  }
}

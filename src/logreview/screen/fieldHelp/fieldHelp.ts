// The way to the help of a log's fields: the button that asks for it, and the one dialog that is open at a time.
import { Turns } from "../../../basics/Turns"
import type { FieldReference, LogSummary } from "../../../contracts/logReview"
import { html, type Markup, type Modal } from "../../../ui/kit"

export function fieldHelpButton(key: string, field: string, label = field): Markup {
  return html`<button type="button" class="lr-link" data-field-help="${JSON.stringify({ key, field })}" aria-label="${label} 字段说明" title="查看 ${label} 的含义">说明</button>`
}

export class FieldHelp {
  readonly #turns = new Turns()
  #dialog: Modal | undefined

  /** Without a field, the general guide. */
  async open(log: LogSummary | undefined, target?: FieldReference): Promise<void> {
    this.close()
    const isCurrent = this.#turns.join()
    const { FieldDocDialog } = await import("./FieldDocDialog")
    if (isCurrent()) this.#dialog = FieldDocDialog(log, target)
  }

  close(): void {
    this.#turns.begin()
    this.#dialog?.close()
    this.#dialog = undefined
  }
}

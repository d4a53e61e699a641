// What the user has typed, ticked and unfolded. Each control names its entry with `data-form`; one that the user has
// not touched has none, and shows what the vehicle holds.
import { shortestValueText } from "../../../parameters/values"
import { type Attributes, type Content, type FoldOptions, foldCard, type Markup } from "../../../ui/kit"

export class CalibrationForm {
  readonly #values = new Map<string, string | boolean>()
  /** Kept for the life of the page. */
  readonly #openFolds = new Set<string>()

  has(key: string): boolean {
    return this.#values.has(key)
  }

  text(key: string, untouched: string | number | null = ""): string {
    const shown = typeof untouched === "number" ? shortestValueText(untouched) : untouched
    return String(this.#values.get(key) ?? shown ?? "")
  }

  isTicked(key: string, untouched: boolean): boolean {
    return Boolean(this.#values.get(key) ?? untouched)
  }

  /** The attributes of a text field or a list. */
  field(key: string, untouched?: string | number | null): Attributes & { readonly value: string } {
    return { id: key, "data-form": key, value: this.text(key, untouched) }
  }

  /** The attributes of a tick box. */
  box(key: string, untouched: boolean): Attributes {
    return { id: key, "data-form": key, checked: this.isTicked(key, untouched) }
  }

  fold(options: FoldOptions, ...body: readonly Content[]): Markup {
    return foldCard({ ...options, open: this.#openFolds.has(options.key) }, body)
  }

  take(control: HTMLElement & { readonly value?: string }): void {
    const isBox = control instanceof HTMLInputElement && control.type === "checkbox"
    this.#values.set(control.dataset.form ?? "", isBox ? control.checked : (control.value ?? ""))
  }

  takeFold(fold: HTMLElement): void {
    const key = fold.dataset.fold ?? ""
    if (fold.hasAttribute("open")) this.#openFolds.add(key)
    else this.#openFolds.delete(key)
  }

  /** Without a prefix, everything. */
  forget(prefix = ""): void {
    for (const key of this.#values.keys()) if (key.startsWith(prefix)) this.#values.delete(key)
  }
}

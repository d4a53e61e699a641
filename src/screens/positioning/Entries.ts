// What the user has typed or chosen in a form. The screen is drawn with every report, so the entries are kept here
// and drawn back into their controls. Each control carries its name in `data-entry`.
import { NUMERIC_TEXT_PATTERN } from "../../parameters/values"
import { type Attributes, type Choice, fieldRow, type Markup, selectField, textField } from "../../ui/kit"

export class Entries<Name extends string> {
  readonly #form: string
  readonly #presets: Readonly<Record<Name, string>>
  readonly #values = new Map<string, string>()

  constructor(form: string, presets: Readonly<Record<Name, string>>) {
    this.#form = form
    this.#presets = presets
  }

  text(name: Name): string {
    return this.#values.get(name) ?? this.#presets[name]
  }

  /** Throws for a text that is no number. */
  number(name: Name): number {
    const text = this.text(name).trim()
    if (!NUMERIC_TEXT_PATTERN.test(text)) throw new Error("请填写所有必需数值。")
    return Number(text)
  }

  set(name: Name, text: string): void {
    this.#values.set(name, text)
  }

  /** Takes the value of one of this form's controls. */
  hear(control: HTMLElement & { readonly value?: string }): void {
    const { form, entry } = control.dataset
    if (form === this.#form && entry) this.#values.set(entry, control.value ?? "")
  }

  textRow(name: Name, label: string, more: Attributes = {}): Markup {
    const own = this.#attributes(name)
    return fieldRow({ label, for: own.id }, textField({ ...own, ...more }))
  }

  numberRow(name: Name, label: string, more: Attributes = {}): Markup {
    return this.textRow(name, label, { inputmode: "decimal", ...more })
  }

  choiceRow(name: Name, label: string, choices: readonly Choice[]): Markup {
    return fieldRow({ label, for: this.#attributes(name).id }, this.choice(name, choices))
  }

  choice(name: Name, choices: readonly Choice[]): Markup {
    return selectField(choices, this.#attributes(name))
  }

  #attributes(name: Name) {
    return {
      id: `${this.#form}-${name}`,
      "data-form": this.#form,
      "data-entry": name,
      value: this.text(name),
    }
  }
}

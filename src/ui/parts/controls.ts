// Everything that can be pressed, ticked, chosen or typed into. Options that a part doesn't know become
// attributes of its control: ids, data attributes, names for screen readers, `disabled`.
import {
  type Attributes,
  attributes,
  type Content,
  escapeHtml,
  html,
  type Markup,
  trustedMarkup,
} from "../html"
import { type IconName, icon } from "../icons"

export type ButtonOptions = Attributes & {
  /**
   * primary: the step that comes next, one per screen. accent: the same step, named a second time.
   * bare: no frame until it is pointed at.
   */
  readonly look?: "plain" | "primary" | "accent" | "pending" | "warning" | "bare"
  readonly icon?: IconName
}

export function button(label: Content, options: ButtonOptions = {}): Markup {
  const { look = "plain", icon: drawing, ...more } = options
  const classes = `button${look === "plain" ? "" : ` ${look}`}${label ? "" : " icon-only"}`
  return html`<button type="button" class="${classes}"${attributes(more)}>${drawing && icon(drawing)}${label && html`<span>${label}</span>`}</button>`
}

export type TextFieldOptions = Attributes & {
  readonly value: string | number
  /** Stands quietly inside the field, at its right end. */
  readonly unit?: string
  readonly type?: "text" | "search" | "password" | "url"
}

/** Numbers are typed as text too: only so can a screen say what is wrong with them. */
export function textField(options: TextFieldOptions): Markup {
  const { value, unit, type = "text", ...more } = options
  const defaults = { type, value, spellcheck: "false", autocomplete: "off" }
  const input = html`<input class="control"${attributes({ ...defaults, ...more })}>`
  return unit ? html`<span class="with-unit">${input}<span class="unit">${unit}</span></span>` : input
}

/** In a form it is checked against `min`, `max` and a `step` of 1 before the form is sent: see numberFields.ts. */
export const numberField = (options: TextFieldOptions): Markup =>
  textField({ inputmode: "decimal", "data-number": true, ...options })

export type Choice = {
  readonly value: string | number
  readonly label: string
  readonly disabled?: boolean
  readonly hidden?: boolean
}

export type SelectOptions = Attributes & { readonly value?: string | number }

/** The page gives every such list a popup with a search field. */
export function selectField(choices: readonly Choice[], options: SelectOptions = {}): Markup {
  const { value: chosen, ...more } = options
  // A page may hold thousands of these, so they are put together without a record and a list for each.
  let list = ""
  for (const { value, label, disabled, hidden } of choices) {
    const selected = String(value) === String(chosen)
    const state = `${disabled ? " disabled" : ""}${hidden ? " hidden" : ""}${selected ? " selected" : ""}`
    list += `<option value="${escapeHtml(value)}"${state}>${escapeHtml(label)}</option>`
  }
  return html`<select class="control"${attributes(more)}>${trustedMarkup(list)}</select>`
}

export function checkBox(label: Content, options: Attributes = {}): Markup {
  return html`<label class="check"><input type="checkbox"${attributes(options)}><span>${label}</span></label>`
}

/** For a thing that is on or off, and changes at once. */
export function switchBox(label: Content, options: Attributes = {}): Markup {
  return html`<label class="check"><input type="checkbox" role="switch"${attributes(options)}>${label && html`<span>${label}</span>`}</label>`
}

/** One of a few choices, all in sight. Each button carries the group's name and its own value. */
export function radioGroup(
  label: string,
  name: string,
  choices: readonly Choice[],
  options: SelectOptions = {},
): Markup {
  const { value: chosen, disabled: allDisabled = false, ...more } = options
  return html`<div class="radio-group" role="radiogroup" aria-label="${label}">${choices.map(
    ({ value, label: text, disabled = false }) => {
      const state = {
        name,
        value,
        checked: String(value) === String(chosen),
        disabled: disabled || allDisabled,
      }
      return html`<label class="check" data-row="${value}"><input type="radio"${attributes({ ...state, ...more })}><span>${text}</span></label>`
    },
  )}</div>`
}

export type SliderOptions = Attributes & {
  readonly value: number
  readonly min: number
  readonly max: number
  readonly step?: number
  /** Beside the track. The bare value when absent. */
  readonly text?: string
}

export function slider({ text, ...more }: SliderOptions): Markup {
  return html`<span class="slider"><input type="range"${attributes(more)}><output>${text ?? more.value}</output></span>`
}

export type FileChooserOptions = Attributes & {
  readonly id: string
  readonly accept?: string
  readonly look?: ButtonOptions["look"]
  readonly icon?: IconName
}

/** Looks like a button. Hear its "change", and fetch the file with `takeChosenFile`. */
export function fileChooser(label: string, options: FileChooserOptions): Markup {
  const { look = "plain", icon: drawing, ...more } = options
  return html`<label class="button file-chooser ${look}">${drawing && icon(drawing)}<span>${label}</span><input type="file"${attributes(more)}></label>`
}

/** Empties the chooser too: otherwise the same file could not be chosen twice. */
export function takeChosenFile(chooser: Element): File | undefined {
  if (!(chooser instanceof HTMLInputElement)) return undefined
  const file = chooser.files?.[0]
  chooser.value = ""
  return file
}

/** Opens outside the application. */
export function externalLink(label: string, address: string): Markup {
  return html`<a href="${address}" target="_blank" rel="noopener noreferrer">${label}</a>`
}

export type Tab = { readonly id: string; readonly label: string; readonly disabled?: boolean }

/**
 * Each tab is a button with `data-tab`. The arrow keys move between them (see keyboard.ts). `panel` is the id of what
 * the chosen one shows.
 */
export function tabs(label: string, entries: readonly Tab[], chosenId: string, panel?: string): Markup {
  return html`<div class="tabs" role="tablist" aria-label="${label}">${entries.map(
    ({ id, label: text, disabled = false }) => {
      const chosen = id === chosenId
      const controls = chosen && panel
      const state = {
        "aria-selected": String(chosen),
        "aria-controls": controls,
        tabindex: chosen ? 0 : -1,
        disabled,
      }
      return html`<button type="button" role="tab" class="tab" id="tab-${id}" data-tab="${id}"${attributes(state)}>${text}</button>`
    },
  )}</div>`
}

export type BitChoice = { readonly bit: number; readonly label: string; readonly set: boolean }

/** A bitmask: folded, it says how many bits are set. Each tick box carries `data-bit`. */
export function bitMenu(key: string, bits: readonly BitChoice[], options: Attributes = {}): Markup {
  const count = bits.filter(bit => bit.set).length
  const { disabled = false, ...more } = options
  return html`
    <details class="bitmask-menu" data-bits="${key}"${attributes(more)}>
      <summary class="control">${count > 0 ? `已选 ${count} 项` : "未选择"}</summary>
      <div class="bitmask-list">${bits.map(({ bit, label, set }) =>
        checkBox(html`${label} <small>${bit}</small>`, { "data-bit": bit, checked: set, disabled }),
      )}</div>
    </details>`
}

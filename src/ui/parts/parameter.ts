// The control of one parameter, made from what its reference says: a number with its unit, a choice, or bits.
// Each carries `data-param`. A screen hears "change [data-param]" and asks `readParameterControl` what is wanted.
import { hasBit, withBit } from "../../basics/bits"
import type { ParameterOption } from "../../contracts/profiles"
import { unitSymbol } from "../../metadata/unitSymbols"
import { parseValueText, shortestValueText } from "../../parameters/values"
import { type Attributes, attributes, type Content, html, type Markup } from "../html"
import { checkBox, selectField, switchBox, textField } from "./controls"
import { fieldRow } from "./data"

export type ParameterControl = {
  readonly id: string
  /** What the control shows: the draft if there is one, else the vehicle's value. */
  readonly value: number | undefined
  /** Any reference record fits. With `bitmask`, the options are bit numbers. */
  readonly meta?:
    | { readonly options?: readonly ParameterOption[]; readonly bitmask?: boolean; readonly unit?: string }
    | undefined
  /** Without it: bits for a bitmask, a choice where there are options, else a number. "bit-list" doesn't fold. */
  readonly kind?: "number" | "choice" | "switch" | "bits" | "bit-list"
  readonly disabled?: boolean
  /** A number as it is to be shown, where the shortest text won't do. */
  readonly text?: string
  /** What folded bits read, in place of how many are set. */
  readonly summary?: string
  /** An option's or a bit's words. Its label when absent. */
  readonly optionText?: (option: ParameterOption) => string
  /** What screen readers call a bit's tick box. Its words when absent. */
  readonly bitName?: (bit: number) => string
  /** The first entry of a choice whose value the reference doesn't list. */
  readonly unlistedText?: (value: string) => string
  readonly attributes?: Attributes
}

export function parameterControl(control: ParameterControl): Markup {
  const { id, value, meta, disabled = false } = control
  const own = { id: `param-${id}`, "data-param": id, disabled, ...control.attributes }
  const kind = control.kind ?? (!meta?.options?.length ? "number" : meta.bitmask ? "bits" : "choice")
  if (kind === "switch") return switchBox("", { ...own, checked: value !== undefined && value !== 0 })
  if (kind === "choice") return choice(control, own)
  if (kind !== "number") return bits(control, own, kind === "bits")
  const text = control.text ?? (value === undefined ? "" : shortestValueText(value))
  return textField({
    value: text,
    unit: unitSymbol(meta?.unit ?? ""),
    inputmode: "decimal",
    placeholder: "—",
    ...own,
  })
}

function choice(control: ParameterControl, own: Attributes): Markup {
  const {
    value,
    optionText = ({ label }) => label,
    unlistedText = text => `当前值 ${text}（未收录）`,
  } = control
  const listed = (control.meta?.options ?? []).map(option => ({
    value: option.value,
    label: optionText(option),
  }))
  const shown = value === undefined ? "" : shortestValueText(value)
  const isListed = listed.some(option => String(option.value) === shown)
  const first = isListed ? [] : [{ value: shown, label: value === undefined ? "—" : unlistedText(shown) }]
  return selectField([...first, ...listed], { value: shown, ...own })
}

function bits(control: ParameterControl, { id, ...own }: Attributes, folds: boolean): Markup {
  const { value = 0, optionText = ({ label }) => label } = control
  const options = control.meta?.options ?? []
  const boxes = options.map(option => {
    const bit = option.value
    const label = html`${optionText(option)}${folds && html` <small>${bit}</small>`}`
    const name = control.bitName && { "aria-label": control.bitName(bit) }
    return checkBox(label, {
      ...own,
      ...name,
      "data-bit": bit,
      "data-mask": value,
      checked: hasBit(value, bit),
    })
  })
  if (!folds) return html`<div class="bit-list" role="group"${attributes({ id })}>${boxes}</div>`
  const count = options.filter(option => hasBit(value, option.value)).length
  const summary =
    control.summary ?? html`${count > 0 ? `已选 ${count} 项` : "未选择"} <small>${value}</small>`
  return html`
    <details class="bitmask-menu" data-bits="${control.id}">
      <summary class="control"${attributes({ id })}>${summary}</summary>
      <div class="bitmask-list">${boxes}</div>
    </details>`
}

export type ParameterRow = ParameterControl & {
  readonly title: string
  readonly help?: Content
  readonly note?: Content
  /** pending: staged, but not yet written. */
  readonly state?: "pending" | "invalid" | undefined
}

/** A settings row for `fieldRows`: title, name, help and control. */
export function parameterRow(row: ParameterRow): Markup {
  const { id, title: label, help, note, state } = row
  return fieldRow({ label, code: id, for: `param-${id}`, help, note, state }, parameterControl(row))
}

export type ParameterEdit = {
  readonly id: string
  /** As typed. */
  readonly text: string
  /** NaN where the text is no number. For a bit, the whole mask: all other bits stay, listed or not. */
  readonly value: number
  /** Only for a tick box of a mask. */
  readonly bit?: { readonly number: number; readonly on: boolean }
}

export function readParameterControl(element: HTMLElement & { readonly value?: string }): ParameterEdit {
  const { param: id = "", bit, mask } = element.dataset
  if (element instanceof HTMLInputElement && element.type === "checkbox") {
    const on = element.checked
    if (bit === undefined) return { id, text: on ? "1" : "0", value: on ? 1 : 0 }
    const value = withBit(Number(mask), Number(bit), on)
    return { id, text: String(value), value, bit: { number: Number(bit), on } }
  }
  const text = element.value ?? ""
  return { id, text, value: parseValueText(text) }
}

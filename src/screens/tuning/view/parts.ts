// What the cards of the tuning screen share.
import {
  attributes,
  type Content,
  externalLink,
  type FoldOptions,
  foldCard,
  html,
  icon,
  type Markup,
  numberField,
  type TextFieldOptions,
} from "../../../ui/kit"
import type { TuningView } from "./pageState"

export const link = (label: string, address: string): Markup => externalLink(`${label} ↗`, address)

export const isPlane = ({ tuning }: TuningView): boolean => tuning.context?.vehicle === "Plane"

/** Stands as the user left it, also after another tab or page. */
export function tuningCard({ state }: TuningView, options: FoldOptions, ...body: readonly Content[]): Markup {
  const open = state.folds[options.key] ?? options.open ?? true
  return foldCard({ ...options, open, aside: html`${options.aside}<span>展开 / 收起</span>` }, ...body)
}

export const labelled = (label: string, control: Markup): Markup =>
  html`<label class="labelled"><span>${label}</span>${control}</label>`

export const requiredNumber = (options: TextFieldOptions): Markup =>
  numberField({ required: true, ...options })

export const submitButton = (label: string, { locked }: TuningView): Markup =>
  html`<button type="submit" class="button"${attributes({ disabled: locked })}>${icon("chart")}<span>${label}</span></button>`

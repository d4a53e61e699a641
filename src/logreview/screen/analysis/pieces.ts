// The small parts that the analyses of a log are shown with: tables, notes, controls, legends.
import { formatDecimal3 } from "../../../ui/charts/numbers"
import { paletteColor } from "../../../ui/charts/palette"
import {
  type Choice,
  type Column,
  type Content,
  dataTable,
  html,
  type Markup,
  notice,
  selectField,
} from "../../../ui/kit"
import { captioned } from "../frameMarkup"

/** A number, or nothing where one is missing. Whatever else goes in as it is. */
export type Cell = Markup | string | number | null | undefined

export function formatNumber(value: number | null | undefined): string {
  return formatDecimal3(value ?? Number.NaN)
}

export const numberColumns = (...titles: readonly string[]): readonly Column[] =>
  titles.map(title => ({ title, kind: "number" }))

export const codeColumn = (title: string): Column => ({ title, kind: "code" })

/** A column that is only a title holds text. */
export function analysisTable(
  label: string,
  columns: readonly (Column | string)[],
  rows: readonly (readonly Cell[])[],
): Markup {
  const written = (cell: Cell) => (typeof cell === "number" ? formatNumber(cell) : (cell ?? "—"))
  return dataTable(
    label,
    columns.map(column => (typeof column === "string" ? { title: column } : column)),
    rows.map((cells, index) => ({ key: String(index), cells: cells.map(written) })),
    "日志未提供对应记录",
  )
}

export function note(text: Content): Markup {
  return html`<p class="lr-note">${text}</p>`
}

/** What a result must be read with. `tone` is for those that tell of trouble. */
export function warningLines(warnings: readonly string[], tone: "plain" | "warning" = "plain"): Content {
  return (
    warnings.length > 0 && html`<div class="lr-warning">${warnings.map(text => notice(text, { tone }))}</div>`
  )
}

/** A choice that is no more than a text is its own label. */
export function choiceField(
  label: string,
  id: string,
  choices: readonly (Choice | string)[],
  value: string | number,
  width = "",
): Markup {
  const listed = choices.map(choice =>
    typeof choice === "string" ? { value: choice, label: choice } : choice,
  )
  return captioned(label, selectField(listed, { id, value, "aria-label": label }), width)
}

/** In the order in which they are written, unless a value is a number. */
export function labelled(labels: Readonly<Record<string, string>>): readonly Choice[] {
  return Object.entries(labels).map(([value, label]) => ({ value, label }))
}

/** In the colours that a chart gives its traces. */
export function legend(names: readonly string[], more?: Content): Markup {
  return html`<p class="lr-trace-names">${names.map(
    (name, index) => html`<span style="color:${paletteColor(index)}">● ${name}</span>　`,
  )}${more}</p>`
}

export function pointsOf(xs: Float64Array, ys: Float64Array): readonly (readonly [x: number, y: number])[] {
  return Array.from(ys, (y, index) => [xs[index] as number, y])
}

/** Typed arrays become lists, and what is no number becomes null. */
export function analysisJson(value: unknown): string {
  return JSON.stringify(value, (_, member) => (member instanceof Float64Array ? [...member] : member), 2)
}

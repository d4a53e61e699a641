// What shows values: settings rows, tables, live readings and progress.
import { clamp } from "../../basics/numbers"
import { type Attributes, attributes, type Content, html, type Markup } from "../html"

export type FieldRowOptions = {
  readonly label: string
  /** The parameter's name, or another code, below the label. */
  readonly code?: string
  /** The id of the control, so that a click on the label reaches it. */
  readonly for: string
  /** pending: changed, but not yet written. */
  readonly state?: "pending" | "invalid" | undefined
  /** Below the control: what is wrong, or what the value means. */
  readonly note?: Content
  /** The long explanation. It becomes a small button beside the label. */
  readonly help?: Content
  readonly helpTitle?: string
  readonly attributes?: Attributes
}

/** One setting: its name at the left, its control at the right. Rows stand in `fieldRows`. */
export function fieldRow(options: FieldRowOptions, control: Content): Markup {
  const { label, code, state, note, help, helpTitle = "参数说明" } = options
  const more = { "data-row": options.for, "data-state": state, ...options.attributes }
  return html`
    <div class="row"${attributes(more)}>
      <div class="row-label">
        <label for="${options.for}">${label}</label>
        ${help && html`<details class="pos-description"><summary>${helpTitle}</summary>${help}</details>`}
        ${code && html`<code>${code}</code>`}
      </div>
      <div class="row-control">${control}${note && html`<p class="row-note">${note}</p>`}</div>
    </div>`
}

/** Rows in one column, or in two where the window is wide enough. */
export function fieldRows(...rows: readonly Content[]): Markup {
  return html`<div class="rows">${rows}</div>`
}

export type Column = {
  readonly title: Content
  /** number: right-aligned, with figures of equal width. code: a parameter's name. */
  readonly kind?: "text" | "number" | "code"
  readonly width?: string
}

export type TableRow = {
  readonly key: string
  readonly cells: readonly Content[]
  readonly more?: Attributes
}

export function dataTable(
  label: string,
  columns: readonly Column[],
  rows: readonly TableRow[],
  whenEmpty = "没有数据",
): Markup {
  const kind = (index: number) => columns[index]?.kind ?? "text"
  return html`
    <div class="table" tabindex="0" role="region" aria-label="${label}"><table>
      <thead><tr>${columns.map(
        ({ title, width }, index) =>
          html`<th scope="col" data-kind="${kind(index)}"${attributes({ style: width && `width:${width}` })}>${title}</th>`,
      )}</tr></thead>
      <tbody>${
        rows.length === 0
          ? html`<tr><td class="table-empty" colspan="${columns.length}">${whenEmpty}</td></tr>`
          : rows.map(
              row =>
                html`<tr data-row="${row.key}"${attributes(row.more ?? {})}>${row.cells.map(
                  (cell, index) => html`<td data-kind="${kind(index)}">${cell}</td>`,
                )}</tr>`,
            )
      }</tbody>
    </table></div>`
}

export type ReadingOptions = {
  readonly unit?: string
  /** Anything but "valid" is shown quietly. */
  readonly state?: "valid" | "stale" | "missing"
  /** Where the value comes from, below it. */
  readonly source?: string
  readonly attributes?: Attributes
}

/** One live value. Its place doesn't move when the value gets a digit more, or goes missing ("—"). */
export function reading(caption: string, text: Content, options: ReadingOptions = {}): Markup {
  const { unit, state = "valid", source } = options
  return html`
    <div class="reading" data-state="${state}"${attributes(options.attributes ?? {})}>
      <span class="caption">${caption}</span>
      <span class="value"><b>${text}</b>${unit && html`<small>${unit}</small>`}</span>
      ${source && html`<span class="source">${source}</span>`}
    </div>`
}

export type ProgressOptions = {
  /** What screen readers call it. */
  readonly label: string
  /** Beside the bar: how far, in words. */
  readonly text?: Content
  /** Such as the button that cancels. */
  readonly actions?: Content
}

/** Long work, from 0 to 100. Without a value the bar says that something happens, but not how far it is. */
export function progress(percent: number | undefined, options: ProgressOptions): Markup {
  const value = percent === undefined ? undefined : Math.round(clamp(percent, 0, 100))
  return html`
    <div class="progress">
      <progress max="100"${attributes({ value, "aria-label": options.label })}></progress>
      ${options.text && html`<span class="progress-text">${options.text}</span>`}
      ${options.actions}
    </div>`
}

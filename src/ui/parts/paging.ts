// Long lists, a page at a time. The screen keeps the number of the page, and hears "click [data-page]".
import { clamp } from "../../basics/numbers"
import { type Content, html, type Markup } from "../html"
import { button } from "./controls"
import { type Column, dataTable, type TableRow } from "./data"

export type Page<T> = {
  readonly items: readonly T[]
  readonly total: number
  /** From 0; the last one where the wanted one is gone. */
  readonly page: number
  readonly pages: number
}

export function takePage<T>(all: readonly T[], wanted: number, size: number): Page<T> {
  const pages = Math.max(1, Math.ceil(all.length / size))
  const page = clamp(wanted, 0, pages - 1)
  return { items: all.slice(page * size, (page + 1) * size), total: all.length, page, pages }
}

/** "1–25 / 312" between two buttons. Each carries the page it leads to in `data-page`, and the name in `data-pager`. */
export function pager(name: string, { total, page, pages, items }: Page<unknown>, size: number): Markup {
  const first = total === 0 ? 0 : page * size + 1
  const turn = (label: string, to: number) =>
    button(label, { "data-pager": name, "data-page": to, disabled: to < 0 || to >= pages })
  return html`<div class="pager">${turn("上一页", page - 1)}<span>${first}–${page * size + items.length} / ${total}</span>${turn("下一页", page + 1)}</div>`
}

export type PagedTableOptions<Item> = {
  /** Tells the tables of one screen apart. */
  readonly name: string
  readonly label: string
  readonly columns: readonly Column[]
  readonly page: number
  readonly size: number
  /** Called for the items of the shown page alone. */
  readonly row: (item: Item, index: number) => TableRow
  readonly whenEmpty?: string
  /** At the left of the buttons. */
  readonly foot?: Content
}

export function pagedTable<Item>(all: readonly Item[], options: PagedTableOptions<Item>): Markup {
  const { size } = options
  const page = takePage(all, options.page, size)
  const rows = page.items.map((item, index) => options.row(item, page.page * size + index))
  return html`
    ${dataTable(options.label, options.columns, rows, options.whenEmpty)}
    <div class="card-foot">${options.foot}${pager(options.name, page, size)}</div>`
}

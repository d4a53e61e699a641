// The dialog that shows what a loaded file would change. It is open for as long as the model holds a file.
import { shortestValueText } from "../../parameters/values"
import {
  button,
  checkBox,
  dataTable,
  html,
  type Markup,
  type Modal,
  notice,
  openModal,
  selectField,
  type TableRow,
} from "../../ui/kit"
import { type Page, takePage } from "../../ui/parts/paging"
import { corvanePatchHTML } from "../../ui/patch"
import type { ImportPreviewRow, ImportStatus, ParameterImportPreview } from "./importPreview"
import type { ParameterTableSnapshot } from "./tableState"

/**
 * Shows the preview of a loaded file in a modal window, with a filter and pages. The owner calls
 * draw with each new table: a preview in it opens or redraws the window, and none closes it.
 * Staging, skipping and leaving are passed to the owner through the actions, and their effect
 * comes back with a later draw. Page and filter belong to the dialog itself, which redraws from
 * the last table it was given when they change.
 */
const ROWS_PER_PAGE = 100

/**
 * The type demands a word for each status, and the filter choices are built from these entries, in
 * this order.
 */
const STATUS_WORDS: Readonly<Record<ImportStatus, string>> = {
  changed: "变更",
  missing: "未找到",
  invalid: "无效",
  excluded: "已排除",
  unchanged: "不变",
}

const FILTERS = [
  { value: "all", label: "全部" },
  ...Object.entries(STATUS_WORDS).map(([value, label]) => ({ value, label })),
]

/**
 * describeRow fills its cells in this order, so a column added or moved here needs the same change
 * there.
 */
const COLUMNS = [
  { title: "参数", kind: "code" },
  { title: "当前值", kind: "number" },
  { title: "文件值", kind: "number" },
  { title: "状态" },
] as const

export type ImportDialogActions = {
  /** The user has left the dialog, and with it the file. */
  readonly close: () => void
  readonly stage: () => void
  readonly skipPortable: (skip: boolean) => void
}

export class ImportDialog {
  readonly #actions: ImportDialogActions
  #modal: Modal | undefined
  #table: ParameterTableSnapshot | undefined
  #page = 0
  #filter = "all"

  constructor(actions: ImportDialogActions) {
    this.#actions = actions
  }

  /** Opens, redraws or closes the dialog, as the table has it. */
  draw(table: ParameterTableSnapshot): void {
    this.#table = table
    const { importPreview: preview } = table
    if (preview) this.#drawPreview(preview, table)
    else this.close()
  }

  #drawPreview(preview: ParameterImportPreview, table: ParameterTableSnapshot): void {
    this.#modal ??= this.#open()
    const { element } = this.#modal
    const rows = preview.rows.filter(({ status }) => this.#filter === "all" || status === this.#filter)
    const page = takePage(rows, this.#page, ROWS_PER_PAGE)
    // Keeps the page that takePage settled on, so that the previous and next buttons count from
    // what is on show.
    this.#page = page.page
    patch(element.querySelector(".modal-body"), dialogBody(preview, table, this.#filter, page.items))
    patch(element.querySelector(".modal-foot"), dialogFoot(preview, table, page))
  }

  close(): void {
    const modal = this.#modal
    // Forgotten before it is closed, so that onClosed can tell this from a user leaving. Otherwise
    // going to another screen would also drop the file from the model.
    this.#modal = undefined
    modal?.close()
  }

  #open(): Modal {
    // Every opening starts at the first page, while the filter stays as it was last chosen.
    this.#page = 0
    const modal = openModal({
      title: "导入参数预览",
      className: "wide parameter-import",
      closeLabel: "关闭导入预览",
      body: html``,
      foot: html`<span></span>`,
      focus: ".modal-head button",
      onClosed: () => {
        if (!this.#modal) return
        // Cleared before the owner is told, because its answer may be a draw without a preview,
        // which would close this window a second time.
        this.#modal = undefined
        this.#actions.close()
      },
    })
    // The listeners sit on the window's own element, so they go on working when body and foot are
    // patched. A click on something inside a button counts as that button.
    modal.element.addEventListener("click", ({ target }) => {
      const pressed = target instanceof Element ? target.closest("button")?.id : undefined
      if (pressed === "import-stage") this.#actions.stage()
      if (pressed === "import-previous") this.#show(this.#page - 1)
      if (pressed === "import-next") this.#show(this.#page + 1)
    })
    modal.element.addEventListener("change", ({ target }) => {
      // The kind of element is enough to tell the two controls apart while the body has one
      // checkbox and one select. Another input would be taken for the skip box.
      if (target instanceof HTMLInputElement) this.#actions.skipPortable(target.checked)
      if (target instanceof HTMLSelectElement) this.#show(0, target.value)
    })
    return modal
  }

  #show(page: number, filter = this.#filter): void {
    this.#page = page
    this.#filter = filter
    if (this.#table) this.draw(this.#table)
  }
}

function patch(element: Element | null, markup: Markup): void {
  if (element) corvanePatchHTML(element, markup)
}

function dialogBody(
  { name, isCutOff, counts, overwrites }: ParameterImportPreview,
  { skipPortable }: ParameterTableSnapshot,
  filter: string,
  rows: readonly ImportPreviewRow[],
): Markup {
  const missing =
    counts.missing > 0
      ? "未找到的参数暂不写入。完成本轮写入后，请给飞控断电重启，再重新检查并写入。仍未找到时，参数可能已在此固件中改名。"
      : ""
  // The leading space parts this from the sentence about missing parameters, and trim removes it
  // when it stands alone. If both are empty, there is no notice.
  const replaced = overwrites > 0 ? ` 将替换 ${overwrites} 项已有预修改。` : ""
  // These are counts for the whole file, whatever the filter shows.
  const summary = `变更 ${counts.changed} · 不变 ${counts.unchanged} · 未找到 ${counts.missing} · 已排除 ${counts.excluded} · 无效 ${counts.invalid}`
  return html`
    <div class="parameter-import-head">
      <strong>${name}</strong>
      ${checkBox("跳过机体专属数据", { id: "import-skip", checked: skipPortable })}
      ${selectField(FILTERS, { id: "import-filter", value: filter, "aria-label": "导入预览筛选" })}
    </div>
    <p>${summary}</p>
    ${isCutOff && notice("文件末尾不完整，可能缺少参数，最后一项也可能有误。请重新导出或下载后再导入。", { tone: "warning" })}
    ${(missing || replaced) && notice(`${missing}${replaced}`.trim(), { tone: "warning" })}
    ${dataTable("导入预览", COLUMNS, rows.map(describeRow), "没有此类参数")}`
}

/**
 * A parameter the vehicle lacks has no current value and gets a dash. An empty reason would leave
 * a space after the status word, hence the trim.
 */
const describeRow = ({ id, current, value, status, reason }: ImportPreviewRow): TableRow => ({
  key: id,
  cells: [
    id,
    current === undefined ? "—" : shortestValueText(current),
    shortestValueText(value),
    `${STATUS_WORDS[status]} ${reason}`.trim(),
  ],
})

/**
 * Pages count from 0: page 0 of 3 reads "1 / 3" with the previous button disabled, and page 2
 * disables the next one.
 */
function dialogFoot(
  { counts }: ParameterImportPreview,
  { busy, blocked }: ParameterTableSnapshot,
  { page, pages }: Page<unknown>,
): Markup {
  // Unchanged and excluded rows give nothing to stage. Missing and invalid ones count, so a file
  // with 0 changed and 2 missing rows still has work.
  const hasWork = counts.changed + counts.invalid + counts.missing > 0
  return html`
    ${button("上一页", { id: "import-previous", disabled: page === 0 })}
    <span>${page + 1} / ${pages}</span>
    ${button("下一页", { id: "import-next", disabled: page === pages - 1 })}
    ${button("加入预修改", { id: "import-stage", look: "primary", disabled: busy || blocked !== "" || !hasWork })}`
}

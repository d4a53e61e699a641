// The screen of the parameter table as markup: tools above, the directory at the left, a page of cards beside it.
// Directory and cards are drawn into their places by themselves: typing changes neither, or one card alone.
import { COPTER_OR_PLANE_ONLY, FIRMWARE_4_ONLY, linkText, NOTHING_IS_READ } from "../../editing/guards"
import {
  attributes,
  button,
  checkBox,
  chip,
  dock,
  html,
  icon,
  type Markup,
  selectField,
  textField,
} from "../../ui/kit"
import { foldCard, pageHead } from "../../ui/parts/layout"
import type { Page } from "../../ui/parts/paging"
import { ALL_GROUPS, type ParametersPageState } from "./pageState"
import type { ParameterTableRow } from "./tableRows"
import type { ParameterTableSnapshot } from "./tableState"

const FILE_TYPES = ".parm,.param,.params,.json,.txt"
const SKIP_HINT =
  "跳过传感器校准、数传速率和任务参数；飞行统计、只读及易失值不参与跨机写入。本机与地面站编号、板载硬件设置也会跳过：完整备份本机时请取消勾选。"

export function tablePage(
  table: ParameterTableSnapshot,
  view: ParametersPageState,
  page: Page<unknown>,
  localError: string,
): Markup {
  return html`
    ${pageHead("参数表", "PARAMETER TABLE", "", chip(describeTable(table), table.connected && table.complete ? "accent" : "plain"))}
    ${tools(table, view)}
    ${actions(table)}
    <div class="parameter-columns">
      <section class="card parameter-directory" data-folded="${String(!view.isDirectoryOpen)}">
        <header class="card-head">
          <h2>${directoryButton(view)}</h2>
          <div class="card-aside">${table.groups.length} 组</div>
        </header>
        <nav aria-label="参数分类" data-island data-steps></nav>
      </section>
      ${results(page, view)}
    </div>
    ${missingParameters(table)}
    ${dock({ ...table, error: localError || table.error })}`
}

const directoryButton = ({ isDirectoryOpen }: ParametersPageState): Markup =>
  html`<button type="button" id="parameter-fold" aria-expanded="${String(isDirectoryOpen)}"><i>${isDirectoryOpen ? "▾" : "▸"}</i>参数目录</button>`

function describeTable(table: ParameterTableSnapshot): string {
  const { silent, connected, complete, context, rows, blocked } = table
  if (silent) return "暂无数据"
  if (!connected) return "未连接"
  if (!complete) return blocked === NOTHING_IS_READ ? "未读完" : "读取中"
  if (blocked === COPTER_OR_PLANE_ONLY || blocked === FIRMWARE_4_ONLY) return `只读 · ${rows.length} 项`
  return `${context?.vehicle ?? "未知机型"} · ${context?.version ?? "版本未知"} · ${rows.length} 项`
}

function tools(
  { busy, blocked, connected, complete }: ParameterTableSnapshot,
  view: ParametersPageState,
): Markup {
  const formats = [
    { value: "parm", label: ".parm" },
    { value: "json", label: "JSON" },
  ]
  return html`
    <div class="parameter-tools">
      <div class="parameter-search">
        ${icon("search")}
        ${textField({
          id: "parameter-search",
          type: "search",
          value: view.search,
          "aria-label": "搜索参数",
          placeholder: "搜索参数名、英文说明或译文",
        })}
      </div>
      ${checkBox("仅预修改", { id: "parameter-only-drafts", checked: view.onlyDrafts })}
      ${button("重新读取", { id: "parameter-refresh", disabled: busy || !connected })}
      ${button("导入参数表", { id: "parameter-import", disabled: blocked !== "" || busy })}
      ${selectField(formats, { id: "parameter-format", value: view.exportFormat, "aria-label": "导出格式" })}
      ${button("导出参数表", { id: "parameter-export", disabled: !complete || !connected })}
      <input type="file" id="parameter-file" accept="${FILE_TYPES}" aria-label="参数文件" hidden>
    </div>`
}

function actions(table: ParameterTableSnapshot): Markup {
  const { busy, blocked, dirtyCount, stagedCount, invalidCount, skipPortable, progress } = table
  const isWriting = busy && progress.startsWith("写入")
  const canWrite = !blocked && !busy && stagedCount > 0 && invalidCount === 0
  const invalid = invalidCount > 0 ? ` · 无效 ${invalidCount} 项` : ""
  return html`
    <div class="parameter-actions">
      ${checkBox("导入 / 导出跳过机体专属数据", { id: "parameter-skip", checked: skipPortable, disabled: busy })}
      <small title="${SKIP_HINT}">校准 · 数传速率 · 任务 / 飞行统计 · 编号 · 板载硬件</small>
      <span class="parameter-summary" data-changed="${String(dirtyCount > 0)}">预修改 ${stagedCount} 项${invalid}</span>
      ${button("撤销全部", { id: "parameter-discard", disabled: busy || dirtyCount === 0 })}
      ${
        isWriting
          ? button("停止写入", { id: "parameter-stop", look: "warning" })
          : button("统一写入", { id: "parameter-apply", look: "primary", disabled: !canWrite })
      }
    </div>`
}

/** Below the table, where it moves nothing when it comes. */
function missingParameters({ pendingMissing, blocked, busy }: ParameterTableSnapshot): Markup {
  if (!pendingMissing) return html``
  const { ids, name } = pendingMissing
  return foldCard(
    { key: "missing", title: `${ids.length} 项未找到 · ${name}` },
    html`
      <p class="parameter-missing">${ids.join("、")}</p>
      <p>完成当前写入后，给飞控断电重启，再检查这些参数。</p>
      <div class="actions">
        ${button("重新检查未找到项", { id: "parameter-retry", disabled: blocked !== "" || busy })}
        ${button("移除待补写记录", { id: "parameter-dismiss" })}
      </div>`,
  )
}

export function directory({ rows, groups }: ParameterTableSnapshot, view: ParametersPageState): Markup {
  const choice = (isChosen: boolean) =>
    attributes({ "aria-current": String(isChosen), tabindex: isChosen ? 0 : -1 })
  const entry = (id: string, label: string, count: number, sign: string) =>
    html`<button type="button" data-group="${id}"${choice(view.group === id)}><i>${sign}</i><span>${label}</span><small>${count}</small></button>`
  const name = ({ id }: ParameterTableRow) =>
    html`<button type="button" class="parameter-name" data-param="${id}"${choice(view.chosenId === id)}>${id}</button>`
  return html`${entry(ALL_GROUPS, "全部参数", rows.length, "")}${groups.map(({ id, count }) => {
    const isOpen = view.expanded.has(id)
    return [
      entry(id, id, count, isOpen ? "▾" : "▸"),
      isOpen && rows.filter(row => row.group === id).map(name),
    ]
  })}`
}

function results({ total, page, pages }: Page<unknown>, { group }: ParametersPageState): Markup {
  return html`
    <section class="parameter-results" aria-label="参数">
      <header>
        <h2>${group === ALL_GROUPS ? "全部参数" : group} · ${total} 项</h2>
        ${button("上一页", { id: "parameter-previous", disabled: page === 0 })}
        <span>${page + 1} / ${pages}</span>
        ${button("下一页", { id: "parameter-next", disabled: page === pages - 1 })}
      </header>
      <div class="parameter-cards" data-island></div>
    </section>`
}

/** In place of cards. */
export function explainNothing(table: ParameterTableSnapshot): string {
  if (!table.connected) return linkText(table, "连接飞控后显示实际参数。")
  if (table.complete) return "没有匹配的参数。"
  return table.blocked === NOTHING_IS_READ ? NOTHING_IS_READ : "正在读取飞控参数…"
}

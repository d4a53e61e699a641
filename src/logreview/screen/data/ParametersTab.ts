// The parameters that a log has recorded, to look at and to export. Nothing here reaches a vehicle.
import type { LogParameter } from "../../../contracts/logReview"
import { button, card, html, type Markup, pagedTable } from "../../../ui/kit"
import { ROWS_PER_PAGE, searchField } from "../frameMarkup"
import type { ReviewFrame, ReviewTab } from "../ReviewTab"

/**
 * Keeps a search text and a page number in the closure, and draws from them a filtered, paged
 * table of the parameters in the log's summary. Both go back to their start on reset, but outlast
 * a change of tab. The export asks the review for the parameters and ignores the search.
 */
export function createParametersTab(frame: ReviewFrame): ReviewTab {
  let search = ""
  let page = 0
  return {
    reset: () => {
      search = ""
      page = 0
    },
    draw: ({ parameters }) => parametersCard(parameters, search, page),
    on: {
      "input #lr-parameter-search": ({ value = "" }) => {
        search = value
        // A narrower search may have fewer pages than the one being shown, so paging starts over.
        page = 0
      },
      "click [data-pager]": ({ dataset }) => {
        page = Number(dataset.page)
        frame.redraw()
      },
      "click #lr-export-params": () =>
        frame.runWithStatus(async () => frame.saveText(".param", await frame.review.exportParameters())),
    },
  }
}

function parametersCard(parameters: readonly LogParameter[], search: string, page: number): Markup {
  // Both sides are lowered, so "rat" finds "ATC_RAT_RLL_P". An empty search matches every name.
  const wanted = search.toLowerCase()
  // The button depends on the unfiltered list: a search without a match does not disable the
  // export.
  const aside = html`
    ${searchField("lr-parameter-search", search, "搜索日志参数", "搜索参数名")}
    ${button("导出 .param", { id: "lr-export-params", look: "bare", icon: "download", disabled: !parameters.length })}`
  return card(
    { title: "日志参数", icon: "sliders", aside, className: "flush lr-records lr-parameters" },
    pagedTable(
      parameters.filter(({ name }) => name.toLowerCase().includes(wanted)),
      {
        name: "params",
        label: "日志参数",
        columns: [
          { title: "参数名", kind: "code" },
          { title: "最后记录值", kind: "number", width: "28%" },
          { title: "日志默认值", kind: "number", width: "28%" },
          { title: "变化次数", kind: "number", width: "16%" },
        ],
        page,
        size: ROWS_PER_PAGE,
        whenEmpty: "没有匹配参数",
        foot: "显示日志中每个参数最后记录的值；变化次数用于提示飞行期间的修改。这里只读查看，不写入已连接飞控。",
        // Only a missing default gets the text; a recorded default of 0 is still shown as 0.
        row: ({ name, value, defaultValue, changes }) => ({
          key: name,
          cells: [name, value, defaultValue ?? "未记录", changes],
        }),
      },
    ),
  )
}

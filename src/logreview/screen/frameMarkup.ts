// The parts of the log review that stand around every tab (the file, the status, the time range), and those that
// several tabs use.

import type { LogReviewState, OpenedLog, TimeRange } from "../../contracts/logReview"
import { formatDecimal3 } from "../../ui/charts/numbers"
import {
  button,
  card,
  emptyState,
  html,
  type Markup,
  notice,
  numberField,
  progress,
  textField,
} from "../../ui/kit"
import { plainSeconds } from "../engine/plainValues"
import { CANCELLED } from "./LogReviewController"

export const ROWS_PER_PAGE = 100

const MEBIBYTE = 1024 * 1024

export function fileLine({ fileName, size }: LogReviewState): Markup {
  const text = fileName
    ? `${fileName} · ${(size / MEBIBYTE).toFixed(2)} MiB`
    : "拖入 DataFlash .bin / .log 文件"
  return html`<p class="page-text lr-file"><span>${text}</span><small>文件仅在本机解析，不上传</small></p>`
}

export function fileActions({ status }: LogReviewState): Markup {
  return html`
    <input type="file" id="lr-file" accept=".bin,.log" hidden>
    ${button("打开日志", { icon: "folder", "data-lr": "open-log", "aria-label": "打开 DataFlash 日志" })}
    ${button("数据说明", { look: "bare", "data-lr": "field-guide" })}
    ${button("关闭日志", { look: "bare", "data-lr": "close", disabled: status === "empty" })}`
}

/** Work that runs takes the place of the notice, so that nothing moves. A refusal is told at once all the same. */
export function statusLine(state: LogReviewState, message: string, steadyFlight = false): Markup {
  const { status, fftBusy, error, importPlan } = state
  if (status === "loading" || fftBusy) {
    const label = fftBusy ? "FFT 计算" : "解析日志"
    const share = fftBusy ? state.fftProgress : state.progress
    const cancel = button("取消", { look: "bare", "data-lr": "cancel" })
    const refusal = message && html`<p class="lr-status" data-tone="warning">${message}</p>`
    return html`<div class="lr-status" role="status">${refusal}${progress(share * 100, { label, text: label, actions: cancel })}</div>`
  }
  const failure = message || (Object.values(CANCELLED).includes(error) ? "" : error)
  const text = message || error || (steadyFlight && importPlan?.notice) || ""
  return html`<p class="lr-status" role="status" data-tone="${failure ? "warning" : "plain"}">${text}</p>`
}

/** `drafts`: what is typed but not yet applied. `movable`: offer to narrow and move the range. */
export function rangeForm(
  log: OpenedLog,
  range: TimeRange,
  drafts: ReadonlyMap<string, string>,
  movable: boolean,
): Markup {
  const { duration } = log
  const field = (name: "start" | "end", label: string, limits: { min?: number; max: number }) => html`
    <label class="lr-time"><span>${label}</span>
      ${numberField({ name, id: `lr-${name}`, value: drafts.get(name) ?? plainSeconds(range[name]), required: true, ...limits })}
    </label>`
  const share = (time: number) => `${((100 * time) / Math.max(duration, 0.001)).toFixed(2)}%`
  const place = `left:${share(range.start)};right:calc(100% - ${share(range.end)})`
  const moves = html`
    ${button("缩小区间", { look: "bare", "data-lr": "zoom-in" })}
    ${button("←", { look: "bare", "data-lr": "pan-left", "aria-label": "区间前移" })}
    ${button("→", { look: "bare", "data-lr": "pan-right", "aria-label": "区间后移" })}`
  return html`
    <form class="card lr-range" id="lr-range">
      ${field("start", "起始时间 / s", { min: 0, max: plainSeconds(duration) })}
      ${field("end", "结束时间 / s", { max: plainSeconds(duration) || 0.001 })}
      <div class="lr-extent">
        <div class="lr-bar" aria-hidden="true"><span style="${place}"></span></div>
        <small>日志时长 ${formatDecimal3(duration)} s</small>
      </div>
      <button type="submit" class="button">应用时间区间</button>
      <div class="actions">
        ${button("完整时间", { look: "bare", "data-lr": "reset-range" })}
        ${movable && moves}
      </div>
    </form>`
}

export function noLog(state: LogReviewState): Markup {
  const open = button("打开一份飞行日志", { look: "primary", "data-lr": "open-log" })
  const loading = state.status === "loading"
  return card(
    { title: "飞行日志", icon: "chart", className: "lr-empty" },
    loading
      ? emptyState("正在解析日志", { icon: "chart", text: state.fileName })
      : emptyState("拖入 DataFlash .bin / .log 文件", {
          icon: "chart",
          text: "文件仅在本机解析，不上传",
          actions: open,
        }),
  )
}

/** What was lost on the way, and how the samples were read. */
export function renderDecodeWarnings({ skippedBytes, warnings }: OpenedLog): Markup {
  const lost = `${skippedBytes} 字节无法解码（损坏、未定义格式或截断）；下方仅展示成功解析的数据。`
  return html`
    ${skippedBytes > 0 && notice(lost, { tone: "warning" })}
    ${
      warnings.length > 0 &&
      html`<details class="lr-notes" data-fold="lr-warnings">
        <summary>采样数据说明 · ${warnings.length}</summary>
        ${warnings.map(warning => html`<p>${warning}</p>`)}
      </details>`
    }`
}

/** A control of a toolbar, with its name before it. */
export function captioned(caption: string, control: Markup, width = ""): Markup {
  return html`<label class="lr-field ${width}"><span>${caption}</span>${control}</label>`
}

export function searchField(id: string, value: string, label: string, placeholder: string): Markup {
  return textField({ id, type: "search", value, placeholder, "aria-label": label })
}

// The markup of the logs screen: the telemetry recording, the vehicle's logging settings, and its logs.
import type { OnboardLogEntry } from "../../contracts/services"
import type { TlogSnapshot } from "../../runtime/TlogRecorder"
import {
  button,
  type Column,
  type Content,
  card,
  chip,
  dataTable,
  dock,
  type Feedback,
  fieldRows,
  html,
  livePart,
  type Markup,
  pageHead,
  progress,
  switchBox,
  type TableRow,
} from "../../ui/kit"
import { isDownloading, type LogRecordingSnapshot } from "./LogRecordingController"
import { renderLoggingField } from "./loggingField"
import { formatLogSize } from "./loggingLabels"

export type LogsView = {
  readonly logs: LogRecordingSnapshot
  readonly tlog: TlogSnapshot
  /** Empty until one is chosen. Nothing in a browser, which has its own. */
  readonly folder: string | undefined
  readonly failure: string
}

const COLUMNS: readonly Column[] = [
  { title: "日志编号", kind: "code", width: "14%" },
  { title: "飞控文件名", width: "20%" },
  { title: "飞控记录时间" },
  { title: "大小", kind: "number", width: "16%" },
  { title: "操作", kind: "number", width: "14%" },
]

/** An earlier time comes from a vehicle that had no clock. */
const YEAR_2000_S = 946_684_800
const TIME_FORMAT = new Intl.DateTimeFormat("zh-CN", {
  dateStyle: "short",
  timeStyle: "medium",
  hourCycle: "h23",
})

export function logsPage(view: LogsView): Markup {
  const { logs } = view
  return html`
    ${pageHead("日志记录", "FLIGHT LOGGING", "", chip(logs.expert ? "专家模式" : "常用设置", "accent"))}
    ${tlogCard(view.tlog)}
    ${settingsCard(logs)}
    ${logsCard(view)}
    ${dock({
      reboot: logs.rebootRequired && "配置已更改，请重启飞控使相关记录选项生效。",
      blocked: logs.blocked,
      ...feedback(view),
    })}`
}

function tlogCard({ connected, active, busy, pending, frames, bytes, error, message }: TlogSnapshot): Markup {
  const disabled = busy || (!active && (!connected || pending))
  const status = error || (active ? `正在记录 · ${frames} 帧 · ${formatLogSize(bytes)}` : message)
  return card(
    {
      title: "地面站 tlog 记录",
      icon: "radio",
      className: "log-telemetry",
      attributes: { "data-row": "tlog" },
    },
    switchBox(active ? "开启" : "关闭", {
      id: "log-tlog",
      "aria-label": "地面站 tlog 记录",
      checked: active,
      disabled,
    }),
    html`<p data-tone="${error ? "trouble" : "plain"}">${status}</p>`,
    pending && button("重试保存 tlog", { id: "log-tlog-save", icon: "save", disabled: busy }),
  )
}

function settingsCard({ fields }: LogRecordingSnapshot): Markup {
  return card(
    { title: "记录设置", icon: "sliders", className: "log-settings", attributes: { "data-row": "settings" } },
    fields.length > 0
      ? fieldRows(fields.map(renderLoggingField))
      : html`<p class="hint">连接飞控并读取参数后显示可用记录设置。</p>`,
  )
}

function logsCard({ logs, folder }: LogsView): Markup {
  const disabled = logs.busy || logs.listing || logs.blocked !== ""
  const whenEmpty = logs.listing ? "正在读取飞控日志…" : logs.listed ? "日志列表为空。" : ""
  const erase = logs.status === "erasing" ? "正在擦除并复查…" : "擦除全部日志"
  const destination =
    folder === undefined
      ? html`<p>下载到浏览器默认下载目录</p>`
      : html`<p>下载目录：${folder || "首次下载时选择"}</p>${button("选择下载目录", { id: "log-folder", icon: "folder", disabled: logs.busy })}`
  return card(
    {
      title: "机载日志",
      icon: "list",
      className: "log-list flush",
      attributes: { "data-row": "logs" },
      aside: button(erase, { id: "log-erase", icon: "trash", disabled }),
    },
    html`
      <div class="log-destination">
        ${destination}
        <p class="hint">文件名：年-月-日-时-分-秒.bin（24 小时制）。优先使用日志 GPS 时间；无有效 GPS 时间时使用本机下载时间。</p>
      </div>`,
    logs.unsaved > 0 &&
      html`
        <div class="log-unsaved">
          <p data-tone="trouble">${logs.unsaved} 份日志尚未保存。</p>
          ${button("重试保存日志", { id: "log-save", icon: "save" })}
        </div>`,
    // Drawn by itself, ten times a second: the list may have hundreds of rows.
    livePart("log-download"),
    dataTable(
      "机载日志",
      COLUMNS,
      logs.logs.map(log => logRow(log, disabled, log.id === logs.downloadId)),
      whenEmpty,
    ),
  )
}

function logRow({ id, sizeBytes, timeUtc }: OnboardLogEntry, disabled: boolean, isChosen: boolean): TableRow {
  const time = timeUtc >= YEAR_2000_S ? TIME_FORMAT.format(timeUtc * 1000) : "未知"
  // The list also names numbers that are missing on the card, with no size.
  const download = button("下载", { "data-download": id, disabled: disabled || sizeBytes === 0 })
  return {
    key: String(id),
    cells: [id, "—", time, formatLogSize(sizeBytes), download],
    more: { "aria-selected": isChosen && "true" },
  }
}

export function downloadProgress({ status, progress: done, downloadId }: LogRecordingSnapshot): Content {
  if (!isDownloading(status) || !done) return undefined
  const { bytesReceived, totalBytes } = done
  const sizes = `${formatLogSize(bytesReceived)} / ${totalBytes > 0 ? formatLogSize(totalBytes) : "未知大小"}`
  const text =
    status === "decoding"
      ? "正在读取 GPS 时间…"
      : `${status === "verifying" ? "完整性校验 · " : "日志 "}${downloadId} · ${sizes}`
  return progress(totalBytes > 0 ? (bytesReceived / totalBytes) * 100 : 0, {
    label: "下载进度",
    text,
    actions: button("取消下载", { id: "log-cancel" }),
  })
}

/** A written setting shows itself in its control. */
function feedback({ logs: { error, message, busy }, failure }: LogsView): Feedback {
  const said = message.includes("已写入并回读确认") ? "" : message
  return { error: failure || error, [busy ? "progress" : "note"]: said }
}

// A spectrum needs samples that a vehicle logs only when it is told to. This card says which settings do that, and
// writes them to the connected vehicle for its next flight.
import "./loggingSettings.css"
import { errorText } from "../../../basics/errorText"
import type { SnapshotSource } from "../../../contracts/pages"
import { FFT_LOGGING_PARAMETERS } from "../../../metadata/features/logging"
import { button, type Column, card, dataTable, html, type Markup, type Tone } from "../../../ui/kit"

export type FftLogging = SnapshotSource<{ readonly fftLoggingBlocked: string }> & {
  readonly applyFftLoggingSettings: () => Promise<void>
  readonly onNewSession: (listener: () => void) => () => void
}

type Status = { readonly text: string; readonly tone: Tone }

const WRITING: Status = { text: "正在写入推荐设置…", tone: "pending" }
const WRITTEN: Status = { text: "5 项推荐设置已写入并回读确认。请重启飞控后重新采集日志。", tone: "accent" }
const COLUMNS: readonly Column[] = [
  { title: "参数", kind: "code" },
  { title: "推荐值", kind: "number" },
  { title: "说明" },
]

/** A vehicle lists and logs the notch's other parameters only while it is on. The second notch has the same label. */
const NOTCH_FIRST =
  "新飞控的谐波陷波默认关闭：飞行前请在“BASIC 调试”的“PID / 滤波”中启用 INS_HNTCH_ENABLE（不是名称相同的 INS_HNTC2_ENABLE）并重启，否则该日志得不到可写入的陷波建议。"

export function createLoggingSettingsCard(logging: FftLogging | undefined, redraw: () => void) {
  let status: Status | undefined
  // For good, like the card itself: what was written to one vehicle says nothing of the next.
  logging?.onNewSession(() => {
    if (status === WRITING) return
    status = undefined
    redraw()
  })
  const blocked = () => logging?.getSnapshot().fftLoggingBlocked ?? "请在完整 Configurator 中连接飞控后写入。"
  return {
    draw: () => renderLoggingSettingsCard(status, blocked()),

    /** A log that is being downloaded meanwhile doesn't draw the review anew. */
    subscribe(listener: () => void): () => void {
      let told = blocked()
      const tellChange = () => {
        if (told !== blocked()) listener()
        told = blocked()
      }
      return logging?.subscribe(tellChange) ?? (() => {})
    },

    async write(): Promise<void> {
      if (status === WRITING || !logging) return
      status = WRITING
      redraw()
      status = await logging.applyFftLoggingSettings().then(
        () => WRITTEN,
        (failure): Status => ({ text: errorText(failure, "写入失败。"), tone: "trouble" }),
      )
      redraw()
    },
  }
}

function renderLoggingSettingsCard(status: Status | undefined, blocked: string): Markup {
  const isWriting = status === WRITING
  const rows = FFT_LOGGING_PARAMETERS.map(({ id, value, description }) => ({
    key: id,
    cells: [id, value, description],
  }))
  return card(
    {
      title: "推荐的滤波分析设置",
      icon: "sliders",
      className: "lr-logging flush",
      attributes: { id: "lr-logging" },
      aside: button(isWriting ? "正在写入…" : "一键写入", {
        id: "lr-logging-write",
        disabled: isWriting || blocked !== "",
      }),
    },
    html`<p class="hint">采集用于滤波 FFT 分析的飞行日志前，建议将飞控设置为以下参数。写入后请重启飞控，再重新采集日志；已有日志不受影响。</p>`,
    html`<p class="hint">${NOTCH_FIRST}</p>`,
    dataTable("推荐的滤波分析设置", COLUMNS, rows),
    html`<p role="status" data-tone="${status?.tone ?? "plain"}">${status?.text ?? (blocked || "逐项写入并回读确认；失败或断链停止后续项目。")}</p>`,
  )
}

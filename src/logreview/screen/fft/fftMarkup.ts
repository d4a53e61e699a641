// The cards of the FFT tab: what to analyse, the spectrum, and the map over time.
import { ARDUPILOT_WEB_TOOLS } from "../../../basics/outsideAddresses"
import type { LogReviewState, OpenedLog, SpectrumReply } from "../../../contracts/logReview"
import type { FilterStage, SensorSummary } from "../../../contracts/spectrum"
import { formatDecimal3 } from "../../../ui/charts/numbers"
import { paletteColor } from "../../../ui/charts/palette"
import {
  button,
  card,
  checkBox,
  emptyState,
  externalLink,
  html,
  type Markup,
  notice,
  selectField,
  textField,
} from "../../../ui/kit"
import { captioned, renderDecodeWarnings } from "../frameMarkup"
import { AXES, type FftSettings, WINDOWS } from "./fftSettings"

const FILTER_REVIEW = `${ARDUPILOT_WEB_TOOLS}/FilterReview/`
const SCALES = [
  { value: "linear", label: "Linear Density" },
  { value: "db", label: "dB" },
]
const FREQUENCY_SCALES = [
  { value: "linear", label: "Linear" },
  { value: "log", label: "Log" },
]
const STAGES: readonly (readonly [stage: FilterStage, label: string])[] = [
  ["pre", "滤波前 · 实线"],
  ["post", "滤波后 · 虚线"],
]

export function fftPage(state: LogReviewState, log: OpenedLog, settings: FftSettings): Markup {
  const { fft } = state
  return html`
    ${renderDecodeWarnings(log)}
    ${sourceCard(state, log, settings)}
    ${spectrumCard(log, fft, settings)}
    ${heatmapCard(log, fft, settings)}`
}

function sourceCard(state: LogReviewState, log: OpenedLog, settings: FftSettings): Markup {
  const link = externalLink("官方工具说明 ↗", FILTER_REVIEW)
  const head = { title: "采样与分析", icon: "gyro", aside: link } as const
  if (!log.sensors.length)
    return card(
      head,
      emptyState("没有可用于 FFT 的采样", {
        icon: "activity",
        text: "需要完整 ISBH/ISBD Batch Sampler 数据或带 SampleUS 的 GYR/ACC 原始采样。普通 IMU 低频记录不会冒充高频采样。",
      }),
    )
  const chosen = log.sensors.find(({ id }) => id === settings.sensor)
  const ready = state.status === "ready" && !state.fftBusy && chosen !== undefined
  return card(
    head,
    html`
      <div class="lr-toolbar">
        ${captioned(
          "数据来源",
          selectField(
            log.sensors.map(({ id, label }) => ({ value: id, label })),
            { id: "lr-sensor", value: settings.sensor, "aria-label": "数据来源" },
          ),
          "wide",
        )}
        ${captioned(
          "FFT 窗长",
          selectField(
            WINDOWS.map(value => ({ value, label: String(value) })),
            { id: "lr-window", value: settings.window, "aria-label": "FFT 窗长" },
          ),
        )}
        ${button("计算频谱", { look: "primary", "data-fft": "compute", disabled: !ready })}
        <p class="lr-hint"><span>Hann 窗 · 50% 重叠 · 使用上方时间区间</span><span>${chosen && streamInfo(chosen)}</span></p>
      </div>`,
  )
}

function spectrumCard(log: OpenedLog, fft: SpectrumReply | undefined, settings: FftSettings): Markup {
  const exports = html`
    ${button("导出频谱 CSV", { look: "bare", icon: "download", "data-fft": "export-spectrum", disabled: !fft })}
    ${button("导出图像 PNG", { look: "bare", icon: "picture", "data-fft": "image", disabled: !fft })}`
  return card(
    { title: "频谱", icon: "activity", aside: exports, className: "flush lr-chart" },
    html`
      <div class="lr-toolbar">
        ${AXES.map((axis, index) =>
          checkBox(axis.toUpperCase(), {
            "data-lr-axis": axis,
            checked: settings.axes.has(axis),
            style: `--accent:${paletteColor(index)};--on-accent:#000`,
          }),
        )}
        <i class="lr-divider"></i>
        ${stageBoxes(fft, settings)}
        ${checkBox("叠加机载 FFT", {
          id: "lr-onboard-fft",
          checked: settings.onboardOverlay,
          disabled: !log.onboardFft.length,
        })}
        <div class="lr-end">
          ${captioned("幅值显示", selectField(SCALES, { id: "lr-scale", value: settings.scale, "aria-label": "幅值显示" }))}
          ${captioned(
            "频率轴",
            selectField(FREQUENCY_SCALES, {
              id: "lr-frequency-scale",
              value: settings.logFrequency ? "log" : "linear",
              "aria-label": "频率轴",
            }),
          )}
          ${captioned("最低 Hz", frequencyField("lr-freq-min", settings.minFrequency))}
          ${captioned("最高 Hz", frequencyField("lr-freq-max", settings.maxFrequency))}
        </div>
      </div>
      ${spectrumArea(log, fft)}
      <div class="lr-chart-foot">
        <p id="lr-fft-legend" data-island></p>
        <p>${comparisonNote(log, fft)}</p>
      </div>`,
  )
}

function stageBoxes(fft: SpectrumReply | undefined, settings: FftSettings): readonly Markup[] {
  const measured = new Set([fft?.sensor.stage, fft?.comparison?.sensor.stage])
  return STAGES.map(([stage, label]) =>
    checkBox(label, {
      "data-lr-stage": stage,
      checked: settings.stages.has(stage),
      disabled: !measured.has(stage),
    }),
  )
}

function spectrumArea(log: OpenedLog, fft: SpectrumReply | undefined): Markup {
  if (!fft && !log.onboardFft.length)
    return emptyState("尚无计算结果", { icon: "activity", text: "选择采样来源与时间区间，然后计算频谱。" })
  const [rate, resolution] = [fft?.rate ?? 0, fft?.resolution ?? 0].map(formatDecimal3)
  const unit = fft?.sensor.unit ?? ""
  const facts = fft
    ? `${fft.windows} 个有效窗口 · 采样率 ${rate} Hz · 分辨率 ${resolution} Hz · ${fft.sensor.label}`
    : "暂无采样频谱；打开机载 FFT 开关可查看记录的峰值频率范围，幅值未记录。"
  const explanation = `Linear Density = √PSD，单位 ${unit}/√Hz；dB = 10 log₁₀(PSD / 1 (${unit})²/Hz)。缺失窗口不补零，不跨批次拼接；下方提供稳健窗口噪声识别与参数建议。`
  return html`
    <p class="lr-facts">${facts}</p>
    ${fft?.warnings.map(warning => notice(warning, { tone: "warning" }))}
    <canvas id="lr-fft-canvas" data-island data-height="360" role="img" aria-label="频谱"></canvas>
    <p class="lr-read-out" id="lr-fft-hover" data-island></p>
    ${fft && html`<p class="lr-explanation">${explanation}</p>`}`
}

function heatmapCard(log: OpenedLog, fft: SpectrumReply | undefined, settings: FftSettings): Markup {
  const zoom = html`
    ${button("放大", { look: "bare", "data-fft": "heat-zoom-in" })}
    ${button("缩小", { look: "bare", "data-fft": "heat-zoom-out" })}
    ${button("自动缩放", { look: "bare", "data-fft": "heat-auto" })}`
  const axes = AXES.map(axis => ({ value: axis, label: axis.toUpperCase() }))
  return card(
    { title: "时频图", icon: "overview", aside: zoom, className: "flush lr-chart" },
    html`
      <div class="lr-toolbar">
        ${captioned("色阶", selectField(SCALES, { id: "lr-heat-scale", value: settings.heatScale, "aria-label": "色阶" }))}
        ${captioned("显示轴", selectField(axes, { id: "lr-heat-axis", value: settings.heatAxis, "aria-label": "显示轴" }))}
      </div>
      ${heatmapArea(log, fft, settings)}`,
  )
}

function heatmapArea(log: OpenedLog, fft: SpectrumReply | undefined, settings: FftSettings): Markup {
  if (!fft && !log.onboardFft.length)
    return emptyState("尚无时频图", { icon: "overview", text: "计算后按采样窗口展示频率随时间的变化。" })
  const map = (id: string, label: string, hidden: boolean) => html`
    <div id="${id}-box"${hidden && html` hidden`}>
      <p class="lr-facts">${label}</p>
      <canvas id="${id}" data-island data-height="420" role="img" aria-label="${label}"></canvas>
    </div>`
  if (!fft) return map("lr-heat-canvas", "暂无采样时频底图；可叠加机载 FFT 频率轨迹。", false)
  const label = (sensor: SensorSummary) => `${sensor.label} · 实测采样 · 共用色阶`
  const hidden = (sensor: SensorSummary) => !settings.stages.has(sensor.stage)
  const other = fft.comparison?.sensor
  return html`
    ${map("lr-heat-canvas", label(fft.sensor), hidden(fft.sensor))}
    ${other && map("lr-heat-comparison", label(other), hidden(other))}`
}

function comparisonNote({ onboardFft }: OpenedLog, fft: SpectrumReply | undefined): string {
  const onboard = onboardFft.length
    ? "机载 FFT：时频图为峰值轨迹；频谱图为当前区间频率范围与中位标记，悬停标记查看频率。记录未标明关联 IMU，按日志原样叠加。"
    : "日志未记录有效 FTN1 / FTN2 / FTN3 峰值频率。"
  if (!fft || fft.comparison) return onboard
  const reason = fft.comparisonWarning || "未找到同一传感器、同一采样来源的另一滤波阶段；仅展示已记录数据。"
  return `${onboard} ${reason}`
}

function streamInfo({ samples, batches, rates, start, end, unit }: SensorSummary): string {
  const [slowest, fastest] = [Math.min(...rates), Math.max(...rates)]
  const rate = slowest === fastest ? String(slowest) : `${slowest}–${fastest}`
  const span = `${formatDecimal3(start)}–${formatDecimal3(end)} s`
  return `${samples.toLocaleString()} 个样本 · ${batches} 段连续数据 · ${rate} Hz · ${span} · ${unit}`
}

function frequencyField(id: string, value: number): Markup {
  const label = id === "lr-freq-min" ? "最低 Hz" : "最高 Hz"
  return textField({ id, inputmode: "decimal", value, "aria-label": label })
}

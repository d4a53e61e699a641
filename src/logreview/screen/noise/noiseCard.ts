// The card below the spectra: the motors' noise, what the filters would leave of it, and the values for them.
import "../analysis/analysis.css"
import type {
  IdentifiedNoise,
  NoiseAnalysis,
  NotchCapacity,
  PostFilterPrediction,
} from "../../../contracts/spectrum"
import { unitSymbol } from "../../../metadata/unitSymbols"
import {
  button,
  type Content,
  card,
  html,
  type Markup,
  notice,
  reading,
  type Tone,
  textField,
} from "../../../ui/kit"
import { PROCESSOR_CLASSES } from "../../engine/filters/notchCapacity"
import {
  analysisTable,
  type Cell,
  choiceField,
  codeColumn,
  legend,
  note,
  numberColumns,
} from "../analysis/pieces"
import { captioned } from "../frameMarkup"
import { NOISE_CURVES } from "./editedNoise"
import { type CheckedRecommendation, lowpassWarning } from "./noiseRules"

/** What the connected vehicle allows, or how the last write went. */
export type WriteState = { readonly ready: boolean; readonly text: string; readonly tone: Tone }

export type NoiseCardData = {
  /** With the curves of the last values that passed their checks. */
  readonly noise: NoiseAnalysis | undefined
  readonly recommendations: readonly CheckedRecommendation[]
  /** As typed. */
  readonly edits: ReadonlyMap<string, string>
  readonly mcu: string
  readonly sources: string
  /** The number of sources is no longer the one that the analysis had. */
  readonly outdated: boolean
  /** Why the last action was refused. */
  readonly refusal: string
  /** Missing where the application cannot write at all. */
  readonly write: WriteState | undefined
}

const MCU_CHOICES = [
  { value: "", label: "自动识别" },
  ...PROCESSOR_CLASSES.map(value => ({ value, label: `确认 MCU 为 STM32${value}` })),
]
const COMPOSITE_NAMES = { 1: "Single", 2: "Double", 3: "Triple" }

export function renderNoiseCard(data: NoiseCardData): Markup {
  const { noise, write, refusal } = data
  const exportable = noise?.usable === true && noise.exportable
  const hasFile = exportable && !data.outdated && !data.recommendations.some(({ error }) => error)
  const aside = html`
    ${button("导出分析 JSON", { look: "bare", icon: "download", id: "noise-json", disabled: !noise })}
    ${button("导出建议 .param", { look: "bare", icon: "download", id: "noise-param", disabled: !hasFile })}
    ${write && button("确认写入飞控", { look: "accent", id: "noise-write", disabled: !exportable || !write.ready })}`
  return card(
    {
      title: "噪声识别与滤波建议",
      icon: "sliders",
      aside,
      className: "flush lr-chart lr-noise",
      attributes: { id: "lr-noise" },
    },
    optionRow(data),
    noise?.usable && [
      peakSection(noise),
      predictionSection(noise),
      capacitySection(noise),
      recommendationSection(data),
    ],
    // A write that broke off is told by the line below.
    refusal &&
      refusal !== write?.text &&
      html`<div class="lr-refusal" id="lr-noise-refusal">${notice(refusal, { tone: "warning" })}</div>`,
    Boolean(noise?.warnings.length) &&
      html`<div class="lr-cautions">${noise?.warnings.map(text => html`<p>${text}</p>`)}</div>`,
    write &&
      html`<div class="lr-write-status" id="lr-noise-status" data-tone="${write.tone}">${notice(write.text, { tone: write.tone })}</div>`,
  )
}

function formatNoiseNumber(value: number | undefined): string {
  return Number.isFinite(value) ? String(Number(value?.toFixed(2))) : "待确认"
}

function optionRow({ noise, mcu, sources }: NoiseCardData): Markup {
  const sourceField = textField({
    id: "lr-noise-sources",
    inputmode: "numeric",
    placeholder: "自动",
    value: sources,
  })
  return html`
    <div class="lr-toolbar">
      ${choiceField("主控确认", "lr-noise-mcu", MCU_CHOICES, mcu, "medium")}
      ${captioned("Multi-Source 源数量", sourceField)}
      ${button("重新计算建议", { id: "noise-recompute", disabled: !noise })}
      <p class="lr-reason">${noise?.reason ?? "计算滤波前陀螺仪频谱后自动识别。建议使用 1024 点窗长；文件名不会参与识别。"}</p>
    </div>`
}

function peakSection(noise: IdentifiedNoise): Markup {
  const { frequency, start, end } = noise.fundamental
  const number = formatNoiseNumber
  const harmonics = noise.evidence.map(({ harmonic, peak, residualRatio, enabled, reason }) => [
    `${harmonic} 次`,
    number(peak),
    `${number(100 * residualRatio)}%`,
    `${enabled ? "启用" : "不启用"} · ${reason}`,
  ])
  return html`
    <section data-row="peak">
      <div class="readings">
        ${reading("基础峰", number(frequency), { unit: " Hz" })}
        ${reading("峰边界", `${number(start)}–${number(end)}`, { unit: " Hz" })}
        ${reading("推荐 BW", `${number(noise.bandwidth)} ± ${number(noise.bandwidthUncertainty)}`, { unit: " Hz" })}
        ${reading("有效窗口覆盖", number(100 * noise.coverage), { unit: "%" })}
      </div>
      ${note(`实测峰宽（扣除窗展宽）${number(noise.measuredWidth)} Hz；BW 经十份参考日志标注校正，误差范围为经验估计，不是统计置信区间。`)}
      ${analysisTable("谐波", ["谐波", ...numberColumns("匹配峰 Hz", "预计剩余能量 / 基础峰"), "建议"], harmonics)}
    </section>`
}

function predictionSection({ prediction }: IdentifiedNoise): Markup {
  return html`
    <section data-row="prediction">
      <h3>Estimated post-filter · 预计滤波后${button("导出 PNG", { look: "bare", icon: "picture", id: "noise-image" })}</h3>
      ${legend(
        NOISE_CURVES.map(([, label]) => label),
        "虚线：基础峰",
      )}
      ${note(modelStatus(prediction))}
      <canvas id="lr-noise-canvas" data-island data-height="300" role="img" aria-label="预计滤波后"></canvas>
    </section>`
}

function modelStatus({ available, windows, totalWindows, sources, warnings }: PostFilterPrediction): string {
  if (!available) return warnings.join("；") || "完整模型暂不可用"
  return `完整模型：${windows}/${totalWindows} 个频谱评估窗口；${sources.join("；")}`
}

function capacitySection({ capacity, harmonics }: IdentifiedNoise): Markup {
  const { board, mcu, identitySource } = capacity
  const [limit, sources, imus, other] = [capacity.limit, capacity.sources, capacity.imus, capacity.other].map(
    formatNoiseNumber,
  )
  return html`
    <section data-row="capacity">
      <h3>陷波数量与主控余量</h3>
      ${note(`${board ?? "未识别板卡"} · ${mcu ?? "未知 MCU"} · ${identitySource} · 官方基线硬上限 ${limit}。${sources} 个源 × ${harmonics.length} 个谐波 × ${imus} 个 IMU；第二组占用 ${other}。`)}
      ${analysisTable("陷波数量", ["组合", ...numberColumns("总数量", "硬上限剩余"), "建议"], capacityRows(capacity))}
      ${note("固定建议：Multi-Source、Update at loop rate。实际支持条件及需要确认的项目见下方说明。")}
    </section>`
}

function capacityRows({ counts, selected, limit = Number.NaN }: NotchCapacity): readonly (readonly Cell[])[] {
  return counts.map(({ composite, count = Number.NaN }) => [
    COMPOSITE_NAMES[composite],
    formatNoiseNumber(count),
    formatNoiseNumber(limit - count),
    composite === selected ? "推荐" : count > limit ? "超限" : "—",
  ])
}

function recommendationSection({ recommendations, edits }: NoiseCardData): Content {
  const rows = recommendations.map(({ id, value, reason, meta, error }) => {
    return [
      id,
      html`<span class="lr-value"><span class="hint">${unitSymbol(meta.unit)}</span>${textField({ inputmode: "decimal", "data-noise-param": id, "aria-label": `${id} 建议值`, value: edits.get(id) ?? value })}</span>`,
      meta.range || "位掩码",
      error ? html`<span class="lr-problem">${error}</span>` : reason,
    ]
  })
  // The file can be written to a vehicle elsewhere, without the question that a write from here asks.
  const warning = lowpassWarning(
    recommendations.map(({ id, value }) => ({ id, value: Number(edits.get(id) ?? value) })),
  )
  return html`
    <section data-row="recommendations">
      ${warning && html`<div class="lr-refusal">${notice(warning, { tone: "warning" })}</div>`}
      ${analysisTable("滤波建议", [codeColumn("参数"), ...numberColumns("建议值"), { title: "范围", width: "110px" }, "依据"], rows)}
      ${note("编辑后可导出或连接飞控确认写入；跟踪模式、启用状态与转速来源不在本次写入范围。")}
    </section>`
}

// The pages of the PID tab that show one result.
import type { AnalysisCurve } from "../../../../contracts/logAnalyses"
import type {
  AmplitudeBin,
  LoopAnalysis,
  PidToolboxResult,
  StepResponse,
  StickStatistics,
} from "../../../../contracts/pidAnalysis"
import type { ModelledFilterResponse } from "../../../../contracts/spectrum"
import { shortestValueText } from "../../../../parameters/values"
import type { ChartTrace } from "../../../../ui/charts/LineChart"
import type { Content } from "../../../../ui/kit"
import type { AnalysisSheet } from "../AnalysisSheet"
import { analysisTable, codeColumn, formatNumber, note, numberColumns, pointsOf } from "../pieces"
import {
  binBounds,
  densityLabel,
  densityPoints,
  distributionChart,
  frequencyAxes,
  frequencyResponse,
  STEP_AXES,
  statisticsCard,
  tableCard,
} from "./pidCharts"
import { HEATMAP_HEIGHT, renderPidHeatmap } from "./pidHeatmap"
import type { PidState } from "./pidSettings"

/**
 * What each page gets. `toolbox` stands beside `loop` because a page is drawn only from a result
 * that has one, so the pages need not test for it.
 */
export type PageData = {
  readonly state: PidState
  readonly loop: LoopAnalysis
  readonly toolbox: PidToolboxResult
  readonly sheet: AnalysisSheet
}

const BOUND_DASH = [4, 4]
/**
 * Only those that occur in the model's own frequencies get a row; see `modelledDelay`.
 */
const TABLED_FREQUENCIES_HZ = [1, 10, 20, 30, 50, 100]

/**
 * The three parts are independent: a missing estimate gives a note, a missing measured step gives
 * nothing, and the frequency response brings its own note when it has no windows.
 */
export function responsePage(data: PageData): Content {
  const { loop, toolbox, sheet } = data
  return [
    toolbox.step?.count
      ? estimatedStep(data, toolbox.step)
      : note("尚无可辨识的阶跃响应。需要单位一致、连续且有足够目标变化的控制环数据。"),
    loop.steps.length > 0 &&
      sheet.chart("孤立目标阶跃 · 实测对照", [{ label: "实测", points: loop.steps }], STEP_AXES),
    sheet.card("闭环频率响应", frequencyResponse(sheet, toolbox.response, "目标 → 实际")),
  ]
}

function estimatedStep({ state, toolbox, sheet }: PageData, step: StepResponse): Content {
  const { steady, peak, overshoot, peakMs, riseMs, settlingMs } = step.metrics
  // Hidden segments become an empty list, so the other traces are built the same way either way.
  const segments = state.showSegments ? step.segments : []
  // The mean and the ideal line come after the segments, of which there may be many. The ideal
  // line needs just two points, a constant 1 from 0 to 0.5 s, the full width of `STEP_AXES`.
  const traces: readonly ChartTrace[] = [
    ...segments.map((points, index) => ({ label: `片段 ${index + 1}`, points })),
    { label: "P10", points: step.low, dash: BOUND_DASH },
    { label: "P90", points: step.high, dash: BOUND_DASH },
    { label: "平均", points: step.mean },
    { label: "理想响应", points: [0, 0.5].map(time => [time, 1]), dash: [3, 3] },
  ]
  return [
    statisticsCard(sheet, [
      ["目标", toolbox.unit, toolbox.input],
      ["实际", toolbox.unit, toolbox.actual],
    ]),
    tableCard(
      sheet,
      numberColumns("稳态增益", "峰值", "超调 %", "峰值时间 ms", "10–90%上升 ms", "±5%整定 ms"),
      [[steady, peak, overshoot, peakMs, riseMs, settlingMs]],
    ),
    sheet.chart("估计阶跃响应", traces, STEP_AXES),
  ]
}

/**
 * Relies on the order of `loop.curves`: target and actual first, then the components.
 */
export function timePage({ loop, toolbox, sheet }: PageData): Content {
  const alone = (title: string, curve: AnalysisCurve) => sheet.chart(title, [curve], { yLabel: curve.unit })
  const tracked = loop.curves.slice(0, 2)
  // Target and actual share a chart only if their units are compatible; otherwise one axis would
  // suggest a comparison that does not hold, so each gets its own.
  return [
    toolbox.unitsCompatible
      ? sheet.chart("目标与实际", tracked, { yLabel: toolbox.unit })
      : tracked.map(curve => alone(curve.id, curve)),
    loop.curves.slice(2).map(curve => alone(`${curve.id} 分量`, curve)),
  ]
}

/**
 * Shows the error as a whole, then split by how large the target was. The charts and the table
 * read the same amplitude bins.
 */
export function errorPage({ toolbox, sheet }: PageData): Content {
  const { error, amplitude, unit, settings } = toolbox
  // Shared by both amplitude charts, and ends at the largest target that the settings of this
  // result allow.
  const overAmplitude = { xLabel: `|目标| / ${unit}`, bounds: { start: 0, end: settings.maxInput } }
  // A bin is drawn at its middle: 100 to 200 stands at 150. A bin without a value becomes NaN and
  // keeps its place, where a 0 would read as a perfect result.
  const trace = (label: string, read: (bin: AmplitudeBin) => number | undefined): ChartTrace => ({
    label,
    points: amplitude.map(bin => [(bin.low + bin.high) / 2, read(bin) ?? Number.NaN]),
  })
  return [
    statisticsCard(sheet, [["跟踪误差", unit, error]]),
    distributionChart(sheet, "误差概率分布", error, unit),
    sheet.chart("误差随目标幅值变化", [trace("RMS", bin => bin.rms), trace("MAE", bin => bin.mae)], {
      ...overAmplitude,
      yLabel: unit,
    }),
    tableCard(
      sheet,
      [
        `目标幅值区间 / ${unit}`,
        ...numberColumns("样本", `RMS / ${unit}`, `MAE / ${unit}`, `标准差 / ${unit}`),
      ],
      amplitude.map(({ low, high, count, rms, mae, std }) => [
        `${formatNumber(low)}–${formatNumber(high)}`,
        count,
        rms,
        mae,
        std,
      ]),
    ),
    sheet.chart("跟踪延迟随目标幅值变化", [trace("相关峰延迟", bin => bin.latency?.ms)], {
      ...overAmplitude,
      yLabel: "ms",
    }),
  ]
}

/**
 * Component spectra come with both scales already computed, so the scale only selects an array.
 * The toolbox spectrum holds raw densities, which are converted on drawing.
 */
export function spectrumPage({ state: { scale }, loop, toolbox, sheet }: PageData): Content {
  const components = loop.spectra.map(({ id, unit, frequency, db, density }) =>
    sheet.chart(
      `${id} · 分量频谱`,
      [{ id, points: pointsOf(frequency, scale === "db" ? db : density) }],
      frequencyAxes(densityLabel(scale, unit), loop.sampleRate / 2),
    ),
  )
  const { spectrum, throttleSource = "未提供" } = toolbox
  // The components do not depend on the toolbox spectrum and are shown even when that has no
  // windows.
  if (!spectrum?.windows) return [components, note("所选信号的连续样本不足当前窗长。")]
  const { id, unit, rate, windows } = spectrum
  // The callback keeps the spectrum and the scale of this call; a change of scale reaches the
  // picture through a new page.
  const extraHeatCard = (title: string, kind: "time" | "throttle") =>
    sheet.picture(title, HEATMAP_HEIGHT, canvas => renderPidHeatmap(canvas, spectrum, kind, scale))
  return [
    components,
    note(
      `${id} · ${formatNumber(rate)} Hz · ${windows} 个 Hann 窗 · 油门来源 ${throttleSource}。时间格按功率平均，采样缺口留空，油门按每窗中点分箱。`,
    ),
    sheet.chart(
      `${id} · 平均频谱`,
      [{ id, points: densityPoints(spectrum, scale) }],
      frequencyAxes(densityLabel(scale, unit), rate / 2),
    ),
    extraHeatCard("时间 × 频率", "time"),
    extraHeatCard("油门 × 频率", "throttle"),
  ]
}

/**
 * Puts the delay modelled from parameters above the one measured between two signals. Either can
 * be missing without affecting the other.
 */
export function delayPage({ state, toolbox, sheet }: PageData): Content {
  const { filterModel, filter, filterDiagnostics } = toolbox
  return [
    filterModel?.available
      ? modelledDelay(sheet, filterModel)
      : state.settings.filterAxis &&
        note(`参数模型暂不可用：${filterModel?.warnings.join("；") || "缺少模型数据"}`),
    filter
      ? [
          note(
            `${filter.input} → ${filter.output} · 对齐 ${filter.aligned} 样本 · ${formatNumber(filter.rate)} Hz`,
          ),
          frequencyResponse(sheet, filter.response, "滤波前 → 后"),
        ]
      : filterDiagnostics.map(note),
  ]
}

/**
 * All arrays of the model are read by the index of `frequency`, so they must run parallel to it.
 */
function modelledDelay(sheet: AnalysisSheet, model: ModelledFilterResponse): Content {
  const { frequency, phase, delay, groupDelay } = model
  const trace = (label: string, values: Float64Array, dash: readonly number[] = []) => ({
    label,
    dash,
    points: pointsOf(frequency, values),
  })
  // Both limits have the same dash and accompany the mean; gain and group delay are drawn without
  // them.
  const bounds = (min: Float64Array, max: Float64Array) => [
    trace("区间最小", min, BOUND_DASH),
    trace("区间最大", max, BOUND_DASH),
  ]
  const chart = (name: string, unit: string, ...traces: readonly ChartTrace[]) =>
    sheet.chart(`参数模型 · ${name}`, traces, frequencyAxes(unit, frequency.at(-1)))
  // Looks the frequencies up with a small tolerance, since computed ones may be off by rounding,
  // and does not interpolate. On a grid of 3 Hz steps from 0, only 30 of the listed frequencies
  // gets a row.
  const rows = TABLED_FREQUENCIES_HZ.flatMap(hertz => {
    const index = frequency.findIndex(each => Math.abs(each - hertz) <= 0.001)
    return index < 0 ? [] : [[hertz, phase[index], delay[index], groupDelay[index]]]
  })
  const title = "模型使用的日志参数"
  // The values are formatted as short text here, while the rows above stay numbers for the table
  // to format.
  const parameters = model.parameters.map(({ name, value }) => [name, shortestValueText(value)])
  return [
    model.warnings.map(note),
    tableCard(sheet, numberColumns("频率 / Hz", "相位 / °", "相位延迟 / ms", "群延迟 / ms"), rows),
    chart("增益", "dB", trace("平均增益", model.gain)),
    chart("展开相位", "°", trace("均值", phase), ...bounds(model.phaseMin, model.phaseMax)),
    chart("相位延迟", "ms", trace("均值", delay), ...bounds(model.delayMin, model.delayMax)),
    chart("群延迟", "ms", trace("均值", groupDelay)),
    sheet.card(title, analysisTable(title, [codeColumn("参数"), ...numberColumns("记录值")], parameters)),
  ]
}

/**
 * Goes from the stick to the target and the response, then to the channels, and ends with the
 * logged parameters.
 */
export function statsPage({ toolbox, sheet }: PageData): Content {
  const { stick, input, actual, unit, channels, loggedParameters } = toolbox
  const parameters = loggedParameters.map(({ name, value, changes }) => [
    name,
    shortestValueText(value),
    changes,
  ])
  return [
    stick && stickCharts(sheet, stick, unit),
    distributionChart(sheet, "目标输入分布", input, unit),
    distributionChart(sheet, "实际响应分布", actual, unit),
    sheet.card("RC 输入 / 输出 / ESC 统计", [
      note("按日志实例与原始单位区分。RCOU 可能包含舵机，不自动当作电机；未知量程不计算饱和百分比。"),
      statisticsCard(
        sheet,
        channels.map(channel => [channel.id, channel.unit, channel]),
      ),
    ]),
    channels.map(channel =>
      sheet.card(channel.id, [
        distributionChart(sheet, `${channel.id} 分布`, channel, channel.unit),
        sheet.chart(`${channel.id} 时域`, [channel], { yLabel: channel.unit }),
      ]),
    ),
    sheet.card(
      "日志控制参数",
      analysisTable("日志控制参数", [codeColumn("参数"), ...numberColumns("记录值", "变化次数")], parameters),
    ),
  ]
}

/**
 * `yLabel` is the unit of the loop, whereas `unit` here is that of the stick input on the
 * horizontal axis.
 */
function stickCharts(sheet: AnalysisSheet, { id, unit, bins }: StickStatistics, yLabel: string): Content {
  const axes = { yLabel, xLabel: `${id} / ${unit}`, bounds: binBounds(bins) }
  // A bin that has no mean for the key gives NaN and not 0, which would look like a measured
  // value.
  const trace = (label: string, key: "target" | "actual" | "error"): ChartTrace => ({
    label,
    points: bins.map(bin => [bin.x, bin[key] ?? Number.NaN]),
  })
  return [
    sheet.chart("实测输入 → 目标 / 实际", [trace("目标均值", "target"), trace("实际均值", "actual")], axes),
    sheet.chart("实测输入 → 平均绝对误差", [trace("MAE", "error")], axes),
    note(
      "此曲线来自当前飞行样本分箱，不是 Betaflight rates/expo 参数模型；飞行模式和控制器限幅都会影响映射。",
    ),
  ]
}

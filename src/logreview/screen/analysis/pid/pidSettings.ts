// What the user has chosen on the PID tab, and the controls for it. Values: every change makes a new one.
import type { NumericField, TimeRange } from "../../../../contracts/logReview"
import type { PidAnalysis, PidToolboxOptions, PidToolboxResult } from "../../../../contracts/pidAnalysis"
import type { AmplitudeScale } from "../../../../contracts/spectrum"
import { parseValueText } from "../../../../parameters/values"
import { type Choice, type Content, checkBox, html, type Markup, textField } from "../../../../ui/kit"
import { captioned } from "../../frameMarkup"
import { choiceField, labelled } from "../pieces"

/** A change of any of these needs a new analysis. */
export type PidToolboxSettings = Required<Omit<PidToolboxOptions, "modelAnalysis" | "channelStatistics">>

/**
 * The single list of pages: the keys make up `PidPage`, so a page added here extends the type too.
 */
export const PID_TOOLBOX_PAGES = {
  response: "阶跃响应",
  time: "时域 / 分量",
  error: "误差分析",
  spectrum: "频谱 / 时频",
  delay: "滤波延迟",
  stats: "输入 / 输出统计",
  compare: "对比",
} as const

export type PidPage = keyof typeof PID_TOOLBOX_PAGES
/**
 * Holds the whole result and not a reference to a log, which lets the comparison page work from
 * the entry alone.
 */
export type PidComparisonEntry = {
  readonly file: string
  readonly range: TimeRange
  readonly result: PidAnalysis
}

/**
 * `settings` holds what goes by name through `withSetting`; the other choices have fields of their
 * own.
 */
export type PidState = {
  /** Empty leaves the choice to the analysis. */
  readonly source: string
  readonly windowSize: number
  readonly settings: PidToolboxSettings
  readonly scale: AmplitudeScale
  readonly page: PidPage
  readonly showSegments: boolean
  /** They outlast their logs. */
  readonly comparisons: readonly PidComparisonEntry[]
}

/**
 * The comparison page disables its pin button at this number.
 */
export const MOST_COMPARISONS = 6

/** These name fields of one log, and go with it. */
export const SIGNAL_SETTINGS = {
  spectrumField: "",
  throttleField: "",
  throttleScale: "metadata",
  filterAxis: "",
  stickField: "",
} as const

/**
 * Starts with no signals named, through `SIGNAL_SETTINGS`, so the first state and a reset of those
 * fields share the same values.
 */
export const FIRST_PID_STATE: PidState = {
  source: "",
  windowSize: 256,
  settings: {
    minInput: 20,
    maxInput: 2000,
    regularization: 0.001,
    smoothing: 0,
    normalize: false,
    ...SIGNAL_SETTINGS,
  },
  scale: "linear",
  page: "response",
  showSegments: false,
  comparisons: [],
}

/**
 * The keys are the sample counts in text form; `withSetting` turns the chosen one back into a
 * number because the present value is one.
 */
const SMOOTHINGS = labelled({ 0: "关闭", 1: "±1 样本", 2: "±2 样本", 4: "±4 样本" })
const THROTTLE_SCALES = labelled({
  metadata: "按日志单位",
  fraction: "手动指定 0–1",
  percent: "手动指定 0–100%",
})
/**
 * The empty key is a real choice: no axis, for which the delay page shows no model note.
 */
const FILTER_AXES = labelled({ "": "请选择", x: "横滚 / X", y: "俯仰 / Y", z: "偏航 / Z" })

/** They are there without a result too: a setting that the analysis refuses must be within reach. */
export function pageControls(
  { page, settings, showSegments }: PidState,
  toolbox: PidToolboxResult | undefined,
): Content {
  // Without a result the unit is empty, which drops the brackets from the labels, and the signal
  // lists offer only their automatic entry.
  const { unit = "", fields = [] } = toolbox ?? {}
  // The id ends in the setting's name, the same key that reads the value shown.
  const number = (name: "minInput" | "maxInput" | "regularization", label: string) =>
    captioned(label, textField({ id: `lr-pid-${name}`, inputmode: "decimal", value: settings[name] }))
  // `normalize` is excluded because it is a boolean and has a check box instead of a list.
  const choice = (
    name: Exclude<keyof PidToolboxSettings, "normalize">,
    label: string,
    choices: readonly Choice[],
    width = "",
  ) => choiceField(label, `lr-pid-${name}`, choices, settings[name], width)

  if (page === "response")
    return toolbar(
      number("minInput", `最小输入峰峰值${unit && ` [${unit}]`}`),
      number("maxInput", `最大 |目标|${unit && ` [${unit}]`}`),
      number("regularization", "Wiener 正则化"),
      choice("smoothing", "响应平滑", SMOOTHINGS),
      checkBox("稳态归一化", { id: "lr-pid-normalize", checked: settings.normalize }),
      checkBox("显示分段响应", { id: "lr-pid-segments", checked: showSegments }),
    )
  if (page === "spectrum")
    return toolbar(
      choice("spectrumField", "时频分析信号", signalChoices("自动", fields), "medium"),
      choice("throttleField", "油门信号", signalChoices("自动", fields), "medium"),
      choice("throttleScale", "油门量程", THROTTLE_SCALES, "medium"),
    )
  if (page === "delay") return toolbar(choice("filterAxis", "滤波轴", FILTER_AXES))
  // Only RCIN fields are offered as sticks. The time, error and comparison pages have no controls
  // and give `false`.
  const sticks = fields.filter(({ type }) => type === "RCIN")
  return (
    page === "stats" &&
    toolbar(choice("stickField", "实测遥控输入信号", signalChoices("自动 / 未选择", sticks), "medium"))
  )
}

/** `name` comes from the page: one that is no setting changes nothing. An empty number is 0. */
export function withSetting(
  settings: PidToolboxSettings,
  name: string,
  text: string,
  checked: boolean,
): PidToolboxSettings {
  // Tests own properties, so an inherited name such as `toString` is refused as well. The same
  // object comes back, not a copy.
  if (!Object.hasOwn(settings, name)) return settings
  // The present value decides how the input is read: a boolean takes `checked`, a number is
  // converted from the text, and a string keeps the text. So "2" for `smoothing` is stored as the
  // number 2, and each setting keeps its type.
  const kind = typeof settings[name as keyof PidToolboxSettings]
  // Throws before anything is copied, so the settings passed in stay as they were. Blank text
  // skips this test.
  if (kind === "number" && text.trim() && Number.isNaN(parseValueText(text)))
    throw new Error("请输入有效数值。")
  return { ...settings, [name]: kind === "boolean" ? checked : kind === "number" ? Number(text) : text }
}

/**
 * The empty value comes first and stands for no explicit choice, matching the defaults in
 * `SIGNAL_SETTINGS`. Labels carry the unit, while the stored value is the field's id.
 */
function signalChoices(automatic: string, fields: readonly NumericField[]): readonly Choice[] {
  return [
    { value: "", label: automatic },
    ...fields.map(({ id, label, unit }) => ({ value: id, label: `${label} [${unit}]` })),
  ]
}

function toolbar(...controls: readonly Markup[]): Markup {
  return html`<div class="lr-toolbar lr-pid-settings">${controls}</div>`
}

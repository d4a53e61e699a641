// QuickTune is a Lua script, so the workbook knows nothing of its parameters. What they mean and allow stands here.
import { withoutUndefined } from "../../basics/records"
import { deepFreeze } from "../../basics/snapshotStore"
import type { WorkbookReference } from "../../contracts/reference"
import { isOutside } from "../../metadata/workbook"

/** In the form in which scripts document their parameters: "5 20" is a range, "0:Roll,1:Pitch" a list. */
export type QuickTuneParameter = Readonly<
  Record<"id" | "DisplayName" | "Description" | "Range" | "Units" | "Values" | "Bitmask", string>
>

/**
 * The three texts and the Chinese pair are required. A row leaves out whichever of the other facts
 * it does not have, and QUICKTUNE_PARAMETERS fills them in.
 */
type Row = Pick<QuickTuneParameter, "id" | "DisplayName" | "Description"> &
  Partial<QuickTuneParameter> & { readonly chinese: readonly [title: string, description: string] }

/**
 * The one source of the three lists below. Their entries are matched by place, so a row may be
 * added or moved here without further care. A Range needs two numbers with a space between them.
 * Values and Bitmask need number:label pairs, and a label must hold no comma, because
 * withQuickTuneFacts ends it there.
 */
const ROWS: readonly Row[] = [
  {
    id: "QUIK_ENABLE",
    DisplayName: "Quicktune enable",
    Description: "Turns QuickTune on or off.",
    Values: "0:Disabled,1:Enabled",
    chinese: ["启用 QuickTune", "启用或关闭 QuickTune。"],
  },
  {
    id: "QUIK_AXES",
    DisplayName: "Quicktune axes",
    Description: "Chooses the axes that are tuned.",
    Bitmask: "0:Roll,1:Pitch,2:Yaw",
    chinese: ["调试轴", "选择自动调参的轴。"],
  },
  {
    id: "QUIK_DOUBLE_TIME",
    DisplayName: "Quicktune doubling time",
    Description: "How long a gain takes to double. A longer time makes the tune slower.",
    Range: "5 20",
    Units: "s",
    chinese: ["增益翻倍时间", "参数增益翻倍所需时间；增加可减慢调参过程。"],
  },
  {
    id: "QUIK_GAIN_MARGIN",
    DisplayName: "Quicktune gain margin",
    Description:
      "By how many percent a gain is lowered once it has made the vehicle oscillate. A larger value gives a more careful tune.",
    Range: "20 80",
    Units: "%",
    chinese: ["振荡后增益回退", "检测到振荡后降低增益的百分比；值越大，调参越保守。"],
  },
  {
    id: "QUIK_OSC_SMAX",
    DisplayName: "Quicktune oscillation rate threshold",
    Description:
      "The level from which a movement counts as an oscillation. A lower one gives a more careful tune.",
    Range: "1 10",
    chinese: ["振荡检测阈值", "振荡检测阈值；降低可获得更保守的调参结果。"],
  },
  {
    id: "QUIK_YAW_P_MAX",
    DisplayName: "Quicktune Yaw P max",
    Description: "The highest P gain that yaw may get.",
    Range: "0.1 3",
    chinese: ["偏航 P 上限", "偏航 P 增益的上限。"],
  },
  {
    id: "QUIK_YAW_D_MAX",
    DisplayName: "Quicktune Yaw D max",
    Description: "The highest D gain that yaw may get.",
    Range: "0.001 1",
    chinese: ["偏航 D 上限", "偏航 D 增益的上限。"],
  },
  {
    id: "QUIK_RP_PI_RATIO",
    DisplayName: "Quicktune roll/pitch PI ratio",
    Description: "The P gain of roll and pitch divided by their I gain. A higher ratio means less I.",
    Range: "0.5 1.0",
    chinese: ["横滚/俯仰 P:I 比", "横滚、俯仰 P 与 I 增益之比；提高此比值可降低 I 增益。"],
  },
  {
    id: "QUIK_Y_PI_RATIO",
    DisplayName: "Quicktune Yaw PI ratio",
    Description: "The P gain of yaw divided by its I gain. A higher ratio means less I.",
    Range: "0.5 20",
    chinese: ["偏航 P:I 比", "偏航 P 与 I 增益之比；提高此比值可降低 I 增益。"],
  },
  {
    id: "QUIK_AUTO_FILTER",
    DisplayName: "Quicktune auto filter enable",
    Description: "Sets the PID filters from INS_GYRO_FILTER.",
    Values: "0:Disabled,1:Enabled",
    chinese: ["自动配置滤波", "根据 INS_GYRO_FILTER 自动设置 PID 滤波。"],
  },
  {
    id: "QUIK_AUTO_SAVE",
    DisplayName: "Quicktune auto save",
    Description:
      "How many seconds after its end the tune is saved by itself. Meant for a switch with two positions.",
    Units: "s",
    chinese: ["完成后自动保存延时", "调参完成后等待多少秒自动保存；适用于两段开关。"],
  },
  {
    id: "QUIK_RC_FUNC",
    DisplayName: "Quicktune RC function",
    Description: "The RCn_OPTION number of the switch that stops, starts and saves the tune.",
    chinese: ["遥控辅助功能编号", "用于停止、开始及保存调参的 RCn_OPTION 辅助功能编号。"],
  },
  {
    id: "QUIK_MAX_REDUCE",
    DisplayName: "Quicktune maximum gain reduction",
    Description:
      "How far a gain may fall below its value from before the tune; 20 % by default. With zero, no gain is ever lowered. The limit keeps a falsely detected oscillation at a low gain from leaving the rate gains too weak to fly.",
    Range: "0 100",
    Units: "%",
    chinese: ["最大增益降幅", "限制相对原增益的最大降幅，避免误判振荡使角速度增益过低；0 不允许降低增益。"],
  },
  {
    id: "QUIK_OPTIONS",
    DisplayName: "Quicktune options",
    Description:
      "With the option for a switch of two positions, high starts the tune and low turns it off. Set a time for saving by itself too, as no position is left for that.",
    Bitmask: "0:UseTwoPositionSwitch",
    chinese: ["开关选项", "两段开关选项：高位开始、低位停止，需设置自动保存延时。"],
  },
  {
    id: "QUIK_ANGLE_MAX",
    DisplayName: "maximum angle error for tune abort",
    Description:
      "The tune is given up when the attitude is further from its target than this. If that happens without cause, raise this limit, or raise QUIK_DOUBLE_TIME for a slower tune. Zero turns the check off.",
    Units: "deg",
    chinese: [
      "中止角度误差",
      "姿态角误差超过阈值时中止调参；0 关闭检查。误触发时可提高阈值，或增加增益翻倍时间减慢调参。",
    ],
  },
]

/**
 * The blanks come before the row's own facts, so a fact that is present wins. Every record thus
 * has all its strings, and readers need not check for missing ones. The Chinese is taken out here,
 * as it does not belong to the script's form.
 */
export const QUICKTUNE_PARAMETERS: readonly QuickTuneParameter[] = deepFreeze(
  ROWS.map(({ chinese: _, ...facts }) => ({ Range: "", Units: "", Values: "", Bitmask: "", ...facts })),
)

/** Each title and description stands at the place of its parameter. */
export const QUICKTUNE_TITLES: readonly string[] = deepFreeze(ROWS.map(({ chinese }) => chinese[0]))
/**
 * Made from ROWS in the same order as the parameters, without filtering or sorting. Any such step
 * in one list alone would put texts beside the wrong parameter.
 */
export const QUICKTUNE_DESCRIPTIONS: readonly string[] = deepFreeze(ROWS.map(({ chinese }) => chinese[1]))

/** The workbook's answer with the script's facts laid over it. Nothing for a parameter that is not the script's. */
export function withQuickTuneFacts(reference: WorkbookReference): WorkbookReference | undefined {
  // The place is kept, not just the record, because the Chinese texts are looked up with it
  // further down. For an unknown id it is -1, where the array holds nothing, and the function ends
  // with undefined. quickTuneMetadata relies on that to go on with the workbook's own texts.
  const place = QUICKTUNE_PARAMETERS.findIndex(({ id }) => id === reference.id)
  const record = QUICKTUNE_PARAMETERS[place]
  if (!record) return undefined
  // "5 20" becomes the numbers 5 and 20. Without the filter, a parameter that has no range would
  // get a minimum of 0, since Number reads blank text as 0; with it, both bounds are undefined.
  const [minimum, maximum] = record.Range.split(" ").filter(Boolean).map(Number)
  // A bitmask takes precedence over a list of values. "0:Roll,1:Pitch,2:Yaw" gives 0, 1 and 2 with
  // their labels; in a bitmask these numbers are bit positions, not values to write.
  const listed = (record.Bitmask || record.Values).matchAll(/(\d+):([^,]*)/g)
  // What the script's facts do not name, such as readOnly, stays as the reference has it. The
  // bounds are overlaid even when they are undefined, so a parameter without a range does not keep
  // bounds from the reference. Marking it available is what lets tuningTable offer it for editing.
  return withoutUndefined({
    ...reference,
    available: true,
    title: record.DisplayName,
    description: record.Description,
    unit: record.Units,
    minimum,
    maximum,
    range: maximum === undefined ? "" : `${minimum} to ${maximum}`,
    options: [...listed].map(([, value, label = ""]) => ({ value: Number(value), label })),
    bitmask: record.Bitmask !== "",
    translation: {
      ...reference.translation,
      title: QUICKTUNE_TITLES[place] ?? "",
      description: QUICKTUNE_DESCRIPTIONS[place] ?? "",
    },
  })
}

/** Nothing when the value may be written. Nobody is asked about the script's ranges later, so they hold here. */
export function judgeQuickTuneValue(meta: WorkbookReference, value: number): string | undefined {
  // NaN and the infinities are turned away first, so the checks below deal with finite numbers
  // only.
  if (!Number.isFinite(value)) return "请输入有效数值。"
  // The message shows the range as withQuickTuneFacts wrote it: a doubling time of 4 is refused
  // with "5 to 20".
  if (isOutside(value, meta.minimum, meta.maximum)) return `数值超出官方 Lua 范围 ${meta.range}`
  // A bitmask is settled here and must not reach the check of the list. Roll and pitch together
  // are 1 + 2 = 3, a proper value that is not among the options 0, 1 and 2. Beyond the safe
  // integers single bits can no longer be told apart.
  if (meta.bitmask) return Number.isSafeInteger(value) && value >= 0 ? undefined : "位掩码必须为非负整数。"
  // The list binds only where there is no range. QUIK_ENABLE accepts 0 and 1 and refuses 2.
  // QUIK_RC_FUNC has neither list nor range, so any finite number passes here, and
  // judgeTuningValue still asks for a whole number if the parameter's type is an integer.
  const isChoice = meta.options.length > 0 && meta.range === ""
  return isChoice && !meta.options.some(option => option.value === value) ? "请选择列出的枚举值。" : undefined
}

// What a tuned parameter is called, and what it does. The workbook's Chinese serves, but for the terms of the PID
// controllers, which read alike on every axis, and a few parameters that tuning puts in its own words.
import { deepFreeze } from "../../basics/snapshotStore"
import type { TableReference, WorkbookReference } from "../../contracts/reference"
import { lookupWorkbookReference } from "../../metadata/workbook"
import { withQuickTuneFacts } from "./quickTune"

/**
 * Where the description is left out, the workbook's translated one stays.
 */
type Texts = readonly [title: string, description?: string]

/**
 * The keys are endings of parameter ids, and TERM is built from them. A new key is recognised at
 * once, but goes into the pattern unescaped, so it must hold no characters that are special there.
 */
export const PID_TERM_TEXTS: Readonly<Record<string, Texts>> = deepFreeze({
  P: ["P 比例增益", "根据目标与实测值的误差产生比例输出。"],
  I: ["I 积分增益", "消除目标与实测值之间的持续误差。"],
  D: ["D 微分增益", "补偿目标与实测值之间的短时变化。"],
  FF: ["前馈增益", "根据控制目标直接产生前馈输出。"],
  D_FF: ["目标变化率前馈增益", "前馈输出与目标值的变化速率成正比。"],
  IMAX: ["积分输出上限", "限制积分项能够产生的最大输出。"],
  ILMI: ["积分泄漏下限", "积分项低于此阈值时，不再通过泄漏衰减。"],
  FLTD: ["D 项低通截止频率", "设置微分项的低通滤波截止频率。"],
  FLTE: ["误差低通截止频率", "设置控制误差信号的低通滤波截止频率。"],
  FLTT: ["目标低通截止频率", "设置控制目标信号的低通滤波截止频率。"],
  NEF: ["误差陷波滤波器索引", "选择用于控制误差信号的陷波滤波器索引。"],
  NTF: ["目标陷波滤波器索引", "选择用于控制目标信号的陷波滤波器索引。"],
  PDMX: ["P+D 合成输出上限", "限制比例项与微分项之和的正负输出幅度。"],
  SMAX: [
    "P+D 输出变化率限制",
    "P+D 控制输出变化率超过限制时降低增益，以抑制高频振荡；增益不降至标称值的 10% 以下，0 禁用。限制应不高于执行器最大变化率的 25%，为负载留余量。",
  ],
})

/** By the workbook's English title, which one release misspells. */
export const TUNING_TRANSLATIONS: Readonly<Record<string, Texts>> = deepFreeze({
  "Angle Max": ["最大倾斜角", "限制各飞行模式下的最大倾斜角。"],
  "Throttle Mix Manual": [
    "手动飞行油门/姿态优先比",
    "手动飞行时油门与姿态控制的优先关系；值越大，越优先保证姿态控制。",
  ],
  "Throttle notch min freqency ratio": ["油门跟踪最低频率比"],
  "Throttle notch min frequency ratio": ["油门跟踪最低频率比"],
  "Thrust Hover Value": ["悬停推力比例", "悬停所需的电机推力，以 0 到 1 的比例表示。"],
  "Autotune level": [
    "固定翼 AutoTune 调参等级",
    "值越小调参结果越柔和；0 保留当前 RMAX、TCONST，只调整 PID。",
  ],
})

/**
 * Keyed by the axis as the workbook's English titles spell it.
 */
const AXIS_NAMES: Readonly<Record<string, string>> = { Roll: "横滚", Pitch: "俯仰", Yaw: "偏航" }

/**
 * Only the start of the title is compared, and only the axis is taken from it. Which term it is
 * comes from the id.
 */
const RATE_TITLE =
  /^(Roll|Pitch|Yaw) (axis rate controller |Derivative FeedForward Gain|(Error|Target) notch filter index|slew rate limit)/
const VERTICAL_TITLE = /^Accel(eration)? \(vertical\)/
const ANGLE_TITLE = /^(Roll|Pitch|Yaw) axis angle controller P gain$/
/** The earliest match is the longest: D_FF, not FF. */
const TERM = new RegExp(`_(${Object.keys(PID_TERM_TEXTS).join("|")})$`)

/** The reference of any tuned parameter, QuickTune's too. */
export function quickTuneMetadata(id: string, context: TableReference): WorkbookReference {
  const reference = lookupWorkbookReference(id, context)
  // A QuickTune parameter already has its Chinese from the script's facts and skips the
  // translation.
  return withQuickTuneFacts(reference) ?? translateTuningMetadata(reference)
}

export function translateTuningMetadata(reference: WorkbookReference): WorkbookReference {
  // Without a workbook entry there is nothing to reword.
  if (!reference.available) return reference
  const { translation } = reference
  const own = gainTexts(reference) ?? TUNING_TRANSLATIONS[reference.title]
  // The tuning's own words come first, then the workbook's Chinese, then its English. An empty
  // translation has to fall through as well, hence || and not ??.
  const title = own?.[0] ?? (translation.title || reference.title)
  return {
    ...reference,
    translation: { ...translation, title, description: own?.[1] ?? translation.description },
  }
}

/**
 * Joins the controller, read from the title, with the term, read from the end of the id.
 * ATC_RAT_RLL_D_FF with a title starting "Roll Derivative FeedForward Gain" becomes "横滚角速度 ·
 * 目标变化率前馈增益".
 */
function gainTexts({ id, title }: WorkbookReference): Texts | undefined {
  // Undefined for a title that does not fit the pattern.
  const axisOf = (pattern: RegExp) => AXIS_NAMES[pattern.exec(title)?.[1] ?? ""]
  const angleAxis = axisOf(ANGLE_TITLE)
  // Answered before the terms, because these ids end in _P as well, but their output is a target
  // rate and needs a description of its own.
  if (angleAxis) return [`${angleAxis}姿态角 P 增益`, `将目标与实际${angleAxis}姿态角之差转换为目标角速度。`]
  const rateAxis = axisOf(RATE_TITLE)
  const controller = VERTICAL_TITLE.test(title) ? "垂直加速度" : rateAxis && `${rateAxis}角速度`
  const [term, description = ""] = PID_TERM_TEXTS[TERM.exec(id)?.[1] ?? ""] ?? []
  // Both halves are required. An id may end in _P without belonging to one of these controllers,
  // and is then looked up by its title.
  return controller && term ? [`${controller} · ${term}`, description] : undefined
}

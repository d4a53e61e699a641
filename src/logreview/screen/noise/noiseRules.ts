// What recommended filter values must pass before they leave the screen, as a file or for a vehicle. Every
// refusal is thrown, in words for the user.
import { countBits } from "../../../basics/bits"
import type { WorkbookReference } from "../../../contracts/reference"
import type {
  FilterRecommendation,
  NoiseAnalysis,
  NoiseContext,
  NotchCapacity,
} from "../../../contracts/spectrum"
import type { NoiseVehicle, TuningValue } from "../../../contracts/tuning"
import { lookupWorkbookReference, validateWorkbookValue } from "../../../metadata/workbook"
import { compositeCount, MOST_HARMONICS, NOTCH_OPTIONS } from "../../engine/filters/biquads"
import { computeNotchCapacity } from "../../engine/filters/notchCapacity"
import type { NoiseChoices } from "../LogReviewController"
import { type LogFacts, logNoiseContext, logWorkbookContext } from "../logFacts"

/** By parameter, in the order of the recommendations. */
export type FilterValues = ReadonlyMap<string, number>

export type CheckedRecommendation = FilterRecommendation & {
  readonly meta: WorkbookReference
  readonly error: string | undefined
}

export function checkRecommendations(
  recommendations: readonly FilterRecommendation[],
  log: LogFacts,
): readonly CheckedRecommendation[] {
  const context = logWorkbookContext(log)
  return recommendations.map(recommendation => {
    const { id, value } = recommendation
    const meta = lookupWorkbookReference(id, context)
    const logged = log.parameters.find(({ name }) => name === id)
    const findError = () => {
      if (!context) return "日志机型或版本不明"
      if (!logged) return "日志未记录该参数"
      if (logged.changes) return "日志中该参数发生变化"
      return meta.available ? validateWorkbookValue(id, value, context) : "当前版本工作簿无定义"
    }
    return { ...recommendation, meta, error: findError() }
  })
}

const INCOMPLETE = "当前分析缺少完整建议或主控容量信息。"

/** What the user can do with an analysis, or must do first. */
export function readiness(analysis: NoiseAnalysis | undefined): string {
  if (!analysis) return "请先计算频谱"
  if (!analysis.usable) return "当前频谱没有可写入的建议"
  if (!analysis.capacity.mcu) return "未识别主控，请先在“主控确认”中选择 MCU"
  return analysis.exportable ? "可审阅后写入" : INCOMPLETE
}

export function validateEditedValues(
  analysis: NoiseAnalysis | undefined,
  values: FilterValues,
  log: LogFacts | undefined,
  choices: NoiseChoices,
): void {
  if (!log || !analysis?.usable || !analysis.exportable) throw new Error(INCOMPLETE)
  const edited = [...values].map(([id, value]) => ({ id, value, reason: "" }))
  for (const { id, error } of checkRecommendations(edited, log))
    if (error) throw new Error(error.startsWith(`${id}：`) ? error : `${id}：${error}`)

  const { centre, bandwidth, options, harmonics } = notchValues(values)
  if (centre % 5 !== 0) throw new Error("INS_HNTCH_FREQ 必须为 5 Hz 的整数倍。")
  if (bandwidth >= 2 * centre) throw new Error("带宽必须小于中心频率的两倍。")
  if (options & NOTCH_OPTIONS.quintuple || (options & NOTCH_OPTIONS.double && options & NOTCH_OPTIONS.triple))
    throw new Error("本建议仅支持互斥的 Single / Double / Triple 组合。")
  if (!(harmonics > 0)) throw new Error("至少启用一个谐波。")
  if (!fittingCapacity({ ...logNoiseContext(log), ...choices }, values))
    throw new Error("编辑后的陷波数量超出容量或容量信息不足。")
}

const LOWEST_USUAL_LOWPASS_HZ = 20

/**
 * A vehicle that oscillates shows a peak like that of its motors, only lower. The low-pass filter that follows from it
 * delays the gyros so much that the vehicle oscillates all the more.
 */
export function lowpassWarning(drafts: readonly TuningValue[]): string {
  const isLow = drafts.some(
    ({ id, value }) => id === "INS_GYRO_FILTER" && value > 0 && value < LOWEST_USUAL_LOWPASS_HZ,
  )
  return isLow
    ? `INS_GYRO_FILTER 低于 ${LOWEST_USUAL_LOWPASS_HZ} Hz，机体可能剧烈振荡甚至失控。频率这么低的峰可能不是电机噪声，而是机体在振荡：请先检查 PID。`
    : ""
}

/** A new vehicle has its notch off, and lists none of the notch's other parameters until it is on. */
const SWITCH_NOTCH_ON =
  "谐波陷波未启用：请先在“BASIC 调试”的“PID / 滤波”中启用 INS_HNTCH_ENABLE，重启飞控后再写入。"

/** The log may be old, or another vehicle's: so the notches are counted again, for the one that is connected. */
export function checkVehicleWrite(
  vehicle: NoiseVehicle,
  values: FilterValues,
  choices: NoiseChoices,
): NotchCapacity {
  const { blocked, fields, context } = vehicle.tuning.getSnapshot()
  if (blocked) throw new Error(blocked)
  const { parameters, firmware } = vehicle.noiseContext()
  const remedy = parameters.INS_HNTCH_ENABLE === 0 ? SWITCH_NOTCH_ON : ""
  for (const [id, value] of values) {
    if (!fields.some(field => field.id === id && field.editable))
      throw new Error(`${id} 在已连接飞控上不可编辑。${remedy}`)
    const refusal = validateWorkbookValue(id, value, context, true)
    if (refusal) throw new Error(refusal)
  }
  const capacity = fittingCapacity(
    { parameters: new Map(Object.entries(parameters)), firmware, ...choices },
    values,
  )
  if (!capacity) throw new Error("当前飞控的陷波容量无法确认或已超限。请核对主控、源数量及当前飞控配置。")
  return capacity
}

export function notchValues(values: FilterValues) {
  const read = (id: string) => values.get(id) ?? 0
  return {
    centre: read("INS_HNTCH_FREQ"),
    bandwidth: read("INS_HNTCH_BW"),
    lowpass: read("INS_GYRO_FILTER"),
    harmonics: read("INS_HNTCH_HMNCS"),
    options: read("INS_HNTCH_OPTS"),
  }
}

export function noiseParameterFile(values: FilterValues): string {
  const lines = [...values].map(([id, value]) => `${id},${value}\n`)
  return `# Edited recommendations; review before applying.\n${lines.join("")}`
}

/** Nothing unless it is known that the processor can run the notches that these values ask for. */
function fittingCapacity(context: NoiseContext, values: FilterValues): NotchCapacity | undefined {
  const { harmonics, options } = notchValues(values)
  const parameters = new Map([...context.parameters, ...values])
  const capacity = computeNotchCapacity(
    { ...context, parameters },
    countBits(harmonics % 2 ** MOST_HARMONICS),
  )
  return capacity.selected !== undefined && compositeCount(options) <= capacity.selected
    ? capacity
    : undefined
}

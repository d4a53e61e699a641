// Decides whether a new log gets its spectrum by itself, and of which part. Take-off and landing shake a
// vehicle in ways of their own, so both ends are left out.
import type { ImportPlan } from "../../contracts/logReview"
import type { SensorSummary } from "../../contracts/spectrum"

const END_S = 20
const ENOUGH_S = 30

/** `stream`: the first gyro before the filters. */
export function planSpectrumImport(logDuration: number, stream: SensorSummary | undefined): ImportPlan {
  const duration = Number.isFinite(logDuration) && logDuration > 0 ? logDuration : 0
  const end = Math.max(END_S, duration - END_S)
  const usable = end - END_S
  const covered = stream ? Math.max(0, Math.min(end, stream.end) - Math.max(END_S, stream.start)) : 0
  return {
    range: usable > 0 ? { start: END_S, end } : { start: 0, end: Math.max(0.001, duration) },
    eligible: usable > ENOUGH_S && covered > ENOUGH_S,
    notice: planNotice(usable, stream && covered),
  }
}

function planNotice(usable: number, covered: number | undefined): string {
  if (usable <= ENOUGH_S) return "数据量不足：剔除首尾各 20 秒后，有效区间须大于 30 秒。"
  if (covered === undefined) return "没有明确的滤波前陀螺仪采样，无法自动计算频谱。"
  if (covered <= ENOUGH_S) return "数据量不足：中间区间的滤波前陀螺仪采样覆盖须大于 30 秒。"
  return "已剔除首尾各 20 秒，自动计算中间区间频谱。"
}

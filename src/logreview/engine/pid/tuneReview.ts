// Says in which direction to look when tuning a rate loop, or why the log cannot say. It never names a gain.
import { extent } from "../../../basics/numbers"
import { CONTROL_TUTORIALS_SITE, copterDocs, MATHWORKS_SITE } from "../../../basics/outsideAddresses"
import type { CheckSource } from "../../../contracts/logChecks"
import type { TuneAdvice } from "../../../contracts/pidAnalysis"
import type { IsolatedSteps } from "./isolatedSteps"
import { steadyValue } from "./stepResponse"

/**
 * Carries the isolated steps together with what is known about the recording itself, because
 * advice depends on both. Each flag below can block the advice alone.
 */
export type TuneReviewInput = IsolatedSteps & {
  /** Missing when there is no loop at all. */
  readonly rateLoop?: boolean
  readonly samples: number
  /** In seconds. */
  readonly duration: number
  readonly rate: number
  readonly unitsKnown: boolean
  readonly irregular: boolean
  /** The controller ran into a limit. */
  readonly limited: boolean
  /** Its parameters changed during the log. */
  readonly changed: boolean
}

const PID_READING_SOURCES: readonly CheckSource[] = [
  {
    title: "ArduPilot · Evaluating the aircraft tune",
    url: copterDocs("evaluating-the-aircraft-tune"),
  },
  {
    title: "University of Michigan · PID control",
    url: `${CONTROL_TUTORIALS_SITE}/CTMS/?example=Introduction&section=ControlPID`,
  },
  {
    title: "MathWorks · Tracking and disturbance rejection",
    url: `${MATHWORKS_SITE}/help/control/getstart/tune-pid-controller-to-balance-tracking-and-disturbance-rejection.html`,
  },
]

/**
 * Returned with each result, refused or not, so a reader whose log falls short learns how to
 * record a better one.
 */
const ACQUISITION = [
  "记录目标/实际角速度及 PID 的 P、I、D、FF 和限幅状态，保留单位元数据；选择无缺口的同一控制轴。",
  "保持机型、载荷、滤波和增益不变，先排除机械振动、执行器饱和与传感器问题。",
  "在可稳定控制的状态下，对单轴施加至少 3 次小幅、方向分开的输入，每次输入前稳定，输入后保持目标至少 0.5 秒；出现明显超调或振荡即停止。",
  "截取包含稳定段和响应段的至少 5 秒记录，逐轴复核；固定翼还须保持可比较的空速与飞行状态。",
]

/**
 * The limits in this text are typed by hand and repeat those in listReasons and suggest. Change
 * both together, or the screen explains other rules than the ones applied.
 */
const METHOD =
  "启发式门槛：至少 3 次阶跃、20 Hz / 200 样本 / 5 秒；超调 >20%、0.5 秒末段响应 <80%。这些是本工具筛选条件，不是官方验收阈值或系统辨识。"

const CLOSING =
  "本结果给出复核方向，不计算可直接写入的 PID 数值。每次仅调整一项，并用同条件新日志对照响应与噪声；跟踪性能改善也可能降低抗扰动或稳定裕量。"

/**
 * One reason is enough to withhold all suggestions. The metrics are filled in either way, with a
 * peak of 0 for an empty response.
 */
export function reviewTune(input: TuneReviewInput): TuneAdvice {
  const { response, peakResponses } = input
  const reasons = listReasons(input)
  const metrics = {
    peak: response.length ? extent(response)[1] : 0,
    tail: steadyValue(response),
    steps: peakResponses.length,
  }
  return {
    eligible: !reasons.length,
    reasons,
    suggestions: reasons.length ? [] : [suggest(metrics), CLOSING],
    acquisition: ACQUISITION,
    sources: PID_READING_SOURCES,
    metrics,
    method: METHOD,
  }
}

function listReasons(input: TuneReviewInput): readonly string[] {
  // The spread between single steps is taken here because the mean hides it: peaks of 0.9, 1.2 and
  // 1.5 average 1.2 but lie 0.6 apart, which is over the limit of 0.5.
  const [lowestPeak, highestPeak] = extent(Float64Array.from(input.peakResponses))
  // All objections are gathered instead of stopping at the first. Entries that do not apply are
  // false and get filtered out. A missing rateLoop adds no reason, since only an explicit false
  // does.
  return [
    input.rateLoop === false &&
      "当前消息不是已支持的姿态角速度控制环；保留曲线与统计，不套用角速度调参规则。",
    (input.samples < 200 || input.duration < 5 || input.rate < 20) &&
      "有效记录不足 5 秒、200 个对齐样本或 20 Hz，无法可靠评估控制响应。",
    !input.unitsKnown && "目标和实际值的单位缺失或不一致。",
    input.irregular && "存在采样缺口或不规则时间戳。",
    input.peakResponses.length < 3 && "少于 3 次目标保持稳定且起始已稳定的独立阶跃。",
    input.limited && "记录存在控制器限幅或积分限制，不能将响应不足归因于增益。",
    input.changed && "日志期间控制器参数发生变化，不能把本段当作固定控制器。",
    highestPeak - lowestPeak > 0.5 && "各次阶跃的峰值差异过大，平均响应不具代表性。",
  ].filter(reason => reason !== false)
}

/**
 * Expects a response scaled so that 1 is the target. Overshoot is tested first: a peak of 1.3 with
 * a tail of 0.7 gets the overshoot advice. Both limits are strict, so a peak of exactly 1.2 moves
 * on to the tail.
 */
function suggest({ peak, tail }: TuneAdvice["metrics"]): string {
  if (peak > 1.2)
    return "重复阶跃显示明显超调：先排查输入整形、滤波延迟和执行器限制；若相同工况仍重复，可按该机型手动调参流程减小过强的比例作用，并在陀螺仪噪声已受控后评估阻尼。不要仅凭超调直接增大 D。"
  if (tail < 0.8)
    return "0.5 秒响应仍未充分跟随目标：先核对前馈、执行器能力和目标整形；排除这些因素后，可按机型流程小幅评估 P / FF。当前短阶跃不能区分慢响应与稳态偏差，不据此增加 I。"
  return "平均短阶跃能较好跟随目标，当前证据不支持仅为提高响应而继续增加增益；继续检查不同方向、空速/油门和扰动条件。"
}

// Checks of the flight controller as a computer: its errors, its main loop, its memory and its logging.
import type { CheckOutcome } from "../../../contracts/logChecks"
import type { AnalysisContext } from "../AnalysisContext"
import { CATEGORIES, type CheckDefinition, defineCheck, skipOutcome } from "../checkDefinition"
import { combineSignals } from "../checkSignals"
import { checkSignals, countedRangesOutcome, counterIncreaseCheck, thresholdCheck } from "../commonChecks"

/**
 * Lists four checks of the flight controller's own running. Internal errors and long loops are
 * judged sample by sample through thresholdCheck, and free memory is only described by its range.
 * Log drops go straight to counterIncreaseCheck, since a cumulative counter matters by its growth
 * within the interval and not by its level.
 */
export const SYSTEM_CHECKS: readonly CheckDefinition[] = [
  defineCheck(
    "system.internal",
    "是否记录了内部软件错误？",
    CATEGORIES.system,
    "PM.InE 是累计错误位图；只报告时段内非零状态，不声称这些错误始于当前区间。",
    internalErrors,
  ),
  defineCheck(
    "system.scheduler",
    "主循环是否频繁超时？",
    CATEGORIES.system,
    "PM.NLon/NL 为各记录周期的长循环比例；>5% 是本地复核阈值，不是固件故障门限。",
    longLoops,
  ),
  defineCheck(
    "system.memory",
    "飞控可用内存如何变化？",
    CATEGORIES.system,
    "展示 PM.Mem 的区间最小/均值/最大；不使用与硬件无关的内存故障阈值。",
    freeMemory,
  ),
  defineCheck(
    "system.log-drops",
    "区间内是否新增日志丢弃？",
    CATEGORIES.system,
    "DSF.Dp 是累计计数，仅累加区间内相邻样本正增量；计数回退单独提示。",
    context => counterIncreaseCheck(context, ["DSF"], ["Dp"], "日志丢弃", false),
  ),
]

function internalErrors(context: AnalysisContext): CheckOutcome {
  return thresholdCheck(
    context,
    checkSignals(context, ["PM"], ["InE"], "1", false),
    {
      // The value is a set of bits, not an amount, so 1 and 4 count alike and only 0 passes.
      exceeds: bits => bits !== 0,
      status: "WARN",
      detail: "内部错误位图非零",
      recommendation: "结合 ErrL/ErC、MSG 与固件版本复核；累计位图可能含区间之前的错误。",
    },
    false,
  )
}

/**
 * Derives one percentage signal from each PM stream and then judges it like a logged one. The raw
 * count would mislead, because it depends on how many loops a record covers: 30 long loops of 400
 * give 7.5 and match, 30 of 1000 give 3 and do not. A zero total, a negative count or more long
 * loops than loops yields undefined, which avoids a division by zero and shares outside 0 to 100.
 */
function longLoops(context: AnalysisContext): CheckOutcome {
  const shares = context
    .list(["PM"])
    .map(stream =>
      combineSignals(
        [context.signal(stream, "NLon", "1", true), context.signal(stream, "NL", "1", true)],
        "NLon/NL",
        "%",
        (long, all) => (all > 0 && long >= 0 && long <= all ? (100 * long) / all : undefined),
      ),
    )
  return thresholdCheck(context, shares, {
    // Strictly above: 20 of 400 is exactly 5 and does not match.
    exceeds: percent => percent > 5,
    status: "WARN",
    detail: "长循环比例 > 5%",
    recommendation: "检查调度负载、记录速率、脚本和外设；单个启动周期可能有瞬态。",
  })
}

function freeMemory(context: AnalysisContext): CheckOutcome {
  const signals = checkSignals(context, ["PM"], ["Mem"], "bytes", false)
  // Memory that can't be read is reported as a skipped check, not as a finding.
  return countedRangesOutcome(signals, "可用内存统计。") ?? skipOutcome("缺少可解释的 PM.Mem。")
}

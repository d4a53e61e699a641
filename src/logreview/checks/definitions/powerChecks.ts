// Checks of the board's supply and of the batteries.
import type { CheckOutcome } from "../../../contracts/logChecks"
import type { AnalysisContext } from "../AnalysisContext"
import {
  CATEGORIES,
  type CheckDefinition,
  defineCheck,
  LOG_FIELDS_SOURCE,
  PARAMETER_WORKBOOK_SOURCE,
} from "../checkDefinition"
import { checkSignals, countedRangesOutcome, missingDataOutcome, thresholdCheck } from "../commonChecks"
import { batteryVoltage } from "./batteryVoltage"

/**
 * Ties four questions about supply and batteries to the functions that answer them. Each function
 * takes the shared AnalysisContext, and the three written here fetch their signals with
 * checkSignals and pass them to a common outcome builder; the battery voltage check comes from its
 * own module. The table can name functions declared further down because function declarations are
 * hoisted. OVERCURRENT_FLAGS also stands below the table, but it is read only when its check runs.
 */
export const POWER_CHECKS: readonly CheckDefinition[] = [
  defineCheck(
    "power.rail",
    "飞控供电电压范围是多少？",
    CATEGORIES.power,
    "POWR.Vcc 使用日志电压单位；不把电压波动或日志结束单独定为掉电。",
    railVoltage,
  ),
  defineCheck(
    "power.overcurrent",
    "外设供电是否报告过流？",
    CATEGORIES.power,
    "检查 POWR.Flags 的当前外设过流位 8/16，不把 AccFlags 累计标志当成当前故障。",
    overcurrent,
  ),
  defineCheck(
    "battery.health",
    "电池监测器是否报告不健康？",
    CATEGORIES.power,
    "按 BAT 实例检查 H 健康字段；缺失字段不默认健康。",
    monitorHealth,
  ),
  defineCheck(
    "battery.voltage",
    "是否持续低于当时配置的电池电压阈值？",
    CATEGORIES.power,
    "逐电池匹配工作簿参数、Volt/VoltR、LOW_TIMER；不跨时间缺口或参数修改计算。",
    batteryVoltage,
    [LOG_FIELDS_SOURCE, PARAMETER_WORKBOOK_SOURCE],
  ),
]

/** Of the ordinary peripherals, and of those that draw more. */
const OVERCURRENT_FLAGS = 8 | 16

function railVoltage(context: AnalysisContext): CheckOutcome {
  const signals = checkSignals(context, ["POWR"], ["Vcc"], "V")
  // No limit is applied here: the outcome is statistics, and the missing-data outcome takes over
  // only when countedRangesOutcome gives null or undefined.
  return countedRangesOutcome(signals, "飞控供电电压统计。") ?? missingDataOutcome([], context, true)
}

function overcurrent(context: AnalysisContext): CheckOutcome {
  return thresholdCheck(
    context,
    checkSignals(context, ["POWR"], ["Flags"], "1", false),
    {
      // Any shared bit is enough: 8, 16, 24 and 9 (0b01001) match, while 7 (0b00111) gives 0 and
      // does not. The inner parentheses are needed because !== binds tighter than &.
      exceeds: flags => (flags & OVERCURRENT_FLAGS) !== 0,
      status: "WARN",
      detail: "Flags & 24 非零",
      recommendation: "复核外设接线和负载，查看同一时段 Vcc。",
    },
    false,
  )
}

function monitorHealth(context: AnalysisContext): CheckOutcome {
  return thresholdCheck(context, checkSignals(context, ["BAT"], ["H"], "1"), {
    // Only an exact 0 matches, so 1 or any other logged number passes.
    exceeds: health => health === 0,
    status: "WARN",
    detail: "H = 0",
    recommendation: "检查电池监测器及连接；此字段不等同电芯健康。",
  })
}

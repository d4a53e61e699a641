// Checks of what happened: arming, errors, texts and flight modes.
import { ARDUPILOT_SOURCES } from "../../../basics/outsideAddresses"
import type { CheckOutcome, CheckSource } from "../../../contracts/logChecks"
import type { AnalysisContext } from "../AnalysisContext"
import {
  CATEGORIES,
  type CheckDefinition,
  defineCheck,
  LOG_DIAGNOSIS_SOURCE,
  LOG_FIELDS_SOURCE,
  makeOutcome,
  skipOutcome,
} from "../checkDefinition"
import { allRecords, modeIn, numberIn, selectedRecords, timelessLimitation } from "../eventRecords"
import { plainEvidence, spanEvidence } from "../evidence"
import { evaluateErrorEvents, explainStatusText, tellsOfNewTrouble, tellsOfTrouble } from "../explanations"

const ERROR_CODES_SOURCE: CheckSource = {
  title: "ArduPilot 错误编号与上下文定义",
  url: `${ARDUPILOT_SOURCES}/Copter-4.6.3/libraries/AP_Logger/AP_Logger.h`,
}

export const EVENT_CHECKS: readonly CheckDefinition[] = [
  defineCheck(
    "flight.armed",
    "可确认的解锁区间有哪些？",
    CATEGORIES.events,
    "使用 ARM.ArmState，缺失时使用 EV 10/11；解锁不等同起飞。",
    armedIntervals,
  ),
  defineCheck(
    "flight.log-end",
    "记录结束时是否缺少上锁事件？",
    CATEGORIES.events,
    "只在选择包含文件结尾时检查最后一条 ARM/EV，不将突然结束直接诊断为掉电。",
    logEnd,
  ),
  defineCheck(
    "events.errors",
    "发生过哪些错误、保护或恢复事件？",
    CATEGORIES.events,
    "解释 ERR.Subsys/ECode；恢复和 EKF 核心索引不当作新故障。",
    evaluateErrorEvents,
    [LOG_FIELDS_SOURCE, LOG_DIAGNOSIS_SOURCE, ERROR_CODES_SOURCE],
  ),
  defineCheck(
    "events.watchdog",
    "日志是否包含看门狗复位记录？",
    CATEGORIES.events,
    "WDOG 表示已记录的看门狗诊断，可能描述前一次启动。",
    watchdog,
  ),
  defineCheck(
    "events.messages",
    "有哪些启动检查或故障文字记录？",
    CATEGORIES.events,
    "仅筛选 MSG 的 PreArm、InternalError、failsafe、watchdog、crash、thrust loss 等文字，不推断根因。",
    troubleTexts,
  ),
  defineCheck(
    "flight.modes",
    "飞行模式何时改变？",
    CATEGORIES.events,
    "保留日志 Mode/ModeNum 原值，模式编号按记录机型解释。",
    modeChanges,
  ),
]

const EVENT_ARMED = 10
/**
 * Id values of EV records, used by lastArmState when no ARM record tells the state.
 */
const EVENT_DISARMED = 11
/** A selection that stops so little short of the file's end still includes it. */
const NEAR_THE_END_S = 0.01
/**
 * Attached wherever an arming was concluded rather than read, so a reader can tell the two apart.
 */
const ARMING_CONCLUDED =
  "固件不记录日志开头的那次解锁；按 LOG_DISARMED = 0 和其后的上锁或起飞记录，推定日志开始时已解锁。"

/**
 * The intervals are worked out in the scope beforehand and are merely listed here. An empty list
 * still gives INFO, with the scope's note as the explanation.
 */
function armedIntervals({ scope, armedFromStart }: AnalysisContext): CheckOutcome {
  const evidence = scope.armed.map(({ start, end }) =>
    spanEvidence("ARM / EV", start, end, "已记录的解锁时段"),
  )
  return makeOutcome("INFO", scope.note, evidence, armedFromStart ? [ARMING_CONCLUDED] : [])
}

/**
 * Judges the last known arming state, provided the selection reaches the end of the file. Still
 * armed is a warning, because a log cut short looks the same as one that ended in trouble, which
 * the limitation spells out.
 */
function logEnd(context: AnalysisContext): CheckOutcome {
  const { doc, range, armedFromStart } = context
  // The selection counts seconds from the start of the log, so it is compared with the log's
  // length and not with doc.end. For a log of 100 s, an end before 99.99 is too early.
  if (range.end < doc.end - doc.start - NEAR_THE_END_S)
    return makeOutcome("NOT_APPLICABLE", "当前选择不包含文件结尾。")
  const recorded = lastArmState(context)
  // With no recorded state at all, a log that is known to open armed counts as armed from second
  // 0. A recorded state takes precedence.
  const last = recorded ?? (armedFromStart ? { message: "ARM", time: 0, state: 1 } : undefined)
  if (!last) return skipOutcome("没有可确认的最后解锁状态。")
  const armed = last.state === 1
  return makeOutcome(
    armed ? "WARN" : "INFO",
    armed ? "文件结束前最后记录为解锁，未看到后续上锁。" : "文件结束前记录过上锁。",
    [plainEvidence(last.message, last.time, last.state, "最后记录状态")],
    [
      "文件可能被截断、停止记录或只导出部分飞行；不能单凭此项认定坠机或掉电。",
      ...(recorded ? [] : [ARMING_CONCLUDED]),
    ],
  )
}

/**
 * Any ARM record with a readable ArmState decides, even if an EV record came later; EV is
 * consulted only when there is none. The result is undefined when neither message tells the state.
 */
function lastArmState(context: AnalysisContext) {
  const arming = allRecords(context, "ARM").findLast(record => numberIn(record, "ArmState") !== undefined)
  if (arming) return { message: "ARM", time: arming.time, state: numberIn(arming, "ArmState") ?? 0 }
  // A record without an Id is read as 0, which is neither of the two codes, so it is passed over.
  const event = allRecords(context, "EV").findLast(record =>
    [EVENT_ARMED, EVENT_DISARMED].includes(numberIn(record, "Id") ?? 0),
  )
  return event && { message: "EV", time: event.time, state: numberIn(event, "Id") === EVENT_ARMED ? 1 : 0 }
}

/**
 * One record is enough to fail. Its absence gives INFO and not PASS, as a log without WDOG proves
 * nothing about resets.
 */
function watchdog(context: AnalysisContext): CheckOutcome {
  const records = selectedRecords(context, "WDOG")
  const evidence = records.map(({ time, fields }) =>
    plainEvidence(
      "WDOG",
      time,
      JSON.stringify({ name: "WDOG", ...Object.fromEntries(fields) }),
      "复位上下文；可能属于前一次启动",
    ),
  )
  return evidence.length
    ? makeOutcome("FAIL", "发现 WDOG 看门狗诊断记录。", evidence, timelessLimitation(records))
    : makeOutcome("INFO", "所选区间未记录 WDOG。")
}

function troubleTexts(context: AnalysisContext): CheckOutcome {
  const records = selectedRecords(context, "MSG")
  // Texts that do not match yield an empty list and disappear, so the evidence length is also the
  // number of matches shown in the summary.
  const evidence = records.flatMap(({ time, fields }) => {
    const text = String(fields.get("Message") ?? "")
    return tellsOfTrouble(text) ? [plainEvidence("MSG", time, text, explainStatusText(text))] : []
  })
  // A copter logs an error for each of these, and is judged by that. A plane that loses its radio or crashes only says so.
  const isOnlySaid =
    context.vehicle !== "ArduCopter" && evidence.some(({ value }) => tellsOfNewTrouble(String(value)))
  // No match at all is still INFO, with a count of 0. The limitation about records without times
  // looks at all selected texts, not just the matching ones.
  return makeOutcome(
    isOnlySaid ? "WARN" : "INFO",
    `匹配 ${evidence.length} 条文字记录。`,
    evidence,
    timelessLimitation(records),
  )
}

/**
 * Lists each MODE record in the selection without comparing it with the one before, so a mode that
 * is logged twice appears twice.
 */
function modeChanges(context: AnalysisContext): CheckOutcome {
  const records = selectedRecords(context, "MODE")
  const evidence = records.map(record => plainEvidence("MODE", record.time, modeIn(record), "模式记录"))
  return evidence.length
    ? makeOutcome("INFO", `记录 ${evidence.length} 条模式事件。`, evidence, timelessLimitation(records))
    : skipOutcome("所选区间没有 MODE 记录。")
}

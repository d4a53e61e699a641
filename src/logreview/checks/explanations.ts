// What the autopilot's error records and status texts mean, and what they do not prove.
import type { CheckOutcome } from "../../contracts/logChecks"
import type { AnalysisContext } from "./AnalysisContext"
import { makeOutcome } from "./checkDefinition"
import { numberIn, selectedRecords, timelessLimitation } from "./eventRecords"
import { plainEvidence } from "./evidence"

/**
 * Explains ERR records and status texts, and judges the error events of the selected time.
 * evaluateErrorEvents reads a subsystem and a code from each record, lets isFault separate faults
 * from recoveries and plain events, and takes the status from the faults alone, while
 * explainErrorCode words the evidence for every event. Status texts take a separate path: one
 * ordered table of patterns supplies both their explanations and the tests for trouble, so a new
 * row affects both.
 */
export const ERR_SUBSYSTEM_NAMES: ReadonlyMap<number, string> = new Map([
  [1, "主循环"],
  [2, "接收机"],
  [3, "罗盘"],
  [5, "遥控失控保护"],
  [6, "电池失控保护"],
  [8, "地面站失控保护"],
  [9, "围栏"],
  [10, "模式切换失败"],
  [11, "GPS"],
  [12, "坠机/失控检测"],
  [13, "翻滚模式"],
  [15, "降落伞"],
  [16, "EKF 检查"],
  [17, "EKF 失控保护"],
  [18, "气压计"],
  [19, "CPU 看门狗"],
  [20, "ADSB 避让"],
  [21, "地形"],
  [22, "导航"],
  [23, "地形失控保护"],
  [24, "EKF 主核心切换"],
  [25, "推力不足"],
  [29, "振动补偿"],
  [30, "内部错误"],
  [31, "航位推算失控保护"],
])

// In these four the code is no kind of fault, but a set of fences, a mode, an action and a core.
const FENCE = 9
const MODE_CHANGE = 10
const AVOIDANCE = 20
const CORE_SWITCH = 24

/**
 * A single fault in one of these makes the whole check FAIL; faults elsewhere, such as a refused
 * mode change (10), give WARN at most.
 */
const SEVERE_SUBSYSTEMS = new Set([5, 6, 8, FENCE, 12, 17, 19, 23, 25, 29, 30, 31])
/**
 * For these, codes 1 and 4 share a general wording, used only when KNOWN_ERRORS has no entry for
 * the pair.
 */
const SENSOR_SUBSYSTEMS = new Set([2, 3, 11, 18])

/** By subsystem and code. */
const KNOWN_ERRORS: ReadonlyMap<string, string> = new Map([
  ["1/1", "惯性传感器数据等待出现延迟，影响主循环及时执行；不能单凭此条判断传感器损坏。"],
  ["2/2", "遥控接收帧到达过晚；检查相邻遥控输入和链路记录。"],
  ["11/2", "GPS 位置出现突变并被检测逻辑标记；不等同于已确认 GPS 硬件故障。"],
  ["12/1", "飞控触发坠机检测条件；这是机载算法判定，需结合姿态、加速度和电机状态确认实际情况。"],
  ["12/2", "飞控检测到失去控制；需结合目标/实际姿态及输出确认发生过程。"],
  ["13/2", "翻滚动作中止，未按预期完成。"],
  ["15/2", "因高度过低而拒绝释放降落伞。"],
  ["15/3", "因已判定落地而拒绝释放降落伞。"],
  ["16/2", "EKF 一致性检查不通过，状态估计与观测的偏差过大；不能由此单独确定是 GPS、罗盘还是振动造成。"],
  ["18/2", "气压高度出现突变，被气压计异常检测标记。"],
  ["21/2", "所需地形数据缺失，依赖地形高度的导航可能无法继续。"],
  ["22/2", "无法设置导航目的地；检查附近消息及位置/地形有效性。"],
  ["22/3", "返航流程重新开始；这是流程变化，不等同于已确认硬件故障。"],
  ["22/4", "圆周导航初始化失败。"],
  ["22/5", "导航目的地在允许的围栏范围之外。"],
  ["22/6", "返航所需测距数据不可用。"],
  ["25/1", "触发推力不足检测：机载逻辑检测到高油门下仍无法维持预期运动；不能仅凭此条定位某个电机或电调。"],
  ["30/1", "固件检测到内部软件错误；需结合内部错误位掩码及其他消息定位，不能直接归因于硬件。"],
])

/**
 * Used for code 1 only; any other code of these subsystems needs its own entry in KNOWN_ERRORS.
 */
const FAILSAFE_TRIGGERS: ReadonlyMap<number, string> = new Map([
  [5, "遥控输入触发失控保护"],
  [6, "电池状态触发失控保护"],
  [8, "地面站通信触发失控保护"],
  [17, "状态估计异常触发 EKF 失控保护"],
  [23, "地形数据不可用触发保护"],
  [29, "检测到严重振动并启用补偿"],
  [31, "航位推算触发失控保护"],
])

/** From the lowest bit up. */
const FENCES = ["最高高度", "圆形边界", "多边形边界", "最低高度"]

/**
 * The order of the tests decides the meaning. Core switches and mode changes come before the test
 * for 0, because there 0 is a core or a mode: 10/0 is a failed change to mode 0, not a recovery.
 * Fences and avoidance come after it, so 9/0 reads as over. Exact pairs then go before general
 * wordings: 11/2 has its own text, 11/4 gets the general health text, and 11/3 ends as unknown.
 */
export function explainErrorCode(subsystem: number, code: number): string {
  const name = ERR_SUBSYSTEM_NAMES.get(subsystem)
  if (!name) return `未知子系统 ${subsystem}，事件码 ${code} 尚无已核实解释；保留原始编号。`
  if (subsystem === CORE_SWITCH)
    return `EKF 主核心切换至核心 ${code}（从 0 编号）；表示主估计器选择发生变化，本条不代表该核心故障。`
  if (subsystem === MODE_CHANGE)
    return `请求切换到飞行模式编号 ${code} 失败；此处 ECode 是目标模式编号，不是通用错误码，0 也不表示恢复。结合附近 MSG 查看拒绝原因。`
  if (code === 0)
    return `${name}：飞控记录该异常或保护已解除/恢复；不代表此前异常不存在，也不保证自动恢复原飞行模式。`
  if (subsystem === FENCE) return explainFenceBreach(code)
  if (subsystem === AVOIDANCE)
    return `ADSB 避让事件，动作编号 ${code}；此处编号表示避让动作，不是通用故障码。结合避让和模式记录确认实际动作。`
  const known = KNOWN_ERRORS.get(`${subsystem}/${code}`)
  if (known) return `${name}：${known}`
  const trigger = FAILSAFE_TRIGGERS.get(subsystem)
  if (trigger && code === 1) return `${trigger}；实际动作由当时设置和飞行状态决定，请核对模式与消息记录。`
  if (SENSOR_SUBSYSTEMS.has(subsystem) && code === 1) return `${name}：初始化失败，相关功能可能不可用。`
  if (SENSOR_SUBSYSTEMS.has(subsystem) && code === 4) return `${name}：健康检查不通过；本条未给出具体根因。`
  return `${name}：未知事件码 ${code}，尚无已核实解释；不套用其他子系统的同号含义。`
}

function explainFenceBreach(code: number): string {
  // Each position in FENCES is a bit number: code 5 (0b0101) names the first and third fence.
  const breached = FENCES.filter((_, bit) => code & (1 << bit)).join("、") || "未知类型"
  // The mask covers the four named bits and must grow along with FENCES. Code 18 (0b10010) names
  // the second fence and leaves 16 as unknown; 16 alone names none, so the fallback text appears
  // with it.
  const unknown = code & ~0b1111
  const more = unknown ? `；含未知标志 ${unknown}` : ""
  return `围栏越界：${breached}${more}。此处编号是越界类型位掩码，实际保护动作需结合模式记录。`
}

/**
 * These shared patterns carry no g flag. With it, test would keep its position between calls and
 * could miss a match in the next text.
 */
const ARMING_REFUSED = /prearm:/i
/**
 * The lookahead finds "failsafe" anywhere before the second word is sought, so the two may come in
 * either order, and the s flag lets them stand on different lines.
 */
const FAILSAFE_OVER = /^(?=.*failsafe).*(clear|resolved|off|end)/is

/** The first row that fits holds. */
const STATUS_TEXTS: readonly (readonly [pattern: RegExp, meaning: string])[] = [
  [ARMING_REFUSED, "解锁前检查未通过；冒号后的原文给出阻止解锁的条件，不表示飞机已在空中失控。"],
  [/internal.?error/i, "固件报告内部软件异常；保留原文编号供排查，不直接归因于硬件。"],
  [/watchdog/i, "看门狗相关记录，可能涉及程序运行停滞及重启；需结合启动时间和前后日志确认。"],
  [/thrust loss/i, "推力不足警告；飞控认为实际响应未达到要求，需结合油门、姿态及电机输出定位。"],
  [/crash/i, "坠机检测相关文字；表示机载检测或状态报告，需结合姿态与运动记录确认。"],
  [FAILSAFE_OVER, "失控保护解除相关文字；核对原文中的保护类型和模式，解除不等同于自动恢复原任务。"],
  [
    /battery \d+ is (low|critical|missing)/i,
    "电池电量过低，或电池监测中断；是否采取动作由失控保护设置决定，请核对同期模式记录。",
  ],
  [/failsafe/i, "失控保护相关文字；具体触发源及采取的动作以原文和同期模式记录为准。"],
]

/**
 * True for every text that the table can explain, including refused arming and a failsafe that has
 * ended.
 */
export function tellsOfTrouble(text: string): boolean {
  return STATUS_TEXTS.some(([pattern]) => pattern.test(text))
}

/** Rather than that it can't be armed, or that trouble is over. */
export function tellsOfNewTrouble(text: string): boolean {
  // Both exclusions look at the text itself, not at the row that explains it: a crash text that
  // also tells of a cleared failsafe is not new trouble.
  return tellsOfTrouble(text) && !ARMING_REFUSED.test(text) && !FAILSAFE_OVER.test(text)
}

/**
 * Row order matters: a prearm text that mentions an internal error is explained as refused arming,
 * and a cleared failsafe must be met before the general failsafe row.
 */
export function explainStatusText(text: string): string {
  return STATUS_TEXTS.find(([pattern]) => pattern.test(text))?.[1] ?? "原始状态消息；暂无已核实的进一步解释。"
}

export function evaluateErrorEvents(context: AnalysisContext): CheckOutcome {
  const records = selectedRecords(context, "ERR")
  // A record without a finite subsystem or code gives no event, yet it still counts in
  // evaluatedSamples and in the limitation about missing times.
  const errors = records.flatMap(record => {
    const [subsystem, code] = [numberIn(record, "Subsys"), numberIn(record, "ECode")]
    return subsystem === undefined || code === undefined ? [] : [{ time: record.time, subsystem, code }]
  })
  // Recoveries stay in the evidence but do not affect the status: 12/1 followed by 12/0 gives two
  // events, one severe fault and FAIL, while 12/0 alone gives INFO.
  const faults = errors.filter(({ subsystem, code }) => isFault(subsystem, code))
  const severe = faults.filter(({ subsystem }) => SEVERE_SUBSYSTEMS.has(subsystem)).length
  const summary = errors.length
    ? `记录 ${errors.length} 条错误/恢复/切换事件；严重事件 ${severe} 条。`
    : "所选区间未记录 ERR；事件缺席不能证明所有子系统正常。"
  const evidence = errors.map(({ time, subsystem, code }) =>
    plainEvidence("ERR", time, `${subsystem}/${code}`, explainErrorCode(subsystem, code)),
  )
  return {
    ...makeOutcome(
      severe ? "FAIL" : faults.length ? "WARN" : "INFO",
      summary,
      evidence,
      timelessLimitation(records),
    ),
    recommendations: faults.length
      ? ["按时间核对模式、姿态、供电及传感器记录；事件说明飞控检测到了问题，不单独证明根因。"]
      : [],
    evaluatedSamples: records.length,
  }
}

/** Code 0 says that a fault is over, except where the code is a mode. */
function isFault(subsystem: number, code: number): boolean {
  // These two must leave first, since their codes are usually not 0 and would otherwise pass as
  // faults: 24/1 only names a core.
  if (subsystem === CORE_SWITCH || subsystem === AVOIDANCE) return false
  return code !== 0 || subsystem === MODE_CHANGE
}

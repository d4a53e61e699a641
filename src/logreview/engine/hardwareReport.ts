// What a log says about the board and its sensors: their settings, their health, and what went wrong.

import type { DiagnosticRecord, HardwareReport, HealthStatistics } from "../../contracts/logAnalyses"
import type { TimeRange } from "../../contracts/logReview"
import type { LogDocument } from "./LogDocument"
import { LogView } from "./LogView"
import { firmwareLines } from "./logEvents"
import { recordsOf } from "./ParsedLog"
import { recordDescriber } from "./plainValues"
import { recordTimes, resolveLogRange, timeInRange } from "./times"

/**
 * Each pattern is anchored to its own prefix, so a parameter lands in one group at most, and one
 * that matches nothing is left out. After the prefix the keyword may stand anywhere: INS_USE2
 * matches through USE, INS_POS1_X has no keyword and does not. A group without matches stays in
 * the report with an empty list.
 */
const PARAMETER_GROUPS: readonly (readonly [title: string, names: RegExp])[] = [
  ["飞控与固件", /^(BRD_|SCHED_|SYSID_|FORMAT_VERSION)/],
  ["惯性传感器", /^INS.*(ID|USE|RATE|FILTER)/],
  ["罗盘", /^COMPASS.*(ID|USE|PRIO|EXTERN|ORIENT)/],
  ["气压计", /^BARO.*(ID|PRIMARY)/],
  ["GPS", /^GPS.*(TYPE|DELAY|AUTO|PRIMARY)/],
  ["空速计", /^ARSPD.*(TYPE|DEVID|PRIMARY|USE)/],
  ["DroneCAN", /^CAN_/],
]

/**
 * Compared with the message name alone, so every instance of a listed message gets its own
 * statistics.
 */
const HEALTH_MESSAGES = new Set("PM POWR MCU VIBE IMU BARO GPS DSF WDOG IOMC CAND STAK MON EAHR".split(" "))
const DIAGNOSTIC_MESSAGES = ["VER", "MSG", "WDOG", "IOMC", "CAND", "CANF", "STAK"]
/** They name the firmware and the board at the log's start, which a range seldom includes. */
const ALWAYS_LISTED = new Set(["VER", "MSG"])
/**
 * Numeric columns too, but a mean or maximum of the clock says nothing about health.
 */
const TIME_FIELDS = new Set(["TimeUS", "TimeMS"])

/** Without counters, any record of the message is trouble. */
const TROUBLES: readonly (readonly [message: string, counters: readonly string[], warning: string])[] = [
  ["ERR", [], "存在 ERR 错误记录，请结合事件时间线核对。"],
  ["WDOG", [], "存在看门狗记录，需排查复位原因。"],
  ["DSF", ["Dp"], "存在日志丢弃消息记录，数据可能不连续。"],
  ["VIBE", ["Clip", "Clip0", "Clip1", "Clip2"], "存在加速度计削波计数，请结合振动和采样记录检查。"],
]

export function buildHardwareReport(document: LogDocument, range: TimeRange): HardwareReport {
  // Two clocks meet here. `range` counts seconds from the log's start, as the events and series
  // do, while raw record times run on the log's own clock and need `logRange`. Swapping them would
  // select the wrong records.
  const logRange = resolveLogRange(document, range)
  const view = new LogView(document)
  const troubles = TROUBLES.filter(([message, counters]) => {
    // One positive counter inside the range is enough: Clip values 0 and 3 raise the VIBE warning,
    // a column of zeros does not. NaN is never above 0, so it raises nothing.
    const records = view.rows(message, logRange)
    if (!counters.length) return records.count > 0
    return counters.some(counter => records.column(counter).some(count => count > 0))
  })
  return {
    firmware: firmwareLines(document.events),
    groups: PARAMETER_GROUPS.map(([title, names]) => ({
      title,
      parameters: document.parameters.filter(({ name }) => names.test(name)),
    })),
    stats: healthStatistics(document, range),
    warnings: troubles.map(([, , warning]) => warning),
    changes: view
      .parameterChanges()
      .map(({ time, ...change }) => ({ time: time === undefined ? null : time - document.start, ...change })),
    events: document.events.filter(({ time }) => time === null || timeInRange(time, range)),
    details: DIAGNOSTIC_MESSAGES.flatMap(type => diagnosticRecords(document, type, logRange)),
    counts: Array.from(document.log.messagesByType, ([name, { count }]) => ({ name, count })),
    range,
  }
}

function healthStatistics(document: LogDocument, range: TimeRange): readonly HealthStatistics[] {
  // A field without values in the range has a count of 0 and is dropped, so it leaves no empty
  // row.
  return document.groups
    .filter(({ name }) => HEALTH_MESSAGES.has(name))
    .flatMap(({ key, fields }) =>
      fields
        .filter(({ name, numeric }) => numeric && !TIME_FIELDS.has(name))
        .map(({ name }) => document.series(key, name, range)),
    )
    .filter(({ count }) => count > 0)
    .map(({ label, unit, count, minimum, maximum, mean }) => ({
      id: label,
      unit,
      count,
      min: minimum,
      max: maximum,
      mean,
    }))
}

function diagnosticRecords(
  document: LogDocument,
  type: string,
  logRange: TimeRange,
): readonly DiagnosticRecord[] {
  const records = recordsOf(document.log, type)
  const describe = recordDescriber(records)
  return Array.from(recordTimes(records)).flatMap((time, index) => {
    const timeless = Number.isNaN(time)
    // A record without time cannot be tested against the range, so it is kept and listed with a
    // null time. With a range of 3 to 6, a MSG at second 0 stays and a WDOG at second 1 goes.
    if (!timeless && !ALWAYS_LISTED.has(type) && !timeInRange(time, logRange)) return []
    return [{ type, time: timeless ? null : time - document.start, text: describe(index) }]
  })
}

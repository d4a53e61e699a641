// What happened, line by line: messages, mode changes, errors, events and arming, in order of time.

import type { LogEvent, LogEventType } from "../../contracts/logReview"
import { type ParsedLog, recordsOf } from "./ParsedLog"
import { recordDescriber } from "./plainValues"
import { documentTimes } from "./times"

const EVENT_TYPES: readonly LogEventType[] = ["MSG", "MODE", "ERR", "EV", "ARM"]

/** An event without time comes first. */
export function readEvents(log: ParsedLog, start: number): readonly LogEvent[] {
  const events = EVENT_TYPES.flatMap(type => {
    const records = recordsOf(log, type)
    const times = documentTimes(records)
    const describe = recordDescriber(records)
    return Array.from({ length: records.count }, (_, index): LogEvent => {
      const time = times[index] ?? Number.NaN
      return { time: Number.isFinite(time) ? time - start : null, type, text: describe(index) }
    })
  })
  return events.sort((one, other) => (one.time ?? -1) - (other.time ?? -1))
}

/** Lines that name the firmware or carry a version's hash. A vehicle repeats them to each ground station. */
export function firmwareLines(events: readonly LogEvent[]): readonly string[] {
  const lines = events
    .filter(({ type, text }) => type === "MSG" && /ArduCopter|ArduPlane|ChibiOS|[0-9a-f]{8}/i.test(text))
    // Since 4.7, an ID and a sequence stand before the message.
    .map(({ text }) => text.replace(/^ID: .*?(?=Message: )/, ""))
  return [...new Set(lines)].slice(0, 8)
}

/** A plane logs its throttle output in percent, where other vehicles log a share of 1. */
export function logsThrottleInPercent(events: readonly LogEvent[]): boolean {
  return firmwareLines(events).some(line => line.includes("ArduPlane"))
}

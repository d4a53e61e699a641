// The two logs that the vehicle lists and sends over the log messages. Nothing is stored: each byte follows
// from its place, so that a reader can tell whether it got the right one.
import type { MavlinkMessage } from "../../contracts/messages"

const DEMO_ONBOARD_LOGS = [
  { id: 1, sizeBytes: 256, timeUtc: 1_700_000_000 },
  { id: 2, sizeBytes: 117, timeUtc: 1_700_086_400 },
]
const BYTES_PER_MESSAGE = 90

export function logList(): MavlinkMessage[] {
  const numLogs = DEMO_ONBOARD_LOGS.length
  const lastLogNum = DEMO_ONBOARD_LOGS.at(-1)?.id ?? 0
  return DEMO_ONBOARD_LOGS.map(({ id, sizeBytes: size, timeUtc }) => ({
    type: "LOG_ENTRY",
    id,
    size,
    timeUtc,
    numLogs,
    lastLogNum,
  }))
}

/** The rest of the log from there on; nothing for a log that doesn't exist. */
export function logData(id: number, offset: number): MavlinkMessage[] {
  const size = DEMO_ONBOARD_LOGS.find(log => log.id === id)?.sizeBytes ?? 0
  const messages: MavlinkMessage[] = []
  for (let ofs = Math.max(0, offset); ofs < size; ofs += BYTES_PER_MESSAGE) {
    const count = Math.min(BYTES_PER_MESSAGE, size - ofs)
    const data = Uint8Array.from({ length: BYTES_PER_MESSAGE }, (_, at) =>
      at < count ? id * 31 + ofs + at : 0,
    )
    messages.push({ type: "LOG_DATA", id, ofs, count, data })
  }
  return messages
}

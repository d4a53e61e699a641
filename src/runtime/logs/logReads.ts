// What both log engines read over the log messages: the list, one entry of it, and the bytes of a log. Each read ends with
// LOG_REQUEST_END, however it ends: until then the vehicle neither logs nor lets itself be armed.
import type { MavlinkMessage, MessageOf } from "../../contracts/messages"
import type { LogSelection } from "../../contracts/services"
import { askUntilWhole, type Piece, type Question, sendEnd } from "./askUntilWhole"
import { assertIntegerInRange, ByteCoverageBuffer } from "./ByteCoverageBuffer"
import { EARLY_END, LOG_DATA_BYTES } from "./logMessages"
import type { ReaderChannel, ReadProgress } from "./ReaderChannel"

export type LogEntry = MessageOf<"LOG_ENTRY">

type Range = { readonly ofs: number; readonly count: number; readonly leastPauseMs?: number }

/** As a count. */
const WHOLE_LOG = 0xffff_ffff
/** However long the card holds a stream up, it goes on by itself. */
const STREAM_PAUSE_MS = 3000
/** The log itself has filled the link meanwhile, so that the answers before it tell nothing of the next. */
const FIRST_GAP_MS = 250
const STALLED = "LOG download stalled with missing bytes"

const INCOMPLETE_LIST = "Incomplete LOG_ENTRY list after retries"

/** By rising number. Asks for the whole list, and then for what got lost of it. */
export async function readLogList(
  channel: ReaderChannel,
  { mayChange = false } = {},
): Promise<readonly LogEntry[]> {
  const entries = new Map<number, LogEntry>()
  let count: number | undefined
  let end = 0xffff
  const nextQuestion = (mostPieces: number) => {
    if (count === undefined) return askForEntries(channel, 0, end)
    if (entries.size >= count) return undefined
    let start = 1
    while (entries.has(start)) start++
    end = Math.min(count, start + mostPieces - 1)
    return askForEntries(channel, start, end)
  }
  const take = (entry: LogEntry) => {
    if (count !== undefined && count !== entry.numLogs && !mayChange)
      throw new Error("Log directory changed; refresh before downloading")
    count = entry.numLogs
    if (count === 0) return { isNew: true, isLast: true }
    assertIntegerInRange(entry.id, 1, count, "ArduPilot log index")
    const isNew = !entries.has(entry.id)
    entries.set(entry.id, entry)
    return { isNew, isLast: entries.size >= count || entry.id === Math.min(count, end) }
  }
  await readEntries(channel, nextQuestion, take)
  return [...entries.values()].sort((a, b) => a.id - b.id)
}

/** Asks for nothing else: a card with many logs takes long to list them, and a radio loses half of them. */
export async function readLogEntry(channel: ReaderChannel, id: number): Promise<LogEntry | undefined> {
  let found: LogEntry | undefined
  const take = (entry: LogEntry) => {
    const isAnswer = entry.id === id || entry.numLogs < id
    if (isAnswer) found = entry
    return { isNew: isAnswer, isLast: isAnswer }
  }
  await readEntries(channel, () => (found ? undefined : askForEntries(channel, id, id)), take)
  return found && found.numLogs >= id ? found : undefined
}

const askForEntries = ({ target }: ReaderChannel, start: number, end: number): Question => ({
  message: { type: "LOG_REQUEST_LIST", ...target, start, end },
})

const readEntries = (
  channel: ReaderChannel,
  nextQuestion: (mostPieces: number) => Question | undefined,
  take: (entry: LogEntry) => Piece,
): Promise<void> =>
  thenEnd(channel, () =>
    askUntilWhole(
      channel,
      nextQuestion,
      message => (message.type === "LOG_ENTRY" ? take(message) : undefined),
      INCOMPLETE_LIST,
    ),
  )

/** A vehicle closes the log that it is writing as soon as it is asked for any of it. */
export async function closeOpenLog(channel: ReaderChannel, id: number): Promise<void> {
  let isClosed = false
  const nextQuestion = () =>
    isClosed ? undefined : askForData(channel, id, { ofs: 0, count: LOG_DATA_BYTES })
  const take = (message: MavlinkMessage) => {
    isClosed = isDataOf(message, id)
    return isClosed ? { isNew: true, isLast: true } : undefined
  }
  await thenEnd(channel, () => askUntilWhole(channel, nextQuestion, take, STALLED))
}

/** Lets the vehicle stream the whole log, and go on where that breaks off. Then it asks for what got lost on the way. */
export async function streamLog(
  channel: ReaderChannel,
  { id, sizeBytes: size }: LogSelection,
  progress?: ReadProgress,
): Promise<ByteCoverageBuffer> {
  const buffer = new ByteCoverageBuffer(size)
  const { nowMs } = channel.wire
  const startMs = nowMs()
  let streamed = 0
  let streamMs = 0
  const nextRange = (mostPieces: number) => {
    const mostBytes = mostPieces * LOG_DATA_BYTES
    if (buffer.received === 0) return { ofs: 0, count: WHOLE_LOG, leastPauseMs: STREAM_PAUSE_MS }
    if (buffer.end < size) return { ofs: buffer.end, count: Math.min(size - buffer.end, mostBytes) }
    if (streamed === 0) {
      streamed = buffer.received
      streamMs = Math.max(1, nowMs() - startMs)
      channel.answerMs = FIRST_GAP_MS
    }
    // Gaps that lie near each other are filled at once: what stands between them comes sooner than another answer. How long
    // that takes shows with the first gap.
    const apart = buffer.received > streamed ? (streamed * (channel.answerMs ?? 0)) / streamMs : 0
    return { ofs: buffer.frontier, count: Math.min(buffer.missingEnd(apart) - buffer.frontier, mostBytes) }
  }
  await fillBuffer(channel, id, buffer, nextRange, progress)
  return buffer
}

/** Asks for so many packets at a time, and for no more until they are all there. */
export async function readLogInWindows(
  channel: ReaderChannel,
  { id, sizeBytes: size }: LogSelection,
  packets: number,
  progress?: ReadProgress,
): Promise<ByteCoverageBuffer> {
  const buffer = new ByteCoverageBuffer(size)
  const nextRange = () => ({
    ofs: buffer.frontier,
    count: Math.min(size - buffer.frontier, packets * LOG_DATA_BYTES),
  })
  await fillBuffer(channel, id, buffer, nextRange, progress)
  return buffer
}

async function fillBuffer(
  channel: ReaderChannel,
  id: number,
  buffer: ByteCoverageBuffer,
  nextRange: (mostPieces: number) => Range,
  progress?: ReadProgress,
): Promise<void> {
  const size = buffer.bytes.length
  let end = 0
  let highestEnd = 0
  const nextQuestion = (mostPieces: number) => {
    if (buffer.isComplete) return undefined
    const range = nextRange(mostPieces)
    if (range.ofs < highestEnd) channel.retryCount++
    end = range.ofs + range.count
    highestEnd = Math.max(highestEnd, end)
    return askForData(channel, id, range)
  }
  const take = (message: MavlinkMessage) => {
    if (!isDataOf(message, id)) return undefined
    const isNew = takePacket(buffer, message)
    if (isNew) progress?.(buffer.received, size)
    const heardEnd = Math.max(buffer.frontier, message.ofs + message.count)
    return { isNew, isLast: heardEnd >= Math.min(size, end) }
  }
  await thenEnd(channel, () => askUntilWhole(channel, nextQuestion, take, STALLED))
}

/** True when it brings something new. An empty packet says that the log ends at its offset. */
function takePacket(buffer: ByteCoverageBuffer, { ofs, count, data }: MessageOf<"LOG_DATA">): boolean {
  const size = buffer.bytes.length
  assertIntegerInRange(count, 0, LOG_DATA_BYTES, "LOG_DATA count")
  if (count > data.length) throw new Error("Truncated LOG_DATA payload")
  assertIntegerInRange(ofs, 0, size, "LOG_DATA offset")
  if (count === 0 && ofs !== size) throw new Error(EARLY_END)
  return count > 0 && buffer.add(ofs, data, count) > 0
}

const askForData = (
  { target }: ReaderChannel,
  id: number,
  { ofs, count, leastPauseMs }: Range,
): Question => ({
  message: { type: "LOG_REQUEST_DATA", ...target, id, ofs, count },
  ...(leastPauseMs && { leastPauseMs }),
})

const isDataOf = (message: MavlinkMessage, id: number): message is MessageOf<"LOG_DATA"> =>
  message.type === "LOG_DATA" && message.id === id

async function thenEnd(channel: ReaderChannel, exchange: () => Promise<void>): Promise<void> {
  try {
    await exchange()
  } finally {
    await sendEnd(channel).catch(() => {})
  }
}

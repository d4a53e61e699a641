// The verified reader's exchanges over the log messages. Each ends with LOG_REQUEST_END, however it ends:
// until then the vehicle neither logs nor lets itself be armed.
import type { MavlinkMessage, MessageOf } from "../../contracts/messages"
import type { LogSelection } from "../../contracts/services"
import { assertIntegerInRange, ByteCoverageBuffer } from "./ByteCoverageBuffer"
import { EARLY_END, isAnswered, LOG_DATA_BYTES, missingEntries, REST_OF_LOG } from "./logMessages"
import type { ReaderChannel, ReadProgress } from "./ReaderChannel"

export type LogEntry = MessageOf<"LOG_ENTRY">

const STREAM_SILENCE_MS = 3000
const REFILL_SILENCE_MS = 500
const STREAM_STALLS = 3
/** Until the silence has lasted as long as the one that ends a stream. A bad link loses several answers in a row. */
const REFILL_STALLS = 23
const STALLED = "LOG download stalled with missing bytes"

/** By rising number. What a lossy link drops in one attempt may come in the next. */
export function readLogList(channel: ReaderChannel): Promise<readonly LogEntry[]> {
  return thenEnd(channel, async () => {
    const entries = new Map<number, LogEntry>()
    let count: number | undefined
    for (let attempts = 0; attempts <= channel.retries; attempts++) {
      const asked = missingEntries(entries, count)
      await sendEnd(channel)
      await channel.send({ type: "LOG_REQUEST_LIST", ...channel.target, ...asked })
      let deadline = channel.deadlineIn()
      while (!isAnswered(asked, entries)) {
        const entry = await channel.nextInTime(deadline)
        if (!entry) break
        if (entry.type !== "LOG_ENTRY") continue
        if (count !== undefined && count !== entry.numLogs)
          throw new Error("Log directory changed; refresh before downloading")
        count = entry.numLogs
        if (count === 0) return []
        assertIntegerInRange(entry.id, 1, count, "ArduPilot log index")
        if (!entries.has(entry.id)) {
          deadline = channel.deadlineIn()
          attempts = -1
        }
        entries.set(entry.id, entry)
        if (entries.size === count) return [...entries.values()].sort((a, b) => a.id - b.id)
      }
    }
    throw new Error("Incomplete LOG_ENTRY list after retries")
  })
}

/** A vehicle closes the log that it is writing as soon as it is asked for any of it. */
export function closeOpenLog(channel: ReaderChannel, id: number): Promise<void> {
  return thenEnd(channel, async () => {
    for (let stalls = 0; stalls <= STREAM_STALLS; stalls++) {
      if (stalls > 0) channel.retryCount++
      await askForData(channel, id, 0, LOG_DATA_BYTES)
      const deadline = channel.deadlineIn(STREAM_SILENCE_MS)
      for (let heard = await channel.nextInTime(deadline); heard; heard = await channel.nextInTime(deadline))
        if (isDataOf(heard, id)) return
    }
    throw new Error(STALLED)
  })
}

/** Lets the vehicle stream the whole log. Then it asks for what got lost on the way. */
export function streamLog(
  channel: ReaderChannel,
  { id, sizeBytes }: LogSelection,
  progress?: ReadProgress,
): Promise<ByteCoverageBuffer> {
  return thenEnd(channel, async () => {
    const buffer = new ByteCoverageBuffer(sizeBytes)
    const startMs = channel.wire.nowMs()
    await hearStream(channel, id, buffer, progress)
    const streamMs = Math.max(1, channel.wire.nowMs() - startMs)
    if (!buffer.isComplete) await fillGaps(channel, id, buffer, streamMs, progress)
    return buffer
  })
}

/** Until the end of the log has come. A stream that breaks off is asked to go on from there. */
async function hearStream(
  channel: ReaderChannel,
  id: number,
  buffer: ByteCoverageBuffer,
  progress?: ReadProgress,
): Promise<void> {
  const size = buffer.bytes.length
  let highestEnd = 0
  let stalls = 0
  await askForData(channel, id, 0, REST_OF_LOG)
  let deadline = channel.deadlineIn(STREAM_SILENCE_MS)
  while (highestEnd < size) {
    const heard = await channel.nextBefore(deadline)
    if (isDataOf(heard, id)) {
      const isNew = takeStreamPacket(buffer, heard, progress)
      highestEnd = Math.max(highestEnd, heard.ofs + heard.count)
      if (isNew) {
        stalls = 0
        deadline = channel.deadlineIn(STREAM_SILENCE_MS)
      }
    }
    if (highestEnd >= size || (heard && !channel.hasPassed(deadline))) continue
    if (++stalls > STREAM_STALLS) throw new Error(STALLED)
    channel.retryCount++
    await askForData(channel, id, highestEnd, REST_OF_LOG)
    deadline = channel.deadlineIn(STREAM_SILENCE_MS)
  }
}

/**
 * One gap after the other. Those that lie near each other are filled at once: what stands between them comes sooner than
 * another answer would.
 */
async function fillGaps(
  channel: ReaderChannel,
  id: number,
  buffer: ByteCoverageBuffer,
  /** How long the whole log took. */
  streamMs: number,
  progress?: ReadProgress,
): Promise<void> {
  const size = buffer.bytes.length
  // The last packets of the stream may still be on their way.
  let gap = { ofs: -1, end: size, askedMs: 0 }
  let answerMs = 0
  let stalls = 0
  let deadline = channel.deadlineIn(REFILL_SILENCE_MS)
  for (;;) {
    const heard = await channel.nextBefore(deadline)
    let isAnswered = false
    if (isDataOf(heard, id)) {
      const isNew = takeStreamPacket(buffer, heard, progress)
      if (buffer.isComplete) return
      if (heard.ofs === gap.ofs) answerMs = channel.wire.nowMs() - gap.askedMs
      if (isNew) {
        isAnswered = heard.ofs + heard.count >= gap.end
        stalls = 0
        deadline = channel.deadlineIn(REFILL_SILENCE_MS)
      }
    }
    if (heard && !isAnswered && buffer.frontier < gap.end && !channel.hasPassed(deadline)) continue
    if (++stalls > REFILL_STALLS) throw new Error(STALLED)
    channel.retryCount++
    const end = buffer.missingEnd((size * answerMs) / streamMs)
    gap = { ofs: buffer.frontier, end, askedMs: channel.wire.nowMs() }
    await askForData(channel, id, gap.ofs, end - gap.ofs)
    // Whoever asks again before a distant answer has come cuts it off, and always at the same place.
    deadline = channel.deadlineIn(REFILL_SILENCE_MS * Math.min(1 + stalls, 4))
  }
}

/** True when it brings something new. An empty packet says that the log ends at its offset. */
function takeStreamPacket(
  buffer: ByteCoverageBuffer,
  packet: MessageOf<"LOG_DATA">,
  progress?: ReadProgress,
): boolean {
  const size = buffer.bytes.length
  assertWholePacket(packet)
  assertIntegerInRange(packet.ofs, 0, size, "LOG_DATA offset")
  if (packet.count === 0 && packet.ofs !== size) throw new Error(EARLY_END)
  if (packet.count === 0 || buffer.add(packet.ofs, packet.data, packet.count) === 0) return false
  progress?.(buffer.received, size)
  return true
}

/** Asks for so many packets at a time, and for no more until they are all there. */
export function readLogInWindows(
  channel: ReaderChannel,
  { id, sizeBytes: size }: LogSelection,
  packets: number,
  progress?: ReadProgress,
): Promise<ByteCoverageBuffer> {
  return thenEnd(channel, async () => {
    const buffer = new ByteCoverageBuffer(size)
    let stalls = 0
    await sendEnd(channel)
    while (!buffer.isComplete) {
      const { frontier: ofs, received: before } = buffer
      const end = Math.min(size, ofs + packets * LOG_DATA_BYTES)
      await channel.send({ type: "LOG_REQUEST_DATA", ...channel.target, id, ofs, count: end - ofs })
      let deadline = channel.deadlineIn()
      while (buffer.frontier < end) {
        const heard = await channel.nextInTime(deadline)
        if (!heard) break
        if (!isDataOf(heard, id)) continue
        assertWholePacket(heard)
        if (buffer.add(heard.ofs, heard.data, heard.count) === 0) continue
        deadline = channel.deadlineIn()
        progress?.(buffer.received, size)
      }
      stalls = buffer.received > before ? 0 : stalls + 1
      if (buffer.frontier >= end) continue
      channel.retryCount++
      if (stalls > channel.retries) throw new Error(STALLED)
      await sendEnd(channel)
    }
    return buffer
  })
}

function isDataOf(message: MavlinkMessage | null, id: number): message is MessageOf<"LOG_DATA"> {
  return message?.type === "LOG_DATA" && message.id === id
}

function assertWholePacket({ count, data }: MessageOf<"LOG_DATA">): void {
  assertIntegerInRange(count, 0, LOG_DATA_BYTES, "LOG_DATA count")
  if (count > data.length) throw new Error("Truncated LOG_DATA payload")
}

async function askForData(channel: ReaderChannel, id: number, ofs: number, count: number): Promise<void> {
  await sendEnd(channel)
  await channel.send({ type: "LOG_REQUEST_DATA", ...channel.target, id, ofs, count })
}

const sendEnd = (channel: ReaderChannel) => channel.send({ type: "LOG_REQUEST_END", ...channel.target })

async function thenEnd<Result>(channel: ReaderChannel, exchange: () => Promise<Result>): Promise<Result> {
  try {
    return await exchange()
  } finally {
    await sendEnd(channel).catch(() => {})
  }
}

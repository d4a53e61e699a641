// How both log engines ask a vehicle for what it has logged: again and again for what is missing, until all has come.
//
// A vehicle answers one question to its end, and ignores all others until then. So a question that comes too early does no
// harm, but LOG_REQUEST_END before it does: it cuts off the answer to the last one, over a distant link each time at the
// same place. It is sent only to a vehicle that seems busy with what somebody else has asked for.
import type { MavlinkMessage } from "../../contracts/messages"
import type { ReaderChannel } from "./ReaderChannel"

export type Question = {
  readonly message: MavlinkMessage
  /** Its answer may pause for so long, over a quick link, too. */
  readonly leastPauseMs?: number
}

/** What a message is to the question that was asked last. */
export type Piece = { readonly isNew: boolean; readonly isLast: boolean }

/** Nothing has come for too long. */
export class LogSilence extends Error {}

const LEAST_PAUSE_MS = 100
/** After so many questions without any answer, it may go to another link. */
const IN_VAIN = 2
const GROWTH = 1.2

export async function askUntilWhole(
  channel: ReaderChannel,
  /** Takes how many pieces the link can be expected to carry at once. */
  nextQuestion: (mostPieces: number) => Question | undefined,
  /** Answers nothing for a message that belongs to something else. */
  take: (message: MavlinkMessage) => Piece | undefined,
  silence: string,
): Promise<void> {
  const { nowMs } = channel.wire
  const patienceMs = channel.timeoutMs * (channel.retries + 1)
  /** Anything: what was asked for before stands in the way of the answer, but it does end. */
  let heardMs = nowMs()
  let isWhole = true
  let inVain = 0
  let isBusyElsewhere = true
  let mostPieces = Number.POSITIVE_INFINITY
  for (let question = nextQuestion(mostPieces); question; question = nextQuestion(mostPieces)) {
    if (isBusyElsewhere) await sendEnd(channel)
    isBusyElsewhere = false
    await channel.send(question.message)
    const { leastPauseMs = LEAST_PAUSE_MS } = question
    const askedMs = nowMs()
    let answeredMs = askedMs
    // What comes after a repeated question may still answer the first.
    let isMeasured = !isWhole
    let pieces = 0
    isWhole = false
    while (!isWhole) {
      const message = await channel.nextBefore(answeredMs + Math.max(leastPauseMs, channel.pauseMs))
      if (!message) break
      heardMs = nowMs()
      const piece = take(message)
      isBusyElsewhere ||= !piece
      if (!piece) continue
      pieces++
      answeredMs = heardMs
      if (piece.isNew && !isMeasured) {
        channel.answerMs = heardMs - askedMs
        isMeasured = true
      }
      isWhole = piece.isLast
    }
    // A radio that is given more than it holds drops the rest, and each time the same.
    if (isWhole) mostPieces = Math.max(mostPieces, Math.ceil(pieces * GROWTH))
    else if (pieces > 0) mostPieces = pieces
    inVain = pieces > 0 ? 0 : inVain + 1
    isBusyElsewhere ||= inVain >= IN_VAIN
    if (isWhole) continue
    if (nowMs() - heardMs >= patienceMs) throw new LogSilence(silence)
    channel.hasLost = true
    // Or the link has become slower.
    if (channel.answerMs && channel.pauseMs < channel.timeoutMs) channel.answerMs *= GROWTH
  }
}

export const sendEnd = (channel: ReaderChannel): Promise<void> =>
  channel.send({ type: "LOG_REQUEST_END", ...channel.target })

// How both log engines ask a vehicle for what it has logged: again and again for what is missing, until all has come.
//
// A vehicle answers one question to its end, and ignores all others until then. So a question that comes too early does no
// harm, but LOG_REQUEST_END before it does: it cuts off the answer to the last one, over a distant link each time at the
// same place. It is sent only to a vehicle that seems busy with what somebody else has asked for.
import type { MavlinkMessage } from "../../contracts/messages"
import type { ReaderChannel } from "./ReaderChannel"

export type Question = {
  readonly message: MavlinkMessage
  /** How long its answer may pause; twice the time of the vehicle's last answer when absent. */
  readonly pauseMs?: number
}

/** What a message is to the question that was asked last. */
export type Piece = { readonly isNew: boolean; readonly isLast: boolean }

/** Nothing new has come for too long. */
export class LogSilence extends Error {}

/** So many questions without any answer: it may go to another link. */
const IN_VAIN = 2

export async function askUntilWhole(
  channel: ReaderChannel,
  nextQuestion: () => Question | undefined,
  /** Answers nothing for a message that belongs to something else. */
  take: (message: MavlinkMessage) => Piece | undefined,
  silence: string,
): Promise<void> {
  const { nowMs } = channel.wire
  const patienceMs = channel.timeoutMs * (channel.retries + 1)
  let newsMs = nowMs()
  /** So many questions in a row have brought nothing new. */
  let inVain = 0
  let isBusyElsewhere = true
  for (let question = nextQuestion(); question; question = nextQuestion()) {
    if (isBusyElsewhere) await sendEnd(channel)
    isBusyElsewhere = false
    await channel.send(question.message)
    const askedMs = nowMs()
    let heardMs = askedMs
    // What comes after a repeated question may still answer the first.
    let isMeasured = inVain > 0
    let isOver = false
    while (!isOver) {
      const pauseMs = question.pauseMs ?? channel.usualPauseMs * (1 + inVain)
      const message = await channel.nextBefore(Math.min(heardMs + pauseMs, newsMs + patienceMs))
      if (!message) break
      const piece = take(message)
      isBusyElsewhere ||= !piece
      if (!piece) continue
      heardMs = nowMs()
      if (!isMeasured) channel.answerMs = heardMs - askedMs
      isMeasured = true
      if (piece.isNew) {
        newsMs = heardMs
        inVain = 0
      }
      isOver = piece.isLast
    }
    if (isOver) continue
    if (nowMs() - newsMs >= patienceMs) throw new LogSilence(silence)
    inVain++
    isBusyElsewhere ||= inVain >= IN_VAIN
    channel.hasLost = true
  }
}

export const sendEnd = (channel: ReaderChannel): Promise<void> =>
  channel.send({ type: "LOG_REQUEST_END", ...channel.target })

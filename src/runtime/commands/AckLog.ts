// The last answers to commands. When a command fails, the user reads here what the vehicle did say.
import type { StatusTextEntry } from "../../contracts/vehicle"
import { isBannerLine } from "../board/bootBanner"
import { commandLabel, commandResultName } from "./commandNames"

export const COMMAND_ACK_LOG_LIMIT = 20

/** A vehicle refuses first and says why afterwards. */
export const REASON_WAIT_MS = 1000

export type LoggedAck = {
  readonly command: number
  readonly result: number
  readonly receivedAtMs: number
  readonly sourceSystemId: number
  readonly sourceComponentId: number
  /** It came from somebody else than the vehicle, and counts for nothing. */
  readonly foreign: boolean
}

export function withLoggedAck(log: readonly LoggedAck[], ack: LoggedAck): readonly LoggedAck[] {
  return [ack, ...log.slice(0, COMMAND_ACK_LOG_LIMIT - 1)]
}

/** Both lists run from the newest to the oldest. */
export function describeTimeout(
  command: number,
  timeoutMs: number,
  log: readonly LoggedAck[],
  notices: readonly StatusTextEntry[],
  nowMs: number,
): string {
  const answers = log.slice(0, 5).map(ack => describeAck(ack, nowMs))
  const texts = saidSince(notices, nowMs - timeoutMs).slice(0, 3)
  return [
    `Timed out waiting for ${commandLabel(command)} acknowledgment after ${timeoutMs}ms.`,
    answers.length > 0
      ? `Recent COMMAND_ACKs received: ${answers.join("; ")}.`
      : "No COMMAND_ACKs received during the wait.",
    ...(texts.length > 0 ? [`Recent autopilot messages: ${joinTexts(texts)}.`] : []),
  ].join(" ")
}

/** Refusals are explained in a status line that comes with them, or by what keeps the vehicle from arming. */
export function describeRefusal(
  command: number,
  result: number,
  notices: readonly StatusTextEntry[],
  preArmIssues: Iterable<{ readonly text: string; readonly lastSeenAtMs: number }>,
  refusedAtMs: number,
): string {
  const reasons = saidSince(notices, refusedAtMs - 2000)
    .filter(
      ({ text, receivedAtMs }) =>
        receivedAtMs <= refusedAtMs + REASON_WAIT_MS && !/^prearm\b/i.test(text.trim()),
    )
    .slice(0, 2)
  const issues = [...preArmIssues].sort((a, b) => b.lastSeenAtMs - a.lastSeenAtMs).slice(0, 3)
  return [
    `Autopilot rejected ${commandLabel(command)} (${commandResultName(result)}).`,
    ...(reasons.length > 0 ? [`Reason from autopilot: ${joinTexts(reasons)}.`] : []),
    ...(issues.length > 0 ? [`Active pre-arm issue(s) to clear first: ${joinTexts(issues)}.`] : []),
  ].join(" ")
}

/** The vehicle's own words, without the lines that this program writes between them, and those that it asks for. */
function saidSince(notices: readonly StatusTextEntry[], sinceMs: number): readonly StatusTextEntry[] {
  return notices.filter(
    ({ source, text, receivedAtMs }) =>
      source === "STATUSTEXT" && receivedAtMs >= sinceMs && !isBannerLine(text),
  )
}

function describeAck(ack: LoggedAck, nowMs: number): string {
  const sender = ack.foreign
    ? ` from sys=${ack.sourceSystemId} comp=${ack.sourceComponentId} (ignored: not the vehicle)`
    : ""
  const seconds = Math.round(nowMs - ack.receivedAtMs) / 1000
  return `${commandLabel(ack.command)} result=${commandResultName(ack.result)}${sender} ${seconds}s ago`
}

function joinTexts(entries: readonly { readonly text: string }[]): string {
  return [...new Set(entries.map(({ text }) => text))].join("; ")
}

// The download as the user sees it: the guided action "request-parameters", moved along step by step.
import type { GuidedActionStatus } from "../../contracts/guidedActions"
import type { ParameterDomainHost } from "../ParameterDomainHost"

const ACTION = "request-parameters"

/**
 * The record is built anew at each step, so the instructions and the start time are carried over
 * from the previous one. Only "requested" restarts the clock; another status falls back to the
 * present time when no start is known.
 */
export function showDownload(
  { guidedActions, scheduler }: ParameterDomainHost,
  status: GuidedActionStatus,
  summary: string,
  newInstructions?: readonly string[],
): void {
  const previous = guidedActions.getAction(ACTION)
  // Read once, so that the times within one step agree.
  const nowMs = scheduler.nowMs()
  guidedActions.setAction(ACTION, {
    actionId: ACTION,
    status,
    summary,
    instructions: newInstructions ?? previous.instructions,
    statusTexts: [],
    startedAtMs: status === "requested" ? nowMs : (previous.startedAtMs ?? nowMs),
    updatedAtMs: nowMs,
    ...(status === "succeeded" && { completedAtMs: nowMs }),
  })
}

export const failDownload = ({ guidedActions }: ParameterDomainHost, error: unknown): void =>
  guidedActions.failAction(ACTION, error)

// Where the vehicle link stands, as the whole shell sees it, and how one state follows from another.
import type { OverviewSnapshot } from "../../contracts/pages"

/**
 * offline: no link, or the user ended it. connecting: waiting for a vehicle. connected: a vehicle is identified.
 * restarting: a page has restarted it, and the link comes back by itself. failed: back to offline after a moment.
 * lost: gone without the user's wish.
 */
export type LinkState = "offline" | "connecting" | "connected" | "restarting" | "failed" | "lost"

/** There is a link to end, or to give up. */
export const isOpen = (state: LinkState): boolean =>
  state === "connecting" || state === "connected" || state === "restarting"

export type LinkFacts = {
  readonly state: LinkState
  /** The user wants the link to end, so its end is no loss. */
  readonly leaving: boolean
}

type LinkReport = Pick<OverviewSnapshot, "connected" | "linkEnded">

/** "Connected" comes from what the vehicle reports, never from a finished call. */
export function stateFromOverview(facts: LinkFacts, report: LinkReport): LinkState {
  const { state, leaving } = facts
  if (leaving) return report.connected ? state : "offline"
  if (report.connected) return "connected"
  if (state === "connected") return "lost"
  if (state === "connecting" && report.linkEnded) return "failed"
  return state
}

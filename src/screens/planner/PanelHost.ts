// What the panels of the flight overview share. Each panel keeps its own state, draws its own markup, names its own
// actions, and forgets what belongs to one visit in `leave`.
import { type Content, html, type Markup, type Screen } from "../../ui/kit"
import type { FlightPlannerController, FlightPlannerSnapshot } from "./FlightPlannerController"

export type PanelHost = Pick<Screen, "redraw" | "act" | "left"> & {
  readonly planner: FlightPlannerController
  readonly stopManualControl: () => void
  /** Lets go of the sticks, asks, and runs the action only after a yes. A silent vehicle leaves only what is urgent open. */
  readonly confirmThen: (question: string, action: () => unknown, isUrgent?: boolean) => Promise<void>
  /** Good news for the feedback line, until the next action. */
  readonly say: (note: string) => void
}

/** A copter or plane is alive. */
export const isReachable = ({ stale, otherVehicle, replaced }: FlightPlannerSnapshot): boolean =>
  !stale && !otherVehicle && !replaced

/** And it is free for the next transfer or command. */
export const isOnline = (snapshot: FlightPlannerSnapshot): boolean => isReachable(snapshot) && !snapshot.busy

/** A control below its name. */
export const labelled = (label: string, control: Content): Markup =>
  html`<label class="labelled"><span class="caption">${label}</span>${control}</label>`

// Connects and disconnects at the press of a button, and knows where that stands. It never decides by itself
// that a vehicle is connected: the overview says so. Whatever happens late counts only while it belongs to
// the newest attempt.

import { errorText } from "../../basics/errorText"
import { Turns } from "../../basics/Turns"
import type { OverviewSnapshot } from "../../contracts/pages"
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import type { ConnectionOperations, LinkKind, LinkSettings } from "../connection/operations"
import { type LinkState, stateFromOverview } from "./linkState"

export type LinkPorts = Pick<ConnectionOperations, "connect" | "disconnect"> & {
  readonly scheduler: Scheduler
  readonly onState: (state: LinkState) => void
  /** After a change of anything else that is shown. */
  readonly onChange: () => void
}

const FAILED_FOR_MS = 3000

export class LinkMachine {
  readonly #ports: LinkPorts
  #state: LinkState = "offline"
  /** One for each attempt and each end. */
  readonly #turns = new Turns()
  #leaving = false
  #reset: Cancellable | undefined
  /** Why the last connect failed, in the words of whoever failed. */
  failure = ""
  /** Why the last disconnect was refused. */
  refusal = ""
  /** The vehicle has gone over to showing its storage as a disk. */
  massStorage = ""

  constructor(ports: LinkPorts) {
    this.#ports = ports
  }

  get state(): LinkState {
    return this.#state
  }

  /** Also while its vehicle restarts: what the user had open stays. */
  get isUp(): boolean {
    return this.#state === "connected" || this.#state === "restarting"
  }

  async connect(kind: LinkKind, settings: LinkSettings): Promise<void> {
    const isCurrent = this.#turns.begin()
    this.#leaving = false
    this.failure = ""
    this.refusal = ""
    this.massStorage = ""
    this.setLinkState("connecting")
    try {
      await this.#ports.connect(kind, settings)
    } catch (error) {
      if (!isCurrent()) return
      this.failure = errorText(error, "未知原因")
      this.setLinkState("failed")
      // The overview may have told of the failure before, but not of its reason.
      this.#ports.onChange()
    }
  }

  /** What the button does while there is something to end. */
  async end(): Promise<void> {
    if (this.#state === "failed") {
      this.#turns.begin()
      this.failure = ""
      this.setLinkState("offline")
      return
    }
    const isCurrent = this.#turns.begin()
    this.#leaving = true
    this.refusal = ""
    // A refusal comes at once, and then nothing has happened. Any other end may take its time.
    const underWay = this.#ports.scheduler.schedule(() => {
      if (isCurrent()) this.setLinkState("offline")
    }, 0)
    try {
      await this.#ports.disconnect()
      if (!isCurrent()) return
      underWay.cancel()
      this.setLinkState("offline")
      this.#leaving = false
    } catch (error) {
      if (!isCurrent()) return
      underWay.cancel()
      this.#leaving = false
      this.refusal = errorText(error, "未知原因")
      this.#ports.onChange()
    }
  }

  hearOverview(report: Pick<OverviewSnapshot, "connected" | "linkEnded">): void {
    const facts = { state: this.#state, leaving: this.#leaving }
    if (!report.connected) this.#leaving = false
    this.setLinkState(stateFromOverview(facts, report))
  }

  /** The user has gone on to something else, and knows what went wrong. */
  dismissTrouble(): void {
    this.refusal = ""
    if (this.#state !== "failed") this.failure = ""
  }

  /** A screen is about to end the link, or has sent the vehicle away: that is no loss. */
  hearRelease(): void {
    this.#turns.begin()
    this.#leaving = true
    this.setLinkState("offline")
  }

  /** A page has restarted the vehicle. `isBack` completes with the new link. */
  async hearRestart(isBack: Promise<unknown>): Promise<void> {
    const isCurrent = this.#turns.begin()
    this.#leaving = false
    this.setLinkState("restarting")
    await isBack.catch(() => {
      if (isCurrent()) this.setLinkState("lost")
    })
  }

  hearMassStorage(text: string): void {
    this.massStorage = text
    this.hearRelease()
    this.#ports.onChange()
  }

  /** The one place where the state changes. From outside, only the design preview calls it. */
  setLinkState(state: LinkState): void {
    if (state === this.#state) return
    this.#reset?.cancel()
    this.#state = state
    this.refusal = ""
    if (state === "failed") {
      this.#reset = this.#ports.scheduler.schedule(() => this.setLinkState("offline"), FAILED_FOR_MS)
    }
    this.#ports.onState(state)
  }
}

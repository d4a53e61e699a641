// The records of the five guided actions, and the watch that ends an action of which nothing more is heard.
// An active action blocks every parameter write, so none may stay active for ever.

import { errorText } from "../../basics/errorText"
import type { GuidedAction, GuidedActionId, GuidedActions } from "../../contracts/guidedActions"
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import {
  cloneGuidedAction,
  createInitialGuidedActions,
  hasActiveGuidedAction,
  initialGuidedAction,
  isActiveGuidedAction,
} from "../../parameters/guidedActions"

/** One start of an action. It is over as soon as the action is cancelled, reset or started anew. */
export type ActionRun = { readonly isCurrent: () => boolean }

/** What a step of a dialogue says. The times and the recent status texts stay with the record. */
export type ActionStep = Pick<GuidedAction, "summary" | "instructions"> &
  Partial<Pick<GuidedAction, "ctaLabel" | "progressPct">>

export class GuidedActionRecords {
  readonly #scheduler: Scheduler
  readonly #silenceMs: number
  readonly #onSilence: (actionId: GuidedActionId) => void
  readonly #watches = new Map<GuidedActionId, Cancellable>()
  readonly #runs = new Map<GuidedActionId, ActionRun>()
  #actions: GuidedActions = createInitialGuidedActions()

  constructor(scheduler: Scheduler, silenceMs: number, onSilence: (actionId: GuidedActionId) => void) {
    this.#scheduler = scheduler
    this.#silenceMs = silenceMs
    this.#onSilence = onSilence
  }

  get(actionId: GuidedActionId): GuidedAction {
    return this.#actions[actionId]
  }

  /** Every change makes a new record, so this one may be handed out. */
  get all(): GuidedActions {
    return this.#actions
  }

  isActive(actionId: GuidedActionId): boolean {
    return isActiveGuidedAction(this.#actions[actionId])
  }

  hasActive(): boolean {
    return hasActiveGuidedAction(this.#actions)
  }

  store(action: GuidedAction): void {
    this.#actions = { ...this.#actions, [action.actionId]: cloneGuidedAction(action) }
    if (!isActiveGuidedAction(action)) this.#stopWatch(action.actionId)
  }

  /** The command is about to be sent. */
  begin(actionId: GuidedActionId, step: ActionStep): ActionRun {
    const nowMs = this.#scheduler.nowMs()
    this.#stopWatch(actionId)
    this.store({
      actionId,
      status: "requested",
      statusTexts: [],
      startedAtMs: nowMs,
      updatedAtMs: nowMs,
      ...step,
    })
    const run = { isCurrent: () => this.#runs.get(actionId) === run }
    this.#runs.set(actionId, run)
    return run
  }

  /** The vehicle is at work, and was just heard of. */
  run(actionId: GuidedActionId, step: ActionStep): void {
    const { startedAtMs = this.#scheduler.nowMs() } = this.#actions[actionId]
    this.store({ ...this.#touched(actionId), startedAtMs, status: "running", ...step })
    this.heard(actionId)
  }

  succeed(actionId: GuidedActionId, step: ActionStep): void {
    this.#complete(actionId, "succeeded", step)
  }

  fail(actionId: GuidedActionId, error: unknown): void {
    const summary = errorText(error, "Unknown guided action error.")
    this.#complete(actionId, "failed", { summary })
  }

  /** Back to the first step. A start that still waits for its answer no longer counts. */
  toIdle(actionId: GuidedActionId): void {
    this.#runs.delete(actionId)
    this.store(initialGuidedAction(actionId))
  }

  /** News of a running action: the watch begins anew. */
  heard(actionId: GuidedActionId): void {
    this.#stopWatch(actionId)
    const expire = () => {
      if (this.isActive(actionId)) this.#onSilence(actionId)
    }
    this.#watches.set(actionId, this.#scheduler.schedule(expire, this.#silenceMs))
  }

  destroy(): void {
    for (const actionId of [...this.#watches.keys()]) this.#stopWatch(actionId)
  }

  #complete(actionId: GuidedActionId, status: "succeeded" | "failed", step: Partial<ActionStep>): void {
    const completedAtMs = this.#scheduler.nowMs()
    this.store({ ...this.#touched(actionId), status, ...step, completedAtMs })
  }

  /** The record as it goes on: what belongs to the last step alone is gone. */
  #touched(actionId: GuidedActionId): GuidedAction {
    const { ctaLabel, completedAtMs, ...kept } = this.#actions[actionId]
    return { ...kept, updatedAtMs: this.#scheduler.nowMs() }
  }

  #stopWatch(actionId: GuidedActionId): void {
    this.#watches.get(actionId)?.cancel()
    this.#watches.delete(actionId)
  }
}

// The texts that the user has typed for parameters, by name, as they were typed. It judges none of them.
import { createSnapshotStore } from "../../basics/snapshotStore"
import type { ParameterStats } from "../../contracts/parameters"
import type { ParameterDraftEntry } from "./draftEntries"

export type EditedValues = Readonly<Record<string, string>>

export class ParameterDraftStore {
  readonly #store = createSnapshotStore<{ editedValues: EditedValues }>({ editedValues: {} })
  /** When the download was requested that has been pruned for last. */
  #prunedForMs: number | undefined

  /** Frozen, and the very same record until something changes. */
  readonly getSnapshot = (): EditedValues => this.#store.getSnapshot().editedValues

  readonly subscribe = this.#store.subscribe

  /** The names come from the vehicle, so one may well be "constructor". */
  textOf(name: string): string | undefined {
    const drafts = this.getSnapshot()
    return Object.hasOwn(drafts, name) ? drafts[name] : undefined
  }

  setDraft(name: string, text: string): void {
    this.mergeDrafts({ [name]: text })
  }

  clearDraft(name: string): void {
    this.clearDrafts([name])
  }

  clearDrafts(names: readonly string[]): void {
    const cleared = new Set(names.filter(name => this.textOf(name) !== undefined))
    if (cleared.size === 0) return
    this.updateDrafts(drafts =>
      Object.fromEntries(Object.entries(drafts).filter(([name]) => !cleared.has(name))),
    )
  }

  clearAllDrafts(): void {
    this.replaceDrafts({})
  }

  mergeDrafts(more: EditedValues): void {
    this.updateDrafts(drafts => ({ ...drafts, ...more }))
  }

  replaceDrafts(drafts: EditedValues): void {
    this.#store.replace("editedValues", drafts)
  }

  updateDrafts(change: (drafts: EditedValues) => EditedValues): void {
    this.replaceDrafts(change(this.getSnapshot()))
  }

  /** Once for each finished download, drops the drafts that the vehicle turned out to hold already. */
  observeSync(
    { status, requestedAtMs }: Pick<ParameterStats, "status" | "requestedAtMs">,
    entries: readonly Pick<ParameterDraftEntry, "id" | "status">[],
  ): void {
    if (status !== "complete" || requestedAtMs === undefined || requestedAtMs === this.#prunedForMs) return
    this.#prunedForMs = requestedAtMs
    this.clearDrafts(entries.filter(entry => entry.status === "unchanged").map(({ id }) => id))
  }
}

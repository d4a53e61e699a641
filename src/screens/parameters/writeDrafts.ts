// Writes reviewed drafts, one by one. The world is looked at again before each of them: a vehicle that was armed
// meanwhile, or a value that somebody else has changed, stops the rest.
import type { ParameterWriteResult } from "../../contracts/parameters"
import type { ParameterDefinition } from "../../contracts/profiles"
import type { TableReference } from "../../contracts/reference"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { orderDraftsByEnableGate } from "../../parameters/drafts/writeOrder"
import { parameterValuesEqual } from "../../parameters/values"
import { ownEntry } from "./tableRules"

export type PlannedDraft = {
  readonly id: string
  readonly value: number
  /** The vehicle's value when the draft was begun. */
  readonly before: number
  readonly definition?: ParameterDefinition
}

export type DraftWriterPort = {
  readonly getSnapshot: () => RuntimeSnapshot
  readonly gateText: (snapshot: RuntimeSnapshot) => string
  /** False once the user has stopped the writing, or anything that was reviewed has changed. */
  readonly mayGoOn: () => boolean
  readonly validate: (id: string, value: number, snapshot: RuntimeSnapshot) => string
  readonly reference: (id: string, snapshot: RuntimeSnapshot) => TableReference | undefined
  readonly write: (
    id: string,
    value: number,
    reference: TableReference | undefined,
  ) => Promise<ParameterWriteResult>
  readonly onProgress: (text: string) => void
  readonly onConfirmed: (draft: PlannedDraft) => void
}

export async function writeDrafts(port: DraftWriterPort, plan: readonly PlannedDraft[]): Promise<void> {
  for (const [done, draft] of orderDraftsByEnableGate(plan).entries()) {
    const { id, value, before } = draft
    if (!port.mayGoOn()) throw new Error("写入已停止。")
    const snapshot = port.getSnapshot()
    const entry = ownEntry(snapshot, id)
    refuse(port.gateText(snapshot))
    if (!entry) throw new Error(`${id} 已不在飞控参数表中。`)
    refuse(port.validate(id, value, snapshot))
    const holds = (expected: number) => parameterValuesEqual(entry.value, expected, entry.paramType)
    if (!holds(before) && !holds(value)) throw new Error(`${id} 在写入前发生变化。`)

    port.onProgress(`写入并回读 ${id} · ${done} / ${plan.length}`)
    const { confirmedValue } = await port.write(id, value, port.reference(id, snapshot))
    if (!parameterValuesEqual(confirmedValue, value, entry.paramType))
      throw new Error(`${id} 回读不一致，未确认写入。`)
    port.onConfirmed(draft)
  }
}

function refuse(reason: string): void {
  if (reason) throw new Error(reason)
}

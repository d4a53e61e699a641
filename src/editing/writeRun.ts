// The one loop that writes a screen's parameters. All items are checked before the first is sent, and the world is
// looked at again before each. The first failure ends the run; nothing is undone or repeated.
import { errorText } from "../basics/errorText"
import { withoutUndefined } from "../basics/records"
import type { IsCurrent } from "../basics/Turns"
import type { ParameterWriteOptions } from "../contracts/parameters"
import type { RuntimeSnapshot } from "../contracts/vehicle"
import { parameterValuesEqual } from "../parameters/values"
import { checkParameterValue } from "../parameters/writes/checkValue"
import { ParameterVerifyTimeoutError } from "../parameters/writes/errors"
import type { ArduPilotRuntime } from "../runtime/ArduPilotRuntime"
import { type Guard, guardText, refuse } from "./guards"
import { parametersById } from "./vehicleFacts"

export type WritingRuntime = Pick<ArduPilotRuntime, "getSnapshot" | "setParameter"> &
  Partial<Pick<ArduPilotRuntime, "getParameter">>

export type WriteItem = { readonly id: string; readonly value: number; readonly before?: number | undefined }

export type WriteRun<Item extends WriteItem> = {
  readonly items: readonly Item[]
  /** A user's "stop" is one more test in it. */
  readonly guard: Guard
  /** Throws what speaks against an item. Asked for all at the start, and for each again just before it is sent. */
  readonly check?: (item: Item, vehicle: RuntimeSnapshot) => void
  readonly options?: (item: Item, vehicle: RuntimeSnapshot) => ParameterWriteOptions
  /** With it, an item is sent only while the vehicle still holds its `before`. */
  readonly changedText?: (id: string) => string
  /** The vehicle said back another value. */
  readonly mismatchText: (id: string, confirmedValue: number) => string
  /** An item whose value the vehicle holds already never counts as changed. It is written all the same, or not sent. */
  readonly whenHeld?: "write" | "skip"
  /** Parameters that nobody else may change during the run. Each written value must then stay, too. */
  readonly related?: {
    readonly includes: (id: string) => boolean
    readonly changedText: (id: string) => string
  }
  /** All checks have passed. */
  readonly onBegin?: () => void
  /** Just before an item is sent; `done` are confirmed or skipped so far. */
  readonly onSending?: (item: Item, done: number) => void
  /** The next item waits for it. Called only while the turn lasts. */
  readonly onConfirmed?: (item: Item) => unknown
  readonly onSkipped?: (item: Item) => void
}

export type WriteOutcome<Item> = { readonly confirmed: readonly Item[] } & (
  | { readonly end: "done" }
  /** The turn has ended. `wasSent`: a value was on its way, and nobody knows what became of it. */
  | { readonly end: "overtaken"; readonly wasSent: boolean }
  | {
      readonly end: "failed"
      readonly item: Item
      /** All checks had passed, so it is this very write that was refused or went wrong. */
      readonly wasTried: boolean
      readonly wasSent: boolean
      readonly reason: string
    }
)

/** Throws what is refused at the start, when nothing has been sent. Whatever happens later is in the outcome. */
export async function writeParameters<Item extends WriteItem>(
  runtime: WritingRuntime,
  isCurrent: IsCurrent,
  run: WriteRun<Item>,
): Promise<WriteOutcome<Item>> {
  const atStart = runtime.getSnapshot()
  refuse(guardText(run.guard, atStart))
  for (const item of run.items) {
    run.check?.(item, atStart)
    refuse(typeProblem(item, atStart))
  }
  const related = new RelatedValues(run.related, atStart)
  const together = run.items.map(({ id, value }) => ({ id, value }))
  const confirmed: Item[] = []
  run.onBegin?.()

  for (const [done, item] of run.items.entries()) {
    const { id, value } = item
    let [wasTried, wasSent] = [false, false]
    const checkNow = (): RuntimeSnapshot => {
      const vehicle = runtime.getSnapshot()
      refuse(guardText(run.guard, vehicle))
      run.check?.(item, vehicle)
      related.verify(vehicle)
      return vehicle
    }
    try {
      if (!isCurrent()) break
      const vehicle = checkNow()
      const entry = parametersById(vehicle).get(id) ?? runtime.getParameter?.(id)
      const same = (one: number | undefined, other: number | undefined) =>
        one !== undefined && other !== undefined && parameterValuesEqual(one, other, entry?.paramType)
      const isHeld = run.whenHeld !== undefined && same(entry?.value, value)
      if (!isHeld && !same(entry?.value, item.before)) refuse(run.changedText?.(id))
      if (isHeld && run.whenHeld === "skip") {
        run.onSkipped?.(item)
        continue
      }

      const onSending = () => {
        run.onSending?.(item, done)
        wasSent = true
      }
      const options = { ...run.options?.(item, vehicle), together, recheck: checkNow, onSending }
      wasTried = true
      const { confirmedValue } = await runtime.setParameter(id, value, options)
      if (!isCurrent()) return { end: "overtaken", confirmed, wasSent }
      const after = run.related && runtime.getSnapshot()
      const stays = !after || same(parametersById(after).get(id)?.value, value)
      if (!same(confirmedValue, value) || !stays) throw new Error(run.mismatchText(id, confirmedValue))
      wasSent = false
      confirmed.push(item)
      if (after) related.accept(after, id)
      await run.onConfirmed?.(item)
      if (after) related.verify(after)
    } catch (failure) {
      // A write may hear of a lost link before the turn has ended with it.
      if (!isCurrent() || runtime.getSnapshot().connection.kind !== "connected")
        return { end: "overtaken", confirmed, wasSent }
      return { end: "failed", confirmed, item, wasTried, wasSent, reason: failureText(id, failure) }
    }
  }
  return isCurrent() ? { end: "done", confirmed } : { end: "overtaken", confirmed, wasSent: false }
}

/** What the vehicle can't hold must not stop a run half-way. */
function typeProblem({ id, value }: WriteItem, vehicle: RuntimeSnapshot): string | undefined {
  const paramType = parametersById(vehicle).get(id)?.paramType
  return checkParameterValue({ id, value, ...withoutUndefined({ paramType }), allowOutOfRange: true })
}

/** Whatever kept the answer away, the user must look at the value: it may have arrived. */
const failureText = (id: string, failure: unknown): string =>
  failure instanceof ParameterVerifyTimeoutError
    ? `飞控未确认 ${id} 的新值，请核对当前值后重试。`
    : errorText(failure, "写入失败。")

/** The values that must stay as they were at the start, but for what the run itself writes. */
class RelatedValues {
  readonly #rule: WriteRun<WriteItem>["related"]
  readonly #expected: Map<string, number | undefined>

  constructor(rule: WriteRun<WriteItem>["related"], vehicle: RuntimeSnapshot) {
    this.#rule = rule
    this.#expected = this.#read(vehicle)
  }

  accept(vehicle: RuntimeSnapshot, id: string): void {
    if (this.#expected.has(id)) this.#expected.set(id, parametersById(vehicle).get(id)?.value)
  }

  verify(vehicle: RuntimeSnapshot): void {
    const live = this.#read(vehicle)
    const ids = [...this.#expected.keys(), ...live.keys()]
    const changed = ids.find(id => !Object.is(live.get(id), this.#expected.get(id)))
    if (changed !== undefined) refuse(this.#rule?.changedText(changed))
  }

  #read(vehicle: RuntimeSnapshot): Map<string, number> {
    const rule = this.#rule
    const entries = rule ? [...parametersById(vehicle).values()].filter(({ id }) => rule.includes(id)) : []
    return new Map(entries.map(({ id, value }) => [id, value]))
  }
}

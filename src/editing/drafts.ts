// Changes that wait to be written, in the order in which they were first made. Each change makes a new map.
import type { Held, ParameterDraft, WriteReview } from "../contracts/pages"
import type { ParameterEntry } from "../contracts/parameters"
import { parameterValuesEqual } from "../parameters/values"

/** `More` is what a screen keeps with each draft. */
export type Drafts<More = object> = ReadonlyMap<string, ParameterDraft & More>

export const NO_DRAFTS: ReadonlyMap<string, never> = new Map<string, never>()

/** The vehicle's own value takes the draft away. A draft that is changed again keeps its place and its `before`. */
export function withDraft<More extends object>(
  drafts: Drafts<More>,
  { id, value: live, paramType }: Pick<ParameterEntry, "id" | "value" | "paramType">,
  change: More & { readonly value: number },
): Drafts<More> {
  if (parameterValuesEqual(change.value, live, paramType)) return withoutDraft(drafts, id)
  return new Map(drafts).set(id, { id, before: drafts.get(id)?.before ?? live, ...change })
}

export function withoutDraft<Draft>(
  drafts: ReadonlyMap<string, Draft>,
  id: string,
): ReadonlyMap<string, Draft> {
  return new Map([...drafts].filter(([other]) => other !== id))
}

/** For `held()` of a controller whose changes wait: the window asks before it closes. `page` as the user knows it. */
export const heldChanges = (page: string, areWaiting: boolean): Held =>
  areWaiting ? { closing: `“${page}”的修改尚未写入。现在关闭会丢失。` } : {}

/** The token binds the plan to whatever it rests on: the session, a revision, a release, a fingerprint. */
export function reviewOf<Item extends ParameterDraft>(
  plan: readonly Item[],
  ...ground: readonly (string | number)[]
): WriteReview & { readonly plan: readonly Item[] } {
  return { token: JSON.stringify([...ground, plan]), plan }
}

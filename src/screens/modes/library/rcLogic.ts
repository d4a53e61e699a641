// Reads and edits the vehicle's RC logic: twelve terms, each of which switches a function by the range of a channel,
// by another function, or by a condition.
import { hasBit, withBit } from "../../../basics/bits"
import { clamp, wholeNumbers } from "../../../basics/numbers"
import {
  isLevelCapableFunction,
  RC_LOGIC_FUNCTION_OPTIONS,
  RcLogicTermSource,
} from "../../../metadata/tables/auxFunctions"
import type { DraftValues } from "./draftValues"
import { DEFAULT_RANGE, type RcMixerAssignment, type RcMixerFunction } from "./rcMixer"

type Parameters = readonly { readonly id: string; readonly value: number }[]
type Level = { readonly levelMode: boolean; readonly outputLevel: number }

export type RcLogicAssignment = RcMixerAssignment & Level

export type RcLogicTerm = Level & {
  readonly id: string
  readonly sourceType: "link" | "condition"
  readonly functionId: number
  readonly sourceValue: number
  readonly inverted: boolean
}

export type RcLogicModel = {
  readonly enabled: boolean
  readonly assignments: readonly RcLogicAssignment[]
  readonly logicTerms: readonly RcLogicTerm[]
  readonly freeTermIndex: number | null
}

type Patch<Term> = Partial<Omit<Term, "id">>

const TERMS = 12
const SOURCE_MASK = 0b11
const NEGATE_BIT = 3
const LEVEL_MODE_BIT = 4
const LEVEL_SHIFT = 5
const HIGHEST_LEVEL = 7
const LEVEL_FIELD_MASK = 0b1111_0000

export const rcLogicTermParamIds = (term: number) => ({
  func: `RCL${term}_FUNC`,
  opt: `RCL${term}_OPT`,
  src: `RCL${term}_SRC`,
  min: `RCL${term}_MIN`,
  max: `RCL${term}_MAX`,
})

export const rcLogicAssignmentId = (term: number): string => `rcl-${term}`

export function rcLogicTermFromAssignmentId(id: string): number | null {
  const digits = /^rcl-(\d+)$/.exec(id)?.[1]
  return digits === undefined ? null : Number(digits)
}

export const decodeLevel = (opt: number): Level => ({
  levelMode: hasBit(opt, LEVEL_MODE_BIT),
  outputLevel: (opt >> LEVEL_SHIFT) & HIGHEST_LEVEL,
})

export function encodeLevel(opt: number, levelMode: boolean, outputLevel: number): number {
  const others = opt & ~LEVEL_FIELD_MASK
  const level = clamp(Math.round(outputLevel), 0, HIGHEST_LEVEL)
  return levelMode ? others | (1 << LEVEL_MODE_BIT) | (level << LEVEL_SHIFT) : others
}

export function readRcLogicModel(parameters: Parameters, drafts: DraftValues = {}): RcLogicModel {
  const read = (id: string, fallback = 0) => effectiveValue(parameters, drafts, id, fallback)
  const assignments: RcLogicAssignment[] = []
  const logicTerms: RcLogicTerm[] = []
  let freeTermIndex: number | null = null
  for (const term of wholeNumbers(1, TERMS)) {
    const ids = rcLogicTermParamIds(term)
    const [functionId, opt, source] = [read(ids.func), read(ids.opt), read(ids.src)]
    if (functionId === 0 && !Object.values(ids).some(id => id in drafts)) {
      freeTermIndex ??= term
      continue
    }
    const common = {
      id: rcLogicAssignmentId(term),
      functionId,
      inverted: hasBit(opt, NEGATE_BIT),
      ...decodeLevel(opt),
    }
    const kind = opt & SOURCE_MASK
    if (kind === RcLogicTermSource.Range) {
      const range = {
        lowPwm: read(ids.min, DEFAULT_RANGE.lowPwm),
        highPwm: read(ids.max, DEFAULT_RANGE.highPwm),
      }
      assignments.push({ ...common, channel: source, ...range })
    } else
      logicTerms.push({
        ...common,
        sourceType: kind === RcLogicTermSource.Link ? "link" : "condition",
        sourceValue: source,
      })
  }
  return { enabled: read("RCL_ENABLE") === 1, assignments, logicTerms, freeTermIndex }
}

export const rcLogicFunctionCatalog = (): RcMixerFunction[] =>
  RC_LOGIC_FUNCTION_OPTIONS.map(({ value: id, label, description = `AUX function ${id}.` }) => ({
    id,
    label,
    description,
  }))

export function rcLogicAddDrafts({ freeTermIndex }: RcLogicModel, channel: number): DraftValues | null {
  if (freeTermIndex === null) return null
  const { lowPwm: min, highPwm: max } = DEFAULT_RANGE
  return termDrafts(freeTermIndex, { func: 0, opt: RcLogicTermSource.Range, src: channel, min, max })
}

export const rcLogicAddLogicTermDrafts = ({ freeTermIndex }: RcLogicModel): DraftValues | null =>
  freeTermIndex === null
    ? null
    : termDrafts(freeTermIndex, { func: 0, opt: RcLogicTermSource.Condition, src: 0 })

export function rcLogicUpdateDrafts(
  parameters: Parameters,
  drafts: DraftValues,
  term: number,
  patch: Patch<RcLogicAssignment>,
): DraftValues {
  const opt = effectiveValue(parameters, drafts, rcLogicTermParamIds(term).opt, RcLogicTermSource.Range)
  return termDrafts(term, {
    func: patch.functionId,
    src: patch.channel,
    min: patch.lowPwm && Math.round(patch.lowPwm),
    max: patch.highPwm && Math.round(patch.highPwm),
    opt: changedOptions(opt, patch),
  })
}

export function rcLogicUpdateLogicTermDrafts(
  parameters: Parameters,
  drafts: DraftValues,
  term: number,
  patch: Patch<RcLogicTerm>,
): DraftValues {
  const opt = effectiveValue(parameters, drafts, rcLogicTermParamIds(term).opt, RcLogicTermSource.Condition)
  // What a term watched means something else to another kind of source.
  const src = patch.sourceValue ?? (patch.sourceType && 0)
  return termDrafts(term, { func: patch.functionId, src, opt: changedOptions(opt, patch) })
}

/** The drafts to drop, and what switches the term off on the vehicle. */
export function rcLogicRemovePlan(parameters: Parameters, term: number) {
  const ids = rcLogicTermParamIds(term)
  const isInUse = effectiveValue(parameters, {}, ids.func, 0) !== 0
  return { clear: Object.values(ids), disable: termDrafts(term, isInUse ? { func: 0 } : {}) }
}

function effectiveValue(parameters: Parameters, drafts: DraftValues, id: string, fallback: number): number {
  const value = drafts[id] ? Number(drafts[id]) : parameters.find(entry => entry.id === id)?.value
  return value !== undefined && Number.isFinite(value) ? value : fallback
}

/** Nothing when the patch leaves them as they are. */
function changedOptions(before: number, patch: Patch<RcLogicTerm>): number | undefined {
  const { functionId, sourceType, inverted, levelMode, outputLevel } = patch
  let opt = before
  if (sourceType)
    opt =
      (opt & ~SOURCE_MASK) | (sourceType === "link" ? RcLogicTermSource.Link : RcLogicTermSource.Condition)
  if (inverted !== undefined) opt = withBit(opt, NEGATE_BIT, inverted)
  const level = decodeLevel(opt)
  if (levelMode !== undefined || outputLevel !== undefined)
    opt = encodeLevel(opt, levelMode ?? level.levelMode, outputLevel ?? level.outputLevel)
  else if (functionId !== undefined && !isLevelCapableFunction(functionId)) opt = encodeLevel(opt, false, 0)
  return opt === before ? undefined : opt
}

type TermField = keyof ReturnType<typeof rcLogicTermParamIds>

function termDrafts(term: number, values: Partial<Record<TermField, number | undefined>>): DraftValues {
  const ids = rcLogicTermParamIds(term)
  const given = Object.entries(values).filter(([, value]) => value !== undefined)
  return Object.fromEntries(given.map(([name, value]) => [ids[name as TermField], String(value)]))
}

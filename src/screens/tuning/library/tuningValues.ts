// What a tuning control allows, and what becomes of a value that is typed into it.
import { clamp } from "../../../basics/numbers"
import { withoutUndefined } from "../../../basics/records"
import type { ParameterDefinition } from "../../../contracts/profiles"

export type TuningControlBounds = { readonly min?: number; readonly max?: number; readonly step?: number }

type Field = {
  readonly id: string
  readonly definition?: Pick<ParameterDefinition, "minimum" | "maximum" | "step">
}
type DraftValues = Readonly<Record<string, string>>

/** Its control shows degrees, while the vehicle counts centidegrees. */
const LEAN_LIMIT = "ANGLE_MAX"
/**
 * Caps the decimals so that a very small step cannot ask for an unreadably long number.
 */
const MOST_DECIMALS = 6

export function tuningControlBounds({ id, definition }: Field): TuningControlBounds {
  // These bounds are degrees, although the draft of the same field holds centidegrees.
  if (id === LEAN_LIMIT) return { min: 10, max: 80, step: 1 }
  // A step of 0 is kept, as only a missing one becomes 0.01; normalizeTuningNumericValue then
  // leaves the value unrounded.
  return withoutUndefined({
    min: definition?.minimum,
    max: definition?.maximum,
    step: definition?.step ?? 0.01,
  })
}

export function applyTuningEditedValue(drafts: DraftValues, { id }: Field, text: string): DraftValues {
  if (id !== LEAN_LIMIT) return { ...drafts, [id]: text }
  // An emptied control stays empty, as Number would turn blank text into 0. Otherwise 12.5 typed
  // is drafted as 1250.
  return { ...drafts, [id]: text.trim() === "" ? "" : String(Math.round(Number(text) * 100)) }
}

export const clampNumericValue = (
  value: number,
  min = Number.NEGATIVE_INFINITY,
  max = Number.POSITIVE_INFINITY,
): number => clamp(value, min, max)

export function normalizeTuningNumericValue(field: Field, value: number): number {
  const { min, max, step = 0 } = tuningControlBounds(field)
  const allowed = clampNumericValue(value, min, max)
  if (step <= 0) return allowed
  const decimals = clamp(Math.ceil(Math.log10(1 / step)), 0, MOST_DECIMALS)
  // The multiplication leaves binary noise, which toFixed cuts off: 0.32 at a step of 0.1 gives 3
  // steps, 0.30000000000000004, and so 0.3.
  return Number((Math.round(allowed / step) * step).toFixed(decimals))
}

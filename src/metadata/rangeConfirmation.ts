// Decides whether the user must confirm a write first: a value outside the documented range, or one that is
// much larger or smaller than before.

import { withoutUndefined } from "../basics/records"
import type { ParameterDefinition } from "../contracts/profiles"
import type { RangeConfirmationRequest, TableReference, WorkbookReference } from "../contracts/reference"
import { isOutside, lookupWorkbookReference, rangeText } from "./workbook"

const MUCH_LARGER = 1.5
const MUCH_SMALLER = 0.5

/** Nothing when the value may be written without asking. */
export function assessRangeConfirmation(
  id: string,
  value: number,
  reference: TableReference | undefined,
  definition?: ParameterDefinition,
  currentValue?: number,
): RangeConfirmationRequest | undefined {
  // NaN and infinities leave before the lookup. The result then says only that no question is
  // asked, not that the value is valid.
  if (!Number.isFinite(value)) return undefined
  const documented = lookupWorkbookReference(id, reference)
  const { available, bitmask, options } = documented
  // Limits come from one source and are not mixed: where the workbook has an entry without a
  // maximum, the definition's maximum does not fill the gap.
  const { minimum, maximum } = available ? documented : (definition ?? {})
  // A documented option counts as in range even when it lies beyond the limits. Bitmasks are left
  // out, so their values are held to the limits alone.
  const isListed = available && !bitmask && options.some(option => option.value === value)
  const outOfRange = !isListed && isOutside(value, minimum, maximum)
  // Between choices or sets of bits a ratio means nothing, so ACRO_RP_EXPO may go from 0.1 to 0.5
  // unasked. The range still applies to them.
  const isChoice = available ? bitmask || options.length > 0 : definition?.options !== undefined
  const changeRatio = isChoice || isListed ? undefined : computeChangeRatio(currentValue, value)
  // Compare with undefined, not by truthiness: a change from 0.3 to 0 has the ratio 0 and must
  // still ask.
  if (!outOfRange && changeRatio === undefined) return undefined
  return withoutUndefined({
    id,
    value,
    currentValue,
    changeRatio,
    outOfRange,
    minimum,
    maximum,
    ...(reference && available ? workbookFacts(documented, reference) : definitionFacts(definition)),
  })
}

/** New value by old, when the change is large: at least 1.5, or from 0 to 0.5. */
export function computeChangeRatio(currentValue: number | undefined, value: number): number | undefined {
  if (currentValue === undefined || !Number.isFinite(currentValue) || !Number.isFinite(value))
    return undefined
  // Equal values must leave here: two equal values too small for 32 bits would both be stored as
  // 0, and 0 >= 0 would pass for a large increase. A new value of 0 gets through, since its sign
  // is opposite to none.
  if (currentValue === 0 || Math.sign(currentValue) === -Math.sign(value) || currentValue === value)
    return undefined
  // Whole numbers are exempt only in pairs: 3 to 10 gives nothing, 3 to 10.5 gives 3.5.
  if (Number.isInteger(currentValue) && Number.isInteger(value)) return undefined
  const ratio = value / currentValue
  // The vehicle stores 32-bit floats. To it 0.1 and 0.15 are a full step apart, though 0.15 / 0.1 falls short.
  const stored = Math.fround(Math.abs(value))
  const storedTimes = (factor: number) => Math.fround(Math.abs(currentValue) * factor)
  // The maximum lifts a ratio that passed only by its stored form: 0.15 / 0.1 comes out just below
  // 1.5 and is reported as 1.5.
  if (ratio >= MUCH_LARGER || stored >= storedTimes(MUCH_LARGER)) return Math.max(MUCH_LARGER, ratio)
  // A negative value that goes to 0 gives -0, which the absolute value turns into 0.
  if (ratio <= MUCH_SMALLER || stored <= storedTimes(MUCH_SMALLER))
    return Math.min(MUCH_SMALLER, Math.abs(ratio))
  return undefined
}

type Facts = Pick<
  RangeConfirmationRequest,
  "range" | "title" | "originalTitle" | "description" | "originalDescription" | "unit" | "source"
>

function workbookFacts(documented: WorkbookReference, { vehicle, version }: TableReference): Facts {
  return {
    range: rangeText(documented),
    title: documented.translation.title,
    originalTitle: documented.title,
    description: documented.translation.description,
    originalDescription: documented.description,
    unit: documented.unit,
    source: `${vehicle} ${version} · 工作簿第 ${documented.sourceRow} 行`,
  }
}

function definitionFacts(definition: ParameterDefinition | undefined): Facts {
  // These defaults stand in for absent limits, so a definition with only a minimum of -5 reads "-5
  // ～ 未注明上限". Without any definition both limits read as undocumented and the texts are empty.
  const {
    minimum = "未注明下限",
    maximum = "未注明上限",
    label = "",
    description = "",
    unit = "",
  } = definition ?? {}
  // A definition has no separate translation: its label serves as both titles, and its text goes
  // under the original description only.
  return {
    range: `${minimum} ～ ${maximum}`,
    title: label,
    originalTitle: label,
    description: "",
    originalDescription: description,
    unit,
    source: "当前参数元数据（工作簿未收录此版本）",
  }
}

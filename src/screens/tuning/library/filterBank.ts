// The firmware's bank of free filters, FILT1 and on. A rate controller picks one of them by its number.
import { rounded, wholeNumbers } from "../../../basics/numbers"
import { withoutUndefined } from "../../../basics/records"

export const FILTER_BANK_SIZE = 8
export const FILTER_TYPE_NONE = 0
export const FILTER_TYPE_NOTCH = 1

export type FilterSlot = {
  readonly index: number
  readonly type: number
  /**
   * True for any type but none, including types that the summary can only give by number.
   */
  readonly configured: boolean
  readonly centreFreqHz?: number
  readonly quality?: number
  readonly attenuationDb?: number
  readonly summary: string
}

export type FilterBank = {
  readonly slots: readonly FilterSlot[]
  readonly configured: readonly FilterSlot[]
  /**
   * Absent when no listed slot is free.
   */
  readonly nextFreeIndex?: number
  readonly supported: boolean
}

/**
 * The order matters: buildFilterBank takes the four values apart by position.
 */
export const filterSlotParamIds = (index: number): string[] =>
  ["TYPE", "NOTCH_FREQ", "NOTCH_Q", "NOTCH_ATT"].map(setting => `FILT${index}_${setting}`)

export function buildFilterBank(values: ReadonlyMap<string, number>): FilterBank {
  const slots = wholeNumbers(1, FILTER_BANK_SIZE).flatMap((index): FilterSlot[] => {
    const [type, centreFreqHz, quality, attenuationDb] = filterSlotParamIds(index).map(id => values.get(id))
    // A slot without a TYPE is left out, so a place in the list is not a slot number: with FILT1
    // and FILT3 alone, the second entry has index 3.
    if (type === undefined) return []
    const kind = Math.round(type)
    const summary = describeFilterSlot(kind, centreFreqHz, attenuationDb)
    const configured = kind !== FILTER_TYPE_NONE
    return [withoutUndefined({ index, type, configured, centreFreqHz, quality, attenuationDb, summary })]
  })
  return withoutUndefined({
    slots,
    configured: slots.filter(slot => slot.configured),
    nextFreeIndex: slots.find(slot => !slot.configured)?.index,
    supported: slots.length > 0,
  })
}

/**
 * An absent frequency or attenuation counts as 0 and is worded as unset or dropped. 80.25 Hz with
 * 40 dB reads "Notch 80.3 Hz, 40 dB".
 */
function describeFilterSlot(type: number | undefined, frequencyHz = 0, attenuationDb = 0): string {
  if (type === undefined) return "not available"
  if (type === FILTER_TYPE_NONE) return "not configured"
  if (type !== FILTER_TYPE_NOTCH) return `type ${type}`
  const frequency = frequencyHz > 0 ? `${rounded(frequencyHz, 1)} Hz` : "no frequency set"
  return attenuationDb > 0 ? `Notch ${frequency}, ${rounded(attenuationDb, 1)} dB` : `Notch ${frequency}`
}

/**
 * The value is the slot's own number, with 0 for no filter. Slots that are not configured are
 * offered too.
 */
export const buildFilterIndexOptions = ({ slots }: FilterBank): { value: number; label: string }[] => [
  { value: 0, label: "None" },
  ...slots.map(({ index, summary }) => ({ value: index, label: `FILT${index} — ${summary}` })),
]

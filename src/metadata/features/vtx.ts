// The parameters of the video transmitter: those of every firmware, which the workbook documents, and those of
// builds with extended support.
import type { VtxReference } from "../../contracts/reference"
import {
  isBitSet,
  isListed,
  isOutOfRange,
  keepsUndocumentedBits,
  type Refusal,
  readCells,
  readFeature,
  releaseLine,
  stepProblem,
  valuesOrBits,
} from "./featureTable"
import { VTX_FIRMWARE_ENTRIES } from "./vtxFirmwareEntries"

/**
 * Anchored at both ends: only these seven ids are read from the workbook. VTX_PWRTBL1 or VTX_TYPES
 * fail here and are looked up among the firmware entries instead.
 */
const VTX_IDS = /^VTX_(?:BAND|CHANNEL|ENABLE|FREQ|MAX_POWER|OPTIONS|POWER)$/
/** The numbers that the firmware gives to the two bands that a user defines. */
const USER_BANDS = [11, 12]

/**
 * Chooses between two sources by id and brings both into one shape, so that validateVtxValue need
 * not know where a definition came from. An id that neither source has gives undefined.
 */
export function lookupVtxReference(id: string, version: string | undefined): VtxReference | undefined {
  const release = releaseLine(version)
  const own = VTX_FIRMWARE_ENTRIES.get(id)
  const isStandard = VTX_IDS.test(id)
  // A workbook id never falls back to the firmware entries, even if the release lacks it. The
  // other branch needs both a release and an entry; if either is missing, the chain ends in a
  // falsy value, which the next check turns into undefined. Its cells are read as those of a
  // Copter because the entries themselves name no vehicle.
  const facts = isStandard
    ? readFeature(id, release)
    : release && own && readCells(id, own.cells, { vehicle: "Copter", version: release }, own.row)
  if (!facts) return undefined
  const { reference, title, readonly, row } = facts
  const source = isStandard ? "workbook" : "firmware"
  // Later parts win: the result of valuesOrBits replaces fields of the reference, and the named
  // fields replace those of both.
  return { ...reference, ...valuesOrBits(facts), title, readonly, source, row }
}

/**
 * Gives undefined for an acceptable value and otherwise the message of the first check that fails.
 * userBands and allowOutOfRange each loosen a single check, the list of bands and the range;
 * neither lifts the rules on integers, steps or bits.
 */
export function validateVtxValue(
  id: string,
  value: number,
  version: string | undefined,
  currentValue?: number,
  userBands = false,
  allowOutOfRange = false,
): Refusal {
  const reference = lookupVtxReference(id, version)
  const refuse = (reason: string) => `${id}：${reason}`
  if (!reference) return refuse("没有已核对的参数定义。")
  if (reference.readonly) return refuse("参数表标记为只读。")
  // Besides fractions this stops NaN, the infinities and integers beyond 2^53 - 1, so the range
  // and bit checks below work on exact numbers.
  if (!Number.isSafeInteger(value)) return refuse("请输入整数。")
  if (isOutOfRange(value, reference, allowOutOfRange)) return refuse("超出参数范围。")
  const offStep = stepProblem(value, reference.step, 1e-6)
  if (offStep) return refuse(offStep)
  // A bitmask is judged by its bits and returns here, since a combination of bits need not appear
  // in the list of options.
  if (reference.bitmask) {
    if (!isBitSet(value)) return refuse("位掩码必须非负。")
    return keepsUndocumentedBits(value, currentValue, reference.options)
      ? undefined
      : refuse("保留未定义位，不得更改。")
  }
  // Bands 11 and 12 count as known only for VTX_BAND and only if the caller sets userBands.
  // Without the flag, 11 is accepted only where the table lists it. The range check has already
  // run, so this does not rescue a value that it refused.
  const isUserBand = id === "VTX_BAND" && userBands && USER_BANDS.includes(value)
  const isKnown = reference.options.length === 0 || isListed(value, reference.options) || isUserBand
  return isKnown ? undefined : refuse("不在参数枚举中。")
}

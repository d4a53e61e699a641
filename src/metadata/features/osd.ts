// The parameters of the on-screen display, and which of them belong to each of its screens.
import type { OsdReference } from "../../contracts/reference"
import { NEWEST_LINE } from "../releases"
import { allWorkbookKeys } from "../workbookData"
import {
  isBitSet,
  isListed,
  isOutOfRange,
  keepsUndocumentedBits,
  type Refusal,
  readFeature,
  releaseLine,
  stepProblem,
  valuesOrBits,
} from "./featureTable"

/**
 * The start is anchored for both branches but the end only for MSP_OPTIONS, so OSD_TYPE and
 * OSD1_ALTITUDE_X pass whatever follows the underscore, while MSP_OSD_NCELLS does not.
 */
const OSD_IDS = /^(?:OSD\d*_|MSP_OPTIONS$)/

/** Any other text than a release reads the newest one, also none. */
export function lookupOsdReference(id: string, version?: string): OsdReference | undefined {
  // The pattern is tested first, so an id of another feature gives undefined even where the
  // workbook documents it. The fallback to NEWEST_LINE is particular to this lookup; the one for
  // the video transmitter passes a missing release on as it is.
  const facts = OSD_IDS.test(id) ? readFeature(id, releaseLine(version) ?? NEWEST_LINE) : undefined
  if (!facts) return undefined
  const { reference, title, readonly, row } = facts
  // The order of the spreads matters: what valuesOrBits yields replaces fields of the same name in
  // the reference, and title, readonly and row replace both.
  return { ...reference, ...valuesOrBits(facts), title, readonly, row }
}

/** The parameters of screen 1 to 4 that the release documents, in table order. */
export function osdScreenParameterIds(screen: number, version?: string): string[] {
  // Screens are matched exactly, so 0, 5, 1.5 and NaN give an empty list instead of an error.
  if (![1, 2, 3, 4].includes(screen)) return []
  // The underscore after the number closes the prefix, so screen 1 takes OSD1_ ids but would not
  // take OSD10_ ones. The lookup serves here only as a test of whether the release has the
  // parameter, and filtering keeps the order of the keys.
  return [...allWorkbookKeys()].filter(
    id => id.startsWith(`OSD${screen}_`) && lookupOsdReference(id, version),
  )
}

/**
 * Gives undefined for a value that may be written, otherwise a message that starts with the id.
 * The first check that fails decides the message, so their order is visible to the user.
 * allowOutOfRange reaches only the general range check; step, bit and list checks still apply
 * after it.
 */
export function validateOsdValue(
  id: string,
  value: number,
  version?: string,
  currentValue?: number,
  allowOutOfRange = false,
): Refusal {
  const reference = lookupOsdReference(id, version)
  const refuse = (reason: string) => `${id}：${reason}`
  if (!reference) return refuse("参数表未收录此版本的定义。")
  if (reference.readonly) return refuse("只读参数。")
  // This stands ahead of the general range check so that allowOutOfRange cannot widen it: 5 is
  // refused either way, and so are 2.5 and NaN, which are not integers.
  if (id === "OSD_FONT" && !(Number.isInteger(value) && value >= 0 && value <= 4)) {
    return "OSD_FONT：只允许 0–4 的整数。"
  }
  // NaN compares false with every bound, so it has to be stopped before the range is tested.
  if (!Number.isFinite(value)) return refuse("请输入有效数值。")
  if (isOutOfRange(value, reference, allowOutOfRange)) return refuse("超出参数范围。")
  const offStep = stepProblem(value, reference.step)
  if (offStep) return refuse(offStep)
  // Holds for positions and switches of screens 1 to 6 whatever step the table gives.
  // OSD1_ALTITUDE_X with 3.5 is refused here; an id such as OSD1_ENABLE has no second underscore
  // and is not concerned.
  if (/^OSD[1-6]_.*_(?:X|Y|EN)$/.test(id) && !Number.isInteger(value)) return refuse("坐标和开关必须是整数。")
  // Both outcomes of this branch return, because a bitmask must not reach the list check below:
  // bits 0 and 1 together make 3, which is a valid choice without being an option of its own.
  if (reference.bitmask) {
    if (!isBitSet(value)) return refuse("位掩码必须为非负整数。")
    return keepsUndocumentedBits(value, currentValue, reference.options)
      ? undefined
      : refuse("必须保留未定义位。")
  }
  // An empty list of options means that there is nothing to compare with, so any number that
  // passed the checks above is accepted.
  const isKnown = reference.options.length === 0 || isListed(value, reference.options)
  return isKnown ? undefined : refuse("不在参数枚举中。")
}

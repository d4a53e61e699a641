// The display's parameters as fields, and those of each screen as its elements: a switch and a place.
import type { OsdReference } from "../../contracts/reference"
import type { Drafts } from "../../editing/drafts"
import type { ParameterMap } from "../../editing/vehicleFacts"
import { lookupOsdReference } from "../../metadata/features/osd"
import { shortestValueText } from "../../parameters/values"
import { elementGroup } from "./elements"

export type OsdField = {
  readonly id: string
  readonly current: number
  /** The draft, if there is one. */
  readonly value: number
  /**
   * True as soon as a draft exists, even if its value equals the current one.
   */
  readonly dirty: boolean
  readonly meta: OsdReference | undefined
}

export type OsdElementLayout = {
  readonly id: string
  readonly enabled: OsdField
  /**
   * Undefined when the vehicle has the element's _EN parameter but no matching _X; the same goes
   * for y and _Y.
   */
  readonly x: OsdField | undefined
  readonly y: OsdField | undefined
  readonly group: string
}

export type OsdScreenLayout = { readonly number: number; readonly elements: readonly OsdElementLayout[] }

export type OsdParameterFile = { readonly name: string; readonly text: string; readonly count: number }

/** Screens 5 and 6 are menus, and have no elements. */
export const LAYOUT_SCREENS = [1, 2, 3, 4]
/**
 * Shown with the display's parameters although their names fail isOsdParameterId. For the same
 * reason osdParameterFile leaves them out.
 */
const OTHER_FIELDS = ["MSP_OPTIONS", "RCMAP_ROLL", "RCMAP_PITCH"]

/**
 * Accepts "OSD_" and "OSD1_" to "OSD6_" at the start of the name; "OSD7_EN" and "MSP_OPTIONS"
 * fail.
 */
export const isOsdParameterId = (id: string): boolean => /^OSD[1-6]?_/.test(id)

/**
 * The fixed locale keeps the order the same whatever language the browser uses.
 */
const byName = new Intl.Collator("en").compare

const sortedEntries = (table: ParameterMap, includes: (id: string) => boolean) =>
  [...table.values()].filter(({ id }) => includes(id)).sort((one, other) => byName(one.id, other.id))

/** Costly: it looks up some 800 references. */
export function listLiveFields(table: ParameterMap, version: string): OsdField[] {
  return sortedEntries(table, id => isOsdParameterId(id) || OTHER_FIELDS.includes(id)).map(
    ({ id, value }) => ({
      id,
      current: value,
      value,
      dirty: false,
      meta: lookupOsdReference(id, version),
    }),
  )
}

/**
 * Untouched fields keep their identity, and a draft without a field in the list is ignored. The
 * costly listing need not be repeated when a draft changes.
 */
export function withDrafts(fields: readonly OsdField[], drafts: Drafts): OsdField[] {
  return fields.map(field => {
    const draft = drafts.get(field.id)
    return draft ? { ...field, value: draft.value, dirty: true } : field
  })
}

export function listScreens(fields: readonly OsdField[]): OsdScreenLayout[] {
  return LAYOUT_SCREENS.flatMap(number => {
    // The underscore belongs to the prefix: "OSD1_ALTITUDE_X" is stored under the ending
    // "ALTITUDE_X".
    const prefix = `OSD${number}_`
    const own = fields.filter(({ id }) => id.startsWith(prefix))
    const byEnding = new Map(own.map(field => [field.id.slice(prefix.length), field]))
    const elements = [...byEnding].flatMap(([ending, enabled]) => {
      // The _EN parameter makes an element: "ALTITUDE_EN" gives "ALTITUDE". The screen's own
      // "ENABLE" and "CHAN_MIN" do not match and are passed over.
      const id = /^(.+)_EN$/.exec(ending)?.[1]
      if (!id) return []
      return [
        { id, enabled, x: byEnding.get(`${id}_X`), y: byEnding.get(`${id}_Y`), group: elementGroup(id) },
      ]
    })
    // A screen without parameters is left out altogether; one that has some but no elements stays,
    // with an empty list.
    return own.length > 0 ? [{ number, elements }] : []
  })
}

export function osdParameterFile(table: ParameterMap): OsdParameterFile {
  const lines = sortedEntries(table, isOsdParameterId).map(
    ({ id, value }) => `${id},${shortestValueText(value)}\n`,
  )
  // The lines bring their own line breaks, so nothing is put between them. The heading is not part
  // of count.
  const text = `# OSD parameters read from flight controller; excludes unsaved drafts\n${lines.join("")}`
  return { name: "OSD-current.param", text, count: lines.length }
}

// What the user looks at: one of the display's screens, on its grid and in its font, with all drafts applied.
import type { OsdConfigurationSnapshot } from "../OsdConfigurationController"
import type { OsdElementLayout, OsdField } from "../osdFields"
import { type OsdFontProfile, resolveOsdFontProfile } from "../preview/fontProfile"

/** The user's own choices. They last as long as the page, and are stored nowhere. */
export type OsdChoices = {
  screen: number
  search: string
  selected: string
  analogFormat: "pal" | "ntsc"
  /** As "<screen>:<group>". */
  readonly collapsed: Set<string>
}

export type OsdPreviewGrid = { readonly cols: number; readonly rows: number; readonly hd: boolean }

export type ShownScreen = {
  readonly number: number
  readonly isEnabled: boolean
  /** None while it is disabled. */
  readonly elements: readonly OsdElementLayout[]
  readonly grid: OsdPreviewGrid
  readonly profile: OsdFontProfile
  /** Nothing can be changed right now. */
  readonly locked: boolean
  readonly field: (id: string) => OsdField | undefined
}

/** By the value of a screen's TXT_RES. */
const HD_GRIDS: readonly OsdPreviewGrid[] = [
  { cols: 30, rows: 16, hd: true },
  { cols: 50, rows: 18, hd: true },
  { cols: 60, rows: 22, hd: true },
]
const ANALOG_GRIDS = { pal: { cols: 30, rows: 16, hd: false }, ntsc: { cols: 30, rows: 13, hd: false } }

export function shownScreen(osd: OsdConfigurationSnapshot, choices: OsdChoices): ShownScreen {
  const { number = 1, elements = [] } =
    osd.screens.find(({ number }) => number === choices.screen) ?? osd.screens[0] ?? {}
  const fields = new Map(osd.fields.map(field => [field.id, field]))
  const value = (id: string) => fields.get(id)?.value
  const profile = resolveOsdFontProfile({
    type: value("OSD_TYPE"),
    type2: value("OSD_TYPE2"),
    font: value("OSD_FONT"),
    screenFont: value(`OSD${number}_FONT`),
    mspOptions: value("MSP_OPTIONS"),
    osdOptions: value("OSD_OPTIONS"),
  })
  const hdGrid = profile.backend === "displayport" ? HD_GRIDS[value(`OSD${number}_TXT_RES`) ?? -1] : undefined
  const isEnabled = value(`OSD${number}_ENABLE`) === 1
  return {
    number,
    isEnabled,
    elements: isEnabled ? elements : [],
    grid: hdGrid ?? ANALOG_GRIDS[choices.analogFormat],
    profile,
    locked: osd.busy || osd.blocked !== "",
    field: id => fields.get(id),
  }
}

export const isEditable = ({ locked }: ShownScreen, field: OsdField | undefined): boolean =>
  !locked && field?.meta?.readonly === false

export const isOutside = ({ x, y }: OsdElementLayout, { cols, rows }: OsdPreviewGrid): boolean =>
  (x?.value ?? 0) >= cols || (y?.value ?? 0) >= rows

// Decides from the parameters who draws the display, and so which font the preview imitates.
import { hasBit } from "../../../basics/bits"
import { OSD_FONT_NAMES } from "./symbols"

export type OsdAtlas = `font${number}` | "betaflight" | "inav"

export type OsdFontProfile = {
  /** displayport: the video system draws. bitmap: the autopilot does. external: a device that gets telemetry. */
  readonly backend: "displayport" | "bitmap" | "external"
  /** Whose character codes are used. */
  readonly family: "ardupilot" | "betaflight" | "inav"
  readonly atlas: OsdAtlas
  readonly label: string
  /** The font slot in the video system. */
  readonly remoteFont: number
  /** The vehicle's own font is not among ours. */
  readonly referenceOnly: boolean
  /** OSD_OPTIONS. */
  readonly options: number
  /** A decimal point takes no cell of its own. */
  readonly decimalPack: boolean
}

type FontSetting = "type" | "type2" | "font" | "screenFont" | "mspOptions" | "osdOptions"
export type OsdFontSettings = { readonly [Name in FontSetting]?: number | undefined }

/** Of MSP_OPTIONS. */
export const BETAFLIGHT_FONT_BIT = 2
export const INAV_FONT_BIT = 3

/** Of OSD_OPTIONS. */
export const OPTION_BITS = { decimalPack: 0, invertedWind: 1, noCrosshair: 4, translatedArrows: 5, rfMode: 7 }

const TYPES = { max7456: 1, sitl: 2, displayPort: 5 }

export function resolveOsdFontProfile(settings: OsdFontSettings): OsdFontProfile {
  const { font = 0, screenFont = 0, mspOptions = 0, osdOptions = 0 } = settings
  const backend = backendOf([settings.type, settings.type2])
  const family = familyOf(backend, mspOptions)
  const isOwnFont = backend === "bitmap" && font in OSD_FONT_NAMES
  const number = isOwnFont ? font : 0
  const labels = { ardupilot: OSD_FONT_NAMES[number] ?? "", betaflight: "Betaflight", inav: "INAV" }
  const canPack =
    backend === "bitmap" || (backend === "displayport" && !hasBit(mspOptions, BETAFLIGHT_FONT_BIT))
  return {
    backend,
    family,
    atlas: family === "ardupilot" ? `font${number}` : family,
    label: labels[family],
    remoteFont: screenFont,
    referenceOnly: !isOwnFont,
    options: osdOptions,
    decimalPack: canPack && hasBit(osdOptions, OPTION_BITS.decimalPack),
  }
}

function backendOf(types: readonly (number | undefined)[]): OsdFontProfile["backend"] {
  if (types.includes(TYPES.displayPort)) return "displayport"
  return types.includes(TYPES.max7456) || types.includes(TYPES.sitl) ? "bitmap" : "external"
}

function familyOf(backend: OsdFontProfile["backend"], mspOptions: number): OsdFontProfile["family"] {
  if (backend !== "displayport") return backend === "bitmap" ? "ardupilot" : "betaflight"
  if (hasBit(mspOptions, INAV_FONT_BIT)) return "inav"
  return hasBit(mspOptions, BETAFLIGHT_FONT_BIT) ? "betaflight" : "ardupilot"
}

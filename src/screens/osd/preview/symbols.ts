// Which character code shows which symbol. The tables stand in data/osd, where the program that draws the fonts
// reads them too.
import tables from "../../../../data/osd/symbols.json"

export type OsdSymbolName = keyof typeof tables.symbols
export type OsdSymbolTable = Readonly<Record<OsdSymbolName, number>>

const column = (at: number) =>
  Object.freeze(
    Object.fromEntries(Object.entries(tables.symbols).map(([name, codes]) => [name, codes[at]])),
  ) as OsdSymbolTable

export const OSD_SYMBOLS = column(0)
/** 0 where the font has no such symbol. */
export const OSD_SYMBOLS_BETAFLIGHT = column(1)
/** For each ArduPilot code, the glyph of the INAV font that shows it. */
export const INAV_GLYPH_REMAP: readonly number[] = Object.freeze(tables.inavGlyphs.flat())

/** By the value of OSD_FONT. */
export const OSD_FONT_NAMES: readonly string[] = Object.freeze([
  "Clarity",
  "Clarity Medium",
  "Betaflight style",
  "Bold",
  "Digital",
])

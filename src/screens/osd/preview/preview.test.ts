/*
 * Checks the path from parameters to visible glyphs: settings become a font profile, the profile
 * turns an element into cells, and the cells must point at drawn pictures. The fonts are drawn
 * once in memory and serve two purposes, to compare with the stored PNG files and to look for ink
 * behind the glyph codes. The last test runs the whole catalogue through fonts, units and options,
 * so a new element or symbol without a picture fails there.
 */
import { readFileSync } from "node:fs"
import { inflateSync } from "node:zlib"
import { expect, test } from "vitest"
import { drawOsdFonts } from "../../../../tools/buildOsdFonts.mjs"
import { wholeNumbers } from "../../../basics/numbers"
import { OSD_ITEM_CATALOG } from "../elements"
import { renderOsdElementPreview } from "./elementPreview"
import { type OsdFontSettings, resolveOsdFontProfile } from "./fontProfile"

const FONTS = drawOsdFonts()

// Only the named properties are compared. In the last case 12 sets both font bits: INAV wins the
// family, but the Betaflight bit still prevents packing.
test.each<[OsdFontSettings, object]>([
  [
    { type: 1, font: 3 },
    { backend: "bitmap", atlas: "font3", label: "Bold", referenceOnly: false },
  ],
  [
    { type: 1, font: 9 },
    { atlas: "font0", label: "Clarity", referenceOnly: true },
  ],
  [
    { type: 3, osdOptions: 1 },
    { backend: "external", atlas: "betaflight", decimalPack: false },
  ],
  [
    { type: 5, font: 3, osdOptions: 1 },
    { atlas: "font0", referenceOnly: true, decimalPack: true },
  ],
  [
    { type: 1, type2: 5, mspOptions: 12, osdOptions: 1 },
    { family: "inav", decimalPack: false },
  ],
])("the font for %j", (settings, profile) => expect(resolveOsdFontProfile(settings)).toMatchObject(profile))

// Packing turns "6.8" in "16.8" into two codes: 54 + 144 = 198 and 56 + 160 = 216. The options 16
// and 32 are bits 4 and 5, no crosshair and translated arrows.
test.each<[string, OsdFontSettings, number, string]>([
  ["BAT_VOLT", { type: 1 }, 0, "144 49 54 46 56 6"],
  ["BAT_VOLT", { type: 1, osdOptions: 1 }, 0, "144 49 198 216 6"],
  ["HORIZON", { type: 1 }, 0, "132 132 132 38 126 39 132 132 132"],
  ["CRSSHAIR", { type: 1, osdOptions: 16 }, 0, ""],
  ["GSPEED", { type: 1, osdOptions: 32 }, 3, "226 104 32 52 50 240"],
  ["WAYPOINT", { type: 5, mspOptions: 8, osdOptions: 32 }, 1, "87 32 50 322 53 48 48 116"],
  ["RC_ANT", { type: 3 }, 0, "65 78 84 49"],
  ["NEW", { type: 1 }, 0, "63"],
])("%s with %j in units %i", (id, settings, units, glyphs) => {
  // Cells come in the order their places were first filled. In HORIZON the crosshair therefore
  // replaces the three middle codes without moving to the end.
  const { cells } = renderOsdElementPreview(id, resolveOsdFontProfile(settings), units)
  expect(cells.map(cell => cell.glyph).join(" ")).toBe(glyphs)
})

test("a box reaches as far as its cells", () => {
  const profile = resolveOsdFontProfile({ type: 1 })
  // The right-hand reading starts at 16 and fills five cells, so the last is 20 and the width 21.
  // The marks run from -2 to 2, which gives the height of 5.
  expect(renderOsdElementPreview("SIDEBARS", profile)).toMatchObject({
    left: 0,
    top: -2,
    width: 21,
    height: 5,
  })
  expect(renderOsdElementPreview("COMPASS", profile)).toMatchObject({ left: -4, top: 0, width: 9, height: 1 })
})

test.each([...FONTS])("the picture of %s is up to date", (name, pixels) => {
  const file = readFileSync(new URL(`../fonts/${name}.png`, import.meta.url))
  // The compressed data begins right after the four letters of the chunk name, and inflating stops
  // at the end of its stream. This relies on the file keeping its picture in a single IDAT chunk.
  expect(inflateSync(file.subarray(file.indexOf("IDAT") + 4)).equals(pixels)).toBe(true)
})

function hasInk(atlas: string, glyph: number): boolean {
  return wholeNumbers(0, 17).some(y => {
    // A row has 193 bytes: one filter byte, then 16 glyphs of 12 pixels. Glyph 65 lies in row 4,
    // column 1, so its first byte is 72 * 193 + 1 + 12 = 13909.
    const start = (Math.floor(glyph / 16) * 18 + y) * 193 + 1 + (glyph % 16) * 12
    return FONTS.get(atlas)
      ?.subarray(start, start + 12)
      .includes(2)
  })
}

test("every element has ink in every cell but blanks, in all fonts and units, with each option", () => {
  const fonts = [
    ...wholeNumbers(0, 4).map(font => ({ type: 1, font })),
    { type: 3 },
    { type: 5, mspOptions: 8 },
  ]
  // No option, each of the eight bits alone, and all together: ten values for each of the seven
  // fonts.
  const options = [0, ...wholeNumbers(0, 7).map(bit => 2 ** bit), 255]
  const profiles = fonts.flatMap(font =>
    options.map(osdOptions => resolveOsdFontProfile({ ...font, osdOptions })),
  )
  const faults = profiles.flatMap(profile =>
    OSD_ITEM_CATALOG.flatMap(({ id }) =>
      wholeNumbers(0, 3)
        .flatMap(units => renderOsdElementPreview(id, profile, units).cells)
        .filter(({ glyph }) => glyph === "?".charCodeAt(0) || hasInk(profile.atlas, glyph) === (glyph === 32))
        .map(({ glyph }) => `${profile.atlas} ${id} ${glyph}`),
    ),
  )
  // Guards against a check that passes because it looked at too little: five own fonts, Betaflight
  // and INAV make seven.
  expect([new Set(profiles.map(({ atlas }) => atlas)).size, OSD_ITEM_CATALOG.length]).toEqual([7, 65])
  expect([...new Set(faults)]).toEqual([])
})

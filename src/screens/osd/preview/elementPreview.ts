// Turns an element into the glyphs that the pilot would see, each in its cell.
import type { OsdFontProfile } from "./fontProfile"
import { OSD_PREVIEW_SAMPLES, type Sample, type Signs, signsOf } from "./samples"
import { INAV_GLYPH_REMAP } from "./symbols"

/** x and y count cells from the element's own place, and may be negative. */
export type OsdPreviewCell = { readonly x: number; readonly y: number; readonly glyph: number }

/** The box always holds the element's own cell. */
export type OsdElementPreview = {
  readonly cells: readonly OsdPreviewCell[]
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
}

type Line = readonly [x: number, y: number, sample: Sample]

const QUESTION_MARK = 63
/** Added to a digit's code: the same digit with half a point behind it, or before it. */
const POINT_BEHIND = 144
const POINT_BEFORE = 160

const crosshair = (s: Signs): Line[] =>
  s.has("noCrosshair") ? [] : [[-1, 0, [s.AH_CENTER_LINE_LEFT, s.AH_CENTER, s.AH_CENTER_LINE_RIGHT]]]

/** The elements that are more than one line beginning at their place. */
const FIGURES: Readonly<Record<string, (signs: Signs) => readonly Line[]>> = {
  HORIZON: s => [[-4, 0, Array(9).fill(s.AH_H_START + 4)], ...crosshair(s)],
  CRSSHAIR: crosshair,
  COMPASS: s => {
    const between = [s.HEADING_LINE, s.HEADING_DIVIDED_LINE, s.HEADING_LINE]
    return [[-4, 0, [s.HEADING_E, ...between, s.HEADING_S, ...between, s.HEADING_W]]]
  },
  SIDEBARS: s => [
    ...[-2, -1, 1, 2].flatMap(y => [4, 16].map((x): Line => [x, y, [s.SIDEBAR_A]])),
    [0, 0, [" 42", s.speed, s.SIDEBAR_R_ARROW]],
    [16, 0, [s.SIDEBAR_L_ARROW, "120", s.altitude]],
  ],
  STATS: s => [
    [0, 0, ["  MAX"]],
    [0, 1, [s.GSPD, "  42", s.speed]],
    [0, 2, [" 12.5", s.AMP]],
    [0, 3, ["  120", s.altitude]],
    [0, 4, [s.HOME, " 250", s.distance]],
    [0, 5, [s.DIST, "1250", s.distance]],
  ],
  BATTBAR: s => [[0, 0, [s.BATT_FULL]]],
}

export function renderOsdElementPreview(id: string, profile: OsdFontProfile, units = 0): OsdElementPreview {
  const signs = signsOf(profile, units)
  const lines: readonly Line[] = FIGURES[id]?.(signs) ?? [[0, 0, OSD_PREVIEW_SAMPLES[id]?.(signs) ?? ["?"]]]
  const byPlace = new Map<string, OsdPreviewCell>()
  for (const [start, y, sample] of lines) {
    for (const [at, code] of codesOf(sample, profile.decimalPack).entries()) {
      const glyph = profile.family === "inav" ? (INAV_GLYPH_REMAP[code] ?? QUESTION_MARK) : code
      byPlace.set(`${start + at},${y}`, { x: start + at, y, glyph })
    }
  }
  const cells = [...byPlace.values()]
  const [xs, ys] = [cells.map(cell => cell.x), cells.map(cell => cell.y)]
  const [left, top] = [Math.min(0, ...xs), Math.min(0, ...ys)]
  return { cells, left, top, width: Math.max(0, ...xs) - left + 1, height: Math.max(0, ...ys) - top + 1 }
}

function codesOf(sample: Sample, decimalPack: boolean): number[] {
  const text = sample.map(part => (typeof part === "number" ? String.fromCharCode(part) : part)).join("")
  const pack = (decimal: string) =>
    String.fromCharCode(decimal.charCodeAt(0) + POINT_BEHIND, decimal.charCodeAt(2) + POINT_BEFORE)
  return Array.from(decimalPack ? text.replace(/\d\.\d/, pack) : text, character => character.charCodeAt(0))
}

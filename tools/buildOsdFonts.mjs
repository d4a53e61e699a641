// Draws the seven fonts of the OSD preview from the shapes in data/osd.
//   node tools/buildOsdFonts.mjs
import { readFileSync, writeFileSync } from "node:fs"
import { fileURLToPath } from "node:url"
import {
  CELL_WIDTH,
  drawAreas,
  drawCharacter,
  drawLines,
  drawPackedDigit,
  drawSmallLetters,
  drawTurnedArea,
  shifted,
} from "./osdFonts/drawing.mjs"
import { encodePng, layOut } from "./osdFonts/picture.mjs"

const readData = name =>
  JSON.parse(readFileSync(new URL(`../data/osd/${name}.json`, import.meta.url), "utf8"))
const shapes = readData("shapes")
const { symbols, inavGlyphs } = readData("symbols")

/** Columns of the symbol table. */
const ARDUPILOT = 0
const BETAFLIGHT = 1
const POINT_BEHIND_DIGITS = 192
const POINT_BEFORE_DIGITS = 208
const ARROW_STEP_DEGREES = 22.5

// Each of the following gives a list of [code, ink].

const characters = pen => [
  [" ".charCodeAt(0), []],
  ...Object.entries(shapes.characters).map(([sign, strokes]) => [
    sign.charCodeAt(0),
    drawCharacter(strokes, pen),
  ]),
]

const packedDigits = pen =>
  [..."0123456789"].flatMap((digit, at) => [
    [POINT_BEHIND_DIGITS + at, drawPackedDigit(shapes.characters[digit], pen, 1)],
    [POINT_BEFORE_DIGITS + at, drawPackedDigit(shapes.characters[digit], pen, -1)],
  ])

const arrows = (column, toDegrees) =>
  Array.from({ length: symbols.ARROW_COUNT[column] }, (_, at) => [
    symbols.ARROW_START[column] + at,
    drawTurnedArea(shapes.arrow, toDegrees(at * ARROW_STEP_DEGREES)),
  ])

const namedSymbols = column =>
  Object.entries(shapes.symbols).flatMap(([key, shape]) => {
    const [name, offset = 0] = key.split("+")
    const code = symbols[name][column]
    return code === 0 ? [] : [[code + Number(offset), drawSymbol(shape)]]
  })

function drawSymbol({ letters, lines, fill, rightOf }) {
  if (rightOf) return shifted(drawSymbol(shapes.symbols[rightOf]), -CELL_WIDTH)
  if (letters) return drawSmallLetters(letters, shapes.smallLetters)
  return [...(lines ? drawLines(lines) : []), ...(fill ? drawAreas(fill) : [])]
}

/** Of two glyphs with one code, the first wins. */
const font = (...lists) => new Map(lists.flat().reverse())

const ardupilotFont = pen =>
  font(
    arrows(ARDUPILOT, turn => turn),
    namedSymbols(ARDUPILOT),
    packedDigits(pen),
    characters(pen),
  )

/** Each font's pixels, by its name. */
export function drawOsdFonts() {
  const { font2: pen } = shapes.pens
  const betaflight = font(
    characters(pen),
    arrows(BETAFLIGHT, turn => 180 - turn),
    namedSymbols(BETAFLIGHT),
  )
  const remap = inavGlyphs.flat()
  const inav = font(
    characters(pen),
    [...ardupilotFont(pen)].reverse().map(([code, ink]) => [remap[code], ink]),
  )
  return new Map([
    ...Object.entries(shapes.pens).map(([name, own]) => [name, layOut(ardupilotFont(own), 256)]),
    ["betaflight", layOut(betaflight, 256)],
    ["inav", layOut(inav, 512)],
  ])
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  for (const [name, rows] of drawOsdFonts())
    writeFileSync(new URL(`../src/screens/osd/fonts/${name}.png`, import.meta.url), encodePng(rows))
}

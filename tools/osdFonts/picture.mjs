// Sets glyphs into a picture, sixteen to a row, each with a black edge, and packs it as a PNG file.
import { crc32, deflateSync } from "node:zlib"
import { CELL_HEIGHT, CELL_WIDTH } from "./drawing.mjs"

const COLUMNS = 16
const WIDTH = COLUMNS * CELL_WIDTH
/** Places in the palette. The first is transparent. */
const BLACK = 1
const WHITE = 2
const AROUND = [-1, 0, 1].flatMap(dx => [-1, 0, 1].map(dy => [dx, dy]))

/** A byte for each pixel. Each row begins with one byte more, as PNG wants it. */
export function layOut(glyphs, count) {
  const rows = new Uint8Array((WIDTH + 1) * (count / COLUMNS) * CELL_HEIGHT)
  for (const [code, ink] of glyphs) {
    const [left, top] = [(code % COLUMNS) * CELL_WIDTH, Math.floor(code / COLUMNS) * CELL_HEIGHT]
    const set = (x, y, colour) => {
      if (x >= 0 && x < CELL_WIDTH && y >= 0 && y < CELL_HEIGHT)
        rows[(top + y) * (WIDTH + 1) + 1 + left + x] = colour
    }
    for (const [x, y] of ink) for (const [dx, dy] of AROUND) set(x + dx, y + dy, BLACK)
    for (const [x, y] of ink) set(x, y, WHITE)
  }
  return rows
}

export function encodePng(rows) {
  const eightBitsWithPalette = [8, 3, 0, 0, 0]
  return Buffer.concat([
    Buffer.from("\x89PNG\r\n\x1a\n", "latin1"),
    chunk("IHDR", [...bigEndian(WIDTH), ...bigEndian(rows.length / (WIDTH + 1)), ...eightBitsWithPalette]),
    chunk("PLTE", [0, 0, 0, 0, 0, 0, 255, 255, 255]),
    chunk("tRNS", [0]),
    chunk("IDAT", deflateSync(rows, { level: 9 })),
    chunk("IEND", []),
  ])
}

const bigEndian = value => [24, 16, 8, 0].map(shift => (value >>> shift) & 0xff)

function chunk(name, data) {
  const body = Buffer.from([...Buffer.from(name), ...data])
  return Buffer.from([...bigEndian(data.length), ...body, ...bigEndian(crc32(body))])
}

// Turns shapes into ink: a list of white pixels, each as [x, y]. data/osd/README.md tells how shapes are written.

export const CELL_WIDTH = 12
export const CELL_HEIGHT = 18

const STROKE_GRID = { width: 8, height: 12 }
/** The row of pixels below the letters. */
const BASELINE = 15
const SMALL = { advance: 4, height: 5, lineHeight: 7 }

const range = length => Array.from({ length }, (_, at) => at)

const parsePaths = text =>
  text.split("|").map(path =>
    path
      .trim()
      .split(" ")
      .map(point => {
        const [x, y] = point.replace("~", "").split(",").map(Number)
        return { x, y, isRound: point.startsWith("~") }
      }),
  )

export const shifted = (ink, dx, dy = 0) => ink.map(([x, y]) => [x + dx, y + dy])

/** Halves go towards `middle`, so that the two sides of a symmetric shape come out alike. */
const roundTowards = (value, middle) => (value > middle ? Math.ceil(value - 0.5) : Math.floor(value + 0.5))

function line(from, to, middleX) {
  const steps = Math.max(Math.abs(to.x - from.x), Math.abs(to.y - from.y), 1)
  return range(steps + 1).map(step => [
    roundTowards(from.x + ((to.x - from.x) * step) / steps, middleX),
    Math.round(from.y + ((to.y - from.y) * step) / steps),
  ])
}

const polyline = (points, middleX = CELL_WIDTH / 2) =>
  points.flatMap((point, at) => line(points[at - 1] ?? point, point, middleX))

/** At this size, a corner that is cut off looks round. */
function cutCorners(points, size) {
  const towards = (from, to) => {
    const share = Math.min(1, size / Math.max(Math.abs(to.x - from.x), Math.abs(to.y - from.y)))
    return {
      x: Math.round(from.x + (to.x - from.x) * share),
      y: Math.round(from.y + (to.y - from.y) * share),
    }
  }
  return points.flatMap((point, at) =>
    point.isRound ? [towards(point, points[at - 1]), towards(point, points[at + 1])] : [point],
  )
}

export function drawCharacter(strokes, { thickness, width, height, rounding }) {
  const [spanX, spanY] = [width - thickness, height - thickness]
  const paths = parsePaths(strokes).map(path =>
    path.map(({ x, y, isRound }) => ({
      x: roundTowards((x * spanX) / STROKE_GRID.width, spanX / 2),
      y: roundTowards((y * spanY) / STROKE_GRID.height, spanY / 2),
      isRound,
    })),
  )
  const stamp = ([x, y]) => range(thickness).flatMap(dx => range(thickness).map(dy => [x + dx, y + dy]))
  const corners = rounding === 0 ? paths.flat().filter(point => point.isRound) : []
  const gaps = new Set(corners.flatMap(({ x, y }) => stamp([x, y])).map(String))
  const ink = paths.flatMap(path => polyline(cutCorners(path, rounding), spanX / 2)).flatMap(stamp)
  return shifted(
    ink.filter(pixel => !gaps.has(String(pixel))),
    Math.floor((CELL_WIDTH - width) / 2),
    BASELINE - height,
  )
}

/** A digit that has moved aside for half a decimal point. `side` is 1 for the right edge, -1 for the left. */
export function drawPackedDigit(strokes, pen, side) {
  const digit = drawCharacter(strokes, { ...pen, width: Math.min(pen.width, 6 + pen.thickness) })
  const x = side > 0 ? CELL_WIDTH - 1 : 0
  return [...shifted(digit, -side), [x, BASELINE - 2], [x, BASELINE - 1]]
}

export function drawSmallLetters(text, alphabet) {
  return text.split(" ").flatMap((word, row, rows) => {
    const left = Math.floor((CELL_WIDTH - word.length * SMALL.advance + 1) / 2)
    const top = BASELINE - SMALL.height - (rows.length - 1 - row) * SMALL.lineHeight
    return [...word].flatMap((letter, at) =>
      shifted(bitmap(alphabet[letter]), left + at * SMALL.advance, top),
    )
  })
}

const bitmap = rows =>
  rows.split(" ").flatMap((row, y) => [...row].flatMap((pixel, x) => (pixel === "#" ? [[x, y]] : [])))

export const drawLines = text => parsePaths(text).flatMap(path => polyline(path))

export const drawAreas = text => parsePaths(text).flatMap(fill)

/** `degrees` clockwise, around the cell's middle. */
export function drawTurnedArea(text, degrees) {
  const [sin, cos] = [Math.sin((degrees * Math.PI) / 180), Math.cos((degrees * Math.PI) / 180)]
  const turn = ({ x, y }) => ({
    x: CELL_WIDTH / 2 + x * cos - y * sin,
    y: CELL_HEIGHT / 2 + x * sin + y * cos,
  })
  return parsePaths(text).flatMap(path => fill(path.map(turn)))
}

/** The pixels whose middle lies inside. A drawing may be two cells wide. */
function fill(corners) {
  const isInside = (x, y) =>
    corners.filter((from, at) => {
      const to = corners.at(at - 1)
      return from.y > y !== to.y > y && x < from.x + ((y - from.y) * (to.x - from.x)) / (to.y - from.y)
    }).length %
      2 ===
    1
  return range(CELL_HEIGHT).flatMap(y =>
    range(2 * CELL_WIDTH).flatMap(x => (isInside(x + 0.5, y + 0.5) ? [[x, y]] : [])),
  )
}

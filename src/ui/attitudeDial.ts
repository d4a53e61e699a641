// An artificial horizon on a canvas, drawn whole with each call. Only the horizon moves: it turns and shifts
// behind an aircraft that stands still, and the heading is written below.
//   drawCorvaneAttitude(canvas, roll, pitch, yaw)      in degrees; right wing down and nose up are positive
// The canvas keeps the size that the page gives it, in the proportion of WIDTH to HEIGHT.
import { isFiniteNumber, onCompass, rounded, toRadians } from "../basics/numbers"

const WIDTH = 220
const HEIGHT = 200
const CENTRE = { x: 110, y: 103 }
const WINDOW_RADIUS = 72
const WINDOW_DEGREES = 65
const UNITS_PER_DEGREE = (2 * WINDOW_RADIUS) / WINDOW_DEGREES
const BANK_MARKS = [-60, -30, 0, 30, 60]
const FULL_TURN = 2 * Math.PI

/** What is above and below the horizon must stay recognisable in every theme. */
const SKY = "#283f49"
const GROUND = "#424131"
const LINES = "#c0c2b8"
const FONT = `"B612", "Microsoft YaHei", sans-serif`

type Theme = { readonly accent: string; readonly label: string }

/** Draws nothing, and leaves what stands there, unless it gets a canvas and three finite numbers. */
export function drawCorvaneAttitude(
  canvas: HTMLCanvasElement | null | undefined,
  roll: number | undefined,
  pitch: number | undefined,
  yaw: number | undefined,
): void {
  if (!canvas || !isFiniteNumber(roll) || !isFiniteNumber(pitch) || !isFiniteNumber(yaw)) return
  const pen = canvas.getContext("2d")
  const scale = fitPixels(canvas)
  const heading = onCompass(yaw)
  describe(
    canvas,
    `姿态：滚转 ${rounded(roll, 3)} 度，俯仰 ${rounded(pitch, 3)} 度，航向 ${heading.toFixed(1)} 度`,
  )
  if (!pen) return
  const theme = readTheme(canvas)
  pen.setTransform(scale, 0, 0, scale, 0, 0)
  pen.clearRect(0, 0, WIDTH, HEIGHT)
  drawBezel(pen)
  drawHorizon(pen, roll, pitch, theme)
  drawBankScale(pen, theme)
  drawAircraft(pen, theme)
  drawHeading(pen, `${headingText(yaw)}°`, theme)
}

/** With one decimal at most. What rounds to 360 is 0. */
export function headingText(yaw: number): string {
  return String(Number(onCompass(yaw).toFixed(1)) % 360)
}

/** As many pixels as the display shows, so that lines stay sharp at every size. */
function fitPixels(canvas: HTMLCanvasElement): number {
  const size = (canvas.clientWidth || WIDTH) / WIDTH
  const scale = size * Math.max(1, globalThis.devicePixelRatio || 1)
  const [width, height] = [Math.round(WIDTH * scale), Math.round(HEIGHT * scale)]
  if (canvas.width !== width) canvas.width = width
  if (canvas.height !== height) canvas.height = height
  return scale
}

function describe(canvas: HTMLCanvasElement, text: string): void {
  if (canvas.getAttribute("aria-label") !== text) canvas.setAttribute("aria-label", text)
}

function readTheme(canvas: HTMLCanvasElement): Theme {
  const style = getComputedStyle(canvas)
  return {
    accent: style.getPropertyValue("--accent").trim() || "#d5ff40",
    label: style.getPropertyValue("--muted").trim() || "#fff",
  }
}

function drawBezel(pen: CanvasRenderingContext2D): void {
  circle(pen, CENTRE.x, CENTRE.y, 85)
  pen.fillStyle = "#0a0c09"
  pen.fill()
  pen.strokeStyle = "#454a3a"
  pen.lineWidth = 1
  pen.stroke()
}

function drawHorizon(pen: CanvasRenderingContext2D, roll: number, pitch: number, theme: Theme): void {
  pen.save()
  circle(pen, CENTRE.x, CENTRE.y, WINDOW_RADIUS)
  pen.clip()
  pen.translate(CENTRE.x, CENTRE.y)
  pen.rotate(toRadians(-roll))
  const horizon = pitch * UNITS_PER_DEGREE
  const edge = 2 * WINDOW_RADIUS + Math.abs(horizon)
  pen.fillStyle = SKY
  pen.fillRect(-edge, -edge, 2 * edge, edge + horizon)
  pen.fillStyle = GROUND
  pen.fillRect(-edge, horizon, 2 * edge, edge - horizon)
  pen.strokeStyle = LINES
  pen.lineWidth = 1.5
  line(pen, -edge, horizon, edge, horizon)
  drawLadder(pen, horizon, theme)
  pen.restore()
}

function drawLadder(pen: CanvasRenderingContext2D, horizon: number, theme: Theme): void {
  pen.lineWidth = 1
  pen.font = `8px ${FONT}`
  pen.textAlign = "right"
  pen.textBaseline = "middle"
  pen.fillStyle = theme.label
  for (let angle = -90; angle <= 90; angle += 5) {
    const y = horizon - angle * UNITS_PER_DEGREE
    if (angle === 0 || Math.abs(y) > 76) continue
    const isLong = angle % 10 === 0
    const half = isLong ? 24 : 14
    line(pen, -half, y, half, y)
    if (isLong) pen.fillText(String(angle), -half - 5, y)
  }
}

function drawBankScale(pen: CanvasRenderingContext2D, theme: Theme): void {
  pen.strokeStyle = LINES
  pen.lineWidth = 1
  for (const mark of BANK_MARKS) {
    const [sine, cosine] = [Math.sin(toRadians(mark)), Math.cos(toRadians(mark))]
    line(pen, CENTRE.x + 78 * sine, CENTRE.y - 78 * cosine, CENTRE.x + 86 * sine, CENTRE.y - 86 * cosine)
  }
  pen.fillStyle = theme.accent
  pen.beginPath()
  pen.moveTo(110, 23)
  pen.lineTo(105, 32)
  pen.lineTo(115, 32)
  pen.fill()
}

function drawAircraft(pen: CanvasRenderingContext2D, theme: Theme): void {
  pen.strokeStyle = theme.accent
  pen.lineWidth = 3
  line(pen, 59, 103, 91, 103, 99, 111)
  line(pen, 161, 103, 129, 103, 121, 111)
  circle(pen, CENTRE.x, CENTRE.y, 3)
  pen.fillStyle = theme.accent
  pen.fill()
}

function drawHeading(pen: CanvasRenderingContext2D, text: string, theme: Theme): void {
  pen.beginPath()
  pen.roundRect(88, 159, 44, 21, 4)
  pen.fillStyle = "#181d10"
  pen.fill()
  pen.strokeStyle = "#5f6e30"
  pen.lineWidth = 1
  pen.stroke()
  pen.font = `10px ${FONT}`
  pen.textAlign = "center"
  pen.textBaseline = "alphabetic"
  pen.fillStyle = theme.accent
  pen.fillText(text, CENTRE.x, 173)
}

function circle(pen: CanvasRenderingContext2D, x: number, y: number, radius: number): void {
  pen.beginPath()
  pen.arc(x, y, radius, 0, FULL_TURN)
}

/** Through all points, given as x and y in turn. */
function line(pen: CanvasRenderingContext2D, ...points: readonly number[]): void {
  pen.beginPath()
  for (let index = 0; index < points.length; index += 2) {
    pen.lineTo(points[index] ?? 0, points[index + 1] ?? 0)
  }
  pen.stroke()
}

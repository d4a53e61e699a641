// The two scales beside the horizon: altitude, which slides past a fixed mark, and climb, where the mark moves.
// Both are drawn 52 wide and 160 high, with the present value at 80 or moving away from it. What moves is moved by
// moveTapes(), so that the scales themselves are drawn only when their numbers change.
import { clamp } from "../../basics/numbers"
import type { OverviewReading, OverviewSnapshot } from "../../contracts/pages"
import { type Content, html, type Markup } from "../../ui/kit"
import { numberOf } from "./readings"

const HEIGHT = 160
const MIDDLE = 80
const ALTITUDE = { axisX: 44, top: 5, bottom: 155, unitsPerMetre: 1.6, stepM: 10 }
const CLIMB = { axisX: 8, top: 10, bottom: 150, unitsPerMs: 7, limitMs: 10 }

export type Tick = { readonly y: number; readonly label: string }

/** Round altitudes around the present one. Without one, the scale stands still and tells nothing. */
export function altitudeTicks(altitudeM: number | undefined): readonly Tick[] {
  const { stepM, unitsPerMetre, top, bottom } = ALTITUDE
  return Array.from({ length: 11 }, (_, index): Tick => {
    if (altitudeM === undefined) return { y: MIDDLE + (index - 5) * stepM * unitsPerMetre, label: "—" }
    const value = stepM * Math.floor(altitudeM / stepM) + (5 - index) * stepM
    return { y: MIDDLE + (altitudeM - value) * unitsPerMetre, label: String(value) }
  }).filter(({ y }) => y >= top && y <= bottom)
}

/** How far the ticks have slid since the last round altitude. */
function altitudeShift(altitudeM: number | undefined): number {
  const { stepM, unitsPerMetre } = ALTITUDE
  return altitudeM === undefined ? 0 : (altitudeM - stepM * Math.floor(altitudeM / stepM)) * unitsPerMetre
}

export function altitudeTape(altitude: OverviewReading): Markup {
  const altitudeM = numberOf(altitude)
  const { axisX, top, bottom } = ALTITUDE
  const shift = altitudeShift(altitudeM)
  const ticks = altitudeTicks(altitudeM).map(({ y, label }) => tick(axisX, -10, y - shift, label))
  return html`
    <div class="tape" role="img" aria-label="高度表">
      ${layer("ticks", ticks)}
      ${layer("axis", html`<path d="M${axisX} ${top}V${bottom}"/>${altitudeM !== undefined && html`<path class="mark" d="M44 80 51 74V86Z"/>`}`)}
    </div>`
}

/** Where a climb stands on its scale. More than the scale holds stays at its end. */
export function climbY(climbMs: number): number {
  const { unitsPerMs, limitMs } = CLIMB
  return MIDDLE - unitsPerMs * clamp(climbMs, -limitMs, limitMs)
}

export function climbTape(climb: OverviewReading): Markup {
  const { axisX, top, bottom } = CLIMB
  const ticks = [10, 7.5, 5, 2.5, 0, -2.5, -5, -7.5, -10].map(value =>
    value % 5 === 0
      ? tick(axisX, 10, climbY(value), value > 0 ? `+${value}` : String(value))
      : tick(axisX, 6, climbY(value)),
  )
  return html`
    <div class="tape" role="img" aria-label="上升下降率表">
      ${layer("axis", html`<path d="M${axisX} ${top}V${bottom}"/>${ticks}`)}
      ${climb.state === "valid" && html`${layer("trend", html`<path d="M${axisX} ${MIDDLE}V${top}"/>`)}${layer("pointer", html`<path class="mark" d="M8 80 1 74V86Z"/>`)}`}
    </div>`
}

/** Transforms cost the browser next to nothing: neither texts nor lines are laid out again. */
export function moveTapes(root: ParentNode, { altitude, climb }: OverviewSnapshot["hud"]): void {
  const away = climbY(numberOf(climb) ?? 0) - MIDDLE
  const move = (name: string, transform: string) => {
    for (const part of root.querySelectorAll<SVGElement>(`.tape-${name}`)) part.style.transform = transform
  }
  move("ticks", `translateY(${percentOfHeight(altitudeShift(numberOf(altitude)))})`)
  move("pointer", `translateY(${percentOfHeight(away)})`)
  move("trend", `scaleY(${-away / (MIDDLE - CLIMB.top)})`)
}

const percentOfHeight = (units: number): string => `${((units / HEIGHT) * 100).toFixed(2)}%`

const layer = (name: string, drawing: Content): Markup =>
  html`<svg class="tape-${name}" viewBox="0 0 52 ${HEIGHT}">${drawing}</svg>`

/** A line away from the axis, and its number beyond it. */
function tick(x: number, length: number, y: number, label?: string): Markup {
  const at = Number(y.toFixed(2))
  const labelX = x + length + Math.sign(length) * (length > 0 ? 6 : 4)
  return html`
    <path d="M${x} ${at}h${length}"/>
    ${label && html`<text x="${labelX}" y="${at}" text-anchor="${length > 0 ? "start" : "end"}">${label}</text>`}`
}

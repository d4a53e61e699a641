// The two scales beside the horizon: altitude, which slides past a fixed mark, and climb, where the mark moves.
// Both are 52 wide and 160 high.
import type { OverviewReading } from "../../contracts/pages"
import { html, type Markup } from "../../ui/kit"
import { numberOf } from "./readings"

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

export function altitudeTape(altitude: OverviewReading | undefined): Markup {
  const altitudeM = altitude && numberOf(altitude)
  const { axisX, top, bottom, stepM, unitsPerMetre } = ALTITUDE
  // The ticks move as one, so that the page has a single change to draw.
  const shift =
    altitudeM === undefined ? 0 : (altitudeM - stepM * Math.floor(altitudeM / stepM)) * unitsPerMetre
  return html`
    <svg class="tape" viewBox="0 0 52 160" role="img" aria-label="高度表">
      <path d="M${axisX} ${top}V${bottom}"/>
      <g transform="translate(0 ${shift.toFixed(2)})">${altitudeTicks(altitudeM).map(({ y, label }) => tick(axisX, -10, y - shift, label))}</g>
      ${altitudeM !== undefined && html`<path class="mark" d="M44 80 51 74V86Z"/>`}
    </svg>`
}

/** Where a climb stands on its scale. More than the scale holds stays at its end. */
export function climbY(climbMs: number): number {
  const { unitsPerMs, limitMs } = CLIMB
  return MIDDLE - unitsPerMs * Math.min(limitMs, Math.max(-limitMs, climbMs))
}

export function climbTape(climb: OverviewReading | undefined): Markup {
  const climbMs = climb && numberOf(climb)
  const { axisX, top, bottom } = CLIMB
  const y = climbMs === undefined ? undefined : climbY(climbMs)
  return html`
    <svg class="tape" viewBox="0 0 52 160" role="img" aria-label="上升下降率表">
      <path d="M${axisX} ${top}V${bottom}"/>
      ${[10, 7.5, 5, 2.5, 0, -2.5, -5, -7.5, -10].map(value =>
        value % 5 === 0
          ? tick(axisX, 10, climbY(value), value > 0 ? `+${value}` : String(value))
          : tick(axisX, 6, climbY(value)),
      )}
      ${
        y !== undefined &&
        html`<path class="trend" d="M${axisX} ${MIDDLE}V${y}"/><path class="mark" d="M8 ${y} 1 ${y - 6}V${y + 6}Z"/>`
      }
    </svg>`
}

/** A line away from the axis, and its number beyond it. */
function tick(x: number, length: number, y: number, label?: string): Markup {
  const at = Number(y.toFixed(2))
  const labelX = x + length + Math.sign(length) * (length > 0 ? 6 : 4)
  return html`
    <path d="M${x} ${at}h${length}"/>
    ${label && html`<text x="${labelX}" y="${at}" text-anchor="${length > 0 ? "start" : "end"}">${label}</text>`}`
}

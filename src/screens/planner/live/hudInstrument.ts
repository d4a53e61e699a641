// The drawing of the HUD: a compass tape above, the horizon in the middle, angles and climb below.
import { isFiniteNumber, onCompass, rounded, wholeNumbers } from "../../../basics/numbers"
import type { OverviewReading, OverviewSnapshot } from "../../../contracts/pages"
import { html, type Markup } from "../../../ui/kit"

/** Degrees, metres and metres per second. What is not known right now is undefined. */
export type HudValues = Readonly<
  Record<"roll" | "pitch" | "heading" | "altitude" | "speed" | "climb", number | undefined>
> & { readonly lacksFix: boolean }

const CENTRE = { x: 150, y: 103 }
const UNITS_PER_DEGREE = 2
const COMPASS_POINTS: Readonly<Record<number, string>> = { 0: "N", 90: "E", 180: "S", 270: "W" }

/** Beside the speed, which drifts without it. */
const NO_FIX = "无 3D 定位"

/** Rounded first: a vehicle at rest would read "-0.0" half of the time. */
const oneDecimal = (value: number | undefined): string =>
  value === undefined ? "—" : rounded(value, 1).toFixed(1)

export function hudValues({
  attitude,
  hud,
  gps,
}: Pick<OverviewSnapshot, "attitude" | "hud" | "gps">): HudValues {
  const known = ({ state, value }: OverviewReading) =>
    state === "valid" && isFiniteNumber(value) ? value : undefined
  const yaw = known(attitude.yaw)
  return {
    roll: known(attitude.roll),
    pitch: known(attitude.pitch),
    heading: yaw === undefined ? undefined : onCompass(yaw),
    altitude: known(hud.altitude),
    speed: known(hud.groundSpeed),
    climb: known(hud.climb),
    lacksFix: gps.lacksFix,
  }
}

export function describeHud(values: HudValues): string {
  const { roll, pitch, heading, altitude, speed, climb } = values
  const angles = `横滚 ${oneDecimal(roll)}°，俯仰 ${oneDecimal(pitch)}°，航向 ${oneDecimal(heading)}°`
  return `飞行 HUD：${angles}，相对高度 ${oneDecimal(altitude)} m，地速 ${oneDecimal(speed)} m/s${values.lacksFix ? `（${NO_FIX}）` : ""}，升降率 ${oneDecimal(climb)} m/s`
}

/** Without `withHorizon` the middle stays clear for the model behind it. */
export function hudInstrument(values: HudValues, withHorizon: boolean, remark: string): Markup {
  const { roll, pitch, heading } = values
  return html`
    <svg class="hud-drawing" viewBox="0 0 300 208" role="img" aria-label="${withHorizon ? "姿态人工地平线" : "飞行遥测数据"}">
      ${withHorizon && roll !== undefined && pitch !== undefined && horizon(roll, pitch)}
      ${withHorizon && html`<path class="hud-reticle" d="M112 103h24l7 7M188 103h-24l-7 7M149 103h2"/>`}
      <path class="hud-bars" d="M0 0h300v30H0zM0 173h300v35H0z"/>
      <g class="hud-compass">${heading !== undefined && compassTape(heading)}</g>
      <path class="hud-pointer" d="M150 23l-5 7h10z"/>
      <g class="hud-heading"><rect x="126" y="31" width="48" height="18" rx="3"/><text x="150" y="44">${headingText(heading)}</text></g>
      ${valueBox("speed", 4, "地速 m/s", values.speed)}
      ${values.lacksFix && html`<g class="hud-warning"><rect x="4" y="125" width="70" height="17" rx="4"/><text x="39" y="138">${NO_FIX}</text></g>`}
      ${valueBox("altitude", 226, "相对高度 m", values.altitude)}
      <text class="hud-remark" x="150" y="140">${remark}</text>
      <g class="hud-foot">
        <text x="10" y="195">横滚 ${oneDecimal(roll)}°</text>
        <text x="110" y="195">俯仰 ${oneDecimal(pitch)}°</text>
        <text class="hud-caption" x="290" y="186">升降率 m/s</text>
        <text class="hud-climb" x="290" y="201">${climbText(values.climb)}</text>
      </g>
    </svg>`
}

const headingText = (heading: number | undefined): string =>
  heading === undefined ? "航向 —" : `${String(Math.round(heading) % 360).padStart(3, "0")}°`

function climbText(climb: number | undefined): string {
  if (!climb) return climb === 0 ? "0.0" : "—"
  return `${climb > 0 ? "↑ +" : "↓ −"}${Math.abs(climb).toFixed(1)}`
}

const valueBox = (name: string, x: number, caption: string, value: number | undefined): Markup => html`
  <g class="hud-box" data-row="${name}" transform="translate(${x} 84)">
    <rect width="70" height="38" rx="4"/>
    <text class="hud-caption" x="35" y="13">${caption}</text><text x="35" y="31">${oneDecimal(value)}</text>
  </g>`

function compassTape(heading: number): Markup[] {
  return wholeNumbers(-5, 5).map(step => {
    const mark = (Math.floor(heading / 15) + step) * 15
    const x = (CENTRE.x + (mark - heading) * UNITS_PER_DEGREE).toFixed(1)
    return html`<path d="M${x} 20v6"/><text x="${x}" y="15">${COMPASS_POINTS[onCompass(mark)] ?? onCompass(mark)}</text>`
  })
}

function horizon(roll: number, pitch: number): Markup {
  return html`
    <g class="hud-world" transform="translate(${CENTRE.x} ${CENTRE.y}) rotate(${(-roll).toFixed(1)})">
      <g transform="translate(0 ${(pitch * UNITS_PER_DEGREE).toFixed(1)})">${SKY_AND_GROUND}</g>
      ${BANK_SCALE}
    </g>`
}

function ladderRung(degrees: number): Markup {
  const y = -degrees * UNITS_PER_DEGREE
  const isNumbered = degrees % 10 === 0
  const half = isNumbered ? 22 : 11
  const numbers = [-35, 35].map(x => html`<text x="${x}" y="${y + 3}">${degrees}</text>`)
  return html`<path d="M${-half} ${y}H${half}" stroke-dasharray="${degrees < 0 ? "4 3" : "none"}"/>${isNumbered && numbers}`
}

const SKY_AND_GROUND = html`
  <g class="hud-ladder">
    <rect class="hud-sky" x="-400" y="-400" width="800" height="400"/>
    <rect class="hud-ground" x="-400" width="800" height="400"/>
    <path d="M-400 0H400"/>
    ${wholeNumbers(-17, 17).map(step => step !== 0 && ladderRung(step * 5))}
  </g>`

const BANK_SCALE = html`<g class="hud-bank">${[-60, -30, 0, 30, 60].map(
  degrees => html`<path d="M0 -53v6" transform="rotate(${degrees})"/>`,
)}</g>`

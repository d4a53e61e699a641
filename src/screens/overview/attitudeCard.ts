// The instrument in the middle: horizon, altitude and climb, and what a pilot looks at beside them.
import type { OverviewSnapshot } from "../../contracts/pages"
import { card, html, icon, type Markup, reading } from "../../ui/kit"
import { live } from "./liveTexts"
import { altitudeTape, climbTape } from "./tapes"

/**
 * Also how OverviewScreen finds the canvas to paint on.
 */
export const DIAL_ID = "overview-attitude"

/**
 * Typed by the keys of the HUD, so a value added there doesn't compile until it has a caption
 * here.
 */
const CAPTIONS: Readonly<Record<keyof OverviewSnapshot["hud"], string>> = {
  altitude: "相对高度",
  groundSpeed: "地速",
  climb: "升降率",
  voltage: "电压",
  current: "电流",
  power: "功率",
  satellites: "卫星",
  hdop: "HDOP",
}

/**
 * Builds the frame only: captions, units and states. The numbers are marked by path, such as
 * hud.voltage, and filled in by fillLiveTexts after the card is drawn.
 */
export function attitudeCard({ hud, attitude }: OverviewSnapshot): Markup {
  const { roll, pitch, yaw } = attitude
  // The path and the state come from the same name, so a number can't be shown with another
  // reading's state. HDOP has no unit, hence the empty default.
  const value = (name: keyof typeof hud, unit = "") =>
    reading(CAPTIONS[name], live(`hud.${name}`), { unit, state: hud[name].state })
  // One angle that isn't valid is enough to take the horizon away: with roll and pitch valid but
  // yaw stale, the waiting text appears. The list of angles below stays in either case.
  const isKnown = [roll, pitch, yaw].every(({ state }) => state === "valid")
  return card(
    { title: "姿态仪表", icon: "compass", aside: "HUD", className: "attitude flush" },
    html`
      <div class="hud">
        <div class="hud-values battery">
          ${value("voltage", "V")}${value("current", "A")}${value("power", "W")}
        </div>
        <div class="hud-scale altitude">${value("altitude", "m")}${altitudeTape(hud.altitude)}</div>
        <div class="hud-dial">${
          isKnown
            ? html`<canvas id="${DIAL_ID}" data-island role="img" aria-label="姿态仪表"></canvas>`
            : html`<p class="hud-waiting">${icon("compass")}等待有效姿态数据</p>`
        }</div>
        <div class="hud-scale climb">${value("climb", "m/s")}${climbTape(hud.climb)}</div>
        <div class="hud-values navigation">
          ${value("groundSpeed", "m/s")}${value("satellites", "颗")}${value("hdop")}
        </div>
      </div>
      <dl class="angles">${angle("滚转", "roll")}${angle("俯仰", "pitch")}${angle("航向", "yaw")}</dl>`,
  )
}

/**
 * The degree sign is fixed markup, so the live text must come without a unit.
 */
const angle = (caption: string, name: keyof OverviewSnapshot["attitude"]): Markup =>
  html`<div><dt>${caption}</dt><dd>${live(`attitude.${name}`)}°</dd></div>`

// The instrument in the middle: horizon, altitude and climb, and what a pilot looks at beside them.
import type { OverviewReading, OverviewSnapshot } from "../../contracts/pages"
import { card, html, icon, type Markup, reading } from "../../ui/kit"
import { altitudeTape, climbTape } from "./tapes"

export const DIAL_ID = "overview-attitude"

export function attitudeCard({ hud, attitude }: OverviewSnapshot): Markup {
  const { roll, pitch, yaw } = attitude
  const isKnown = [roll, pitch, yaw].every(({ state }) => state === "valid")
  return card(
    { title: "姿态仪表", icon: "compass", aside: "HUD", className: "attitude flush" },
    html`
      <div class="hud">
        <div class="hud-values battery">
          ${metric("电压", hud.voltage, "V")}${metric("电流", hud.current, "A")}${metric("功率", hud.power, "W")}
        </div>
        <div class="hud-scale altitude">${metric("相对高度", hud.altitude, "m")}${altitudeTape(hud.altitude)}</div>
        <div class="hud-dial">${
          isKnown
            ? html`<canvas id="${DIAL_ID}" data-island role="img" aria-label="姿态仪表"></canvas>`
            : html`<p class="hud-waiting">${icon("compass")}等待有效姿态数据</p>`
        }</div>
        <div class="hud-scale climb">${metric("升降率", hud.climb, "m/s")}${climbTape(hud.climb)}</div>
        <div class="hud-values navigation">
          ${metric("地速", hud.groundSpeed, "m/s")}${metric("卫星", hud.satellites, "颗")}${metric("HDOP", hud.hdop)}
        </div>
      </div>
      <dl class="angles">${angle("滚转", roll)}${angle("俯仰", pitch)}${angle("航向", yaw)}</dl>`,
  )
}

const metric = (caption: string, { text, state }: OverviewReading, unit = ""): Markup =>
  reading(caption, text, { unit, state })

const angle = (name: string, { text, state }: OverviewReading): Markup =>
  html`<div data-state="${state}"><dt>${name}</dt><dd>${text}°</dd></div>`

// The vehicle at a glance, in the top bar: armed or not, battery, sensors, flight mode.
import type { OverviewSensorId, OverviewSnapshot } from "../../contracts/pages"
import { html, type Markup } from "../../ui/html"
import { type IconName, icon } from "../../ui/icons"

export type FlightModeChip = { readonly text: string; readonly details: string; readonly stale: boolean }

const SENSORS: readonly (readonly [name: string, icon: IconName, id: OverviewSensorId])[] = [
  ["陀螺仪", "gyro", "gyro"],
  ["加速度计", "accel", "accel"],
  ["磁力计", "compass", "compass"],
  ["气压计", "thermo", "baro"],
  ["GPS", "satellite", "gps"],
  ["光流", "flow", "flow"],
]

const HEALTH = {
  healthy: ["healthy", "正常"],
  unhealthy: ["error", "异常"],
  stale: ["error", "已过期"],
  unknown: ["unknown", "未知"],
} as const

/** Whatever its health: without a fix, position and speed drift. */
const NO_FIX = ["error", "无 3D 定位"] as const

export function statusStrip(overview: OverviewSnapshot, mode: FlightModeChip): Markup {
  const { total, averageCell, remaining } = overview.battery
  return html`
    ${armingChip(overview)}
    <div id="sensors">
      <div class="sensor-battery" aria-label="电池状态" data-state="${total.state === "valid" ? "healthy" : "unknown"}">
        ${icon("battery")}
        <span class="battery-voltage" id="voltage">${total.text}<small> V</small></span>
        <span class="battery-more">
          <span id="cell-voltage" title="总电压 ÷ 当前串数，显示平均单串电压">单串 ${averageCell.text} V</span>
          <span id="battery-state">电量 ${remaining.text}%</span>
        </span>
      </div>
      <div id="sensor-items">${SENSORS.map(([name, drawing, id]) => sensorItem(overview, name, drawing, id))}</div>
    </div>
    <div class="flight-mode">
      <strong id="flight-mode-status" role="status" aria-label="当前飞行模式" title="${mode.details}" data-stale="${String(mode.stale)}">${mode.text}</strong>
      <span class="caption">飞行模式</span>
    </div>`
}

function armingChip({ identity, silent }: OverviewSnapshot): Markup {
  // What a silent vehicle said last must not pass for its state now.
  const armed = silent ? undefined : identity.armed
  const text = armed === undefined ? "未知" : armed ? "已解锁" : "未解锁"
  const look = armed === undefined ? "unknown" : armed ? "armed" : "disarmed"
  return html`<span class="arming" id="arming-status" role="status" data-state="${look}">${text}</span>`
}

function sensorItem(
  overview: OverviewSnapshot,
  name: string,
  drawing: IconName,
  id: OverviewSensorId,
): Markup {
  const health = overview.sensors.find(sensor => sensor.id === id)?.state ?? "unknown"
  const lacksFix = id === "gps" && overview.gps.lacksFix
  const [state, text] = lacksFix ? NO_FIX : HEALTH[health]
  const summary = `${name}：${text}${id === "gps" ? gpsSummary(overview) : ""}`
  return html`
    <div class="sensor" data-field="${id}" data-state="${state}" role="img" title="${summary}" aria-label="${summary}">
      ${icon(drawing)}<span class="sensor-name" data-alarm="${String(lacksFix)}">${lacksFix ? text : name}</span>
      ${id === "gps" && gpsDetails(overview)}
    </div>`
}

/** Shown where the window is wide enough. */
const gpsDetails = ({ gps }: OverviewSnapshot): Markup =>
  html`<span class="sensor-details"><b>${gps.satellites.text} 星</b> ${gps.fix ?? "—"}<br>HDOP ${gps.hdop.text}</span>`

const gpsSummary = ({ gps }: OverviewSnapshot): string =>
  `\n${gps.satellites.text} 星 · ${gps.fix ?? "—"} · HDOP ${gps.hdop.text}`

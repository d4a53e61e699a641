// The state of the two GPS receivers.
import { type Content, card, chip, html, type Markup } from "../../ui/kit"
import type { PositioningSnapshot } from "./PositioningController"
import type { Aged, GpsReport, RtkBaselineReport } from "./reports"

/** By fix type. */
export const GPS_FIX_LABELS: readonly string[] = [
  "无接收机",
  "未定位",
  "2D 定位",
  "3D 定位",
  "差分定位",
  "RTK 浮点解",
  "RTK 固定解",
  "静态固定",
  "PPP",
]
/**
 * An index into GPS_FIX_LABELS; the two must stay in step.
 */
const RTK_FIXED = 6
/**
 * Stands for an unknown number of satellites and is drawn as a dash, not as 255.
 */
const NO_COUNT = 255
/**
 * Indexed by baseline_coords_type: 0 is ECEF, 1 is NED.
 */
const BASELINE_FRAMES = ["ECEF", "NED"]

/**
 * Reports and baselines are paired by their place in the two lists; the cards count from 1.
 */
export function gpsCards({ gps, baseline }: PositioningSnapshot): Markup {
  return html`<div class="columns">${gps.map((report, index) => gpsCard(index + 1, report, baseline[index]))}</div>`
}

function gpsCard(
  instance: number,
  report: Aged<GpsReport> | undefined,
  baseline: Aged<RtkBaselineReport> | undefined,
): Markup {
  // Without a report the defaults turn each figure into a dash. Coordinates need a fix of at least
  // 2 and the altitude one of at least 3, so a 2D fix shows a place but no height.
  const { fix = 0, satellites = NO_COUNT, latitude, longitude, altitude } = report ?? {}
  const own = { id: `gps-${instance}`, "data-stale": report?.stale }
  return card(
    { title: `GPS ${instance}`, icon: "satellite", aside: fixChip(report), attributes: own },
    html`<dl class="receiver-facts">${[
      fact("卫星数", satellites === NO_COUNT ? "—" : satellites),
      fact("HDOP / VDOP", figures([report?.hdop, report?.vdop], 2)),
      fact("水平 / 垂直精度", figures([report?.hAcc, report?.vAcc], 3, " m")),
      fact("天线航向", figures([report?.yaw], 2, "°")),
      fact("纬度 / 经度", figures(fix >= 2 ? [latitude, longitude] : [], 7)),
      fact("海拔高度", figures(fix >= 3 ? [altitude] : [], 2, " m")),
      baselineFact(baseline),
      fact("基线卫星 / 更新率", baseline ? `${baseline.nsats} / ${baseline.rtk_rate} Hz` : "—"),
    ]}</dl>`,
  )
}

/**
 * Staleness is checked before the fix type, so an old report never shows as a fixed solution. A
 * type beyond the table keeps its number: 9 gives "未知定位状态 9".
 */
function fixChip(report: Aged<GpsReport> | undefined): Markup {
  if (!report) return chip("尚未回报")
  if (report.stale) return chip("数据过期", "warning")
  const { fix } = report
  return chip(GPS_FIX_LABELS[fix] ?? `未知定位状态 ${fix}`, fix === RTK_FIXED ? "accent" : "plain")
}

/**
 * Millimetres become metres: -1500, 250 and 20 are drawn as "-1.50 / 0.25 / 0.02 m". A stale
 * baseline keeps its figures and is marked in the text.
 */
function baselineFact(baseline: Aged<RtkBaselineReport> | undefined): Markup {
  if (!baseline) return fact("基线", "尚未回报")
  const frame = BASELINE_FRAMES[baseline.baseline_coords_type] ?? "未知坐标系"
  const metres = [baseline.baseline_a_mm, baseline.baseline_b_mm, baseline.baseline_c_mm].map(mm => mm / 1000)
  return fact(`基线 ${frame}`, figures(metres, 2, " m") + (baseline.stale ? "（过期）" : ""))
}

const fact = (caption: string, value: Content): Markup =>
  html`<div><dt>${caption}</dt><dd>${value}</dd></div>`

/**
 * The unit stands once, at the end: 0.8 and a missing value with two decimals give "0.80 / —".
 */
function figures(values: readonly (number | undefined)[], decimals: number, unit = ""): string {
  // This also holds for an empty list, which is how gpsCard hides a position without a fix.
  if (values.every(value => value === undefined)) return "—"
  return values.map(value => value?.toFixed(decimals) ?? "—").join(" / ") + unit
}

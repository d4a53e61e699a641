// The hardware tab: which sensors flew, how they were set up, and how the board fared.
import type { DiagnosticRecord, HardwareReply } from "../../../contracts/logAnalyses"
import type { SensorInventoryEntry, SensorKind } from "../../../contracts/sensors"
import { shortestValueText } from "../../../parameters/values"
import { type Column, html, type Markup } from "../../../ui/kit"
import type { ReviewFrame, ReviewTab } from "../ReviewTab"
import type { AnalysisSheet } from "./AnalysisSheet"
import { ExtraAnalysisView } from "./ExtraAnalysisView"
import { analysisTable, type Cell, codeColumn, note, numberColumns, warningLines } from "./pieces"

/**
 * Bounds each of the two record tables on its own: 700 details and 20 events give 500 and 20 rows.
 * The hint in `records` has the number written into its text, so both must change together. The
 * JSON export takes the whole result and is not cut.
 */
const MOST_ROWS = 500
const TIME_COLUMN: Column = { title: "时间 / s", kind: "number", width: "96px" }

/**
 * Keyed by every `SensorKind`, so a kind added to the contract fails the type check here until it
 * has a label.
 */
const SENSOR_KINDS: Readonly<Record<SensorKind, string>> = {
  gyro: "陀螺仪",
  accel: "加速度计",
  compass: "罗盘",
  baro: "气压计",
  airspeed: "空速计",
}

/**
 * Has no choices of its own, so it passes neither `reset` nor `on`. The returned tab holds the
 * view through its closures.
 */
export function createHardwareTab(frame: ReviewFrame): ReviewTab {
  return new ExtraAnalysisView<HardwareReply>(frame, {
    id: "hardware",
    title: "硬件报告",
    analyze: range => frame.review.analyze("hardware", range),
    // Without a report only the common head is drawn, with its status and buttons.
    draw: (report, sheet) => report && renderHardwareView(report, sheet),
  }).tab
}

function renderHardwareView(report: HardwareReply, sheet: AnalysisSheet): Markup {
  // Puts one table into one card and gives both the same title. The hint becomes the card's aside.
  const table = (
    title: string,
    columns: readonly (Column | string)[],
    rows: readonly (readonly Cell[])[],
    hint = "",
  ) => sheet.card(title, analysisTable(title, columns, rows), hint && note(hint))
  const records = (title: string, all: readonly DiagnosticRecord[]) =>
    table(
      title,
      [TIME_COLUMN, { title: "类型", kind: "code", width: "72px" }, "内容"],
      all.slice(0, MOST_ROWS).map(({ time, type, text }) => [time, type, text]),
      // What ended the flight stands last.
      all.length > MOST_ROWS ? `共 ${all.length} 条，展示前 500 条；JSON 导出包含完整记录。` : "",
    )
  // Warnings stand first. Each parameter group becomes a card of its own, so the log decides how
  // many there are.
  return html`
    ${warningLines(report.warnings, "warning")}
    ${table("传感器型号与总线", [codeColumn("参数"), "类型 / 实例", "型号", "总线 / 地址", codeColumn("设备 ID")], report.sensors.map(sensorRow))}
    <div class="columns lr-groups">${report.groups.map(({ title, parameters }) =>
      table(
        title,
        [codeColumn("日志参数"), ...numberColumns("值")],
        parameters.map(({ name, value }) => [name, shortestValueText(value)]),
      ),
    )}</div>
    ${table(
      "运行健康统计",
      [codeColumn("字段"), ...numberColumns("最小", "平均", "最大"), "单位", ...numberColumns("样本")],
      report.stats.map(({ id, min, mean, max, unit, count }) => [id, min, mean, max, unit, count]),
      "统计采用日志声明的单位和比例；未记录的状态不推断为正常。",
    )}
    ${table(
      "日志期间参数变化",
      [TIME_COLUMN, codeColumn("参数"), ...numberColumns("原值", "新值")],
      report.changes.map(({ time, id, old, value }) => [
        time,
        id,
        ...[old, value].map(each => shortestValueText(each)),
      ]),
    )}
    ${records("硬件 / 固件诊断记录", report.details)}
    <div class="lr-narrow-wide">
      ${table(
        "消息组成",
        [codeColumn("类型"), ...numberColumns("数量")],
        report.counts.map(({ name, count }) => [name, count]),
      )}
      ${records("事件与错误", report.events)}
    </div>`
}

/**
 * The cells must keep the order of the column headings given in `renderHardwareView`; nothing else
 * ties them together.
 */
function sensorRow(sensor: SensorInventoryEntry): readonly Cell[] {
  const { parameter, kind, instance, model, status, bus, busNumber, address, hexId, rawId } = sensor
  // The instance is shown as it is counted: a gyro with instance 0 reads "陀螺仪 0". A missing model
  // is told apart by status, so an unassigned slot does not look like an unknown device. Without a
  // bus, its number and address are left out too.
  return [
    parameter,
    `${SENSOR_KINDS[kind]} ${instance}`,
    model ?? (status === "unassigned" ? "未分配" : "未知型号"),
    bus ? `${bus} ${busNumber} / ${address}` : "未知",
    hexId ?? rawId,
  ]
}

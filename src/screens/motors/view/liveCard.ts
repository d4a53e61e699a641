// The live values of the motor screen: the table of outputs, and the few figures that stand in other cards.
import {
  type Column,
  card,
  channelBar,
  dataTable,
  html,
  livePart,
  type Markup,
  type TableRow,
} from "../../../ui/kit"
import type { LiveMotors, MotorOutputStatus } from "../liveOutputs"
import type { MotorMixingSnapshot } from "../motorSnapshot"
import type { PageState } from "./pageState"
import { yawOutput } from "./tricopterCard"

const COLUMNS: readonly Column[] = [
  { title: "电机", width: "60px" },
  { title: "输出", width: "84px" },
  { title: "" },
  ...["油门", "μs", "RPM", "温度", "电压", "电流", "功率"].map(title => ({
    title,
    kind: "number" as const,
    width: "9.5%",
  })),
]

const EMPTY_TABLE_ROWS = 3
const GROUPED = new Intl.NumberFormat("en-US", { maximumFractionDigits: 0 })

export const liveCard = ({ outputs }: MotorMixingSnapshot): Markup =>
  card(
    {
      title: "实时输出",
      icon: "activity",
      className: "motor-live flush",
      attributes: { style: `--rows:${outputs.length || EMPTY_TABLE_ROWS}` },
    },
    livePart("outputs"),
  )

/** By the names of the page's live parts. */
export function liveContents(
  live: LiveMotors,
  motors: MotorMixingSnapshot,
  page: PageState,
): Record<string, Markup> {
  const rows = live.outputs.map(output =>
    outputRow(output, motors.activeOutputChannels.includes(output.channelNumber)),
  )
  const yaw = motors.tricopter && yawOutput(motors.tricopter, page)
  const yawPwm = yaw && live.pwm[yaw.channel - 1]
  return {
    outputs: dataTable("实时输出", COLUMNS, rows),
    yaw: html`${yawPwm === undefined ? "当前输出 —" : `当前输出 ${yawPwm} μs`}`,
    ...Object.fromEntries(live.outputs.map(output => [`esc-${output.channelNumber}`, escFigures(output)])),
  }
}

function outputRow(output: MotorOutputStatus, isTested: boolean): TableRow {
  const { motorNumber, channelNumber, percent, pwm, telemetry } = output
  const { rpm, temperature, voltage, current, power } = telemetry?.fresh ? telemetry : {}
  const figure = (value: number | undefined, decimals: number, unit = "") =>
    value === undefined ? html`<small>N/A</small>` : html`${value.toFixed(decimals)}<small>${unit}</small>`
  const cells = [
    `M${motorNumber}`,
    `Servo${channelNumber}`,
    channelBar(percent, { label: `M${motorNumber} 油门`, min: 0, max: 100, text: "" }),
    html`${percent?.toFixed(1) ?? "—"}<small>%</small>`,
    pwm?.toFixed(0) ?? "—",
    figure(rpm, 0),
    figure(temperature, 1, " °C"),
    figure(voltage, 1, " V"),
    figure(current, 1, " A"),
    figure(power, 1, " W"),
  ]
  return { key: String(channelNumber), cells, more: { "data-turning": isTested } }
}

function escFigures({ telemetry }: MotorOutputStatus): Markup {
  const { rpm, temperature } = telemetry?.fresh ? telemetry : {}
  return html`<span>${rpm === undefined ? "—" : GROUPED.format(rpm)}</span><span>${temperature === undefined ? "—" : `${temperature.toFixed(0)}°`}</span>`
}

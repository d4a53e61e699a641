// The battery screen's markup: what each monitor measures, the motors' compensation, and a card for each monitor.
import { toHundredths } from "../../basics/numbers"
import type { ParameterOption } from "../../contracts/profiles"
import { COMPENSATION_LIMITS } from "../../metadata/features/battery"
import { NEWEST_LINE } from "../../metadata/releases"
import { lookupWorkbookReference } from "../../metadata/workbook"
import {
  type Content,
  card,
  chip,
  dock,
  fieldRows,
  foldCard,
  html,
  type Markup,
  pageHead,
  parameterRow,
  reading,
  textField,
} from "../../ui/kit"
import type { BatteryConfigurationSnapshot } from "./BatteryConfigurationController"
import { type BatteryFieldView, type BatteryMonitorView, isPin, isSource } from "./batteryMonitors"

/** A monitor's fields stand here without their prefix. */
const BATTERY_FIELD_TITLES: Readonly<Record<string, string>> = {
  MONITOR: "数据来源",
  CAPACITY: "电池容量",
  ARM_VOLT: "允许解锁电压",
  ARM_MAH: "允许解锁剩余容量",
  VOLT_MULT: "电压系数",
  AMP_PERVLT: "电流系数",
  CURR_MULT: "电流倍率",
  VOLT_PIN: "模拟电压引脚",
  CURR_PIN: "模拟电流引脚",
  MOT_BAT_VOLT_MAX: "电压补偿上限",
  MOT_BAT_VOLT_MIN: "电压补偿下限",
}

const BATTERY_SOURCE_LABELS: Readonly<Record<number, string>> = {
  0: "禁用",
  3: "模拟电压",
  4: "模拟电压与电流",
  8: "DroneCAN 电池信息",
  9: "电调遥测",
  10: "选定监测器求和",
  25: "合成电流与模拟电压",
  28: "AD7091R5",
  29: "脚本",
  31: "仅模拟电流",
}

/** `measured`: what the user has typed from the meter, by monitor. */
export function batteryPage(
  battery: BatteryConfigurationSnapshot,
  measured: ReadonlyMap<number, string>,
  failure: string,
): Markup {
  const { monitors, compensation } = battery
  const enabled = monitors.filter(monitor => monitor.enabled)
  const count = chip(
    `${enabled.length} 个已启用 / ${monitors.length} 个监测器`,
    enabled.length > 0 ? "accent" : "plain",
  )
  const nothingLive = monitors.length > 0 ? "尚未启用电池监测器。" : "连接飞控并读取参数后显示可用监测器。"
  return html`
    ${pageHead("电池配置", "BATTERY & POWER", "", count)}
    ${card(
      { title: "实时电池", icon: "battery", aside: "各监测器独立读数", className: "battery" },
      enabled.length > 0 ? enabled.map(liveRow) : html`<p class="hint">${nothingLive}</p>`,
    )}
    ${compensation.length > 0 && card({ title: "电机电压补偿", icon: "power" }, fieldRows(compensation.map(fieldRowOf)))}
    ${monitors.map(monitor => monitorCard(monitor, measured.get(monitor.number) ?? ""))}
    ${dock({
      ...battery,
      reboot: battery.rebootRequired && "数据来源或引脚已更改，请重启飞控并重新读取参数。",
      error: failure || battery.error,
    })}`
}

function liveRow({ number, telemetry }: BatteryMonitorView): Markup {
  const value = (caption: string, measure: number | undefined, decimals: number, unit: string) =>
    reading(caption, measure?.toFixed(decimals) ?? "—", {
      unit,
      state: measure === undefined ? "missing" : "valid",
    })
  // A monitor that waits for its restart reports, but measures nothing.
  const isLive = Object.values(telemetry).some(each => typeof each === "number")
  return html`
    <div class="readings battery-live" data-battery-monitor="${number}">
      <p>电池 ${number}<small data-fresh="${String(isLive)}">${isLive ? "实时数据" : "等待有效遥测"}</small></p>
      ${value("电压", telemetry.voltage, 2, "V")} ${value("电流", telemetry.current, 2, "A")}
      ${value("剩余", telemetry.remaining, 0, "%")} ${value("已用容量", telemetry.consumed, 0, "mAh")}
    </div>`
}

function monitorCard(monitor: BatteryMonitorView, measured: string): Markup {
  const { number, prefix, enabled, source, fields } = monitor
  const aside = enabled ? chip("已启用", "accent") : chip("已禁用")
  return foldCard(
    { key: prefix, title: `电池监测器 ${number}`, code: `${prefix}_`, open: enabled, aside },
    fieldRows([source, ...(enabled ? fields : [])].map(fieldRowOf)),
    enabled && calibration(monitor, measured),
  )
}

function calibration({ number, fields }: BatteryMonitorView, measured: string): Content {
  const multiplier = fields.find(({ id }) => id.endsWith("_VOLT_MULT"))
  const id = `battery-measured-${number}`
  const input = {
    id,
    "data-measured": number,
    "data-counts-again": true,
    value: measured,
    unit: "V",
    inputmode: "decimal",
    placeholder: "输入仪表测量值",
  }
  return [
    multiplier &&
      html`<section class="battery-calibration">
        <h3>电压系数校准</h3><p class="hint">用万用表测量电池电压，填写后自动换算系数并回读。</p>
        <label for="${id}">实测电压（V）</label>${textField({ ...input, disabled: !multiplier.editable })}
      </section>`,
    fields.some(({ id }) => /_(?:AMP_PERVLT|CURR_MULT)$/.test(id)) &&
      html`<section class="battery-calibration">
        <h3>电流系数校准</h3><p class="hint">离线校准：此页不自动换算，请把算得的系数直接填入上方。</p>
      </section>`,
  ]
}

function fieldRowOf({ id, value, meta, editable }: BatteryFieldView): Markup {
  const isCompensation = COMPENSATION_LIMITS.includes(id)
  const labelOf = ({ value, label }: ParameterOption) =>
    (isSource(id) && BATTERY_SOURCE_LABELS[value]) || label
  const chinese =
    isCompensation &&
    lookupWorkbookReference(id, { vehicle: "Copter", version: NEWEST_LINE }).translation.description
  return parameterRow({
    id,
    title: BATTERY_FIELD_TITLES[id.replace(/^BATT\d*_/, "")] ?? id,
    value,
    meta,
    kind: isSource(id) || (isPin(id) && meta?.minimum === undefined) ? "choice" : "number",
    ...(isCompensation && { text: toHundredths(value).toFixed(2) }),
    optionText: option => `${labelOf(option)} · ${option.value}`,
    disabled: !editable,
    help:
      isCompensation &&
      meta &&
      [chinese, meta.description, meta.notes].map(line => line && html`<p>${line}</p>`),
  })
}

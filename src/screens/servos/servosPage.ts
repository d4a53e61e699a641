// The servo screen's markup: one table of all outputs, those of one timer together.
import { copterDocs } from "../../basics/outsideAddresses"
import { shortestValueText } from "../../parameters/values"
import type { OutputAssignment } from "../../runtime/outputs/outputMapping"
import {
  attributes,
  button,
  type Content,
  chip,
  dock,
  externalLink,
  html,
  livePart,
  type Markup,
  pageHead,
  parameterControl,
} from "../../ui/kit"
import type { ServoConfigurationSnapshot } from "./ServoConfigurationController"
import type { LiveServo, ServoField, ServoOutputRow } from "./servoRows"
import type { TimerGroup } from "./timerGroups"

const GROUPS_EXPLAINED = copterDocs("common-external-leds")
const IN_MICROSECONDS = ["最小值", "中位值", "最大值"].map(title => html`${title} <small>μs</small>`)
const COLUMNS = ["通道", "功能", ...IN_MICROSECONDS, "实时输出", "反向", "类型"]
const KIND_LABELS = {
  motor: "电机",
  "control-surface": "控制舵面",
  "pass-through": "遥控映射",
  peripheral: "外设",
  other: "其他",
  unused: "禁用",
}

export function servosPage(servos: ServoConfigurationSnapshot, failure: string): Markup {
  const { rows, context } = servos
  const release = context ? ` · ${context.vehicle} ${context.version}` : ""
  const summary = rows.length > 0 ? chip(`${rows.length} 个通道${release}`, "accent") : chip("等待舵机参数")
  const disabled = !servos.connected || servos.timerLoading
  const refresh = button("重新读取分组状态", { id: "servo-timers", icon: "reload", disabled })
  return html`
    ${pageHead("舵机", "SERVO OUTPUTS", "修改后立即写入", [summary, refresh])}
    <div class="servo-notes">
      <p>同一定时器组内，启用的输出须使用兼容的协议与时序：DShot、普通 PWM、NeoPixel 不能混用；PWM 频率也须一致。无需启用组内所有通道，功能可不同。${externalLink("官方分组说明 ↗", GROUPS_EXPLAINED)}</p>
      <p class="hint" role="status">${[servos.timerGroups.note, servos.timerStatus].filter(Boolean).join(" ")}</p>
    </div>
    <div class="servos card table many-lists" tabindex="0" role="region" aria-label="舵机输出"><table>
      <thead><tr>${COLUMNS.map(title => html`<th scope="col">${title}</th>`)}</tr></thead>
      ${tableBody(servos)}
    </table></div>
    ${dock({
      ...servos,
      reboot: servos.rebootRequired && "功能分配已修改，请重启飞控使其生效。",
      error: failure || servos.error,
    })}`
}

function tableBody({ rows, timerGroups: { groups }, blocked, busy }: ServoConfigurationSnapshot): Content {
  if (rows.length === 0)
    return html`<tbody><tr><td class="table-empty" colspan="${COLUMNS.length}">连接飞控并读取参数后，显示实际可配置的舵机通道。</td></tr></tbody>`
  const section = (name: string, text: string, members: readonly ServoOutputRow[]) =>
    members.length > 0 &&
    html`<tbody data-timer-group="${name}">
      <tr class="servo-group"><td colspan="${COLUMNS.length}"><b>${name}</b> <small>${text}</small></td></tr>
      ${members.map(row => outputRow(row, busy || blocked !== ""))}
    </tbody>`
  const isIn = ({ channels }: TimerGroup, { channel }: ServoOutputRow) => channels.includes(channel)
  const ungrouped = rows.filter(row => !groups.some(group => isIn(group, row)))
  return [
    groups.map(group =>
      section(
        group.id,
        groupText(group),
        rows.filter(row => isIn(group, row)),
      ),
    ),
    section("分组未知", "未匹配到硬件映射，不表示这些通道属于同一组", ungrouped),
  ]
}

const groupText = ({ channels, mode = "未上报" }: TimerGroup): string =>
  `同组输出：${channels.map(channel => `SERVO${channel}`).join(" / ")} · 当前模式：${mode}`

const kindText = ({ kind, motorNumber }: OutputAssignment): string =>
  kind === "motor" ? `${KIND_LABELS.motor} ${motorNumber}` : KIND_LABELS[kind]

function outputRow(row: ServoOutputRow, disabled: boolean): Markup {
  const [role, min, trim, max, reversed] = row.fields.map(
    field => html`<td title="${tooltip(field)}">${fieldContent(row, field, disabled)}</td>`,
  )
  return html`
    <tr data-channel="${row.channel}" data-use="${row.assignment.kind}">
      <th scope="row">SERVO${row.channel}</th>${role}${min}${trim}${max}
      <td>${livePart(`servo-${row.channel}`, "servo-live")}</td>${reversed}<td>${kindText(row.assignment)}</td>
    </tr>`
}

function tooltip({ id, meta, current }: ServoField): string {
  return [
    id,
    meta.description,
    meta.translation.description,
    meta.range && `范围：${meta.range}`,
    meta.step !== undefined && `步进：${meta.step}`,
    current !== undefined && `飞控当前值：${shortestValueText(current)}`,
  ]
    .filter(Boolean)
    .join("\n")
}

function fieldContent(row: ServoOutputRow, field: ServoField, disabled: boolean): Markup {
  const { id, key, current: value, meta } = field
  if (key === "FUNCTION") return functionChoice(row, field, disabled)
  if (!field.editable)
    return html`<span class="servo-unused" role="img" aria-label="${id} 不适用" title="${whyUnused(row, field)}">—</span>`
  if (key !== "REVERSED")
    return parameterControl({ id, value, meta, disabled, kind: "number", attributes: { "aria-label": id } })
  return html`<input type="checkbox"${attributes({ "data-param": id, "aria-label": id, checked: value === 1, disabled })}>`
}

function functionChoice({ options }: ServoOutputRow, field: ServoField, disabled: boolean): Markup {
  const { id, current: value, editable } = field
  const select = parameterControl({
    id,
    value,
    kind: "choice",
    meta: {
      options: options.map(({ value, label, translation }) => ({ value, label: `${translation}[${label}]` })),
    },
    unlistedText: text => `当前功能 ${text}（未收录）`,
    disabled: disabled || !editable,
  })
  return html`
    <div class="servo-function">
      <div><label for="param-${id}">${id}</label><details class="pos-description"><summary>参数说明</summary>${tooltip(field)}</details></div>
      ${select}
    </div>`
}

function whyUnused({ assignment, onMotorScreen }: ServoOutputRow, { id, key, current }: ServoField): string {
  if (current === undefined) return `飞控未提供 ${id}`
  if (key !== "REVERSED" || assignment.kind !== "motor") return "此功能不使用该设置。"
  return onMotorScreen ? "电机转向请在电机混控页面设置。" : "电机转向请在电调端调整。"
}

export const liveCells = (outputs: readonly LiveServo[]): Record<string, Markup> =>
  Object.fromEntries(outputs.map(output => [`servo-${output.row.channel}`, liveCell(output)]))

function liveCell({ row, fresh, live: { pwm, undriven, fraction } }: LiveServo): Markup {
  if (!fresh) return html`<small>未收到 / 已过期</small>`
  if (pwm === undefined) return html`<small>未上报</small>`
  if (undriven) return html`<small>空闲</small>`
  const hasBar = fraction !== undefined && !row.noPwm && !row.passthrough
  return html`<span>${pwm}</span><small> μs</small>${hasBar && levelBar(row.channel, Math.round(fraction * 100))}`
}

/** A single element, lighter than the kit's bar: 32 of them change with every drawing. */
const levelBar = (channel: number, percent: number): Markup =>
  html`<i role="meter" aria-label="SERVO${channel} 实时输出位置" aria-valuenow="${percent}" title="${percent}% · 相对飞控当前 MIN / MAX" style="background-size:${percent}%"></i>`

// One row for each port: where it is on the board, whether anything arrives, and its four settings.
import { hasBit, unlistedBits } from "../../basics/bits"
import type { ParameterOption } from "../../contracts/profiles"
import {
  button,
  type Column,
  type Content,
  card,
  chip,
  dataTable,
  html,
  type Markup,
  parameterControl,
} from "../../ui/kit"
import { baudText, flowText, optionBitText, protocolText } from "./portTexts"
import type { SerialConfigurationSnapshot } from "./SerialConfigurationController"
import { DISPLAYPORT_PROTOCOL, SMARTAUDIO_PROTOCOL, TRAMP_PROTOCOL } from "./serialPlan"
import { inBoardOrder, type SerialField, type SerialPortRow } from "./serialRows"

const COLUMNS: readonly Column[] = [
  { title: "端口", width: "17%" },
  { title: "功能", width: "24%" },
  { title: "波特率", width: "23%" },
  { title: "流控", width: "18%" },
  { title: "选项" },
]
const TRAFFIC = { receiving: "有接收", quiet: "无接收", unknown: "未知" } as const
const VTX_NOTE =
  "在此修改功能时联动：启用已提供的 VTX_ENABLE。参数表未收录 VTX_TYPES，不自动改动该参数；请核对固件的图传支持。"
const PAIRING_NOTES: ReadonlyMap<number | undefined, string> = new Map([
  [DISPLAYPORT_PROTOCOL, "在此修改功能时联动：将已提供的 OSD_TYPE 设为 MSP DisplayPort。"],
  [SMARTAUDIO_PROTOCOL, VTX_NOTE],
  [TRAMP_PROTOCOL, VTX_NOTE],
])

export const isLocked = (ports: SerialConfigurationSnapshot, row: SerialPortRow): boolean =>
  ports.busy || ports.blocked !== "" || row.readonly

export function portTable(ports: SerialConfigurationSnapshot, enabledOnly: boolean): Markup {
  const shown = inBoardOrder(ports.rows.filter(row => !enabledOnly || isInUse(ports, row)))
  const rows = shown.map(row => ({ key: String(row.number), cells: cells(row, isLocked(ports, row)) }))
  const whenEmpty = ports.rows.length > 0 ? "没有已启用的端口。" : "等待飞控提供串口参数。"
  const legend = Object.entries(TRAFFIC).map(
    ([state, text]) => html`<i class="port-mark" data-traffic="${state}"></i>${text}`,
  )
  return card(
    {
      title: "端口",
      icon: "plug",
      className: "flush port-table",
      aside: html`${legend}<span>· USB连接时会显示串口收发状态</span>`,
    },
    dataTable("串口", COLUMNS, rows, whenEmpty),
  )
}

function isInUse({ plan }: SerialConfigurationSnapshot, { number, protocol }: SerialPortRow): boolean {
  const isPending = plan.some(
    ({ id }) => id.startsWith(`SERIAL${number}_`) || id === `BRD_SER${number}_RTSCTS`,
  )
  return isPending || (protocol !== null && protocol.value !== -1 && protocol.value !== 0)
}

function cells(row: SerialPortRow, disabled: boolean): Content[] {
  const { protocol, baud, flow } = row
  const note = PAIRING_NOTES.get(protocol?.value)
  const custom = baud?.meta && button("自定义", { "data-custom-baud": row.number, disabled })
  const name = (label: string) => `SERIAL${row.number} ${label}`
  return [
    portCell(row),
    [
      choice(protocol, { name: name("功能"), optionText: protocolText, disabled }),
      note && html`<p class="hint">${note}</p>`,
    ],
    choice(baud, {
      name: name("波特率"),
      optionText: baudText,
      disabled,
      unlisted: "自定义 AP 值",
      beside: custom,
    }),
    choice(flow, { name: name("流控"), optionText: flowText, disabled }),
    optionsCell(row, disabled),
  ]
}

function portCell({ name, number, mapping, readonly }: SerialPortRow): Markup {
  const state = !mapping ? "unknown" : mapping.rxActive ? "receiving" : "quiet"
  const counter = mapping ? `TX ${mapping.txBytes ?? "—"} · RX ${mapping.rxBytes ?? "—"}` : "物理接口未知"
  return html`
    <div class="port-line">
      <i class="port-mark" role="img" data-traffic="${state}" title="${TRAFFIC[state]}"></i>
      <strong>${name}</strong><code>SERIAL${number}</code>
    </div>
    <p class="port-code">${counter}</p>
    ${readonly && html`<p class="hint">USB / 控制台 · 专家模式可编辑</p>`}`
}

type ChoiceOptions = {
  readonly name: string
  readonly optionText: (option: ParameterOption) => string
  readonly disabled: boolean
  readonly unlisted?: string
  readonly beside?: Content
}

function choice(field: SerialField | null, options: ChoiceOptions): Markup {
  if (!field) return html`<p class="port-line hint">不适用 / 未提供</p>`
  const { id, value, current, meta } = field
  const control = parameterControl({
    id,
    value,
    meta,
    kind: "choice",
    disabled: options.disabled || !meta?.options.length,
    optionText: options.optionText,
    unlistedText: text => `当前值 ${text}（${options.unlisted ?? "未收录，保留"}）`,
    attributes: {
      "aria-label": options.name,
      title: [meta?.description, meta?.notes].filter(Boolean).join(" · "),
    },
  })
  return html`<div class="port-line">${control}${options.beside}</div><p class="port-code">${id} · 飞控值 ${current}</p>`
}

function optionsCell({ number, options }: SerialPortRow, disabled: boolean): Markup {
  if (!options) return html`<p class="port-line hint">未提供串口选项</p>`
  const { id, value } = options
  const bits = options.meta?.bits ?? []
  const set = bits.filter(bit => hasBit(value, bit.value))
  const unlisted = unlistedBits(value, bits)
  return html`
    <div class="port-line port-options" role="group" aria-label="串口选项">
      ${button("位掩码", { "data-port-options": number, disabled: disabled || bits.length === 0 })}
      ${set.length === 0 ? html`<span class="hint">无特殊选项</span>` : set.map(bit => chip(optionBitText(bit), "accent"))}
      ${unlisted !== 0 && chip(`未收录位 ${unlisted}（保留）`)}
    </div>
    <p class="port-code">${id} = ${value}</p>`
}

// The video transmitter's markup: control and band tables in one card, band, channel and power in the other.
import { hasBit } from "../../basics/bits"
import { wholeNumbers } from "../../basics/numbers"
import type { ParameterOption } from "../../contracts/profiles"
import type { VtxBand } from "../../contracts/services"
import { READ_AGAIN_HINT } from "../../editing/vehicleFacts"
import { createDefaultVtxTable, MAX_CHANNELS } from "../../runtime/vtx/bands"
import {
  button,
  type Content,
  card,
  chip,
  dock,
  fieldRow,
  fieldRows,
  foldCard,
  html,
  type Markup,
  pageHead,
  parameterControl,
  parameterRow,
  reading,
  selectField,
  switchBox,
} from "../../ui/kit"
import { bandTable, editableCell } from "./bandTable"
import { isEditableSource, type VtxConfigurationSnapshot } from "./VtxConfigurationController"
import { PIT_NOW } from "./vtxParameters"

type Vtx = VtxConfigurationSnapshot

const VTX_FIELD_LABELS: Readonly<Record<string, string>> = {
  VTX_ENABLE: "图传控制",
  VTX_TYPES: "允许的控制协议",
  VTX_BAND: "频段",
  VTX_CHANNEL: "频道",
  VTX_FREQ: "回读频率",
  VTX_POWER: "目标功率",
  VTX_MAX_POWER: "遥控功率上限",
}

/** By bit. */
const VTX_OPTION_LABELS = [
  "立即进入 PIT",
  "解锁时退出 PIT",
  "上锁时进入 PIT",
  "允许解锁受限频段与功率",
  "请求前添加零字节",
  "SmartAudio 使用 1 停止位",
  "SmartAudio 忽略 CRC",
  "CRSF 忽略状态回传",
]

const SOURCE_LABELS = { pending: "等待读取", parameters: "飞控参数表", ftp: "飞控兼容表" }
const USER_BAND_OPTIONS = [
  { value: 11, label: "自定义 Y" },
  { value: 12, label: "自定义 Z" },
]
const CHANNEL_OPTIONS = wholeNumbers(0, MAX_CHANNELS - 1).map(value => ({
  value,
  label: `频道 ${value + 1} · 参数值 ${value}`,
}))

export const fieldLabel = (id: string): string => VTX_FIELD_LABELS[id] ?? id
const fieldOf = (vtx: Vtx, id: string) => vtx.fields.find(field => field.id === id)
const isLocked = ({ busy, blocked }: Vtx) => busy || blocked !== ""

export function vtxPage(vtx: Vtx, failure: string): Markup {
  const standsAlone = fieldOf(vtx, "VTX_ENABLE")?.current === 1 && !vtx.configurationAvailable
  const hint = standsAlone && !vtx.note && !vtx.blocked ? READ_AGAIN_HINT : ""
  const error = failure || vtx.error || vtx.planError
  return html`
    ${pageHead("VTX 图传", "VIDEO TRANSMITTER")}
    ${tableCard(vtx)} ${vtx.configurationAvailable && settingsCard(vtx)}
    ${dock({
      reboot: vtx.rebootRequired && "图传控制已更改，请重启飞控使其生效。",
      blocked: vtx.blocked,
      error,
      progress: vtx.progress || hint,
      note: vtx.note,
    })}`
}

function tableCard(vtx: Vtx): Markup {
  const available = vtx.configurationAvailable
  const aside = [html`<span class="vtx-step">01 / 频段与协议</span>`, tableButtons(vtx)]
  return card(
    { title: "VTX TABLE", icon: "satellite", aside, className: "vtx", attributes: { id: "vtx-tables" } },
    html`<div class="vtx-panes">
      <div class="vtx-controls">${enableSwitch(vtx)} ${available && protocols(vtx)} ${optionButtons(vtx)}</div>
      ${pane("reference", html`<h3>标准频段频率表</h3>${chip("MHz")}`, bandTable("标准频段频率表", createDefaultVtxTable()))}
      ${available && [currentPane(vtx), pendingPane(vtx)]}
    </div>`,
    available && mappedTable(vtx),
  )
}

function tableButtons(vtx: Vtx): Content {
  const count = vtx.plan.length + Number(vtx.tableChanged)
  return [
    button("重新读取", {
      id: "vtx-reload",
      icon: "reload",
      disabled: isLocked(vtx) || vtx.dirty || !vtx.configurationAvailable,
    }),
    button(count > 0 ? `确认并写入 · ${count}` : "确认并写入", {
      id: "vtx-save",
      look: "primary",
      disabled: isLocked(vtx) || vtx.planError !== "" || count === 0,
    }),
    button("撤销草稿", { id: "vtx-discard", icon: "undo", disabled: vtx.busy || !vtx.dirty }),
  ]
}

function enableSwitch(vtx: Vtx): Markup {
  const field = fieldOf(vtx, "VTX_ENABLE")
  const checked = field?.current === 1
  const label = fieldLabel("VTX_ENABLE")
  const disabled = isLocked(vtx) || !field?.meta
  return fieldRow(
    { label, code: "VTX_ENABLE", for: "vtx-enable" },
    switchBox(checked ? "开启" : "关闭", { id: "vtx-enable", "aria-label": label, checked, disabled }),
  )
}

function protocols(vtx: Vtx): Markup {
  const field = fieldOf(vtx, "VTX_TYPES")
  const boxes = field?.meta?.options.length
    ? parameterControl({ ...field, kind: "bit-list", disabled: isLocked(vtx) })
    : html`<p class="hint">飞控未提供此选项。</p>`
  return html`<section id="vtx-protocols" data-changed="${String(field?.value !== field?.current)}">
    <h3>${fieldLabel("VTX_TYPES")} <code>VTX_TYPES</code></h3>${boxes}
  </section>`
}

function optionButtons(vtx: Vtx): Markup {
  const live = fieldOf(vtx, "VTX_OPTIONS")?.current
  const buttons = vtx.optionDefinitions.map(({ value: bit, label }) =>
    button(html`${VTX_OPTION_LABELS[bit] ?? label}<small> [ ${label} ]</small>`, {
      "data-bit": bit,
      "aria-pressed": String(hasBit(live ?? 0, bit)),
      "data-sets-value": true,
      title: label,
      disabled: isLocked(vtx) || live === undefined || !vtx.configurationAvailable,
    }),
  )
  return html`<section id="vtx-options">
    <h3>进阶选项 <code>VTX_OPTIONS</code></h3><div class="vtx-option-buttons">${buttons}</div>
  </section>`
}

const pane = (key: string, head: Content, ...body: readonly Content[]): Markup =>
  html`<section class="vtx-pane" id="vtx-${key}"><header>${head}</header>${body}</section>`

function currentPane(vtx: Vtx): Content {
  const { source, current, readNote } = vtx
  if (source === "builtin" || !current) return undefined
  const disabled = isLocked(vtx) || !isEditableSource(source)
  return pane(
    "current",
    html`<h3>当前频段表</h3><span class="eyebrow">CURRENT</span>${chip(SOURCE_LABELS[source], "accent")}`,
    bandTable("当前频段表", current),
    html`<footer class="actions">
      <p class="hint">${readNote || "连接后自动读取；未读到的内容不会显示为飞控数据。"}</p>
      ${button("编辑副本", { id: "vtx-edit", disabled })} ${button("载入默认频段", { id: "vtx-defaults", disabled })}
    </footer>`,
  )
}

function pendingPane(vtx: Vtx): Content {
  const { imported, source, current } = vtx
  const counterpart = ({ letter, isFactory }: VtxBand, at: number) =>
    source === "parameters"
      ? current?.bands.find(band => band.letter === letter && band.isFactory === isFactory)
      : current?.bands[at]
  const cell = editableCell(counterpart, isLocked(vtx))
  return (
    imported && pane("pending", html`<h3>待写入频段表</h3>`, bandTable("待写入频段表", imported.table, cell))
  )
}

function mappedTable({ source, imported, preview }: Vtx): Content {
  if (source !== "parameters" || !imported) return undefined
  return foldCard(
    { key: "mapped", title: "查看映射后的完整飞控表" },
    html`<p class="hint">保留标准频段；最多两个修改或新增频段映射到飞控自定义槽。名称使用飞控的固定标识。</p>`,
    bandTable("当前频段表", preview),
  )
}

/** VTX_BAND is a place in the table that the vehicle will hold. Without one of its own, the factory's stands. */
function bandOptions(vtx: Vtx): readonly ParameterOption[] {
  const factory = fieldOf(vtx, "VTX_BAND")?.meta?.options ?? []
  if (vtx.source !== "ftp" || !vtx.preview) return [...factory, ...(vtx.userBands ? USER_BAND_OPTIONS : [])]
  const label = ({ letter, name }: VtxBand) => (name === letter ? name : `${letter} ${name}`)
  return vtx.preview.bands.map((band, value) => ({ value, label: label(band) }))
}

/** What a changed table makes of the band and the channel. Empty when they stand for the same frequency. */
export function frequencyChangeText({ current, preview, fields }: Vtx): string {
  const [band, channel] = ["VTX_BAND", "VTX_CHANNEL"].map(id => fields.find(field => field.id === id))
  if (!current || !preview || current === preview || !band || !channel) return ""
  const before = current.bands[band.current]?.frequencies[channel.current]
  const after = preview.bands[band.value]?.frequencies[channel.value]
  if (before === after) return ""
  const from = before ? `（原为 ${before} MHz）` : ""
  return after ? `图传频率将变为 ${after} MHz${from}。` : `新表未启用当前频段与频道${from}，请改选频道。`
}

function settingsCard(vtx: Vtx): Markup {
  const aside = html`<span class="vtx-step">02 / 状态与模式</span>`
  return card(
    { title: "图传工作设置", icon: "sliders", aside, className: "vtx", attributes: { id: "vtx-settings" } },
    statusStrip(vtx),
    fieldRows(
      settingRow(vtx, "VTX_BAND", bandOptions(vtx)),
      settingRow(vtx, "VTX_CHANNEL", CHANNEL_OPTIONS),
      settingRow(vtx, "VTX_POWER"),
      settingRow(vtx, "VTX_MAX_POWER"),
    ),
  )
}

function statusStrip(vtx: Vtx): Markup {
  const item = (caption: string, id: string, text: (value: number) => string | undefined, unit = "") => {
    const live = vtx.connected ? fieldOf(vtx, id)?.current : undefined
    const shown = live === undefined ? undefined : text(live)
    return reading(caption, shown ?? "—", { unit, state: shown ? "valid" : "missing" })
  }
  return html`<div class="readings">
    ${item("控制", "VTX_ENABLE", enable => ["已关闭", "已启用"][enable])}
    ${item("频率", "VTX_FREQ", String, "MHz")} ${item("功率", "VTX_POWER", String, "mW")}
    ${item("PIT 设置", "VTX_OPTIONS", options => (hasBit(options, PIT_NOW) ? "开启" : "关闭"))}
  </div>`
}

/** A choice when it is given options, else a number. */
function settingRow(vtx: Vtx, id: string, options?: readonly ParameterOption[]): Markup {
  const field = fieldOf(vtx, id)
  const title = fieldLabel(id)
  if (!field && options) {
    const control = { id: `param-${id}`, disabled: true }
    return fieldRow(
      { label: title, code: id, for: control.id },
      selectField([{ value: "", label: "固件未提供" }], control),
    )
  }
  return parameterRow({
    id,
    title,
    value: field?.value,
    meta: options ? { options } : field?.meta,
    kind: options ? "choice" : "number",
    unlistedText: value => `当前值 ${value}`,
    state: field?.value === field?.current ? undefined : "pending",
    disabled: isLocked(vtx) || !field?.meta || field.meta.readonly,
  })
}

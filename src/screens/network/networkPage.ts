// The network screen's markup: the vehicle's own addresses, then its endpoints.

import { wholeNumbers } from "../../basics/numbers"
import { copterDocs } from "../../basics/outsideAddresses"
import type { ParameterOption } from "../../contracts/profiles"
import { COPTER_OR_PLANE_ONLY } from "../../editing/guards"
import {
  button,
  type Content,
  card,
  dock,
  emptyState,
  externalLink,
  fieldRow,
  fieldRows,
  html,
  type Markup,
  pageHead,
  parameterRow,
  textField,
} from "../../ui/kit"
import type { NetworkConfigurationSnapshot } from "./NetworkConfigurationController"
import type { NetworkField } from "./networkParameters"

type Form = {
  readonly field: (id: string) => NetworkField | undefined
  /** The bytes of addresses, as far as they were typed. */
  readonly typed: ReadonlyMap<string, string>
  readonly isLocked: boolean
}

/** The vehicle keeps each byte of an address in a parameter of its own. */
export const addressIds = (prefix: string): string[] =>
  wholeNumbers(0, prefix === "NET_MACADDR" ? 5 : 3).map(index => `${prefix}${index}`)

export function networkPage(
  network: NetworkConfigurationSnapshot,
  typed: Form["typed"],
  failure: string,
): Markup {
  const { ready, armed, stale, busy, fields } = network
  const isWaiting = !ready || armed || stale
  const waitingText = isWaiting ? "请等待参数读取完成、链路正常且飞控上锁后操作。" : ""
  const form = {
    field: (id: string) => fields.find(field => field.id === id),
    typed,
    isLocked: isWaiting || busy,
  }
  const link = externalLink("官方网络配置文档 ↗", copterDocs("common-network"))
  const body = network.supported
    ? [addresses(form), endpoints(form)]
    : emptyState("当前连接尚未确认支持网络配置。", { icon: "network" })
  return html`
    ${pageHead("网络", "NETWORK", "", html`<div class="actions">${link}</div>`)}
    <p class="hint">网络参数修改后需重启飞控。建议通过 USB 配置，以便更改地址后恢复连接；重启后使用底部“重新读取”加载参数。</p>
    ${body}
    ${dock({
      blocked: network.supported && (network.otherVehicle ? COPTER_OR_PLANE_ONLY : waitingText),
      error: failure || network.error,
      progress: busy ? "正在写入并回读…" : "",
      note: network.notice,
    })}`
}

function addresses(form: Form): Markup {
  const foot = [
    form.field("NET_ENABLE")?.current === 0 && "网络未启用。启用后重启飞控并重新读取参数，显示其余配置。",
    form.field("NET_DHCP")?.current === 1 && "DHCP 已开启：以上静态配置值不表示当前租约地址。",
  ]
  return card(
    { title: "IP 配置", icon: "network", className: "network", foot: foot.filter(Boolean).join(" ") },
    fieldRows(
      setting(form, "NET_ENABLE"),
      setting(form, "NET_DHCP"),
      address(form, "NET_GWADDR", "网关地址"),
      address(form, "NET_IPADDR", "静态 IP 地址"),
      address(form, "NET_MACADDR", "MAC 地址"),
      setting(form, "NET_NETMASK"),
      address(form, "NET_REMPPP_IP", "PPP 对端 IP 地址"),
      setting(form, "NET_OPTIONS"),
    ),
  )
}

function endpoints(form: Form): Markup {
  const blocks = wholeNumbers(1, 4).flatMap(number => endpoint(form, number) ?? [])
  const foot =
    "客户端填写目标 IP；服务端使用 0.0.0.0 或飞控本机地址。UDP 客户端可使用 255.255.255.255 广播，或多播地址。"
  return card(
    { title: "网络端点", icon: "plug", className: "network", foot },
    blocks.length > 0 ? blocks : html`<p class="hint">飞控尚未回报端点参数；启用网络后重启并重新读取。</p>`,
  )
}

function endpoint(form: Form, number: number): Markup | undefined {
  const prefix = `NET_P${number}`
  const type = form.field(`${prefix}_TYPE`)
  if (!type) return undefined
  const isOn = type.current !== 0
  const more = isOn && [
    setting(form, `${prefix}_PROTOCOL`),
    address(form, `${prefix}_IP`, "IP 地址"),
    setting(form, `${prefix}_PORT`),
  ]
  return html`
    <section class="network-endpoint" data-row="${prefix}">
      <h3>端点 ${number}</h3>
      ${fieldRows(setting(form, type.id), more)}
      ${isOn && !form.field(`${prefix}_PORT`) && html`<p class="hint">启用端点后需重启飞控，再重新读取参数。</p>`}
    </section>`
}

function setting(form: Form, id: string): Content {
  const field = form.field(id)
  if (!field) return undefined
  const { meta, current, options } = field
  const bitText = ({ value, label }: ParameterOption) => {
    const original = meta.options.find(option => option.value === value)?.label
    return original === label ? label : `${label} · ${original}`
  }
  return parameterRow({
    id,
    title: field.title,
    value: current,
    meta: { ...meta, options },
    optionText: meta.bitmask ? bitText : ({ label, value }) => `${label} (${value})`,
    unlistedText: value => `当前 ${value}`,
    disabled: form.isLocked || !meta.available || meta.readOnly,
    help: explanation(field),
  })
}

function explanation({ meta, current }: NetworkField): Markup {
  const facts = [
    `${meta.range} ${meta.unit}`.trim(),
    meta.step !== undefined && `步进 ${meta.step}`,
    "修改后需重启",
  ]
  return html`
    <p>参数说明 · 当前值 ${current}</p><p>${meta.translation.description}</p><p>${meta.description}</p>
    <p>${facts.filter(Boolean).join(" · ")}</p>${!meta.available && html`<p>缺少当前版本的定义，只读。</p>`}`
}

function address(form: Form, prefix: string, label: string): Content {
  const ids = addressIds(prefix)
  const fields = ids.map(form.field)
  if (!fields.some(Boolean)) return undefined
  const isMac = ids.length === 6
  const isOpen = (field: NetworkField | undefined) => !form.isLocked && field?.meta.available === true
  const text = (index: number) => form.typed.get(`${prefix}${index}`) ?? String(fields[index]?.current ?? "")
  const bytes = ids.map((id, index) => [
    index > 0 && (isMac ? ":" : "."),
    textField({
      id: `byte-${id}`,
      "data-byte": id,
      "aria-label": id,
      inputmode: "numeric",
      value: text(index),
      disabled: !isOpen(fields[index]),
    }),
  ])
  const isChanged = fields.some((field, index) => field && text(index) !== String(field.current))
  const note = `${isMac ? "每段采用十进制字节。" : "IPv4 地址"} · 修改后需重启${fields.every(Boolean) ? "" : " · 参数未完整回报，请重新读取"}`
  const write = button("写入地址", {
    "data-address": prefix,
    look: isChanged ? "accent" : "plain",
    disabled: !fields.every(isOpen),
  })
  return fieldRow(
    {
      label,
      code: `${prefix}0–${ids.length - 1}`,
      for: `byte-${prefix}0`,
      note,
      state: isChanged ? "pending" : undefined,
    },
    html`<div class="network-address">${bytes}${write}</div>`,
  )
}

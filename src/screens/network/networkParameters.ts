// Which parameters the network screen shows, and how it names them.
import type { ParameterOption } from "../../contracts/profiles"
import type { TableReference, WorkbookReference } from "../../contracts/reference"
import type { ParameterMap } from "../../editing/vehicleFacts"
import { lookupWorkbookReference } from "../../metadata/workbook"

export const NETWORK_PARAMETER_PATTERN =
  /^NET_(?:ENABLE|DHCP|NETMASK|OPTIONS|(?:IPADDR|GWADDR|REMPPP_IP)[0-3]|MACADDR[0-5]|P[1-4]_(?:TYPE|PORT|PROTOCOL|IP[0-3]))$/

export const NETWORK_PARAMETER_TITLES: Readonly<Record<string, string>> = Object.freeze({
  NET_ENABLE: "启用网络",
  NET_DHCP: "DHCP 客户端",
  NET_NETMASK: "子网前缀长度",
  NET_OPTIONS: "网络选项",
})

/** By bit. */
export const NET_OPTIONS_BIT_LABELS: readonly string[] = Object.freeze([
  "启用 PPP 以太网网关",
  "启用 CAN1 多播端点",
  "启用 CAN2 多播端点",
  "启用 CAN1 多播桥接",
  "启用 CAN2 多播桥接",
  "禁用 PPP 超时",
  "禁用 PPP 回显次数限制",
  "抓包保存到文件",
])

/** By value. */
export const NETWORK_ENDPOINT_TYPE_LABELS: readonly string[] = Object.freeze([
  "禁用",
  "UDP 客户端",
  "UDP 服务端",
  "TCP 客户端",
  "TCP 服务端",
])

const ENDPOINT_TITLES: Readonly<Record<string, string>> = {
  TYPE: "连接类型",
  PROTOCOL: "串行协议",
  PORT: "端口号",
}

export type NetworkField = {
  readonly id: string
  readonly current: number
  readonly meta: WorkbookReference
  readonly title: string
  readonly options: readonly ParameterOption[]
}

export function listNetworkFields(
  parameters: ParameterMap,
  context: TableReference | undefined,
): NetworkField[] {
  const shown = [...parameters.values()].filter(({ id }) => NETWORK_PARAMETER_PATTERN.test(id))
  return shown.map(({ id, value }) => {
    const meta = lookupWorkbookReference(id, context)
    const title = NETWORK_PARAMETER_TITLES[id] ?? ENDPOINT_TITLES[id.split("_").at(-1) ?? ""] ?? meta.title
    const options = meta.options.map(option => ({
      ...option,
      label: labelOf(id, option.value) ?? option.label,
    }))
    return { id, current: value, meta, title, options }
  })
}

function labelOf(id: string, value: number): string | undefined {
  if (id === "NET_OPTIONS") return NET_OPTIONS_BIT_LABELS[value]
  if (id.endsWith("_TYPE")) return NETWORK_ENDPOINT_TYPE_LABELS[value]
  if (id === "NET_ENABLE" || id === "NET_DHCP") return value === 0 ? "关闭" : "开启"
  return value === -1 ? "无" : undefined
}

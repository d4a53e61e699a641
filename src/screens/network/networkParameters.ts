// Which parameters the network screen shows, and how it names them.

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

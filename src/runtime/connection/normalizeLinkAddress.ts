// Turns what the user typed into the connection form into the address of a link, or says what is wrong.

export type LinkAddressFields = {
  readonly url?: string
  readonly host?: string
  readonly port?: string
  /** listen: the vehicle speaks first. client: we do. */
  readonly udpMode?: "listen" | "client"
}

const BRACKETED_IPV6 = String.raw`\[[0-9a-fA-F:]+\]`
const WEBSOCKET_URL = new RegExp(
  String.raw`^wss?://(?:${BRACKETED_IPV6}|[^\s/:?#@]+)(?::(\d+))?(?:[/?#]\S*)?$`,
)
const HOST = new RegExp(`^(?:${BRACKETED_IPV6}|[A-Za-z0-9._-]+)$`)

export function normalizeLinkAddress(
  kind: "websocket" | "tcp" | "udp",
  { url = "", host = "", port = "", udpMode }: LinkAddressFields,
): string {
  if (kind === "websocket") {
    const address = url.trim()
    const match = WEBSOCKET_URL.exec(address)
    if (!match || (match[1] !== undefined && !isPort(match[1])))
      throw new Error("请输入有效的 ws:// 或 wss:// 地址及端口")
    return address
  }
  if (!isPort(port)) throw new Error("端口必须是 1–65535 的整数")
  if (kind === "udp" && udpMode === "listen") return `:${Number(port)}`
  const name = host.trim()
  if (!HOST.test(name)) throw new Error("请输入有效主机名或 IP 地址")
  return `${name}:${Number(port)}`
}

export function isPort(text: string): boolean {
  return /^\d+$/.test(text) && Number(text) >= 1 && Number(text) <= 65535
}

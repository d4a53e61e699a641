// Which fields each kind of link has, and what is wrong with what was typed into them.
import { isPort } from "../../runtime/connection/normalizeLinkAddress"
import type { LinkSettings } from "../connection/operations"
import { isDesktopPort } from "./linkChoices"

export type EndpointField = {
  readonly name: "url" | "host" | "port" | "localPort"
  readonly label: string
  readonly placeholder: string
}

const HOST: EndpointField = { name: "host", label: "目标主机地址", placeholder: "127.0.0.1" }

const FIELDS: Readonly<Record<string, readonly EndpointField[]>> = {
  tcp: [HOST, { name: "port", label: "目标端口", placeholder: "5760" }],
  udpout: [HOST, { name: "port", label: "目标端口", placeholder: "14550" }],
  udp: [{ name: "localPort", label: "本地监听端口", placeholder: "14550" }],
  websocket: [{ name: "url", label: "WebSocket 地址", placeholder: "ws://127.0.0.1:8765" }],
}

export const BAUD_RATES = [115200, 57600, 38400, 19200, 9600, 230400, 460800, 921600] as const

const NOTES: Readonly<Record<string, string>> = {
  webusb: "连接时通过浏览器授权选择兼容的 USB 设备。",
  demo: "使用内置模拟会话，不需要连接地址，也不会连接物理设备。",
  "demo-plane": "使用内置模拟会话，不需要连接地址，也不会连接物理设备。",
}

export const endpointFields = (choice: string): readonly EndpointField[] => FIELDS[choice] ?? []
export const endpointNote = (choice: string): string | undefined => NOTES[choice]
/** The others have nothing to remember. A browser's port is remembered where it was granted. */
export const keepsSettings = (choice: string): boolean => choice in FIELDS || isDesktopPort(choice)

export type CheckedEndpoint =
  { readonly settings: LinkSettings } | { readonly field: EndpointField["name"]; readonly message: string }

/** The fields as they go to `connect`, or the first that can't. */
export function checkEndpoint(choice: string, typed: Readonly<Record<string, string>>): CheckedEndpoint {
  const settings: Record<string, string> = {}
  for (const { name, label } of endpointFields(choice)) {
    const text = typed[name] ?? ""
    const checked =
      name === "url" ? checkUrl(text) : name === "host" ? checkHost(text) : checkPort(text, label)
    if ("message" in checked) return { field: name, message: checked.message }
    settings[name] = checked.text
  }
  return { settings }
}

type Checked = { readonly text: string } | { readonly message: string }

function checkUrl(text: string): Checked {
  const refused = { message: "请输入有效的 ws:// 或 wss:// 地址" }
  if (!URL.canParse(text.trim())) return refused
  const url = new URL(text.trim())
  if (!/^wss?:$/.test(url.protocol) || !url.hostname) return refused
  // "#" alone leaves no trace in `hash`.
  if (text.includes("#") || url.username || url.password) return refused
  return { text: url.href }
}

function checkHost(text: string): Checked {
  return text.trim() === "" ? { message: "请填写目标主机地址" } : { text: text.trim() }
}

function checkPort(text: string, label: string): Checked {
  if (text === "") return { message: `请填写或选择${label}` }
  if (!isPort(text.trim())) return { message: `${label}须为 1–65535 之间的整数。` }
  return { text: String(Number(text)) }
}

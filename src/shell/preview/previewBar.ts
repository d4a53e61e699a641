// The reviewer's tools below the frame: which client to imitate, and which state to show.
import "./preview.css"
import { button, html, type Markup, selectField } from "../../ui/kit"
import type { LinkKind } from "../connection/operations"
import { linkStateOf, SCENARIOS, type Scenario } from "./scenarios"

const CLIENTS = [
  { value: "web", label: "网页" },
  { value: "windows", label: "Windows" },
  { value: "macos", label: "macOS" },
]

export function previewBar(client: string, scenario: Scenario): Markup {
  const link = linkStateOf(scenario)
  // The client can't change while a link is up or being made, since the kinds of link depend on
  // it. After "lost" or "failed" it can.
  const disabled = link === "connected" || link === "connecting"
  return html`
    <strong>交互原型</strong><span class="caption">全部数据为演示，不连接设备</span>
    <label for="client">客户端预览</label>${selectField(CLIENTS, { id: "client", value: client, disabled })}
    <label for="scenario">预览状态</label>${selectField(SCENARIOS, { id: "scenario", value: scenario })}
    ${button("演示连接流程 ↗", { id: "replay-connect", look: "bare" })}`
}

/** The kinds of link that such a client would offer. */
export function linkKindsOf(client: string): readonly (readonly [LinkKind, string])[] {
  // Any value but "web" counts as a desktop client, so "windows" and "macos" get the same list:
  // serial, tcp, udp, udpout, websocket. A browser that has neither socket class is left with
  // webusb and websocket.
  const isWeb = client === "web"
  const kinds: (readonly [LinkKind, string])[] = [isWeb ? ["webusb", "WebUSB"] : ["serial", "USB 串口"]]
  if (!isWeb || "TCPSocket" in globalThis) kinds.push(["tcp", "TCP"])
  if (!isWeb || "UDPSocket" in globalThis) kinds.push(["udp", "UDP"], ["udpout", "UDP 客户端"])
  return [...kinds, ["websocket", "WebSocket"]]
}

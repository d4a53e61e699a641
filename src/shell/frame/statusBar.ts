// The line below every page: the link, the vehicle, how far its parameters are read, and what it has said.
import type { OverviewSnapshot } from "../../contracts/pages"
import type { FirmwareSnapshot } from "../../firmware/update/firmwareState"
import { attributes, html, type Markup } from "../../ui/html"
import { messageList } from "../../ui/messageList"
import type { LinkState } from "../link/linkState"
import type { ParameterStatus } from "./parameterStatus"

export type StatusBarFacts = {
  readonly link: LinkState
  readonly simulated: boolean
  readonly version: string
  readonly overview: OverviewSnapshot | undefined
  readonly describeVehicle?: ((overview: OverviewSnapshot) => string) | undefined
  readonly parameters: ParameterStatus
  /** A newer firmware for the connected board. */
  readonly firmwareUpdate: FirmwareSnapshot["update"]
  /** The list is long, so it is drawn only while somebody reads it. */
  readonly messagesOpen: boolean
}

const LINK_TEXTS: Readonly<Record<Exclude<LinkState, "connected">, string>> = {
  offline: "未连接",
  connecting: "正在连接…",
  restarting: "飞控正在重启…",
  failed: "连接失败",
  lost: "连接意外断开",
}

export function statusBar(facts: StatusBarFacts): Markup {
  const { link, overview, describeVehicle = vehicleText } = facts
  const session = facts.simulated ? "已连接 · 演示会话" : "已连接 · 实时会话"
  return html`
    <span id="link-status" data-state="${link}"><i></i>${link === "connected" ? session : LINK_TEXTS[link]}</span>
    <span id="vehicle-status">${link === "connected" && overview ? describeVehicle(overview) : "等待飞控信息"}</span>
    ${facts.firmwareUpdate && firmwareUpdateChip(facts.firmwareUpdate)}
    ${
      link === "connected" && overview
        ? html`${parameterBar(facts.parameters)}${messages(overview, facts.messagesOpen)}`
        : html`<span class="app-version">Corvane Configurator · ${facts.version}</span>`
    }`
}

const vehicleText = ({ identity }: OverviewSnapshot): string =>
  `${identity.vehicle ?? "未知机型"} / SYS ${identity.systemId ?? "—"} / COMP ${identity.componentId ?? "—"}`

const firmwareUpdateChip = ({ target, version }: NonNullable<FirmwareSnapshot["update"]>): Markup =>
  html`<button type="button" id="firmware-update" class="chip disarmed" title="发现 ${target} 新版固件 ${version}">发现新固件</button>`

function parameterBar({ label, count, percent, details, action }: ParameterStatus): Markup {
  const actionText = action === "cancel" ? "取消读取" : "重新读取"
  return html`
    <div class="parameter-loading" id="parameter-loading" aria-label="参数表加载进度" title="${details}">
      <span id="parameter-load-label">${label}</span>
      <progress id="parameter-load-progress" max="100" aria-label="参数表加载进度"${attributes({ value: percent })}></progress>
      <span id="parameter-load-count">${count}</span>
      ${action && html`<button type="button" id="parameter-read-action" aria-label="${actionText}参数表">${actionText}</button>`}
    </div>`
}

const messages = (overview: OverviewSnapshot, open: boolean): Markup => html`
  <details class="flight-messages" id="flight-messages">
    <summary title="STATUSTEXT · 展开查看">飞控消息 <b id="message-count">${overview.messages.length}</b></summary>
    <div id="expanded-messages">
      <header><strong>飞控消息</strong><small>STATUSTEXT · 最新在前</small></header>
      ${open && messageList(overview.messages, { id: "expanded-message-list" })}
    </div>
  </details>`

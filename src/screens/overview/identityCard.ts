// Who is connected: the board, its firmware, and the sensors that it has found.
import type { OverviewLabels, OverviewSnapshot } from "../../contracts/pages"
import type { SensorInventoryEntry, SensorKind } from "../../contracts/sensors"
import { button, card, externalLink, html, icon, type Markup } from "../../ui/kit"
import { boardPicture } from "./boardPicture"

/**
 * Two fallback texts are kept apart here: "未上报" while no vehicle is connected, "未收录" when it is
 * connected but the snapshot lacks that value. The labels for firmware and state may be missing
 * too, and then the built-in Chinese ones are used.
 */
export function identityCard(overview: OverviewSnapshot, labels: OverviewLabels["identityLabels"]): Markup {
  const { connected, identity, boardResource: board } = overview
  // While nothing is connected the identity is an empty object, so the corner reads "SYS — / COMP
  // —". Defaults replace undefined alone, so an id of 0 would still be shown as 0.
  const { systemId = "—", componentId = "—" } = identity
  const name = boardName(overview)
  const note = sourceNote(overview)
  return card(
    {
      title: "飞控信息",
      icon: "chip",
      aside: `SYS ${systemId} / COMP ${componentId}`,
      className: "identity",
      foot: html`
        <p class="links">${link("接线图", board?.wiringUrl)}${link("官方文档", board?.documentationUrl ?? board?.sourceUrl)}</p>
        ${button("固件升级", { id: "open-firmware", icon: "upload" })}
        <p class="overview-hint" title="${note}">${icon("info")}<span>${note}</span></p>`,
    },
    html`
      <p class="board-name" title="${name}"${identity.name ? "" : html` data-waiting`}>${name}</p>
      <p class="board-vehicle">${connected ? (identity.vehicle ?? "未收录") : "未上报"}</p>
      ${boardPicture(board)}
      <dl class="facts">
        <dt>${labels.firmware ?? "固件版本"}</dt><dd>${connected ? (identity.firmware ?? "未收录") : "未上报"}</dd>
        <dt>${labels.state ?? "飞控状态"}</dt><dd>${armingText(overview)}</dd>
      </dl>
      ${renderSensorInventory(overview)}`,
  )
}

/**
 * The number of the board stands in until its name arrives: boardType 9 without a name gives
 * "Board ID 9 · 名称待接收". It is compared with undefined, so that type 0 counts as received.
 */
function boardName({ connected, identity: { name, boardType } }: OverviewSnapshot): string {
  if (!connected) return "未上报"
  return name ?? (boardType === undefined ? "未收到型号信息" : `Board ID ${boardType} · 名称待接收`)
}

function armingText({ connected, silent, identity: { armed } }: OverviewSnapshot): string {
  // What a silent vehicle said last must not pass for its state now.
  if (!connected || silent || armed === undefined) return "未知"
  // The check above has to catch an undefined `armed` first, because here it would read as "未解锁",
  // a claim that nobody made.
  return armed ? "已解锁" : "未解锁"
}

/**
 * A matched board resource wins over the name. The name is looked at only without a match, to tell
 * a board that has no pictures on record from one that hasn't named itself yet.
 */
function sourceNote({ boardResource, identity }: OverviewSnapshot): string {
  if (boardResource) return `已匹配 ${boardResource.name} · 飞控数据库资料`
  return identity.name ? "型号已收到 · 图片和接线资料未收录" : "等待型号横幅 · 与图片资料库无关"
}

/**
 * A board without this address and no board at all both arrive as undefined through `?.`. Both
 * then give plain text instead of a link that leads nowhere.
 */
const link = (label: string, address: string | undefined): Markup =>
  address === undefined ? html`<span>${label} · 未收录</span>` : externalLink(`${label} ↗`, address)

// ---- Sensors

const KINDS: Readonly<Record<SensorKind, string>> = {
  gyro: "陀螺仪",
  accel: "加速度计",
  compass: "磁力计",
  baro: "气压计",
  airspeed: "空速计",
}

function renderSensorInventory({ connected, inventory }: OverviewSnapshot): Markup {
  if (!connected) return html`<p class="sensors-none">等待传感器设备 ID 参数</p>`
  // Unassigned slots go before the counting, so that the number in the heading equals the rows
  // below it: five entries with two unassigned give "3 项". Invalid ids stay in and are shown as
  // such.
  const found = inventory.filter(({ status }) => status !== "unassigned")
  return html`
    <header class="sensors-head"><h3>传感器设备</h3><span>设备参数 · ${found.length} 项</span></header>
    <div class="sensors" id="sensor-inventory" role="region" tabindex="0" aria-label="传感器设备 ID 明细">
      ${found.length === 0 ? html`<p class="sensors-none">未收到设备 ID 参数</p>` : found.map(sensor)}
      <p class="sensors-foot">设备 ID 不代表健康状态。GPS／光流型号未上报时不推断。</p>
    </div>`
}

const sensor = (entry: SensorInventoryEntry): Markup => html`
  <div class="sensor-entry" data-row="${entry.parameter}">
    <p><strong>${KINDS[entry.kind]} ${entry.instance}</strong><b>${sensorModel(entry)}</b></p>
    <small>${sensorPlace(entry)}</small>
    <code>${entry.parameter} = ${entry.rawId}${entry.hexId && ` · ${entry.hexId}`}</code>
  </div>`

/**
 * The status is asked before the model, so an invalid id never shows a model, even if its entry
 * carries one.
 */
function sensorModel({ status, model }: SensorInventoryEntry): string {
  return status === "invalid" ? "设备 ID 无效" : (model ?? "未识别型号")
}

/**
 * The same entry fields read differently by bus. On DroneCAN the address is a node number and the
 * sensor index is shown; elsewhere it is a bus address followed by the device type, such as "I2C
 * #0 · 地址 30 · 类型 7". An invalid id returns before its parts are used.
 */
export function sensorPlace(entry: SensorInventoryEntry): string {
  const { status, bus, busNumber, address, deviceType, sensorIndex } = entry
  if (status === "invalid") return "设备 ID 无效"
  return bus === "DroneCAN"
    ? `${bus} #${busNumber} · 节点 ${address} · 传感器索引 ${sensorIndex ?? "未编码"}`
    : `${bus} #${busNumber} · 地址 ${address} · 类型 ${deviceType}`
}

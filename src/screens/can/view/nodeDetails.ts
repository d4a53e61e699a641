// The chosen node: who it is, what its speed controllers report, and the card for its parameters.
import type { CanEscStatus, CanNode } from "../../../contracts/services"
import {
  button,
  type Column,
  type Content,
  card,
  dataTable,
  emptyState,
  fileChooser,
  html,
  type Markup,
  notice,
  textField,
} from "../../../ui/kit"
import { isNodeStale } from "../busRules"
import type { CanView } from "./CanChoices"
import {
  escNumber,
  HEALTH_LABELS,
  isAutopilot,
  MODE_LABELS,
  nodeName,
  versionText,
  WALK_LABELS,
} from "./canTexts"
import { parameterTable } from "./parameterTable"

/**
 * Exactly 3000 ms still counts as live, 3001 doesn't. Judged for each controller apart from the
 * node's own age, since a node can still be heard after its telemetry has stopped.
 */
const ESC_STALE_AFTER_MS = 3000
/**
 * In the order of the cells that escTable builds: index, five numbers, state. A change to one
 * needs the same change to the other.
 */
const ESC_COLUMNS: readonly Column[] = [
  { title: "ESC 索引" },
  ...["转速 RPM", "电压 V", "电流 A", "温度 °C", "错误计数"].map(
    title => ({ title, kind: "number" }) as const,
  ),
  { title: "状态" },
]

export function nodeDetails(view: CanView): Markup {
  const { node, shown } = view
  // The view falls back to the first node, so this happens only when the shown list is empty.
  if (!node)
    return html`<section class="card">${emptyState("选择一个节点查看详情和参数。", { icon: "chip" })}</section>`
  // Telemetry is kept for the whole bus, and one node may have several entries.
  const escs = shown.bus.escTelemetry.filter(({ nodeId }) => nodeId === node.nodeId)
  // The warnings don't exclude each other: a stale node last heard in maintenance mode shows both.
  // The flight controller's own node gets a pointer to another page instead of the parameter card.
  return html`
    ${card(
      {
        title: `节点 ${node.nodeId} · ${nodeName(node, "等待名称")}`,
        icon: "chip",
        aside: button("复制节点 JSON", { id: "can-copy", look: "bare" }),
        foot: nodeActions(node, view),
        className: "flush can-identity",
        attributes: { id: "can-identity" },
      },
      identityList(node),
      isNodeStale(node, shown.now) && notice("节点数据已过期，请检查总线连接。", { tone: "warning" }),
      node.mode === "maintenance" &&
        notice("节点停在维护模式，可能没有可运行的固件，请更新节点固件。", { tone: "warning" }),
      escs.length > 0 && escTable(escs, shown.now),
    )}
    ${isAutopilot(node) ? ownParameters() : parameterCard(node, view)}`
}

function identityList(node: CanNode): Markup {
  // What a node hasn't reported is undefined and becomes a dash below, while a reported 0 stays
  // visible: an uptime of 0 reads as 0 seconds. The commit is written in hexadecimal without
  // padding, so 6699 gives 1a2b.
  const facts: readonly (readonly [label: string, value: Content])[] = [
    ["节点 ID", node.nodeId],
    ["名称", nodeName(node, "未上报")],
    ["健康", html`<span data-health="${node.health}">${HEALTH_LABELS[node.health]}</span>`],
    ["模式", MODE_LABELS[node.mode]],
    ["运行时间", node.uptimeSec === undefined ? undefined : `${node.uptimeSec} 秒`],
    ["硬件版本", versionText(node.hwVersion)],
    ["软件版本", versionText(node.swVersion)],
    ["Git 提交", node.swVersion?.vcsCommit.toString(16)],
    ["固件 CRC", node.swVersion?.imageCrc],
    ["硬件 UID", node.hwUniqueId],
    ["子模式", node.subMode],
    ["厂商状态码", node.vendorStatusCode],
  ]
  return html`<dl>${facts.map(
    ([label, value]) =>
      html`<div data-row="${label}"><dt class="caption">${label}</dt><dd>${value ?? "—"}</dd></div>`,
  )}</dl>`
}

function escTable(escs: readonly CanEscStatus[], nowMs: number): Markup {
  // Numbers are cut to six significant digits, 12.3456789 to 12.3457, and a missing or non-finite
  // one becomes a dash.
  const rows = escs.map(esc => ({
    key: String(esc.escIndex),
    cells: [
      esc.escIndex,
      ...[esc.rpm, esc.voltage, esc.current, esc.temperatureC, esc.errorCount].map(escNumber),
      nowMs - esc.lastSeenAtMs > ESC_STALE_AFTER_MS ? html`<span class="can-warning">已过期</span>` : "实时",
    ],
  }))
  return dataTable("ESC 遥测", ESC_COLUMNS, rows)
}

function nodeActions(node: CanNode, { shown, isLocked: disabled }: CanView): Markup {
  // Drafts come from the shown snapshot; during a pause they may be old, but isLocked then
  // disables the buttons that act on them.
  const drafts = shown.drafts.filter(({ nodeId }) => nodeId === node.nodeId)
  // Saving is possible without drafts too: it then asks the node to store the values it has now.
  const hasDrafts = drafts.length > 0
  // A single draft with an error blocks the saving of them all. Discarding stays possible, as a
  // way out.
  return html`
    ${button("重新读取", { id: "can-refresh", icon: "reload", disabled })}
    ${button(hasDrafts ? `写入并保存 ${drafts.length} 项` : "保存到节点", {
      id: "can-save",
      icon: "save",
      look: hasDrafts ? "primary" : "plain",
      disabled: disabled || drafts.some(draft => draft.error),
    })}
    ${button("撤销预修改", { id: "can-discard", icon: "undo", disabled: disabled || !hasDrafts })}
    <div class="actions">
      ${button("重启节点", { id: "can-restart", icon: "power", disabled })}
      ${fileChooser("更新节点固件", { id: "can-firmware", icon: "upload", accept: ".bin", disabled })}
    </div>`
}

/**
 * Takes the place of parameterCard under the same id. It has no table sections, so
 * fillParameterTable finds nothing to fill.
 */
function ownParameters(): Markup {
  const title = { title: "节点参数", icon: "list", attributes: { id: "can-parameters" } } as const
  return card(title, emptyState("飞控自身的参数，请在“参数表”页面查看和修改。", { icon: "list" }))
}

function parameterCard({ parameters, paramFetch }: CanNode, view: CanView): Markup {
  const search = textField({
    id: "can-parameter-search",
    type: "search",
    value: view.choices.parameterSearch,
    placeholder: "搜索节点参数",
    "aria-label": "搜索节点参数",
  })
  // The count is of all the node's parameters, not of those found: with 240 read and 3 matching it
  // still says 240. After an error the head says that reading is incomplete, and the rows already
  // read stay below the warning. The table comes without rows, which are filled in after the draw.
  return card(
    {
      title: "节点参数",
      icon: "list",
      aside: html`<span>${parameters.length} 项 · ${paramFetch.error ? "读取未完成" : WALK_LABELS[paramFetch.status]}</span>${search}`,
      className: "flush can-parameters",
      attributes: { id: "can-parameters" },
    },
    paramFetch.error && notice(paramFetch.error, { tone: "warning" }),
    parameterTable(view),
  )
}

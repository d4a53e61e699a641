// The DroneCAN page: the bus and its tools at the top, the nodes at the left, the chosen one at the right.
import type { CanFirmwareUpdate, CanNode } from "../../../contracts/services"
import { isUpdateRunning } from "../../../runtime/can/NodeFirmwareUpdate"
import {
  button,
  card,
  chip,
  dataTable,
  dock,
  type Feedback,
  html,
  type Markup,
  pageHead,
  progress,
  type TableRow,
  textField,
} from "../../../ui/kit"
import { FIRMWARE_STATUS_LABELS, isNodeStale } from "../busRules"
import { CONNECTION_ENDED } from "../CanWorkbenchController"
import type { CanView } from "./CanChoices"
import { HEALTH_LABELS, MODE_LABELS, nodeName } from "./canTexts"
import { nodeDetails } from "./nodeDetails"

/**
 * A text for each bus status but active, which has a chip of its own with counts.
 */
const NOT_FORWARDING = { idle: "尚未开启 CAN 转发", requesting: "等待确认…", stopping: "停止中…" }

/**
 * What the bus does comes from the live snapshot, nodes and counts from the shown one, so a pause
 * freezes the list but hides neither a stop nor an error. The firmware card stays after the update
 * has ended, to tell how.
 */
export function canPage(view: CanView, failure: string): Markup {
  const { live } = view
  return html`
    ${pageHead("DroneCAN / UAVCAN", "CAN BUS", "", html`${statusChip(view)}${toolbar(view)}`)}
    <p class="hint">通过当前 MAVLink 连接访问 DroneCAN（UAVCAN v0）设备。MAVLink 连接及飞控已读取数据保持；离开页面自动停止转发。</p>
    ${live.bus.firmwareUpdate && firmwareCard(live.bus.firmwareUpdate)}
    <div class="can">${nodeList(view)}<div class="can-details">${nodeDetails(view)}</div></div>
    ${dock({ blocked: blockedBy(view), ...feedback(view, failure) })}`
}

function statusChip({ live, shown }: CanView): Markup {
  const { status, bus } = live.bus
  // Tested first, so that a lost link hides whatever status the bus still has.
  if (!live.connected) return chip("连接不可用", "warning")
  if (status !== "active") return chip(NOT_FORWARDING[status], status === "idle" ? "plain" : "pending")
  // The bus number is live, but frames and nodes are counted in the shown snapshot and stand still
  // during a pause.
  return chip(`CAN${bus} · ${shown.bus.framesReceived} 帧 · ${shown.bus.nodes.length} 个节点`, "accent")
}

function toolbar({ live, shown, isBusy, choices }: CanView): Markup {
  const isPaused = choices.paused !== undefined
  const busButton = (bus: number) => {
    // Without a link neither button looks pressed, even if the bus number is still there.
    const isChosen = live.connected && live.bus.bus === bus
    // A pause is no part of isBusy, so another bus can be chosen during one; starting it ends the
    // pause.
    const state = { "aria-pressed": String(isChosen), disabled: isBusy }
    return button(`MAVLink-CAN${bus}`, {
      id: `can-bus-${bus}`,
      "data-bus": bus,
      look: isChosen ? "accent" : "plain",
      ...state,
    })
  }
  // Stopping depends on the link and the idle status alone, not on isBusy: the button stays usable
  // while a request is pending or an update runs.
  return html`
    <div class="actions">
      ${[1, 2].map(busButton)}
      ${button("停止转发", { id: "can-stop", icon: "stop", disabled: !live.connected || live.bus.status === "idle" })}
      ${button(isPaused ? "继续展示" : "暂停展示", { id: "can-pause", icon: isPaused ? "play" : "pause", look: isPaused ? "pending" : "plain", "aria-pressed": String(isPaused) })}
      ${button("导出 JSON", { id: "can-export", icon: "download", disabled: shown.bus.nodes.length === 0 })}
    </div>`
}

function blockedBy({ live, choices }: CanView): string {
  // Goes before the pause, as continuing the display would not unlock the nodes of an armed
  // vehicle.
  if (live.armed) return "飞控已解锁，仅允许查看。"
  return choices.paused ? "已暂停展示，接收继续；继续展示后才能修改节点。" : ""
}

function feedback({ live }: CanView, failure: string): Feedback {
  // Without a link the status chip already says that the connection is unavailable, so this notice
  // would repeat it.
  const text = live.notice === CONNECTION_ENDED ? "" : live.notice
  // The first text that isn't empty wins: the screen's own failure, then the workbench's error,
  // then that of the bus.
  const error = failure || live.error || live.bus.error
  // The key is chosen at run time: the same notice counts as progress while something is pending
  // or the link is missing, and as a plain note otherwise.
  return { error, [live.pending || !live.connected ? "progress" : "note"]: text }
}

function firmwareCard(update: CanFirmwareUpdate): Markup {
  const { nodeId, fileName, fileSize, bytesServed, status, error } = update
  // The bar takes a percentage: 512 of 2048 bytes give 25. Cancelling is offered only while the
  // update runs.
  return card(
    {
      title: "节点固件",
      icon: "upload",
      aside: html`<strong>节点 ${nodeId} · ${fileName}</strong>`,
      className: "can-firmware",
      attributes: { id: "can-update" },
    },
    progress((100 * bytesServed) / fileSize, {
      label: "固件传输进度",
      text: `${bytesServed} / ${fileSize} 字节 · ${FIRMWARE_STATUS_LABELS[status]}`,
      actions: isUpdateRunning(update) && button("取消传输", { id: "can-cancel" }),
    }),
    error && html`<p class="can-warning">${error}</p>`,
  )
}

function nodeList(view: CanView): Markup {
  const { live, shown, choices } = view
  const search = choices.nodeSearch.trim().toLowerCase()
  // Id, name and UID are searched as one line, so "1" finds node 1, node 10 and any UID with a 1
  // in it. The empty placeholder keeps the words shown for a missing name from matching. Node 10
  // is found by its label, not by the name it reports.
  const found = shown.bus.nodes.filter(node =>
    `${node.nodeId} ${nodeName(node, "")} ${node.hwUniqueId ?? ""}`.toLowerCase().includes(search),
  )
  // A search comes first, so with text in the field an empty bus also reads as no match.
  const whenEmpty = search
    ? "没有匹配节点。"
    : live.bus.status === "active"
      ? "等待 CAN 节点。若持续为空，请检查所选总线、已启用的 CAN 驱动及外设供电。"
      : "选择 MAVLink-CAN1 或 MAVLink-CAN2 开始读取。"
  const field = textField({
    id: "can-node-search",
    type: "search",
    value: choices.nodeSearch,
    placeholder: "搜索 ID、名称、UID",
    "aria-label": "搜索 CAN 节点",
  })
  const columns = [
    { title: "ID / 节点" },
    { title: "健康 / 模式", width: "78px" },
    { title: "最后收到", width: "76px" },
  ]
  return card(
    { title: "总线节点", icon: "network", aside: field, className: "flush can-nodes" },
    dataTable(
      "总线节点",
      columns,
      found.map(node => nodeRow(node, view)),
      whenEmpty,
    ),
  )
}

function nodeRow(node: CanNode, { shown, node: chosen }: CanView): TableRow {
  const { nodeId, health, mode, lastSeenAtMs } = node
  // Comparing the objects themselves works because the chosen node was picked out of this same
  // shown list.
  const isChosen = String(node === chosen)
  const name = nodeName(node, "等待名称…")
  // Ages are measured against the shown snapshot's own time, so they stop during a pause. Heard at
  // 8800 with the time at 10000 gives 1.2 seconds; a time of hearing later than now gives 0.0, not
  // a negative age.
  return {
    key: String(nodeId),
    more: { "data-node": nodeId, "aria-selected": isChosen },
    cells: [
      html`<button type="button" class="can-node" aria-pressed="${isChosen}" title="${name}"><b>${nodeId}</b> <span>${name}</span></button>`,
      html`<span data-health="${health}">${HEALTH_LABELS[health]}</span> <small>${MODE_LABELS[mode]}</small>`,
      isNodeStale(node, shown.now)
        ? html`<span class="can-warning">已过期</span>`
        : `${(Math.max(0, shown.now - lastSeenAtMs) / 1000).toFixed(1)} 秒前`,
    ],
  }
}

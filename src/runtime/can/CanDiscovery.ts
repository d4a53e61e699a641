// The CAN nodes that the autopilot itself reports over MAVLink, without any forwarding. ArduPilot reports none,
// so an empty list is no error.
import { toHex } from "../../basics/bytes"
import type { MessageOf } from "../../contracts/messages"
import type { Cancellable } from "../../contracts/Scheduler"
import type {
  CanDiscoveryHost,
  CommandParams,
  DiscoveredCanNode,
  CanDiscovery as Discovery,
} from "../../contracts/services"
import { MAV_CMD } from "../../protocol/enumerations"
import { canHealthName, canModeName } from "./nodeFacts"
import { SortedRecords } from "./SortedRecords"

const CAN_NODE_INFO_REQUEST_INTERVAL_MS = 5000
const CAN_NODE_OFFLINE_AFTER_MS = 3000
const CAN_NODE_REMOVE_AFTER_MS = 30_000
const CAN_NODE_SWEEP_INTERVAL_MS = 1000
const NO_PARAMS: CommandParams = [0, 0, 0, 0, 0, 0, 0]

export class CanDiscovery implements Discovery {
  readonly #host: CanDiscoveryHost
  #canNodes = new SortedRecords<DiscoveredCanNode>()
  /**
   * Undefined until the first question after a reset, so the first nameless node is asked about
   * without delay.
   */
  #canNodeInfoLastRequestedAtMs: number | undefined
  #canNodeStaleSweepTimer: Cancellable | undefined

  constructor(host: CanDiscoveryHost) {
    this.#host = host
  }

  getSnapshot(): readonly DiscoveredCanNode[] {
    return this.#canNodes.list
  }

  reset(): void {
    this.#canNodes = new SortedRecords()
    this.#canNodeInfoLastRequestedAtMs = undefined
    this.clearCanNodeStaleSweep()
  }

  /**
   * One broadcast asks all nodes. The time is noted before sending, so a failed send also waits
   * out the interval. Without a vehicle nothing is noted, and the next report may try at once.
   */
  async requestCanNodeInfoBroadcastOnConnect(): Promise<void> {
    if (!this.#host.vehicle()) return
    this.#canNodeInfoLastRequestedAtMs = this.#host.scheduler.nowMs()
    await this.#host.sendCommand(MAV_CMD.UAVCAN_GET_NODE_INFO, NO_PARAMS).catch(() => {})
  }

  processUavcanNodeStatus(status: MessageOf<"UAVCAN_NODE_STATUS">, componentId: number): void {
    this.#hear(componentId, status.uptimeSec, {
      health: canHealthName(status.health),
      mode: canModeName(status.mode),
      uptimeSec: status.uptimeSec,
      vendorStatusCode: status.vendorSpecificStatusCode,
    })
    this.#canNodeStaleSweepTimer ??= this.#host.scheduler.repeat(
      () => this.#sweepStaleCanNodes(),
      CAN_NODE_SWEEP_INTERVAL_MS,
    )
    // Comes after the node is recorded, because the check looks for nameless nodes in the list.
    this.#maybeRequestCanNodeInfo()
  }

  processUavcanNodeInfo(info: MessageOf<"UAVCAN_NODE_INFO">, componentId: number): void {
    // The uptime given here counts only for a node not heard before; a known one keeps what its
    // last status said. An empty name is left out, so that it can't replace a known one.
    this.#hear(componentId, info.uptimeSec, {
      ...(info.name !== "" && { name: info.name }),
      hwUniqueId: toHex(info.hwUniqueId),
      hwVersion: { major: info.hwVersionMajor, minor: info.hwVersionMinor },
      swVersion: { major: info.swVersionMajor, minor: info.swVersionMinor, vcsCommit: info.swVcsCommit },
    })
  }

  clearCanNodeStaleSweep(): void {
    this.#canNodeStaleSweepTimer?.cancel()
    this.#canNodeStaleSweepTimer = undefined
  }

  #hear(componentId: number, uptimeSec: number, news: Partial<DiscoveredCanNode>): void {
    const nowMs = this.#host.scheduler.nowMs()
    // The order of the spreads matters: defaults, then what was known, then the news. So
    // firstSeenAtMs keeps its first value, while lastSeenAtMs comes last and is renewed by each
    // message.
    this.#canNodes.set(componentId, {
      componentId,
      health: "unknown",
      mode: "unknown",
      uptimeSec,
      lastSeenSource: "uavcan-node-status",
      firstSeenAtMs: nowMs,
      ...this.#canNodes.get(componentId),
      ...news,
      lastSeenAtMs: nowMs,
    })
  }

  #maybeRequestCanNodeInfo(): void {
    const lastMs = this.#canNodeInfoLastRequestedAtMs
    if (lastMs !== undefined && this.#host.scheduler.nowMs() - lastMs < CAN_NODE_INFO_REQUEST_INTERVAL_MS)
      return
    if (this.#canNodes.list.some(node => !node.name)) void this.requestCanNodeInfoBroadcastOnConnect()
  }

  /**
   * A node last heard at 10,000 is offline from the first sweep at or after 13,000, and gone from
   * the first at or after 40,000. Marking it offline leaves lastSeenAtMs alone, otherwise its age
   * would start again and it would never be removed.
   */
  #sweepStaleCanNodes(): void {
    const before = this.#canNodes.list
    for (const node of before) {
      const ageMs = this.#host.scheduler.nowMs() - node.lastSeenAtMs
      if (ageMs >= CAN_NODE_REMOVE_AFTER_MS) this.#canNodes.delete(node.componentId)
      else if (ageMs >= CAN_NODE_OFFLINE_AFTER_MS && node.mode !== "offline")
        this.#canNodes.set(node.componentId, { ...node, mode: "offline" })
    }
    if (this.#canNodes.list.length === 0) this.clearCanNodeStaleSweep()
    // Compares the list itself, not its content: this relies on SortedRecords giving a new list
    // after a change.
    if (this.#canNodes.list !== before) this.#host.emit()
  }
}

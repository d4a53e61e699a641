// The nodes heard on a bus. A node stays however long it is silent, and a change makes a new record of it.
import type { CanNode } from "../../contracts/services"
import { SortedRecords } from "./SortedRecords"

export class NodeTable extends SortedRecords<CanNode> {
  /** The node has just spoken. */
  upsertNode(nodeId: number, nowMs: number, news: Partial<CanNode> = {}): CanNode {
    const node: CanNode = {
      nodeId,
      health: "unknown",
      mode: "unknown",
      parameters: [],
      paramFetch: { status: "idle", nextIndex: 0 },
      firstSeenAtMs: nowMs,
      ...this.get(nodeId),
      ...news,
      lastSeenAtMs: nowMs,
    }
    this.set(nodeId, node)
    return node
  }

  change(nodeId: number, changes: Partial<CanNode>): void {
    const node = this.get(nodeId)
    if (node) this.set(nodeId, { ...node, ...changes })
  }
}

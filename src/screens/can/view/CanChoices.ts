// What the user has chosen to look at. Node and searches outlast a visit to another page; a pause doesn't.
import type { CanNode, CanNodeParameter } from "../../../contracts/services"
import { isUpdateRunning } from "../../../runtime/can/NodeFirmwareUpdate"
import { isNodeStale } from "../busRules"
import type { CanWorkbenchSnapshot } from "../CanWorkbenchController"

export class CanChoices {
  nodeId: number | undefined
  nodeSearch = ""
  parameterSearch = ""
  /** What was there when the user paused the display. */
  paused: CanWorkbenchSnapshot | undefined

  /** Chooses the first node when the chosen one is gone. */
  view(live: CanWorkbenchSnapshot): CanView {
    const shown = this.paused ?? live
    const { nodes } = shown.bus
    const node = nodes.find(({ nodeId }) => nodeId === this.nodeId) ?? nodes[0]
    this.nodeId = node?.nodeId
    const isBusy = live.pending || !live.connected || !live.expert || isUpdateRunning(live.bus.firmwareUpdate)
    const isStale = node === undefined || isNodeStale(node, shown.now)
    const isLocked =
      isBusy || isStale || live.armed || live.bus.status !== "active" || this.paused !== undefined
    const search = this.parameterSearch.trim().toLowerCase()
    const parameters = node?.parameters.filter(({ name }) => name.toLowerCase().includes(search)) ?? []
    return { live, shown, node, parameters, isBusy, isLocked, choices: this }
  }
}

export type CanView = {
  readonly live: CanWorkbenchSnapshot
  /** For nodes, counts and ages: they stand still during a pause. */
  readonly shown: CanWorkbenchSnapshot
  readonly node: CanNode | undefined
  /** Those of the node that the search finds. */
  readonly parameters: readonly CanNodeParameter[]
  /** No bus can be started. */
  readonly isBusy: boolean
  /** Nothing can be done with the chosen node. */
  readonly isLocked: boolean
  readonly choices: CanChoices
}

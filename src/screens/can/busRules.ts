// What the workbench and its screen conclude from a snapshot of the bus.
import type { CanBusSnapshot, CanFirmwareUpdate, CanNode } from "../../contracts/services"
import { isUpdateRunning } from "../../runtime/can/NodeFirmwareUpdate"
import { stoppedWalkText } from "../../runtime/can/ParameterWalk"

const NODE_STALE_AFTER_MS = 5000
const LARGEST_IMAGE_BYTES = 16 * 1024 * 1024
/** A bootloader waits up to six seconds before it repeats a read. */
const LAST_READ_WAIT_MS = 7000

export const FIRMWARE_STATUS_LABELS: Readonly<Record<CanFirmwareUpdate["status"], string>> = {
  starting: "等待节点请求固件",
  in_progress: "正在传输",
  completed: "传输结束，请核对节点重新上线后的版本",
  error: "传输失败或取消",
}

export const isNodeStale = (node: CanNode, nowMs: number): boolean =>
  nowMs - node.lastSeenAtMs > NODE_STALE_AFTER_MS

/** Empty for a file that may be sent. */
export const firmwareFileRefusal = (name: string, size: number): string =>
  /\.bin$/i.test(name) && size > 0 && size <= LARGEST_IMAGE_BYTES
    ? ""
    : "请选择不超过 16 MiB 的非空 DroneCAN .bin 固件。"

/** Completed means that the last piece was served. An earlier one may have been lost, and be asked for again. */
export const mayStillRead = (update: CanFirmwareUpdate | undefined, nowMs: number): boolean =>
  isUpdateRunning(update) ||
  (update?.status === "completed" && nowMs - (update.lastReadAtMs ?? update.updatedAtMs) < LAST_READ_WAIT_MS)

/** The last data of a bus that is gone: nothing in them passes for still under way. */
export function cutOff({ error: _, ...bus }: CanBusSnapshot): CanBusSnapshot {
  const update = bus.firmwareUpdate
  const error = "固件传输已中断，节点可能停留在引导程序中，请重新更新。"
  return {
    ...bus,
    nodes: bus.nodes.map(node =>
      node.paramFetch.status === "fetching"
        ? { ...node, paramFetch: { ...node.paramFetch, status: "complete", error: stoppedWalkText(node) } }
        : node,
    ),
    parameterSaves: bus.parameterSaves.filter(save => save.status !== "pending"),
    ...(update && isUpdateRunning(update) && { firmwareUpdate: { ...update, status: "error", error } }),
  }
}

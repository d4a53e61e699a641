// One update of one node. We only invite the node; then it asks for the image piece by piece, and we answer.
// Its bootloader keeps several reads open and repeats some: no order is demanded.
//
// A bootloader whose update was given up here still waits for that image, says yes to the next invitation, and goes
// on in the middle. It would put the two images together. So an update begins with the first piece, and a bootloader
// that is already beyond it gets no data: that ends its old transfer, and the next invitation begins a new one.
import type { BeginFirmwareUpdateResponse } from "../../contracts/droneCan"
import type { CanFirmwareUpdate, CanMode } from "../../contracts/services"
import {
  DRONECAN_SERVICE,
  decodeBeginFirmwareUpdateResponse,
  decodeFileReadRequest,
  encodeBeginFirmwareUpdateRequest,
  encodeFileReadResponse,
} from "../../protocol/droneCan/payloads"
import { GCS_CAN_NODE_ID } from "../../protocol/droneCan/transfers"
import type { BusContext } from "./BusContext"

/** A shorter piece marks the end of the image. */
const CAN_FILE_READ_CHUNK = 256
/** With four reads open, nobody asks for this piece before it has the first. */
const BEYOND_FIRST_READS = 4 * CAN_FILE_READ_CHUNK
const CAN_BEGIN_RETRY_MS = 1500
const CAN_BEGIN_MAX_ATTEMPTS = 5
const CAN_FIRMWARE_START_TIMEOUT_MS = 12_000
const CAN_FIRMWARE_STALL_TIMEOUT_MS = 15_000
/** A node that has asked for data just now is not done yet, whatever it says of itself. */
const STILL_READS_MS = 500
const BEGIN_RESULT = { OK: 0, INVALID_MODE: 1, IN_PROGRESS: 2 } as const

export const isUpdateRunning = (update: CanFirmwareUpdate | undefined): boolean =>
  update?.status === "starting" || update?.status === "in_progress"

export class NodeFirmwareUpdate {
  readonly #bus: BusContext
  readonly #image: Uint8Array
  #state: CanFirmwareUpdate
  /** The new firmware runs. */
  #isProven = false
  #beginAttempts = 0
  #lastBeginAtMs = 0

  constructor(bus: BusContext, nodeId: number, fileName: string, image: Uint8Array) {
    const nowMs = bus.scheduler.nowMs()
    this.#bus = bus
    this.#image = Uint8Array.from(image)
    this.#state = {
      nodeId,
      fileName,
      fileSize: image.length,
      bytesServed: 0,
      status: "starting",
      startedAtMs: nowMs,
      updatedAtMs: nowMs,
    }
  }

  get snapshot(): CanFirmwareUpdate {
    return this.#state
  }

  begin(): Promise<void> {
    const { nodeId, fileName, fileSize } = this.#state
    this.#tell(
      `starting firmware update on node ${nodeId} (${fileName}, ${fileSize} bytes) — do not disconnect.`,
    )
    return this.#sendBeginFirmwareUpdate()
  }

  handleBeginFirmwareUpdateResponse(payload: Uint8Array): void {
    const { nodeId, status } = this.#state
    const answer = decodeBeginFirmwareUpdateResponse(payload)
    if (status !== "starting" || !answer) return
    // The update in progress is ours: the node accepted an earlier request, even if that answer got lost.
    if (answer.error === BEGIN_RESULT.IN_PROGRESS && this.#beginAttempts > 1) return
    if (answer.error === BEGIN_RESULT.OK) {
      this.#tell(`node ${nodeId} accepted the firmware update; transferring image.`)
      return
    }
    const error = beginErrorMessage(answer)
    this.#fail(error, `node ${nodeId} refused the firmware update — ${error}`)
  }

  handleFileReadRequest(transferId: number, payload: Uint8Array): void {
    const { channel, nodes, scheduler } = this.#bus
    const { nodeId, status } = this.#state
    const request = decodeFileReadRequest(payload)
    if (status === "error" || !request) return
    const isOldTransfer = status === "starting" && request.offset >= BEYOND_FIRST_READS
    const start = isOldTransfer ? this.#image.length : Math.min(request.offset, this.#image.length)
    const chunk = this.#image.subarray(start, start + CAN_FILE_READ_CHUNK)
    const answer = { serviceTypeId: DRONECAN_SERVICE.FILE_READ, payload: encodeFileReadResponse(0, chunk) }
    void channel.sendServiceCall(nodeId, answer, { isRequest: false, transferId })
    const nowMs = scheduler.nowMs()
    nodes.change(nodeId, { lastSeenAtMs: nowMs })
    this.#state = { ...this.#state, lastReadAtMs: nowMs }
    // The question for the first piece may be lost, and comes again.
    const isTooEarly = status === "starting" && start > 0 && chunk.length > 0
    if (status !== "completed" && !isOldTransfer && !isTooEarly) this.#countServed(start, chunk.length)
  }

  /**
   * A bootloader that has stopped reading, and has nothing that it could start, stays in maintenance. One that is
   * being rescued says so from the beginning, so this counts only from the first piece on.
   */
  hearMode(mode: CanMode): void {
    const { nodeId, status, lastReadAtMs = 0 } = this.#state
    if (status === "starting" || status === "error" || this.#isProven) return
    if (this.#bus.scheduler.nowMs() - lastReadAtMs < STILL_READS_MS) return
    if (status === "completed") this.#isProven = mode === "operational"
    if (mode !== "maintenance") return
    const error = `节点 ${nodeId} 没有可运行的固件，请选择适用于此节点的固件重新更新。`
    this.#fail(error, error)
  }

  /** Invites the node again while it doesn't read, and gives up on one that stays silent. */
  serviceFirmwareUpdate(nowMs: number): void {
    const { nodeId, status, startedAtMs, updatedAtMs } = this.#state
    if (status === "in_progress" && nowMs - updatedAtMs > CAN_FIRMWARE_STALL_TIMEOUT_MS)
      this.#fail(
        `Firmware transfer to node ${nodeId} stalled (no read for ${CAN_FIRMWARE_STALL_TIMEOUT_MS / 1000}s). The node may have dropped off the bus.`,
        `firmware update on node ${nodeId} stalled.`,
      )
    if (status !== "starting") return
    if (nowMs - startedAtMs > CAN_FIRMWARE_START_TIMEOUT_MS)
      this.#fail(
        `Node ${nodeId} did not start reading the firmware image. It may not support DroneCAN firmware update, or the request was lost.`,
        `firmware update on node ${nodeId} timed out before the node started reading.`,
      )
    else if (
      this.#beginAttempts < CAN_BEGIN_MAX_ATTEMPTS &&
      nowMs - this.#lastBeginAtMs >= CAN_BEGIN_RETRY_MS
    )
      void this.#sendBeginFirmwareUpdate()
  }

  cancel(): void {
    const error =
      this.#state.lastReadAtMs === undefined
        ? "Update cancelled. The node may remain in its bootloader awaiting firmware — power-cycle it to recover."
        : "更新已取消，节点的旧固件可能已被擦除，请重新更新。"
    this.#change({ status: "error", error })
    this.#bus.appendStatusEntry(
      "warning",
      `CAN: firmware update on node ${this.#state.nodeId} cancelled by operator.`,
    )
  }

  #countServed(start: number, length: number): void {
    const { nodeId, fileSize, bytesServed } = this.#state
    const servedBefore = bytesServed > 0 || fileSize <= CAN_FILE_READ_CHUNK
    if (length < CAN_FILE_READ_CHUNK && servedBefore) {
      this.#change({ status: "completed", bytesServed: fileSize })
      this.#tell(
        `node ${nodeId} finished reading the firmware image (${fileSize} bytes); it will reboot into the new firmware.`,
      )
    } else if (length === 0) {
      const error = `Node ${nodeId} asked for data past the end of the image without reading any of it. Nothing was flashed.`
      this.#fail(error, error)
    } else this.#change({ status: "in_progress", bytesServed: Math.max(bytesServed, start + length) })
  }

  #sendBeginFirmwareUpdate(): Promise<void> {
    this.#beginAttempts++
    this.#lastBeginAtMs = this.#bus.scheduler.nowMs()
    return this.#bus.channel.sendServiceCall(this.#state.nodeId, {
      serviceTypeId: DRONECAN_SERVICE.BEGIN_FIRMWARE_UPDATE,
      payload: encodeBeginFirmwareUpdateRequest({
        sourceNodeId: GCS_CAN_NODE_ID,
        imageFileRemotePath: "fw.bin",
      }),
    })
  }

  #fail(error: string, line: string): void {
    this.#bus.appendStatusEntry("error", `CAN: ${line}`)
    this.#change({ status: "error", error })
  }

  #tell(line: string): void {
    this.#bus.appendStatusEntry("info", `CAN: ${line}`)
    this.#bus.emit()
  }

  #change(changes: Partial<CanFirmwareUpdate>): void {
    this.#state = { ...this.#state, ...changes, updatedAtMs: this.#bus.scheduler.nowMs() }
    this.#bus.emit()
  }
}

function beginErrorMessage({ error, optionalErrorMessage }: BeginFirmwareUpdateResponse): string {
  const reason =
    error === BEGIN_RESULT.INVALID_MODE
      ? "node is in a state that cannot accept an update (INVALID_MODE)."
      : error === BEGIN_RESULT.IN_PROGRESS
        ? "an update is already in progress on the node (IN_PROGRESS)."
        : `node returned error code ${error}.`
  return optionalErrorMessage ? `${reason} ${optionalErrorMessage}` : reason
}

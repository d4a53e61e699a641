// One forwarding, from the vehicle's yes to its end: all that is heard on the bus, and all that is under way on it.
// The next forwarding gets a new one, so nothing of this one can turn up there.
import { toHex } from "../../basics/bytes"
import type { CompleteDroneCanTransfer } from "../../contracts/droneCan"
import type { MessageOf } from "../../contracts/messages"
import type { CanEscStatus } from "../../contracts/services"
import { decodeGetSetResponse } from "../../protocol/droneCan/parameters"
import {
  DRONECAN_SERVICE,
  decodeEscStatus,
  decodeGetNodeInfoResponse,
  decodeNodeStatus,
  decodeRestartNodeResponse,
  encodeRestartNodeRequest,
  NODE_STATUS_TYPE_ID,
} from "../../protocol/droneCan/payloads"
import type { BusContext } from "./BusContext"
import { BusPace } from "./BusPace"
import { isUpdateRunning, NodeFirmwareUpdate } from "./NodeFirmwareUpdate"
import { canHealthName, canModeName } from "./nodeFacts"
import { ParameterWalk } from "./ParameterWalk"
import { ParameterWrites } from "./ParameterWrites"
import { SortedRecords } from "./SortedRecords"

const CAN_NODE_INFO_RETRY_MS = 4000
/**
 * ESC reports are stored as they come, but listeners hear of them no more often than this.
 */
const CAN_ESC_EMIT_INTERVAL_MS = 200
const ZERO_CELSIUS_K = 273.15

export class ForwardedBus {
  readonly context: BusContext
  readonly pace: BusPace
  readonly walk: ParameterWalk
  readonly writes: ParameterWrites
  readonly escTelemetry = new SortedRecords<CanEscStatus>()
  framesReceived = 0
  /**
   * Stays here after it has ended, so its result can still be read, until it is cancelled once
   * more or another update begins.
   */
  firmwareUpdate: NodeFirmwareUpdate | undefined
  /** Nodes that have begun to run something else since they were asked who they are: their bootloader, or new firmware. */
  readonly #changed = new Set<number>()
  #lastEscEmitAtMs = 0

  /**
   * The walk shares its pace with this bus, and the writes work through the same walk, so they are
   * built in this order.
   */
  constructor(context: BusContext) {
    this.context = context
    this.pace = new BusPace(context.scheduler.nowMs())
    this.walk = new ParameterWalk(context, this.pace)
    this.writes = new ParameterWrites(context, this.walk)
  }

  receive(frame: MessageOf<"CAN_FRAME">, nowMs: number): void {
    // Counts each frame, also those that the channel ignores or that complete nothing yet.
    this.framesReceived++
    const transfer = this.context.channel.receive(frame, broken => this.walk.hearBroken(broken))
    if (!transfer) return
    // The channel passes only two types of message, node status and ESC status, so the last branch
    // needs no check of its own. A type added there needs a branch here.
    if (transfer.isService) this.#handleService(transfer, nowMs)
    else if (transfer.typeId === NODE_STATUS_TYPE_ID) this.#handleNodeStatus(transfer, nowMs)
    else this.#handleEscStatus(transfer, nowMs)
  }

  /** Sends again what has gone unanswered. */
  tick(nowMs: number): void {
    const { nodes } = this.context
    this.firmwareUpdate?.serviceFirmwareUpdate(nowMs)
    this.writes.resendOverdue(nowMs)
    for (const { nodeId, name, paramFetch } of nodes.list) {
      // A node never asked counts as asked at 0. After an attempt at 10,000 the next may go out at
      // 14,001, not at 14,000. The attempt is noted before the question leaves, so a lost one is
      // repeated only after the same wait.
      if (name || nowMs - (paramFetch.lastAttemptAtMs ?? 0) <= CAN_NODE_INFO_RETRY_MS) continue
      nodes.change(nodeId, { paramFetch: { ...paramFetch, lastAttemptAtMs: nowMs } })
      void this.requestGetNodeInfo(nodeId)
    }
    this.walk.checkStalls(nowMs)
  }

  requestGetNodeInfo(nodeId: number): Promise<void> {
    const call = { serviceTypeId: DRONECAN_SERVICE.GET_NODE_INFO, payload: new Uint8Array() }
    return this.context.channel.sendServiceCall(nodeId, call)
  }

  /**
   * Completes when the request has had its turn in the channel, not when the node agrees. The
   * node's answer arrives later as a service transfer and gets its own status entry.
   */
  restartNode(nodeId: number): Promise<void> {
    const { appendStatusEntry, emit, channel } = this.context
    appendStatusEntry("info", `CAN: restarting node ${nodeId} (uavcan.protocol.RestartNode).`)
    emit()
    const call = { serviceTypeId: DRONECAN_SERVICE.RESTART_NODE, payload: encodeRestartNodeRequest() }
    return channel.sendServiceCall(nodeId, call)
  }

  startFirmwareUpdate(nodeId: number, fileName: string, image: Uint8Array): Promise<void> {
    // Replaces an earlier update, which from then on gets neither ticks nor answers, since both
    // reach it through this field.
    this.firmwareUpdate = new NodeFirmwareUpdate(this.context, nodeId, fileName, image)
    return this.firmwareUpdate.begin()
  }

  /** One that has ended is forgotten. */
  cancelFirmwareUpdate(): void {
    // The first call ends a running update but keeps it, with its error, for display. A second
    // call finds it ended and removes it.
    if (isUpdateRunning(this.firmwareUpdate?.snapshot)) this.firmwareUpdate?.cancel()
    else this.firmwareUpdate = undefined
    this.context.emit()
  }

  close(): void {
    // The channel stops sending what is still queued, and the watchdogs of the writes are cleared
    // so that none fires for a bus that is gone.
    this.context.channel.close()
    this.writes.clearAllSaveAckWatchdogs()
  }

  /**
   * Answers from other nodes must not steer the update, so it is found only by its own node. One
   * that has completed is still found, and can answer a repeated read.
   */
  #updateOf(nodeId: number): NodeFirmwareUpdate | undefined {
    return this.firmwareUpdate?.snapshot.nodeId === nodeId ? this.firmwareUpdate : undefined
  }

  #handleService(transfer: CompleteDroneCanTransfer, nowMs: number): void {
    const { sourceNodeId: nodeId, typeId, transferId, payload } = transfer
    const update = this.#updateOf(nodeId)
    if (typeId === DRONECAN_SERVICE.GET_NODE_INFO) this.#handleGetNodeInfoResponse(transfer, nowMs)
    if (typeId === DRONECAN_SERVICE.PARAM_GETSET) this.#handleGetSetResponse(transfer, nowMs)
    if (typeId === DRONECAN_SERVICE.EXECUTE_OPCODE) this.writes.handleExecuteOpcodeResponse(nodeId, payload)
    if (typeId === DRONECAN_SERVICE.RESTART_NODE) this.#handleRestartNodeResponse(transfer)
    if (typeId === DRONECAN_SERVICE.BEGIN_FIRMWARE_UPDATE) update?.handleBeginFirmwareUpdateResponse(payload)
    // The one request among these: the node asks us. Its transfer id is handed on because our
    // answer has to carry the same one.
    if (typeId === DRONECAN_SERVICE.FILE_READ) update?.handleFileReadRequest(transferId, payload)
  }

  #handleNodeStatus({ sourceNodeId: nodeId, payload }: CompleteDroneCanTransfer, nowMs: number): void {
    const status = decodeNodeStatus(payload)
    if (!status) return
    // Read before the upsert, which brings in the new mode and uptime that these are compared
    // with.
    const before = this.context.nodes.get(nodeId)
    const node = this.context.nodes.upsertNode(nodeId, nowMs, {
      health: canHealthName(status.health),
      mode: canModeName(status.mode),
      subMode: status.subMode,
      uptimeSec: status.uptimeSec,
      vendorStatusCode: status.vendorSpecificStatusCode,
    })
    this.#updateOf(nodeId)?.hearMode(node.mode)
    // A quick restart shows in nothing but its time.
    const hasRestarted = (before?.uptimeSec ?? 0) > status.uptimeSec
    const hasChanged = hasRestarted || (before?.mode !== undefined && before.mode !== node.mode)
    if (hasChanged) this.#changed.add(nodeId)
    // A changed node keeps its old name, so the name alone wouldn't show that its facts are out of
    // date. It is asked with each status until its answer takes it out of the set.
    if (!node.name || this.#changed.has(nodeId)) void this.requestGetNodeInfo(nodeId)
    // Parameters are read once for a new node, and again when a changed one is back in operation.
    // Merely entering another mode, such as maintenance, doesn't begin a new walk.
    if (node.paramFetch.status === "idle" || (hasChanged && node.mode === "operational"))
      this.walk.begin(nodeId)
    this.context.emit()
  }

  #handleGetNodeInfoResponse({ sourceNodeId, payload }: CompleteDroneCanTransfer, nowMs: number): void {
    const info = decodeGetNodeInfoResponse(payload)
    if (!info) return
    this.#changed.delete(sourceNodeId)
    const { name, hardwareVersion: hardware, softwareVersion } = info
    const { major, minor, vcsCommit, imageCrc } = softwareVersion
    // An empty name is left out and the known one stays. The checksum is kept as hex text without
    // leading zeros: 255 becomes "ff".
    this.context.nodes.upsertNode(sourceNodeId, nowMs, {
      ...(name !== "" && { name }),
      hwVersion: { major: hardware.major, minor: hardware.minor },
      swVersion: { major, minor, vcsCommit, imageCrc: imageCrc.toString(16) },
      hwUniqueId: toHex(hardware.uniqueId),
    })
    this.context.emit()
  }

  #handleGetSetResponse(
    { sourceNodeId, transferId, payload }: CompleteDroneCanTransfer,
    nowMs: number,
  ): void {
    const answer = decodeGetSetResponse(payload)
    if (!answer) return
    // The walk and the writes both hear each answer, because reading and setting a parameter share
    // one service. The upsert without news supplies the node's record, which the walk needs.
    this.walk.hear(this.context.nodes.upsertNode(sourceNodeId, nowMs), answer, transferId)
    this.writes.hear(sourceNodeId, answer)
    this.context.emit()
  }

  #handleRestartNodeResponse({ sourceNodeId: nodeId, payload }: CompleteDroneCanTransfer): void {
    const { appendStatusEntry, emit } = this.context
    const answer = decodeRestartNodeResponse(payload)
    if (!answer) return
    if (answer.ok) appendStatusEntry("info", `CAN: node ${nodeId} accepted restart and is rebooting.`)
    else appendStatusEntry("warning", `CAN: node ${nodeId} refused the restart request.`)
    emit()
  }

  #handleEscStatus({ sourceNodeId: nodeId, payload }: CompleteDroneCanTransfer, nowMs: number): void {
    const report = decodeEscStatus(payload)
    if (!report) return
    const { voltage, current, temperature, ...counts } = report
    // Keyed by ESC index, not by node, so one node can report several. The record is replaced
    // whole: a value that comes as NaN is left out, and an older reading doesn't linger in its
    // place. A temperature of 300 K gives 26.85 °C.
    this.escTelemetry.set(report.escIndex, {
      ...counts,
      nodeId,
      ...(!Number.isNaN(voltage) && { voltage }),
      ...(!Number.isNaN(current) && { current }),
      ...(!Number.isNaN(temperature) && {
        temperatureK: temperature,
        temperatureC: temperature - ZERO_CELSIUS_K,
      }),
      lastSeenAtMs: nowMs,
    })
    // After an emit at 1000, a report at 1150 is stored silently, and one at 1200 emits again and
    // shows both.
    if (nowMs - this.#lastEscEmitAtMs < CAN_ESC_EMIT_INTERVAL_MS) return
    this.#lastEscEmitAtMs = nowMs
    this.context.emit()
  }
}

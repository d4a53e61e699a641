// A DroneCAN bus with three devices, reached like a real one: the other side asks the vehicle to forward the
// bus, and then exchanges CAN frames with the devices inside MAVLink messages.
import type { CompleteDroneCanTransfer, DroneCanFrame } from "../../contracts/droneCan"
import type { MavlinkMessage, MessageOf } from "../../contracts/messages"
import type { Scheduler } from "../../contracts/Scheduler"
import {
  decodeFileReadResponse,
  ESC_STATUS_SIGNATURE,
  ESC_STATUS_TYPE_ID,
  encodeEscStatus,
  encodeNodeStatus,
  NODE_STATUS_SIGNATURE,
  NODE_STATUS_TYPE_ID,
  SERVICE_SIGNATURES,
} from "../../protocol/droneCan/payloads"
import {
  buildMessageTransferFrames,
  buildServiceTransferFrames,
  CAN_EXTENDED_ID_FLAG,
  canIdDestinationNode,
  canIdServiceTypeId,
  decodeTailByte,
  GCS_CAN_NODE_ID,
  isRequestFrame,
  isServiceFrame,
  TransferReassembler,
} from "../../protocol/droneCan/transfers"
import { MAV_CMD } from "../../protocol/enumerations"
import { ESC_REPORTER_NODE_ID, NODE_MODE, SIMULATED_CAN_NODES, type SimulatedCanNode } from "./canNodes"
import { FirmwareUpdate } from "./FirmwareUpdate"
import { answerService, statusOf } from "./nodeServices"

/**
 * The bus is counted from 0 here, as in CAN frames, while the command counts from 1. All devices
 * take their uptime from sinceMs.
 */
type Forwarding = { readonly bus: number; readonly sinceMs: number }

/**
 * Holds what belongs to one connection: half-received transfers, the counters of the broadcasts,
 * the forwarding and a running update. Messages come in through handleOutbound, which changes the
 * forwarding or passes a frame to its device; broadcasts has to be called from outside at its own
 * pace. What the devices remember is kept in the shared node records instead.
 */
export class SimulatedCanBus {
  readonly #scheduler: Scheduler
  /**
   * The type id is enough to find a signature, because only service frames are ever pushed. The
   * signature is part of the checksum of a transfer with several frames.
   */
  readonly #transfers = new TransferReassembler({
    getDataTypeSignature: ({ typeId }) => SERVICE_SIGNATURES.get(typeId),
  })
  /** The next one for each kind of broadcast. */
  readonly #transferIds = new Map<string, number>()
  /** Missing while nothing is forwarded. */
  #forwarding: Forwarding | undefined
  /**
   * There is one for the whole bus. A new update request replaces it, even when it goes to another
   * device, and file pieces for the earlier device are then ignored.
   */
  #update: FirmwareUpdate | undefined

  constructor(scheduler: Scheduler) {
    this.#scheduler = scheduler
  }

  /** What the devices say when this message reaches the vehicle. */
  handleOutbound(message: MavlinkMessage): MavlinkMessage[] {
    if (message.type === "COMMAND_LONG" && message.command === MAV_CMD.CAN_FORWARD)
      return this.#forward(message.params[0] ?? 0)
    // Frames are dropped while nothing is forwarded, so a device can't be reached before the
    // command was sent.
    return message.type === "CAN_FRAME" && this.#forwarding ? this.#wrap(this.#receive(message)) : []
  }

  /** What the devices say by themselves, once a second. */
  broadcasts(): MavlinkMessage[] {
    if (!this.#forwarding) return []
    return this.#wrap([
      ...SIMULATED_CAN_NODES.flatMap(node => this.#nodeStatus(node)),
      ...[0, 1, 2, 3].flatMap(escIndex => this.#escStatus(escIndex)),
    ])
  }

  /** Buses are counted from 1; 0 ends the forwarding. */
  #forward(which: number): MavlinkMessage[] {
    // 1 becomes bus 0 and 2 becomes bus 1. A 0 would also end up as bus 0, which is why the next
    // lines test the parameter itself.
    const bus = Math.max(0, Math.round(which) - 1)
    // Asking again for the same bus keeps everything: an update goes on, and neither uptime nor
    // transfer ids start over. Only a change of bus, or a stop, clears the state below.
    if (which !== 0 && this.#forwarding?.bus === bus) return this.broadcasts()
    this.#transfers.reset()
    this.#transferIds.clear()
    this.#update = undefined
    this.#forwarding = which === 0 ? undefined : { bus, sinceMs: this.#scheduler.nowMs() }
    // The forwarding must be set before this call, which gives nothing while it is missing. After
    // a stop the result is therefore empty.
    return this.broadcasts()
  }

  #receive({ id, len, data }: MessageOf<"CAN_FRAME">): DroneCanFrame[] {
    // Bytes after len are padding. Left in, they would be taken for payload, and the tail byte
    // would be read from the wrong place.
    const bytes = data.subarray(0, len)
    const tail = bytes.at(-1)
    // A frame without bytes has no tail. The comparison is with undefined because 0 is a possible
    // tail byte.
    if (tail === undefined || !isServiceFrame(id)) return []
    const node = SIMULATED_CAN_NODES.find(({ nodeId }) => nodeId === canIdDestinationNode(id))
    if (!node) return []
    const transfer = this.#transfers.push(
      {
        sourceNodeId: GCS_CAN_NODE_ID,
        isService: true,
        typeId: canIdServiceTypeId(id),
        isRequest: isRequestFrame(id),
        transferId: decodeTailByte(tail).transferId,
      },
      bytes,
    )
    // A transfer of several frames gives nothing until its last frame is in.
    if (!transfer) return []
    return transfer.isRequest ? this.#answer(node, transfer) : this.#continueUpdate(node, transfer)
  }

  #answer(node: SimulatedCanNode, request: CompleteDroneCanTransfer): DroneCanFrame[] {
    const payload = answerService(node, request, this.#uptimeSec())
    if (!payload) return []
    // The answer carries the transfer id of the request, by which the asker matches the two.
    const answer = buildServiceTransferFrames(
      {
        serviceTypeId: request.typeId,
        signature: SERVICE_SIGNATURES.get(request.typeId) ?? 0n,
        destinationNodeId: GCS_CAN_NODE_ID,
        sourceNodeId: node.nodeId,
        transferId: request.transferId,
        isRequest: false,
      },
      payload,
    )
    // The request is acknowledged first, and the first file request follows in the same batch. A
    // service without an answer never gets here.
    const update = FirmwareUpdate.begunBy(request, node)
    if (!update) return answer
    this.#update = update
    return [...answer, ...update.askForMore()]
  }

  #continueUpdate(node: SimulatedCanNode, response: CompleteDroneCanTransfer): DroneCanFrame[] {
    const update = this.#update
    if (!update?.isFedBy(response, node)) return []
    const more = update.receive(decodeFileReadResponse(response.payload))
    // An empty result means that the update is over, after a short piece or an error, so later
    // pieces find nothing to feed.
    if (more.length === 0) this.#update = undefined
    return more
  }

  #nodeStatus(node: SimulatedCanNode): DroneCanFrame[] {
    const transfer = {
      messageTypeId: NODE_STATUS_TYPE_ID,
      signature: NODE_STATUS_SIGNATURE,
      sourceNodeId: node.nodeId,
      transferId: this.#nextTransferId(`node ${node.nodeId}`),
    }
    // The status is encoded before the mode is changed. Swapped, the initialization mode that a
    // finished update sets would never be broadcast.
    const status = encodeNodeStatus(statusOf(node, this.#uptimeSec()))
    // One that has just started says so once.
    node.mode = NODE_MODE.operational
    return buildMessageTransferFrames(transfer, status)
  }

  /**
   * Values differ a little by index, so that the motors can be told apart: ESC 2 has about 16.1 V
   * and 8.3 A. The speed climbs by 20 a second and falls back every seven seconds.
   */
  #escStatus(escIndex: number): DroneCanFrame[] {
    const transfer = {
      messageTypeId: ESC_STATUS_TYPE_ID,
      signature: ESC_STATUS_SIGNATURE,
      sourceNodeId: ESC_REPORTER_NODE_ID,
      transferId: this.#nextTransferId(`esc ${escIndex}`),
    }
    const status = {
      errorCount: 0,
      voltage: 16.2 - 0.05 * escIndex,
      current: 7.5 + 0.4 * escIndex,
      temperature: 305 + escIndex,
      rpm: 4800 + 150 * escIndex + 20 * (this.#uptimeSec() % 7),
      powerRatingPct: 40 + 3 * escIndex,
      escIndex,
    }
    return buildMessageTransferFrames(transfer, encodeEscStatus(status))
  }

  /**
   * Transfer ids have five bits, so 31 is followed by 0. Each stream counts for itself; with a
   * shared counter a receiver would see gaps in each of them.
   */
  #nextTransferId(stream: string): number {
    const transferId = this.#transferIds.get(stream) ?? 0
    this.#transferIds.set(stream, (transferId + 1) % 32)
    return transferId
  }

  /**
   * Whole seconds, but at least 1: 2999 ms give 2, and 400 ms give 1. Without forwarding the
   * difference is 0, which also gives 1.
   */
  #uptimeSec(): number {
    const nowMs = this.#scheduler.nowMs()
    return Math.max(1, Math.floor((nowMs - (this.#forwarding?.sinceMs ?? nowMs)) / 1000))
  }

  #wrap(frames: readonly DroneCanFrame[]): MavlinkMessage[] {
    const bus = this.#forwarding?.bus ?? 0
    return frames.map(({ canId, data }) => {
      const len = Math.min(8, data.length)
      // The message always carries 8 bytes, and len says how many of them count.
      const padded = new Uint8Array(8)
      padded.set(data.subarray(0, len))
      const id = (canId | CAN_EXTENDED_ID_FLAG) >>> 0
      return { type: "CAN_FRAME", targetSystem: 0, targetComponent: 0, bus, len, id, data: padded }
    })
  }
}

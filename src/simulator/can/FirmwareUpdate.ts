// A device that is being updated: it fetches the new firmware piece by piece from the other side. What is in
// the pieces doesn't matter to it, only that they come to an end.
import type { CompleteDroneCanTransfer, DroneCanFrame, FileReadResponse } from "../../contracts/droneCan"
import {
  DRONECAN_SERVICE,
  decodeBeginFirmwareUpdateRequest,
  encodeFileReadRequest,
  FILE_READ_SIGNATURE,
} from "../../protocol/droneCan/payloads"
import { buildServiceTransferFrames, GCS_CAN_NODE_ID } from "../../protocol/droneCan/transfers"
import { NODE_MODE, type SimulatedCanNode } from "./canNodes"

/** A shorter piece is the last one. */
const FULL_PIECE_BYTES = 256

export class FirmwareUpdate {
  readonly #node: SimulatedCanNode
  readonly #path: string
  #receivedBytes = 0
  #transferId = 0

  constructor(node: SimulatedCanNode, path: string) {
    this.#node = node
    this.#path = path
  }

  /** Nothing when the request asks for something else. */
  static begunBy(request: CompleteDroneCanTransfer, node: SimulatedCanNode): FirmwareUpdate | undefined {
    if (request.typeId !== DRONECAN_SERVICE.BEGIN_FIRMWARE_UPDATE) return undefined
    const path = decodeBeginFirmwareUpdateRequest(request.payload)?.imageFileRemotePath
    return new FirmwareUpdate(node, path || "fw.bin")
  }

  isFedBy(response: CompleteDroneCanTransfer, node: SimulatedCanNode): boolean {
    return response.typeId === DRONECAN_SERVICE.FILE_READ && node === this.#node
  }

  askForMore(): DroneCanFrame[] {
    this.#transferId = (this.#transferId + 1) % 32
    return buildServiceTransferFrames(
      {
        serviceTypeId: DRONECAN_SERVICE.FILE_READ,
        signature: FILE_READ_SIGNATURE,
        destinationNodeId: GCS_CAN_NODE_ID,
        sourceNodeId: this.#node.nodeId,
        transferId: this.#transferId,
      },
      encodeFileReadRequest({ offset: this.#receivedBytes, path: this.#path }),
    )
  }

  /** Asks for the next piece. Nothing when the update is over, well or not. */
  receive(piece: FileReadResponse | undefined): DroneCanFrame[] {
    if (piece?.error !== 0) return []
    this.#receivedBytes += piece.data.length
    if (piece.data.length >= FULL_PIECE_BYTES) return this.askForMore()
    this.#node.swMinor++
    this.#node.mode = NODE_MODE.initialization
    return []
  }
}

// Our place on one forwarded bus: transfers go out as CAN_FRAME messages, and those that concern us are put
// together from the messages that come in.
import type { CompleteDroneCanTransfer, DroneCanFrame, DroneCanTransfer } from "../../contracts/droneCan"
import type { MessageOf } from "../../contracts/messages"
import type { CanBusServiceHost } from "../../contracts/services"
import {
  DRONECAN_SERVICE,
  ESC_STATUS_SIGNATURE,
  ESC_STATUS_TYPE_ID,
  NODE_STATUS_SIGNATURE,
  NODE_STATUS_TYPE_ID,
  SERVICE_SIGNATURES,
} from "../../protocol/droneCan/payloads"
import {
  buildServiceTransferFrames,
  CAN_EXTENDED_ID_FLAG,
  canIdDestinationNode,
  canIdMessageTypeId,
  canIdServiceTypeId,
  canIdSourceNode,
  decodeTailByte,
  GCS_CAN_NODE_ID,
  isRequestFrame,
  isServiceFrame,
  TransferReassembler,
} from "../../protocol/droneCan/transfers"

export type ServiceCall = {
  readonly serviceTypeId: (typeof DRONECAN_SERVICE)[keyof typeof DRONECAN_SERVICE]
  readonly payload: Uint8Array
}

export type CallOptions = { readonly isRequest?: boolean; readonly transferId?: number }

const MESSAGE_SIGNATURES: ReadonlyMap<number, bigint> = new Map([
  [NODE_STATUS_TYPE_ID, NODE_STATUS_SIGNATURE],
  [ESC_STATUS_TYPE_ID, ESC_STATUS_SIGNATURE],
])

/** All that is read of a bus. */
export const READ_TYPE_IDS: readonly number[] = [...MESSAGE_SIGNATURES.keys(), ...SERVICE_SIGNATURES.keys()]

const signatureOf = ({ isService, typeId }: Pick<DroneCanTransfer, "isService" | "typeId">) =>
  (isService ? SERVICE_SIGNATURES : MESSAGE_SIGNATURES).get(typeId)

export class CanChannel {
  /** 1 or 2. */
  readonly bus: number
  readonly nextTransferId: () => number
  readonly #host: CanBusServiceHost
  readonly #reassembler = new TransferReassembler({ getDataTypeSignature: signatureOf })
  #queue: Promise<void> = Promise.resolve()
  #isOpen = true

  constructor(host: CanBusServiceHost, bus: number, nextTransferId: () => number) {
    this.#host = host
    this.bus = bus
    this.nextTransferId = nextTransferId
  }

  /**
   * Transfers wait for each other, because a node drops an unfinished one when the next of its kind begins.
   * Never fails: whoever needs an answer asks again.
   */
  async sendServiceCall(nodeId: number, call: ServiceCall, options: CallOptions = {}): Promise<void> {
    const { serviceTypeId, payload } = call
    const { isRequest = true, transferId = this.nextTransferId() } = options
    const signature = SERVICE_SIGNATURES.get(serviceTypeId) ?? 0n
    const route = { destinationNodeId: nodeId, sourceNodeId: GCS_CAN_NODE_ID }
    const frames = buildServiceTransferFrames(
      { serviceTypeId, signature, transferId, isRequest, ...route },
      payload,
    )
    const messages = frames.map(frame => this.#toMessage(frame))
    this.#queue = this.#queue.then(async () => {
      if (this.#isOpen) await this.#host.session.sendTogether(messages).catch(() => {})
    })
    await this.#queue
  }

  /** Gives the transfer that this frame completes, or tells of one that ends here with frames missing. */
  receive(
    { id, len, data }: MessageOf<"CAN_FRAME">,
    onBroken: (transfer: DroneCanTransfer) => void,
  ): CompleteDroneCanTransfer | undefined {
    const bytes = data.subarray(0, len)
    const tail = bytes.at(-1)
    const sourceNodeId = canIdSourceNode(id)
    const isService = isServiceFrame(id)
    const typeId = isService ? canIdServiceTypeId(id) : canIdMessageTypeId(id)
    if (tail === undefined || signatureOf({ isService, typeId }) === undefined) return undefined
    // A node that still asks for its id. It has no type of message there, but some random bits.
    if (sourceNodeId === 0) return undefined
    if (isService && !concernsUs(id)) return undefined
    const { transferId, eot } = decodeTailByte(tail)
    const isRequest = isService && isRequestFrame(id)
    const transfer = { sourceNodeId, isService, typeId, isRequest, transferId }
    const whole = this.#reassembler.push(transfer, bytes)
    if (eot && !whole) onBroken(transfer)
    return whole
  }

  /** What still waits is not sent. */
  close(): void {
    this.#isOpen = false
  }

  #toMessage({ canId, data: bytes }: DroneCanFrame): MessageOf<"CAN_FRAME"> {
    const data = new Uint8Array(8)
    data.set(bytes)
    return {
      type: "CAN_FRAME",
      targetSystem: this.#host.getTargetSystem(),
      targetComponent: this.#host.getTargetComponent(),
      bus: this.bus - 1,
      len: bytes.length,
      id: (canId | CAN_EXTENDED_ID_FLAG) >>> 0,
      data,
    }
  }
}

/** The autopilot asks its nodes too. Of what they answer it, only their own description is as good for us. */
function concernsUs(canId: number): boolean {
  const isForUs = canIdDestinationNode(canId) === GCS_CAN_NODE_ID
  const service = canIdServiceTypeId(canId)
  if (service === DRONECAN_SERVICE.FILE_READ) return isForUs && isRequestFrame(canId)
  return !isRequestFrame(canId) && (isForUs || service === DRONECAN_SERVICE.GET_NODE_INFO)
}

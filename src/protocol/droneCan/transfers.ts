// DroneCAN sends more than a CAN frame can hold: a transfer is cut into frames of 7 bytes, each with a tail
// byte that tells its place. Here transfers become frames and frames become transfers; what they carry stands
// in payloads.ts.
import type {
  CompleteDroneCanTransfer,
  DroneCanFrame,
  DroneCanTransfer,
  MessageTransferDescription,
  ServiceTransferDescription,
} from "../../contracts/droneCan"

export const DRONECAN_MAX_TRANSFER_BYTES = 1024
/** Marks a 29-bit id in a CAN_FRAME message. */
export const CAN_EXTENDED_ID_FLAG = 0x80000000
/** Our own node on a vehicle's bus. */
export const GCS_CAN_NODE_ID = 127

const DEFAULT_PRIORITY = 16
const BYTES_PER_FRAME = 7

export function messageCanId(priority: number, messageTypeId: number, sourceNodeId: number): number {
  return ((priority & 31) << 24) | ((messageTypeId & 0xffff) << 8) | (sourceNodeId & 127)
}

export function serviceCanId(
  priority: number,
  serviceTypeId: number,
  isRequest: boolean,
  destinationNodeId: number,
  sourceNodeId: number,
): number {
  const route = (Number(isRequest) << 15) | ((destinationNodeId & 127) << 8) | 0x80 | (sourceNodeId & 127)
  return ((priority & 31) << 24) | ((serviceTypeId & 0xff) << 16) | route
}

export const canIdSourceNode = (canId: number) => canId & 127
export const isServiceFrame = (canId: number) => (canId & 0x80) !== 0
export const canIdMessageTypeId = (canId: number) => (canId >> 8) & 0xffff
export const canIdServiceTypeId = (canId: number) => (canId >> 16) & 0xff
export const canIdDestinationNode = (canId: number) => (canId >> 8) & 127
export const isRequestFrame = (canId: number) => (canId & 0x8000) !== 0

export type TailByte = {
  /** Start of the transfer. */
  readonly sot: boolean
  /** End of the transfer. */
  readonly eot: boolean
  /** Changes with each frame, so that a repeated frame shows. */
  readonly toggle: boolean
  readonly transferId: number
}

export function decodeTailByte(byte: number): TailByte {
  return {
    sot: (byte & 0x80) !== 0,
    eot: (byte & 0x40) !== 0,
    toggle: (byte & 0x20) !== 0,
    transferId: byte & 31,
  }
}

export function encodeTailByte({ sot, eot, toggle, transferId }: TailByte): number {
  return (Number(sot) << 7) | (Number(eot) << 6) | (Number(toggle) << 5) | (transferId & 31)
}

export function crc16CcittFalse(bytes: Uint8Array, start = 0xffff): number {
  let crc = start
  for (const byte of bytes) {
    crc ^= byte << 8
    for (let bit = 0; bit < 8; bit++) crc = (crc & 0x8000 ? (crc << 1) ^ 0x1021 : crc << 1) & 0xffff
  }
  return crc
}

/** Also covers the signature of the data type, so that two versions of a type don't understand each other. */
export function transferCrc(signature: bigint, payload: Uint8Array): number {
  const seed = new DataView(new ArrayBuffer(8))
  seed.setBigUint64(0, signature, true)
  return crc16CcittFalse(payload, crc16CcittFalse(new Uint8Array(seed.buffer)))
}

export function buildServiceTransferFrames(
  transfer: ServiceTransferDescription,
  payload: Uint8Array,
): DroneCanFrame[] {
  const { priority = DEFAULT_PRIORITY, isRequest = true } = transfer
  const { serviceTypeId, destinationNodeId, sourceNodeId } = transfer
  const canId = serviceCanId(priority, serviceTypeId, isRequest, destinationNodeId, sourceNodeId)
  return cutIntoFrames(canId, transfer, payload)
}

export function buildMessageTransferFrames(
  transfer: MessageTransferDescription,
  payload: Uint8Array,
): DroneCanFrame[] {
  const { priority = DEFAULT_PRIORITY, messageTypeId, sourceNodeId } = transfer
  return cutIntoFrames(messageCanId(priority, messageTypeId, sourceNodeId), transfer, payload)
}

function cutIntoFrames(
  canId: number,
  { signature, transferId }: { readonly signature: bigint; readonly transferId: number },
  payload: Uint8Array,
): DroneCanFrame[] {
  let content = payload
  if (payload.length > BYTES_PER_FRAME) {
    const crc = transferCrc(signature, payload)
    content = Uint8Array.of(crc & 0xff, crc >> 8, ...payload)
  }
  const frames: DroneCanFrame[] = []
  do {
    const start = frames.length * BYTES_PER_FRAME
    const end = start + BYTES_PER_FRAME
    const place = {
      sot: start === 0,
      eot: end >= content.length,
      toggle: frames.length % 2 === 1,
      transferId,
    }
    frames.push({ canId, data: Uint8Array.of(...content.subarray(start, end), encodeTailByte(place)) })
  } while (frames.length * BYTES_PER_FRAME < content.length)
  return frames
}

type Pending = { bytes: number[]; expectedToggle: boolean }

export type TransferReassemblerOptions = {
  /** Nothing for a data type that we don't know: its checksum is not tested. */
  readonly getDataTypeSignature: (transfer: DroneCanTransfer) => bigint | undefined
  readonly onCrcError?: (transfer: DroneCanTransfer) => void
}

/** Puts transfers together again. Those of several nodes, types and transfer ids may come interleaved. */
export class TransferReassembler {
  readonly #options: TransferReassemblerOptions
  readonly #pending = new Map<string, Pending>()

  constructor(options: TransferReassemblerOptions) {
    this.#options = options
  }

  keyFor({ sourceNodeId, isService, typeId, isRequest, transferId }: DroneCanTransfer): string {
    return `${sourceNodeId}|${isService ? "s" : "m"}|${typeId}|${isRequest ? "q" : "r"}|${transferId}`
  }

  /** Takes the data of one frame, with its tail byte. Gives the transfer that it completes. */
  push(transfer: DroneCanTransfer, data: Uint8Array): CompleteDroneCanTransfer | undefined {
    if (data.length === 0) return undefined
    const tail = decodeTailByte(data[data.length - 1] ?? 0)
    const bytes = data.slice(0, -1)
    if (tail.sot && tail.eot) return { ...transfer, payload: bytes }
    const key = this.keyFor(transfer)
    if (tail.sot) {
      this.#pending.set(key, { bytes: [...bytes], expectedToggle: true })
      return undefined
    }
    const pending = this.#pending.get(key)
    if (!pending) return undefined
    if (tail.toggle !== pending.expectedToggle) {
      this.#pending.delete(key)
      return undefined
    }
    pending.expectedToggle = !pending.expectedToggle
    pending.bytes.push(...bytes)
    const tooLong = pending.bytes.length > DRONECAN_MAX_TRANSFER_BYTES
    if (!tail.eot && !tooLong) return undefined
    this.#pending.delete(key)
    const payload = tooLong ? undefined : this.#checked(transfer, pending.bytes)
    if (payload) return { ...transfer, payload }
    this.#options.onCrcError?.(transfer)
    return undefined
  }

  reset(): void {
    this.#pending.clear()
  }

  /** The bytes without the checksum in front, if it fits. */
  #checked(transfer: DroneCanTransfer, bytes: readonly number[]): Uint8Array | undefined {
    const [low, high, ...rest] = bytes
    if (low === undefined || high === undefined) return undefined
    const payload = Uint8Array.from(rest)
    const signature = this.#options.getDataTypeSignature(transfer)
    const fits = signature === undefined || transferCrc(signature, payload) === (low | (high << 8))
    return fits ? payload : undefined
  }
}

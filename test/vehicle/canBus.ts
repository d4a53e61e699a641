// The first CAN bus of the scripted vehicle, with the autopilot and a GPS node that are as strict as the recorded ones.
//
//   const { gps } = serveCanBus(vehicle)
//   gps.parameters.get("GPS_MIN_ELEV")       // what it holds now
//   gps.requests                             // what it was asked, oldest first: "read 3", "write GPS_MIN_ELEV", "save"
//   gps.silent = true
//   gps.losesAnswer = request => request === "save"
//   gps.bootloader.flashed                   // the image, once all of it has arrived and was found to be whole
//
// The vehicle has no second bus, and ends a forwarding that is not asked for again.
import { joinBytes } from "../../src/basics/bytes"
import type { CompleteDroneCanTransfer, DroneCanFrame, DroneCanValue } from "../../src/contracts/droneCan"
import { decodeGetSetRequest, encodeGetSetResponse } from "../../src/protocol/droneCan/parameters"
import * as payloads from "../../src/protocol/droneCan/payloads"
import * as transfers from "../../src/protocol/droneCan/transfers"
import {
  canEmptyValue,
  canInt64Value,
  canReal32Value,
  simulatedUniqueId,
} from "../../src/protocol/droneCan/values"
import recordedNodes from "../recordings/canNodes.json"
import type { ScriptedVehicle } from "./ScriptedVehicle"

const SERVICE = payloads.DRONECAN_SERVICE
const FORWARDING_LASTS_MS = 5000
const PIECE_BYTES = 256
const OPEN_READS = 4

type Say = (frames: readonly DroneCanFrame[]) => void
type RecordedNode = (typeof recordedNodes)[number]

export type ScriptedCanBus = {
  readonly gps: StrictNode
  readonly isForwarding: () => boolean
  /** The types to which the vehicle limits its forwarding. It keeps them when that ends. */
  readonly filter: () => readonly number[]
  /** Puts any frames on the bus. */
  readonly say: Say
}

export function serveCanBus(vehicle: ScriptedVehicle): ScriptedCanBus {
  let forwardsUntilMs = 0
  const isForwarding = () => vehicle.clock.nowMs() < forwardsUntilMs
  let filter: readonly number[] = []
  const isWanted = (canId: number) =>
    filter.length === 0 ||
    filter.includes(
      transfers.isServiceFrame(canId)
        ? transfers.canIdServiceTypeId(canId)
        : transfers.canIdMessageTypeId(canId),
    )
  const say: Say = frames => {
    for (const { canId, data } of isForwarding() ? frames.filter(frame => isWanted(frame.canId)) : [])
      vehicle.say("CAN_FRAME", { id: (canId | transfers.CAN_EXTENDED_ID_FLAG) >>> 0, len: data.length, data })
  }
  const nodes = recordedNodes.map(recorded => new StrictNode(vehicle, recorded, say))
  vehicle.onCommand(32000, ([bus]) => {
    if (bus !== 0 && bus !== 1) return 4
    forwardsUntilMs = bus * (vehicle.clock.nowMs() + FORWARDING_LASTS_MS)
    return 0
  })
  vehicle.onReboot(() => {
    forwardsUntilMs = 0
  })
  vehicle.on("CAN_FILTER_MODIFY", ({ bus, ids, num_ids }) => {
    if (bus === 1) filter = (ids as readonly number[]).slice(0, Number(num_ids))
  })
  vehicle.on("CAN_FRAME", ({ id, bus, len, data }) => {
    const canId = Number(id)
    const node = nodes.find(({ nodeId }) => nodeId === transfers.canIdDestinationNode(canId))
    if (bus === 0 && canId >= transfers.CAN_EXTENDED_ID_FLAG)
      node?.hear(canId, (data as Uint8Array).subarray(0, Number(len)))
  })
  return { gps: nodes[1] as StrictNode, isForwarding, filter: () => filter, say }
}

export class StrictNode {
  readonly nodeId: number
  readonly parameters: Map<string, DroneCanValue>
  readonly requests: string[] = []
  readonly bootloader: Bootloader
  silent = false
  /** The vehicle's time at which it has started: a restart that is over before its next word shows in nothing else. */
  startedAtMs = 0
  refusesSave = false
  losesAnswer: (request: string) => boolean = () => false
  readonly #name: string
  readonly #vehicle: ScriptedVehicle
  readonly #say: Say
  /** One unfinished transfer of each kind: the next that begins takes its place. */
  readonly #inboxes = new Map<number, transfers.TransferReassembler>()

  constructor(vehicle: ScriptedVehicle, { nodeId, name, parameters }: RecordedNode, say: Say) {
    this.nodeId = nodeId
    this.#name = name
    this.#vehicle = vehicle
    this.#say = frames => this.silent || say(frames)
    this.parameters = new Map(
      parameters.map(([id, type, value]) => [
        String(id),
        type === "int64" ? canInt64Value(BigInt(value ?? 0)) : canReal32Value(Math.fround(Number(value))),
      ]),
    )
    this.bootloader = new Bootloader(vehicle, (offset, transferId) =>
      this.#send(
        SERVICE.FILE_READ,
        true,
        transferId,
        payloads.encodeFileReadRequest({ offset, path: "fw.bin" }),
      ),
    )
    const status = {
      messageTypeId: payloads.NODE_STATUS_TYPE_ID,
      signature: 0n,
      sourceNodeId: nodeId,
      transferId: 0,
    }
    vehicle.every(
      () => this.#say(transfers.buildMessageTransferFrames(status, payloads.encodeNodeStatus(this.#status))),
      1000,
    )
  }

  hear(canId: number, bytes: Uint8Array): void {
    if (this.silent) return
    const typeId = transfers.canIdServiceTypeId(canId)
    const { sot, transferId } = transfers.decodeTailByte(bytes.at(-1) ?? 0)
    const getDataTypeSignature = () => payloads.SERVICE_SIGNATURES.get(typeId)
    if (sot) this.#inboxes.set(typeId, new transfers.TransferReassembler({ getDataTypeSignature }))
    const header = { sourceNodeId: transfers.canIdSourceNode(canId), isService: true, typeId, transferId }
    const transfer = this.#inboxes.get(typeId)?.push(header, bytes)
    if (!transfer) return
    if (transfers.isRequestFrame(canId)) this.#serve(transfer)
    else this.bootloader.receive(transferId, transfer.payload.subarray(2))
  }

  /** As it answers a question of the autopilot's, with a name that it doesn't list or with none. */
  answerAutopilot(name: string): void {
    this.#send(SERVICE.PARAM_GETSET, false, 0, describe(name, canInt64Value(1)), 10)
  }

  get #status() {
    const { mode } = this.bootloader
    const uptimeSec = Math.floor((this.#vehicle.upMs - this.startedAtMs) / 1000)
    return { uptimeSec, health: 0, mode, subMode: 0, vendorSpecificStatusCode: 0 }
  }

  #serve({ typeId, transferId, payload }: CompleteDroneCanTransfer): void {
    const [request, answer] = this.#answer(typeId, payload)
    this.requests.push(request)
    if (answer && !this.losesAnswer(request)) this.#send(typeId, false, transferId, answer)
  }

  #answer(typeId: number, payload: Uint8Array): [request: string, answer?: Uint8Array | undefined] {
    const isRunning = this.bootloader.mode === 0
    if (typeId === SERVICE.PARAM_GETSET) return isRunning ? this.#getSet(payload) : ["unheard"]
    if (typeId === SERVICE.EXECUTE_OPCODE)
      return isRunning ? ["save", payloads.encodeExecuteOpcodeResponse(0, !this.refusesSave)] : ["unheard"]
    if (typeId === SERVICE.RESTART_NODE) return ["restart", payloads.encodeRestartNodeResponse(true)]
    if (typeId === SERVICE.BEGIN_FIRMWARE_UPDATE)
      return ["update", payloads.encodeBeginFirmwareUpdateResponse(this.bootloader.begin())]
    const uniqueId = simulatedUniqueId(this.nodeId)
    const info = payloads.encodeGetNodeInfoResponse({
      status: this.#status,
      softwareVersion: {
        ...(isRunning ? { major: 1, minor: this.bootloader.flashed ? 10 : 9 } : { major: 2, minor: 0 }),
        optionalFieldFlags: 3,
        vcsCommit: 0x8264a9b4,
        imageCrc: 2n ** 63n,
      },
      hardwareVersion: { major: 0, minor: 3, uniqueId, certificateOfAuthenticity: new Uint8Array() },
      name: this.#name,
    })
    return ["info", info]
  }

  #getSet(payload: Uint8Array): [request: string, answer?: Uint8Array | undefined] {
    const { index = 0, name = "", value = canEmptyValue } = decodeGetSetRequest(payload) ?? {}
    const request = name ? `write ${name}` : `read ${index}`
    // The autopilot has no parameters on the bus, and doesn't say so.
    if (this.parameters.size === 0) return [request]
    if (!name) return [request, describe(...([...this.parameters][index] ?? ["", canEmptyValue]))]
    const held = this.parameters.get(name)
    if (!held) return [request, describe("", canEmptyValue)]
    if (held.tag !== value.tag) return [request]
    const isOneByte = name === "GPS_MIN_ELEV" && value.tag === "int64"
    const stored = isOneByte ? canInt64Value(BigInt.asIntN(8, value.int64)) : value
    this.parameters.set(name, stored)
    return [request, describe(name, stored)]
  }

  #send(serviceTypeId: number, isRequest: boolean, transferId: number, payload: Uint8Array, to = 127): void {
    const signature = payloads.SERVICE_SIGNATURES.get(serviceTypeId) ?? 0n
    const route = { destinationNodeId: to, sourceNodeId: this.nodeId }
    this.#say(
      transfers.buildServiceTransferFrames(
        { serviceTypeId, signature, isRequest, transferId, ...route },
        payload,
      ),
    )
  }
}

const describe = (name: string, value: DroneCanValue): Uint8Array =>
  encodeGetSetResponse({
    name,
    value,
    defaultValue: canEmptyValue,
    maxValue: canEmptyValue,
    minValue: canEmptyValue,
  })

type Read = { readonly offset: number; transferId: number; sentMs: number; piece?: Uint8Array }

/**
 * Keeps four reads open, also beyond the end of the image, and repeats those that go unanswered for as long as it
 * takes. A new invitation changes nothing about that. The old firmware is gone from the first piece on, and the new
 * one runs only if it is whole.
 */
class Bootloader {
  flashed: Uint8Array | undefined
  isReading = false
  /** The code with which it refuses an invitation, as those of other makers do. */
  refusal = 0
  flashBytes = 1_000_000
  /** From the invitation to the first read. */
  startsAfterMs = 20
  repeatsAfterMs = 500
  losesPiece: (offset: number) => boolean = () => false
  readonly #vehicle: ScriptedVehicle
  readonly #ask: (offset: number, transferId: number) => void
  #hasFirmware = true
  #pieces: Uint8Array[] = []
  #reads: Read[] = []
  #transferId = 0

  constructor(vehicle: ScriptedVehicle, ask: (offset: number, transferId: number) => void) {
    this.#vehicle = vehicle
    this.#ask = ask
    vehicle.every(() => this.#repeatOverdue(), 20)
  }

  /** 0 while firmware runs, 2 while there is none, 3 during an update. */
  get mode(): number {
    if (this.isReading) return 3
    return this.#hasFirmware ? 0 : 2
  }

  /** The code of its answer. */
  begin(): number {
    if (this.isReading || this.refusal) return this.refusal
    this.isReading = true
    this.#pieces = []
    this.#vehicle.later(() => this.#openReads(), this.startsAfterMs)
    return 0
  }

  receive(transferId: number, piece: Uint8Array): void {
    const read = this.#reads.find(open => !open.piece && open.transferId === transferId)
    if (!read || this.losesPiece(read.offset)) return
    read.piece = piece
    for (let next = this.#reads[0]?.piece; next; next = this.#reads[0]?.piece) {
      this.#reads.shift()
      this.#pieces.push(next)
      this.#hasFirmware = false
      if (next.length < PIECE_BYTES || this.#pieces.length * PIECE_BYTES > this.flashBytes) this.#finish()
    }
    this.#openReads()
  }

  #finish(): void {
    const image = joinBytes(this.#pieces)
    this.isReading = false
    this.#reads = []
    this.#hasFirmware = transfers.crc16CcittFalse(image) === 0
    if (this.#hasFirmware) this.flashed = image
  }

  #repeatOverdue(): void {
    const nowMs = this.#vehicle.clock.nowMs()
    for (const read of this.#reads)
      if (!read.piece && nowMs - read.sentMs >= this.repeatsAfterMs) this.#send(read)
  }

  #openReads(): void {
    while (this.isReading && this.#reads.length < OPEN_READS) {
      const read = {
        offset: (this.#pieces.length + this.#reads.length) * PIECE_BYTES,
        transferId: 0,
        sentMs: 0,
      }
      this.#reads.push(read)
      this.#send(read)
    }
  }

  #send(read: Read): void {
    read.transferId = ++this.#transferId & 31
    read.sentMs = this.#vehicle.clock.nowMs()
    this.#ask(read.offset, read.transferId)
  }
}

/** No two of its pieces are alike, and its last two bytes tell whether it is whole. */
export function nodeImage(size: number): Uint8Array {
  const content = Uint8Array.from(
    { length: size - 2 },
    (_, at) => at * 7 + (at >> 8) * (at & 1 ? 1 : 0) + (at >> 16),
  )
  const check = transfers.crc16CcittFalse(content)
  return joinBytes([content, [check >> 8, check & 0xff]])
}

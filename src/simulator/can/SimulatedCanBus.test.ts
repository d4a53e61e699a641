/*
 * Drives the simulated bus from the position of the other side, sending commands and CAN frames in
 * MAVLink messages and decoding whatever comes back. Requests are split into frames, pushed
 * through the bus one at a time, and the frames it returns are joined into transfers again before
 * a payload is read. A test has to switch the forwarding on before a device reacts. Each test gets
 * a fresh bus and clock, but the device records live in their module, so what one test writes is
 * still there in the next.
 */
import { beforeEach, expect, test } from "vitest"
import { FakeScheduler } from "../../../test/support/FakeScheduler"
import type { CompleteDroneCanTransfer, DroneCanFrame } from "../../contracts/droneCan"
import type { MavlinkMessage } from "../../contracts/messages"
import { decodeGetSetResponse, encodeGetSetRequest } from "../../protocol/droneCan/parameters"
import {
  BEGIN_FIRMWARE_UPDATE_SIGNATURE,
  decodeEscStatus,
  decodeFileReadRequest,
  decodeGetNodeInfoResponse,
  encodeBeginFirmwareUpdateRequest,
  encodeFileReadResponse,
  FILE_READ_SIGNATURE,
  GET_NODE_INFO_SIGNATURE,
  PARAM_GETSET_SIGNATURE,
} from "../../protocol/droneCan/payloads"
import {
  buildServiceTransferFrames,
  canIdMessageTypeId,
  canIdServiceTypeId,
  canIdSourceNode,
  decodeTailByte,
  isRequestFrame,
  isServiceFrame,
  TransferReassembler,
} from "../../protocol/droneCan/transfers"
import { canEmptyValue, canInt64Value } from "../../protocol/droneCan/values"
import { SimulatedCanBus } from "./SimulatedCanBus"

let bus: SimulatedCanBus
let clock: FakeScheduler

// The clock is never moved in these tests, so the uptime that the devices report stays at its
// lower limit of 1 second.
beforeEach(() => {
  clock = new FakeScheduler()
  bus = new SimulatedCanBus(clock)
})

/**
 * The number has to equal MAV_CMD.CAN_FORWARD, or the bus answers with nothing. The parameter
 * counts buses from 1, and 0 ends the forwarding.
 */
const forward = (which: number) =>
  bus.handleOutbound({
    type: "COMMAND_LONG",
    command: 32000,
    params: [which],
    confirmation: 0,
    targetSystem: 1,
    targetComponent: 1,
  })

/**
 * Frames of one transfer are collected until its last one arrives; push gives nothing before that,
 * so several messages shrink to one entry. The order of the result is the order in which transfers
 * are completed.
 */
function transfersIn(messages: readonly MavlinkMessage[]): CompleteDroneCanTransfer[] {
  const reassembler = new TransferReassembler({ getDataTypeSignature: () => undefined })
  return messages.flatMap(message => {
    if (message.type !== "CAN_FRAME") return []
    const { id, data, len } = message
    const isService = isServiceFrame(id)
    // The tail byte is the last used byte, at len - 1. Data is padded to 8 bytes, so the end of
    // the array would be wrong for a short frame.
    const transfer = {
      sourceNodeId: canIdSourceNode(id),
      isService,
      typeId: isService ? canIdServiceTypeId(id) : canIdMessageTypeId(id),
      isRequest: isRequestFrame(id),
      transferId: decodeTailByte(data[len - 1] ?? 0).transferId,
    }
    return reassembler.push(transfer, data.subarray(0, len)) ?? []
  })
}

/** Sends one transfer to a device, and gives what the bus says to it. */
function say(
  nodeId: number,
  serviceTypeId: number,
  signature: bigint,
  payload: Uint8Array,
  isRequest = true,
) {
  const to = {
    serviceTypeId,
    signature,
    destinationNodeId: nodeId,
    sourceNodeId: 127,
    transferId: 5,
    isRequest,
  }
  const wrap = ({ canId, data }: DroneCanFrame): MavlinkMessage => {
    const target = { targetSystem: 1, targetComponent: 1 }
    // A bitwise or yields a signed number, negative once the top bit is set; the shift by 0 makes
    // it unsigned again.
    return { type: "CAN_FRAME", ...target, bus: 0, id: (canId | 0x80000000) >>> 0, len: data.length, data }
  }
  return transfersIn(
    buildServiceTransferFrames(to, payload).flatMap(frame => bus.handleOutbound(wrap(frame))),
  )
}

const getSet = (nodeId: number, index: number, name = "", value = canEmptyValue) => {
  const [answer] = say(nodeId, 11, PARAM_GETSET_SIGNATURE, encodeGetSetRequest({ index, name, value }))
  return answer && decodeGetSetResponse(answer.payload)
}

const softwareOf = (nodeId: number) => {
  const [answer] = say(nodeId, 1, GET_NODE_INFO_SIGNATURE, new Uint8Array())
  return answer && decodeGetNodeInfoResponse(answer.payload)?.softwareVersion.minor
}

test("is silent until it is forwarded, and again afterwards", () => {
  expect(bus.broadcasts()).toEqual([])
  expect(softwareOf(124)).toBeUndefined()
  const messages = forward(1)
  // Three node statuses fit in one frame each, and four ESC statuses take three frames each: 3 + 4
  // * 3 = 15.
  expect(messages).toHaveLength(15)
  const transfers = transfersIn(messages)
  expect(transfers.map(({ sourceNodeId }) => sourceNodeId)).toEqual([124, 50, 71, 50, 50, 50, 50])
  // Entry 5 follows three node statuses and ESCs 0 and 1, so it is ESC 2. At uptime 1 its speed is
  // 4800 + 150 * 2 + 20 * 1 = 5120.
  expect(decodeEscStatus(transfers[5]?.payload ?? new Uint8Array())).toMatchObject({ escIndex: 2, rpm: 5120 })
  expect(forward(0)).toEqual([])
  expect(bus.broadcasts()).toEqual([])
})

test("reads parameters by index and writes them by name, for good", () => {
  forward(1)
  // Device 50 has three parameters, at 0 to 2. Index 3 is the first one past the end, which is how
  // a reader learns that the list is over.
  expect(getSet(50, 3)).toMatchObject({ name: "", value: { tag: "empty" } })
  expect(getSet(71, 0, "NET_IPADDR3", canInt64Value(30))).toMatchObject({ value: { int64: 30n } })
  // A second bus stands for a new connection. The value survives because it was written to the
  // shared record; index 6 is where NET_IPADDR3 stands in the table.
  bus = new SimulatedCanBus(clock)
  forward(1)
  expect(getSet(71, 6)).toMatchObject({
    name: "NET_IPADDR3",
    value: { int64: 30n },
    defaultValue: { int64: 14n },
  })
})

test("a device fetches new firmware piece by piece, and then has a new version", () => {
  forward(1)
  // The version is compared with what it was before, as the record is shared and keeps each
  // increase.
  const before = softwareOf(124) ?? 0
  const request = encodeBeginFirmwareUpdateRequest({ sourceNodeId: 127, imageFileRemotePath: "" })
  let answers = say(124, 40, BEGIN_FIRMWARE_UPDATE_SIGNATURE, request)
  for (const [piece, offset] of [
    [256, 0],
    [256, 256],
    [100, 512],
  ] as const) {
    // The last transfer is the one to look at: the first reply holds the answer to the update
    // request and, after it, the first file request. Offsets are the sum of the pieces so far: 0,
    // 256, 512.
    expect(decodeFileReadRequest(answers.at(-1)?.payload ?? new Uint8Array())).toEqual({
      offset,
      path: "fw.bin",
    })
    answers = say(124, 48, FILE_READ_SIGNATURE, encodeFileReadResponse(0, new Uint8Array(piece)), false)
  }
  // The piece of 100 bytes is shorter than 256 and so ends the update: no further request follows.
  expect(answers).toEqual([])
  expect(softwareOf(124)).toBe(before + 1)
})

/*
 * Checks the DroneCAN payloads, the half floats and the cutting and joining of transfers. Payload
 * cases go from a value to fixed hex and from that hex back to a value, so that a mistake shared
 * by encoder and decoder still shows. Transfer cases cut a payload into frames, then feed these
 * through a fresh reassembler and count what comes out whole and what is reported as spoilt. The
 * sample values between the tests are shared and stay unchanged.
 */
import { expect, test } from "vitest"
import { fromHex } from "../../../test/support/fromHex"
import { toHex } from "../../basics/bytes"
import type { CompleteDroneCanTransfer, DroneCanFrame, DroneCanTransfer } from "../../contracts/droneCan"
import { float16ToNumber, numberToFloat16 } from "./bits"
import {
  decodeGetSetRequest,
  decodeGetSetResponse,
  encodeGetSetRequest,
  encodeGetSetResponse,
} from "./parameters"
import {
  decodeEscStatus,
  decodeExecuteOpcodeResponse,
  decodeGetNodeInfoResponse,
  decodeNodeStatus,
  decodeRestartNodeResponse,
  ESC_STATUS_SIGNATURE,
  ESC_STATUS_TYPE_ID,
  encodeEscStatus,
  encodeExecuteOpcodeResponse,
  encodeGetNodeInfoResponse,
  encodeNodeStatus,
  encodeRestartNodeResponse,
} from "./payloads"
import {
  buildMessageTransferFrames,
  canIdMessageTypeId,
  canIdSourceNode,
  decodeTailByte,
  isServiceFrame,
  serviceCanId,
  TransferReassembler,
} from "./transfers"
import { canEmptyValue, canInt64Value } from "./values"

/**
 * Health 1 and mode 3 share one byte: 1 << 6 | 3 << 3 is 0x58, the fifth byte of the expected hex.
 */
const status = { uptimeSec: 100, health: 1, mode: 3, subMode: 0, vendorSpecificStatusCode: 0x1234 }
/**
 * As half floats 7.5 and 305 are exact, but 16.2 becomes 16.203125. That is why the expected
 * result below leaves the voltage out.
 */
const esc = {
  errorCount: 0,
  voltage: 16.2,
  current: 7.5,
  temperature: 305,
  rpm: -4800,
  powerRatingPct: 40,
  escIndex: 3,
}
const empty = canEmptyValue
const truth = { tag: "bool", bool: true } as const
/**
 * In the order of the response: value, default, maximum, minimum. The -1 shows that the sign
 * survives.
 */
const escIndex = [5, 0, 100, -1].map(canInt64Value)
const [value = empty, defaultValue = empty, maxValue = empty, minValue = empty] = escIndex

// Written with the reference implementation of the protocol.
test.each([
  ["a node's status", encodeNodeStatus(status), "64000000583412", decodeNodeStatus, status],
  [
    "a request by index",
    encodeGetSetRequest({ index: 300, value: empty, name: "" }),
    "2c08",
    decodeGetSetRequest,
    { index: 300, value: empty, name: "" },
  ],
  [
    "a switch among the parameters",
    encodeGetSetResponse({
      value: truth,
      defaultValue: { tag: "bool", bool: false },
      maxValue: empty,
      minValue: empty,
      name: "GNSS_ON",
    }),
    "03 0103 0000 00 474e53535f4f4e",
    decodeGetSetResponse,
    { value: truth, defaultValue: { bool: false }, name: "GNSS_ON" },
  ],
  [
    "a number among the parameters",
    encodeGetSetResponse({ value, defaultValue, maxValue, minValue, name: "ESC_INDEX" }),
    "01 0500000000000000 01 0000000000000000 01 6400000000000000 01 ffffffffffffffff 4553435f494e444558",
    decodeGetSetResponse,
    { value, defaultValue, maxValue, minValue, name: "ESC_INDEX" },
  ],
  ["a restart", encodeRestartNodeResponse(true), "80", decodeRestartNodeResponse, { ok: true }],
  [
    "a speed controller",
    encodeEscStatus(esc),
    "000000000d4c8047c45c40edd40c",
    decodeEscStatus,
    { rpm: -4800, current: 7.5, temperature: 305, powerRatingPct: 40, escIndex: 3 },
  ],
  [
    "a negative argument",
    encodeExecuteOpcodeResponse(-1, false),
    "ffffffffffff00",
    decodeExecuteOpcodeResponse,
    { argument: -1, ok: false },
  ],
])("writes and reads %s", (_name, encoded, hex, decode, expected) => {
  // Reads the fixed hex, not `encoded`, so each direction is tested on its own. toMatchObject lets
  // a case name only some of the fields.
  expect(encoded).toEqual(fromHex(hex))
  expect(decode(fromHex(hex))).toMatchObject(expected)
})

// The encoded answer has 41 bytes up to the certificate, 2 of certificate and 17 of name. Cut to
// 42 bytes, it ends inside the certificate that its length byte promises.
test("reads who a node is, and nothing from half an answer", () => {
  const info = {
    status,
    softwareVersion: {
      major: 1,
      minor: 2,
      optionalFieldFlags: 3,
      vcsCommit: 0xdeadbeef,
      imageCrc: 2n ** 63n,
    },
    hardwareVersion: {
      major: 4,
      minor: 5,
      uniqueId: new Uint8Array(16).fill(6),
      certificateOfAuthenticity: Uint8Array.of(7, 8),
    },
    name: "org.ardupilot.gps",
  }
  const encoded = encodeGetNodeInfoResponse(info)
  expect(decodeGetNodeInfoResponse(encoded)).toEqual(info)
  expect(decodeGetNodeInfoResponse(encoded.subarray(0, 42))).toBeUndefined()
})

test("refuses a limit that is no number, and fills up what is missing with empty values", () => {
  // The value is true and the default empty, but then a boolean stands where the maximum must be a
  // number.
  expect(decodeGetSetResponse(fromHex("0301 00 0301"))).toBeUndefined()
  const missing = { defaultValue: empty, maxValue: empty, minValue: empty, name: "" }
  expect(decodeGetSetResponse(fromHex("0301"))).toEqual({ value: truth, ...missing })
})

test.each([
  [65504, 0x7bff],
  [65520, 0x7c00],
  [2 ** -24, 0x0001],
  [-0, 0x8000],
  [2 ** -14 - 2 ** -26, 0x0400],
  [-1.5, 0xbe00],
])("keeps %d in half a float", (number, half) => {
  // 65504 is the largest finite half float. 65520 lies halfway to the next step, its fraction
  // rounds up to 1024, and the carry gives infinity, 0x7c00.
  expect(numberToFloat16(number)).toBe(half)
  expect(numberToFloat16(float16ToNumber(half))).toBe(half)
})

const transfer = {
  messageTypeId: ESC_STATUS_TYPE_ID,
  signature: ESC_STATUS_SIGNATURE,
  sourceNodeId: 50,
  transferId: 4,
}

test("cuts a transfer into the frames that nodes send", () => {
  // 14 bytes and 2 of checksum make 16, so three frames of 7, 7 and 2. Their tail bytes are 0x84
  // (start), 0x24 (toggle) and 0x44 (end), each with transfer id 4 in the low bits.
  const frames = buildMessageTransferFrames(transfer, encodeEscStatus(esc))
  expect(frames.map(({ data }) => toHex(data))).toEqual(["844f000000000d84", "4c8047c45c40ed24", "d40c44"])
  // Priority 16 is 0x10, type 1034 is 0x040a and node 50 is 0x32.
  expect(frames.map(({ canId }) => canId)).toEqual(Array(3).fill(0x10040a32))
  // 7 bytes still fit a single frame, which carries no checksum: 7 and the tail byte make 8.
  expect(buildMessageTransferFrames(transfer, new Uint8Array(7)).map(({ data }) => data.length)).toEqual([8])
  expect(serviceCanId(16, 1, true, 50, 127)).toBe(0x1001b2ff)
})

/**
 * Gives the payload lengths of the completed transfers, then how many were reported as spoilt. An
 * undefined `signature` plays a data type that the receiver doesn't know.
 */
function reassemble(frames: readonly DroneCanFrame[], signature: bigint | undefined) {
  const spoilt: DroneCanTransfer[] = []
  const reassembler = new TransferReassembler({
    getDataTypeSignature: () => signature,
    onCrcError: broken => spoilt.push(broken),
  })
  const complete: CompleteDroneCanTransfer[] = []
  for (const { canId, data } of frames) {
    const done = reassembler.push(
      {
        sourceNodeId: canIdSourceNode(canId),
        isService: isServiceFrame(canId),
        typeId: canIdMessageTypeId(canId),
        transferId: decodeTailByte(data.at(-1) ?? 0).transferId,
      },
      data,
    )
    if (done) complete.push(done)
  }
  return [complete.map(({ payload }) => payload.length), spoilt.length]
}

test("puts transfers together again, and drops spoilt ones", () => {
  const framesOf = (length: number, transferId = 4) =>
    buildMessageTransferFrames({ ...transfer, transferId }, new Uint8Array(length).fill(1))
  const [first, second, third] = framesOf(14)
  if (!first || !second || !third) throw new Error("A transfer of 14 bytes takes three frames.")
  const other = framesOf(14, 5)
  // Follows each frame with the one at the same place in the other transfer. Only the transfer id
  // keeps the two apart.
  const interleaved = [first, second, third].flatMap((frame, index) => [
    frame,
    ...other.slice(index, index + 1),
  ])
  const known = ESC_STATUS_SIGNATURE
  // The repeated frame has the wrong toggle, so the transfer is dropped without a report, and the
  // third frame finds nothing to join. 1022 bytes and the checksum fill the limit of 1024 exactly;
  // one byte more is reported like a bad checksum.
  const cases: [string, readonly DroneCanFrame[], bigint | undefined, unknown][] = [
    ["two at a time", interleaved, known, [[14, 14], 0]],
    ["another data type", [first, second, third], 1n, [[], 1]],
    ["an unknown data type", [first, second, third], undefined, [[14], 0]],
    ["a repeated frame", [first, second, second, third], known, [[], 0]],
    ["no beginning", [second, third], known, [[], 0]],
    ["the longest", framesOf(1022), known, [[1022], 0]],
    ["too long", framesOf(1023), known, [[], 1]],
  ]
  for (const [name, frames, signature, expected] of cases)
    expect([name, reassemble(frames, signature)]).toEqual([name, expected])
})

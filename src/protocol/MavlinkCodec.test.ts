import { expect, test } from "vitest"
import { fromHex } from "../../test/support/fromHex"
import type { MavlinkMessage } from "../contracts/messages"
import { sealFrame } from "./frame"
import { decodeSingleEnvelope, MavlinkCodec, TruncatingMavlinkCodec } from "./MavlinkCodec"
import { encodeMessagePayload } from "./messageCatalogue"

const toHex = (bytes: Uint8Array) =>
  [...bytes].map(byte => byte.toString(16).padStart(2, "0").toUpperCase()).join(" ")
const countingBytes = (length: number) => Uint8Array.from({ length }, (_, index) => index)

const gcs = { systemId: 255, componentId: 190 }
const vehicle = { systemId: 1, componentId: 1 }
const gcsHeartbeat: MavlinkMessage = {
  type: "HEARTBEAT",
  customMode: 0,
  vehicleType: 6,
  autopilot: 8,
  baseMode: 0,
  systemStatus: 4,
  mavlinkVersion: 3,
}
const toVehicle = { targetSystem: 1, targetComponent: 1 }

// Built with the reference implementation of the protocol.
const frames: [string, number, typeof gcs, MavlinkMessage, string][] = [
  ["HEARTBEAT", 0, gcs, gcsHeartbeat, "FD 09 00 00 00 FF BE 00 00 00 00 00 00 00 06 08 00 04 03 3D 48"],
  [
    "PARAM_VALUE, with an id that fills its room",
    2,
    vehicle,
    {
      type: "PARAM_VALUE",
      paramId: "ATC_RAT_RLL_FLTD",
      paramValue: 20.5,
      paramType: 9,
      paramCount: 1200,
      paramIndex: 345,
    },
    "FD 19 00 00 02 01 01 16 00 00 00 00 A4 41 B0 04 59 01 41 54 43 5F 52 41 54 5F 52 4C 4C 5F 46 4C 54 44 09 CA DB",
  ],
  [
    "PARAM_SET",
    3,
    gcs,
    { type: "PARAM_SET", ...toVehicle, paramId: "RC1_MIN", paramValue: 1100, paramType: 4 },
    "FD 17 00 00 03 FF BE 17 00 00 00 80 89 44 01 01 52 43 31 5F 4D 49 4E 00 00 00 00 00 00 00 00 00 04 69 8B",
  ],
  [
    "COMMAND_LONG, with one parameter given",
    4,
    gcs,
    { type: "COMMAND_LONG", ...toVehicle, command: 512, confirmation: 0, params: [148, 0, 0, 0, 0, 0, 0] },
    "FD 21 00 00 04 FF BE 4C 00 00 00 00 14 43 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 02 01 01 00 C2 C9",
  ],
  [
    "COMMAND_ACK, with its extension",
    5,
    vehicle,
    {
      type: "COMMAND_ACK",
      command: 241,
      result: 5,
      progress: 40,
      resultParam2: -2,
      targetSystem: 255,
      targetComponent: 190,
    },
    "FD 0A 00 00 05 01 01 4D 00 00 F1 00 05 28 FE FF FF FF FF BE E6 60",
  ],
  [
    "MISSION_ITEM_INT, of a fence",
    6,
    gcs,
    {
      type: "MISSION_ITEM_INT",
      target_system: 1,
      target_component: 1,
      seq: 2,
      frame: 0,
      command: 5001,
      current: 0,
      autocontinue: 0,
      param1: 4,
      param2: 0,
      param3: 0,
      param4: 0,
      x: 399123456,
      y: 1164123456,
      z: 0,
      mission_type: 1,
    },
    "FD 26 00 00 06 FF BE 49 00 00 00 00 80 40 00 00 00 00 00 00 00 00 00 00 00 00 00 24 CA 17 40 1D 63 45 00 00 00 00 02 00 89 13 01 01 00 00 00 01 75 D4",
  ],
  [
    "STATUSTEXT, a piece of a longer one",
    7,
    vehicle,
    {
      type: "STATUSTEXT",
      severity: 4,
      text: "PreArm: Compass not calibrated",
      statusId: 513,
      chunkSequence: 2,
    },
    "FD 36 00 00 07 01 01 FD 00 00 04 50 72 65 41 72 6D 3A 20 43 6F 6D 70 61 73 73 20 6E 6F 74 20 63 61 6C 69 62 72 61 74 65 64 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 01 02 02 46 87",
  ],
  [
    "CAN_FRAME",
    10,
    gcs,
    {
      type: "CAN_FRAME",
      ...toVehicle,
      bus: 0,
      len: 1,
      id: 0x9001b2ff,
      data: Uint8Array.of(0xc3, 0, 0, 0, 0, 0, 0, 0),
    },
    "FD 10 00 00 0A FF BE 82 01 00 FF B2 01 90 01 01 00 01 C3 00 00 00 00 00 00 00 6B 26",
  ],
  [
    "SETUP_SIGNING",
    11,
    gcs,
    {
      type: "SETUP_SIGNING",
      ...toVehicle,
      initialTimestamp: 36000000000000n,
      secretKey: countingBytes(32),
    },
    "FD 2A 00 00 0B FF BE 00 01 00 00 40 36 E7 BD 20 00 00 01 01 00 01 02 03 04 05 06 07 08 09 0A 0B 0C 0D 0E 0F 10 11 12 13 14 15 16 17 18 19 1A 1B 1C 1D 1E 1F 17 0D",
  ],
]

test.each(frames)("frames and reads %s", (_name, sequence, sender, message, hex) => {
  const header = { ...sender, sequence }
  expect(toHex(new MavlinkCodec().encode({ header, message }))).toBe(hex)
  expect(decodeSingleEnvelope(fromHex(hex))).toMatchObject({ header, message })
})

const shortened: [string, string, Partial<MavlinkMessage>][] = [
  [
    "COMMAND_LONG",
    "FD 20 00 00 04 FF BE 4C 00 00 00 00 14 43 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 02 01 01 CA 0C",
    { command: 512, confirmation: 0, params: [148, 0, 0, 0, 0, 0, 0] },
  ],
  [
    "SYS_STATUS",
    "FD 1F 00 00 09 01 01 01 00 00 2F 00 00 10 2F 00 00 10 2F 00 00 00 EB 00 48 3F EE 02 00 00 00 00 00 00 00 00 00 00 00 00 57 8A 98",
    {
      load: 235,
      voltageBatteryMv: 16200,
      currentBatteryCa: 750,
      batteryRemaining: 87,
      sensorsHealthExtended: 0,
    },
  ],
  [
    "CAN_FRAME",
    "FD 09 00 00 0A FF BE 82 01 00 FF B2 01 90 01 01 00 01 C3 27 EF",
    { id: 0x9001b2ff, len: 1, data: Uint8Array.of(0xc3, 0, 0, 0, 0, 0, 0, 0) },
  ],
  [
    "GPS_RAW_INT, whose other extensions we don't carry",
    "FD 34 00 00 08 01 01 18 00 00 CB 04 FB 71 1F 01 00 00 00 24 CA 17 40 1D 63 45 74 CC 00 00 46 00 6E 00 FA 00 28 23 06 15 CA A8 00 00 0E 00 00 00 15 00 00 00 32 00 00 00 40 0D 03 00 A0 8C AF 55",
    { timeUsec: 1234567890123, fixType: 6, latitudeE7: 399123456, hAcc: 14, vAcc: 21, yaw: 36000 },
  ],
]

test.each(shortened)("reads %s as a vehicle sends it", (_name, hex, fields) => {
  expect(decodeSingleEnvelope(fromHex(hex)).message).toMatchObject(fields)
})

test("sends what the record lacks as the definitions want it", () => {
  const battery = { currentConsumedMah: 5, currentBatteryCa: 0, id: 0, batteryRemaining: 9, voltages: [4100] }
  const cases: [MavlinkMessage, Record<string, unknown>][] = [
    [
      { type: "BATTERY_STATUS", ...battery },
      { energyConsumedHj: -1, temperatureCdeg: 32767, voltages: [4100, ...Array(9).fill(65535)] },
    ],
    [
      { type: "RC_CHANNELS", timeBootMs: 1, channels: [1500], channelCount: 1, rssi: 255 },
      { channels: [1500, ...Array(17).fill(65535)] },
    ],
    [
      { type: "SERVO_OUTPUT_RAW", timeUsec: 1, port: 3, servos: [1, 2, 3, 4, 5, 6, 7, 8, 9] },
      { port: 3, servos: [1, 2, 3, 4, 5, 6, 7, 8, 9, 0, 0, 0, 0, 0, 0, 0] },
    ],
    [
      { type: "MISSION_COUNT", target_system: 1, target_component: 1, count: 3 },
      { mission_type: 0, opaque_id: 0 },
    ],
  ]
  for (const [message, expected] of cases) {
    const frame = new TruncatingMavlinkCodec().encode({ header: { ...vehicle, sequence: 0 }, message })
    expect(decodeSingleEnvelope(frame).message).toMatchObject(expected)
  }
})

test("gives each group of speed controllers its own message", () => {
  const four = [1, 2, 3, 4]
  const values = { voltageCv: four, currentCa: four, totalCurrentMah: four, rpm: four, count: four }
  for (const [asked, received] of [
    [0, 0],
    [5, 4],
    [12, 8],
  ] as const) {
    const message = { type: "ESC_TELEMETRY", groupStartIndex: asked, ...values, temperatureC: four } as const
    const frame = new MavlinkCodec().encode({ header: { ...vehicle, sequence: 0 }, message })
    expect(decodeSingleEnvelope(frame).message).toEqual({ ...message, groupStartIndex: received })
  }
})

test("refuses what can't be sent", () => {
  const modesChanged: MavlinkMessage = { type: "AVAILABLE_MODES_MONITOR", sequence: 1 }
  const header = { ...gcs, sequence: 0 }
  expect(() => new MavlinkCodec().encode({ header, message: modesChanged })).toThrow(
    "Unsupported MAVLink message.",
  )
  const operator = {
    target_system: 0,
    target_component: 0,
    id_or_mac: new Uint8Array(20),
    operator_id_type: 0,
  }
  const named = (operator_id: string) =>
    encodeMessagePayload({ type: "OPEN_DRONE_ID_OPERATOR_ID", ...operator, operator_id })
  expect(named("操作员操作员12")).toHaveLength(43)
  expect(() => named("操作员操作员123")).toThrow("operator_id is too long")
})

const beat = (sequence: number) =>
  new MavlinkCodec().encode({ header: { ...vehicle, sequence }, message: gcsHeartbeat })
const join = (...parts: readonly Iterable<number>[]) => Uint8Array.from(parts.flatMap(part => [...part]))
const broken = beat(9).with(12, 0xff)
const withUnknownFlag = beat(9).with(2, 2)
sealFrame(withUnknownFlag, 9, 50)

// Each case is what arrives, piece by piece, and the sequence numbers that come out with each piece.
const streams: [string, Uint8Array[], number[][]][] = [
  ["a frame in two pieces", [beat(1).subarray(0, 7), beat(1).subarray(7)], [[], [1]]],
  ["two frames in one piece", [join(beat(1), beat(2))], [[1, 2]]],
  ["noise before and between", [join([1, 0xfe, 9], beat(1), [0xfd, 3], beat(2))], [[1, 2]]],
  ["a false start that asks for more than there is", [join([0xfd, 200, 0], beat(1))], [[1]]],
  ["a frame that was hit on its way", [join(broken, beat(2))], [[2]]],
  ["a frame cut off by the next one", [join(beat(1).subarray(0, 15), beat(2)), beat(3)], [[2], [3]]],
  ["a frame of a kind that we don't know", [join(withUnknownFlag, beat(2))], [[2]]],
  ["nothing but noise", [new Uint8Array(5000).fill(0xfd), beat(1)], [[], [1]]],
]

test.each(streams)("reads a stream with %s", (_name, pieces, expected) => {
  const codec = new MavlinkCodec()
  expect(pieces.map(piece => codec.push(piece).map(({ header }) => header.sequence))).toEqual(expected)
})

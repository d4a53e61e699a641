// Where the fields of the link, parameter, command, file, log and CAN messages lie.
import type { LinkMessages } from "../../contracts/linkMessages"
import type { Layouts } from "./Layout"
import {
  at,
  bytes,
  float,
  int16,
  int32,
  list,
  text,
  time64,
  uint8,
  uint16,
  uint32,
  uint64,
  type WireType,
} from "./wireTypes"

/**
 * Two bytes, system before component. Offsets are added up in the order in which the fields are
 * listed, so the place where a row spreads `target` decides where these bytes lie. In
 * PARAM_REQUEST_READ the int16 before it takes 0 and 1, so the system is at 2, the component at 3
 * and paramId starts at 4.
 */
const target = { targetSystem: uint8, targetComponent: uint8 }

/** We speak version 3 of the message set, whatever the record says or doesn't. */
const protocolVersion: WireType<number> = {
  ...uint8,
  // With `||` a 0 becomes 3 as well as a missing value, which a default parameter would not do.
  // Any other number goes out as given, and reading returns the byte as it came.
  write: (payload, offset, value) => payload.setUint8(offset, value || 3),
}

/**
 * Takes its size and its writing from text(35) and replaces the reading alone, so it must come
 * after the spread, or the plain read would win.
 */
const modeName: WireType<string> = {
  ...text(35),
  // The text ends at the first NUL before it is trimmed, so blanks that pad a name in front of its
  // NUL go too, as do those at its start.
  read: (payload, offset) => text(35).read(payload, offset).trim(),
}

/**
 * Keys here are the names on the wire, which the catalogue uses for its id table. The record is
 * called AVAILABLE_MODE, so that row also needs its `type`; without it, decoded records would
 * carry the name of the key.
 */
type Messages = Omit<LinkMessages, "AVAILABLE_MODE"> & { AVAILABLE_MODES: LinkMessages["AVAILABLE_MODE"] }

/**
 * The type demands a row for each message and a wire type for each field, but it can't see a wrong
 * order: two swapped fields compile and shift the bytes. `at` jumps over bytes that no record
 * carries. In GPS_INPUT vdop ends at 32 and ignoreFlags begins at 56; the gap is sent as zeros,
 * except for the two constants at 48 to 55. In AUTOPILOT_VERSION the fields before uid2 add up to
 * 60, so a uid2 of zeros is left off when encoding.
 */
export const linkLayouts: Layouts<Messages> = {
  HEARTBEAT: {
    id: 0,
    crcExtra: 50,
    fields: {
      customMode: uint32,
      vehicleType: uint8,
      autopilot: uint8,
      baseMode: uint8,
      systemStatus: uint8,
      mavlinkVersion: protocolVersion,
    },
  },
  PARAM_REQUEST_READ: { id: 20, crcExtra: 214, fields: { paramIndex: int16, ...target, paramId: text(16) } },
  PARAM_REQUEST_LIST: { id: 21, crcExtra: 159, fields: target },
  PARAM_VALUE: {
    id: 22,
    crcExtra: 220,
    fields: {
      paramValue: float,
      paramCount: uint16,
      paramIndex: uint16,
      paramId: text(16),
      paramType: uint8,
    },
  },
  PARAM_SET: {
    id: 23,
    crcExtra: 168,
    fields: { paramValue: float, ...target, paramId: text(16), paramType: uint8 },
  },
  COMMAND_LONG: {
    id: 76,
    crcExtra: 152,
    fields: { params: list(float, 7), command: uint16, ...target, confirmation: uint8 },
  },
  COMMAND_ACK: {
    id: 77,
    crcExtra: 143,
    fields: { command: uint16, result: uint8, progress: uint8, resultParam2: int32, ...target },
  },
  TIMESYNC: { id: 111, crcExtra: 34, fields: { tc1: time64, ts1: time64 } },
  FILE_TRANSFER_PROTOCOL: {
    id: 110,
    crcExtra: 84,
    fields: { targetNetwork: uint8, ...target, payload: bytes(251) },
  },
  LOG_REQUEST_LIST: { id: 117, crcExtra: 128, fields: { start: uint16, end: uint16, ...target } },
  LOG_ENTRY: {
    id: 118,
    crcExtra: 56,
    fields: { timeUtc: uint32, size: uint32, id: uint16, numLogs: uint16, lastLogNum: uint16 },
  },
  LOG_REQUEST_DATA: { id: 119, crcExtra: 116, fields: { ofs: uint32, count: uint32, id: uint16, ...target } },
  LOG_DATA: { id: 120, crcExtra: 134, fields: { ofs: uint32, id: uint16, count: uint8, data: bytes(90) } },
  LOG_ERASE: { id: 121, crcExtra: 237, fields: target },
  LOG_REQUEST_END: { id: 122, crcExtra: 203, fields: target },
  AUTOPILOT_VERSION: {
    id: 148,
    crcExtra: 178,
    shortest: 60,
    fields: {
      capabilities: uint64,
      uid: uint64,
      flightSwVersion: uint32,
      middlewareSwVersion: uint32,
      osSwVersion: uint32,
      boardVersion: uint32,
      vendorId: uint16,
      productId: uint16,
      flightCustomVersion: bytes(8),
      middlewareCustomVersion: bytes(8),
      osCustomVersion: bytes(8),
      uid2: bytes(18),
    },
  },
  GPS_INPUT: {
    id: 232,
    crcExtra: 151,
    only: "sent",
    fields: {
      latitudeE7: at(12, int32),
      longitudeE7: int32,
      altitudeM: float,
      hdop: float,
      vdop: float,
      ignoreFlags: at(56, uint16),
      gpsId: at(60, uint8),
      fixType: uint8,
      satellitesVisible: uint8,
    },
    // The horizontal and the vertical accuracy, in metres.
    constants: [
      { at: 48, type: float, value: 5 },
      { at: 52, type: float, value: 5 },
    ],
  },
  STATUSTEXT: {
    id: 253,
    crcExtra: 83,
    fields: { severity: uint8, text: text(50), statusId: uint16, chunkSequence: uint8 },
  },
  SETUP_SIGNING: {
    id: 256,
    crcExtra: 71,
    fields: { initialTimestamp: uint64, ...target, secretKey: bytes(32) },
  },
  UAVCAN_NODE_STATUS: {
    id: 310,
    crcExtra: 28,
    fields: {
      timeUsec: uint64,
      uptimeSec: uint32,
      vendorSpecificStatusCode: uint16,
      health: uint8,
      mode: uint8,
      subMode: uint8,
    },
  },
  UAVCAN_NODE_INFO: {
    id: 311,
    crcExtra: 95,
    fields: {
      timeUsec: uint64,
      uptimeSec: uint32,
      swVcsCommit: uint32,
      name: text(80),
      hwVersionMajor: uint8,
      hwVersionMinor: uint8,
      hwUniqueId: bytes(16),
      swVersionMajor: uint8,
      swVersionMinor: uint8,
    },
  },
  CAN_FRAME: {
    id: 386,
    crcExtra: 132,
    fields: { id: uint32, ...target, bus: uint8, len: uint8, data: bytes(8) },
  },
  CAN_FILTER_MODIFY: {
    id: 388,
    crcExtra: 8,
    only: "sent",
    fields: { ids: list(uint16, 16), ...target, bus: uint8, operation: uint8, numIds: uint8 },
  },
  AVAILABLE_MODES: {
    id: 435,
    crcExtra: 134,
    type: "AVAILABLE_MODE",
    only: "received",
    fields: {
      customMode: uint32,
      properties: uint32,
      numberModes: uint8,
      modeIndex: uint8,
      standardMode: uint8,
      name: modeName,
    },
  },
  AVAILABLE_MODES_MONITOR: { id: 437, crcExtra: 30, only: "received", fields: { sequence: uint8 } },
}

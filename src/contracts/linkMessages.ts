// The messages that carry the link itself, parameters, commands, files, logs and the CAN bus.

/** A message to one component of one vehicle. */
export type Targeted = { readonly targetSystem: number; readonly targetComponent: number }

export type LinkMessages = {
  HEARTBEAT: {
    readonly customMode: number
    readonly vehicleType: number
    readonly autopilot: number
    readonly baseMode: number
    readonly systemStatus: number
    readonly mavlinkVersion?: number
  }
  /** A question where `tc1` is 0. The answer repeats its `ts1`. */
  TIMESYNC: { readonly tc1: number; readonly ts1: number }
  PARAM_REQUEST_READ: Targeted & {
    /** -1 asks by name. */
    readonly paramIndex: number
    readonly paramId: string
  }
  PARAM_REQUEST_LIST: Targeted
  PARAM_VALUE: {
    readonly paramId: string
    readonly paramValue: number
    readonly paramType: number
    /** Of all parameters on the vehicle. */
    readonly paramCount: number
    readonly paramIndex: number
  }
  PARAM_SET: Targeted & {
    readonly paramId: string
    readonly paramValue: number
    readonly paramType: number
  }
  COMMAND_LONG: Targeted & {
    readonly command: number
    readonly confirmation: number
    /** Up to seven; missing ones are sent as 0. Seven when received. */
    readonly params: readonly number[]
  }
  COMMAND_ACK: Targeted & {
    readonly command: number
    readonly result: number
    /** Percent, while in progress. */
    readonly progress: number
    readonly resultParam2: number
  }
  FILE_TRANSFER_PROTOCOL: Targeted & {
    readonly targetNetwork: number
    /** 251 bytes; a shorter one is filled with zeros when sent. */
    readonly payload: Uint8Array
  }
  LOG_REQUEST_LIST: Targeted & { readonly start: number; readonly end: number }
  LOG_ENTRY: {
    readonly id: number
    readonly numLogs: number
    readonly lastLogNum: number
    /** Seconds since 1970, 0 when unknown. */
    readonly timeUtc: number
    /** In bytes. */
    readonly size: number
  }
  LOG_REQUEST_DATA: Targeted & { readonly id: number; readonly ofs: number; readonly count: number }
  LOG_DATA: {
    readonly id: number
    readonly ofs: number
    /** How many bytes of `data` are valid. */
    readonly count: number
    /** 90 bytes when received. */
    readonly data: Uint8Array
  }
  LOG_ERASE: Targeted
  LOG_REQUEST_END: Targeted
  STATUSTEXT: {
    readonly severity: number
    readonly text: string
    /** Joins the pieces of one long text; 0 for a text of its own. */
    readonly statusId: number
    readonly chunkSequence: number
  }
  AUTOPILOT_VERSION: {
    readonly capabilities: bigint
    readonly uid: bigint
    readonly flightSwVersion: number
    readonly middlewareSwVersion: number
    readonly osSwVersion: number
    readonly boardVersion: number
    readonly vendorId: number
    readonly productId: number
    readonly flightCustomVersion: Uint8Array
    readonly middlewareCustomVersion: Uint8Array
    readonly osCustomVersion: Uint8Array
    /** 18 bytes, all 0 when the vehicle has none. */
    readonly uid2?: Uint8Array
  }
  SETUP_SIGNING: Targeted & { readonly initialTimestamp: bigint; readonly secretKey: Uint8Array }
  CAN_FRAME: Targeted & {
    /** Counted from 0. */
    readonly bus: number
    /** Bit 31 marks an extended id. */
    readonly id: number
    readonly len: number
    readonly data: Uint8Array
  }
  /** Limits what a forwarded bus brings. */
  CAN_FILTER_MODIFY: Targeted & {
    /** Counted from 1, unlike that of a frame. */
    readonly bus: number
    /** 0 replaces the list. */
    readonly operation: number
    readonly numIds: number
    /** Of message types and services; without any, everything is forwarded. */
    readonly ids: readonly number[]
  }
  UAVCAN_NODE_STATUS: {
    readonly timeUsec: bigint
    readonly uptimeSec: number
    readonly vendorSpecificStatusCode: number
    readonly health: number
    readonly mode: number
    readonly subMode: number
  }
  UAVCAN_NODE_INFO: {
    readonly timeUsec: bigint
    readonly uptimeSec: number
    readonly swVcsCommit: number
    readonly name: string
    readonly hwVersionMajor: number
    readonly hwVersionMinor: number
    readonly hwUniqueId: Uint8Array
    readonly swVersionMajor: number
    readonly swVersionMinor: number
  }
  /** Only sent. */
  GPS_INPUT: {
    readonly latitudeE7: number
    readonly longitudeE7: number
    readonly altitudeM: number
    readonly hdop: number
    readonly vdop: number
    readonly ignoreFlags: number
    readonly gpsId: number
    readonly fixType: number
    readonly satellitesVisible: number
  }
  /** Only received. */
  AVAILABLE_MODE: {
    readonly customMode: number
    readonly properties: number
    readonly numberModes: number
    /** Counted from 1. */
    readonly modeIndex: number
    readonly standardMode: number
    readonly name: string
  }
  /** Only received. Its number changes when the modes have changed. */
  AVAILABLE_MODES_MONITOR: { readonly sequence: number }
}

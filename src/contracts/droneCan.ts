// What travels on a vehicle's DroneCAN bus, as plain records.

/** One classic CAN frame: at most 7 bytes of payload and the tail byte. */
export type DroneCanFrame = {
  /** 29 bits. */
  readonly canId: number
  readonly data: Uint8Array
}

/** What the frames of one transfer have in common. */
export type DroneCanTransfer = {
  readonly sourceNodeId: number
  readonly isService: boolean
  /** Of the message or the service. */
  readonly typeId: number
  /** Services only. */
  readonly isRequest?: boolean
  readonly transferId: number
}

export type CompleteDroneCanTransfer = DroneCanTransfer & { readonly payload: Uint8Array }

export type ServiceTransferDescription = {
  readonly serviceTypeId: number
  readonly signature: bigint
  readonly destinationNodeId: number
  readonly sourceNodeId: number
  readonly transferId: number
  /** True when absent. */
  readonly isRequest?: boolean
  /** 16 when absent; 0 is the most urgent. */
  readonly priority?: number
}

export type MessageTransferDescription = {
  readonly messageTypeId: number
  readonly signature: bigint
  readonly sourceNodeId: number
  readonly transferId: number
  /** 16 when absent; 0 is the most urgent. */
  readonly priority?: number
}

export type NodeStatus = {
  readonly uptimeSec: number
  /** 0 ok, 1 warning, 2 error, 3 critical. */
  readonly health: number
  /** 0 operational, 1 initialization, 2 maintenance, 3 software update, 7 offline. */
  readonly mode: number
  readonly subMode: number
  readonly vendorSpecificStatusCode: number
}

export type NodeInfo = {
  readonly status: NodeStatus
  readonly softwareVersion: {
    readonly major: number
    readonly minor: number
    readonly optionalFieldFlags: number
    readonly vcsCommit: number
    readonly imageCrc: bigint
  }
  readonly hardwareVersion: {
    readonly major: number
    readonly minor: number
    /** 16 bytes. */
    readonly uniqueId: Uint8Array
    readonly certificateOfAuthenticity: Uint8Array
  }
  readonly name: string
}

/** The value of a node's parameter. */
export type DroneCanValue =
  | { readonly tag: "empty" }
  | { readonly tag: "int64"; readonly int64: bigint }
  | { readonly tag: "real32"; readonly real32: number }
  | { readonly tag: "bool"; readonly bool: boolean }
  | { readonly tag: "string"; readonly string: string }

export type ParamGetSetRequest = {
  /** 0 to 8191. A name, when there is one, wins. */
  readonly index: number
  /** Empty to read only. */
  readonly value: DroneCanValue
  readonly name: string
}

export type ParamGetSetResponse = {
  readonly value: DroneCanValue
  readonly defaultValue: DroneCanValue
  readonly maxValue: DroneCanValue
  readonly minValue: DroneCanValue
  /** Empty when the node has no parameter there. */
  readonly name: string
}

export type ExecuteOpcodeResult = { readonly argument: number; readonly ok: boolean }

export type BeginFirmwareUpdateRequest = {
  /** The node that serves the image. */
  readonly sourceNodeId: number
  readonly imageFileRemotePath: string
}

export type BeginFirmwareUpdateResponse = {
  /** 0 accepted, 1 invalid mode, 2 in progress. */
  readonly error: number
  readonly optionalErrorMessage?: string
}

export type FileReadRequest = { readonly offset: number; readonly path: string }

/** Fewer than 256 bytes mark the end of the file. */
export type FileReadResponse = { readonly error: number; readonly data: Uint8Array }

export type EscStatus = {
  readonly errorCount: number
  readonly voltage: number
  readonly current: number
  /** In kelvin. */
  readonly temperature: number
  readonly rpm: number
  readonly powerRatingPct: number
  readonly escIndex: number
}

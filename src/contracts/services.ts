// Services that work inside the connected vehicle's runtime: CAN bus, onboard logs, scripting, VTX, OSD and
// firmware. The runtime builds each once per connection from a host record, feeds it the messages that belong
// to it, and shows its snapshot.
import type { MavftpBurstOptions, RemoteFileClient, TransferProgress } from "./files"
import type { TransportStatus } from "./link"
import type { MavlinkEnvelope, MavlinkMessage, MavlinkSendOptions, MessageOf } from "./messages"
import type { Scheduler } from "./Scheduler"
import type { StatusLevel, VehicleIdentity } from "./vehicle"

// ---- What the runtime offers to its services

/** The seven numbers of a MAVLink command. */
export type CommandParams = readonly [number, number, number, number, number, number, number]

export type CommandOptions = {
  readonly waitForAck?: boolean
  readonly ackTimeoutMs?: number
  /** A refusal fails the command unless this is false. */
  readonly rejectAckOnFailure?: boolean
  /** "In progress" followed by silence is a failure, not a success. For commands whose end matters. */
  readonly requireFinalAck?: boolean
  /** The late answer to a command counts only for those that mean the same. Its parameters if absent. */
  readonly meaning?: string
  /** A refusal fails without waiting for the vehicle's reason: for whoever has something to stop first. */
  readonly refuseAtOnce?: boolean
}

/** Completes with the vehicle's answer when `waitForAck` is set, otherwise with nothing once it is sent. */
export type SendCommand = (
  command: number,
  params: CommandParams,
  options?: CommandOptions,
) => Promise<MessageOf<"COMMAND_ACK"> | undefined>

export type VehicleCommands = {
  readonly sendCommand: SendCommand
  /** Throws an error with this text when the vehicle is armed. */
  readonly assertNotArmed: (text: string) => void
}

/** The messages of one link. */
export type MessageLink = {
  readonly send: (message: MavlinkMessage, options?: MavlinkSendOptions) => Promise<void>
  readonly onMessage: (listener: (envelope: MavlinkEnvelope) => void) => () => void
}

export type AppendStatusEntry = (level: StatusLevel, text: string) => void

// ---- CAN nodes as the autopilot itself reports them

export type CanHealth = "ok" | "warning" | "error" | "critical" | "unknown"

export type CanMode =
  "operational" | "initialization" | "maintenance" | "software_update" | "offline" | "unknown"

export type DiscoveredCanNode = {
  /** The MAVLink component that reported the node. */
  readonly componentId: number
  readonly name?: string
  readonly health: CanHealth
  readonly mode: CanMode
  readonly uptimeSec: number
  readonly vendorStatusCode?: number
  /** 32 hexadecimal digits. */
  readonly hwUniqueId?: string
  readonly hwVersion?: { readonly major: number; readonly minor: number }
  readonly swVersion?: { readonly major: number; readonly minor: number; readonly vcsCommit: number }
  readonly lastSeenSource: "uavcan-node-status"
  readonly firstSeenAtMs: number
  readonly lastSeenAtMs: number
}

export type CanDiscoveryHost = {
  readonly scheduler: Scheduler
  readonly vehicle: () => VehicleIdentity | undefined
  readonly sendCommand: SendCommand
  readonly emit: () => void
}

export type CanDiscovery = {
  readonly getSnapshot: () => readonly DiscoveredCanNode[]
  /** Never fails. */
  readonly requestCanNodeInfoBroadcastOnConnect: () => Promise<void>
  readonly processUavcanNodeStatus: (status: MessageOf<"UAVCAN_NODE_STATUS">, componentId: number) => void
  readonly processUavcanNodeInfo: (info: MessageOf<"UAVCAN_NODE_INFO">, componentId: number) => void
  readonly clearCanNodeStaleSweep: () => void
  readonly reset: () => void
}

// ---- The CAN bus itself, forwarded by the autopilot

/** A node's parameter value. 64-bit integers travel as decimal text, so that a copy as JSON loses nothing. */
export type CanValue =
  | { readonly tag: "empty" }
  | { readonly tag: "int64"; readonly int64: string }
  | { readonly tag: "real32"; readonly real32: number }
  | { readonly tag: "bool"; readonly bool: boolean }
  | { readonly tag: "string"; readonly string: string }

export type CanNodeParameter = {
  readonly index: number
  readonly name: string
  readonly value: CanValue
  readonly defaultValue?: CanValue
  readonly minValue?: CanValue
  readonly maxValue?: CanValue
  readonly lastFetchedAtMs: number
}

export type CanParamFetch = {
  readonly status: "idle" | "fetching" | "complete"
  readonly nextIndex: number
  readonly lastAttemptAtMs?: number
  /** Only when the walk through the parameters was given up. */
  readonly error?: string
}

export type CanNode = {
  readonly nodeId: number
  readonly name?: string
  readonly health: CanHealth
  readonly mode: CanMode
  readonly subMode?: number
  readonly uptimeSec?: number
  readonly vendorStatusCode?: number
  readonly hwVersion?: { readonly major: number; readonly minor: number }
  readonly swVersion?: {
    readonly major: number
    readonly minor: number
    readonly vcsCommit: number
    /** Hexadecimal digits. */
    readonly imageCrc: string
  }
  readonly hwUniqueId?: string
  readonly parameters: readonly CanNodeParameter[]
  readonly paramFetch: CanParamFetch
  readonly firstSeenAtMs: number
  readonly lastSeenAtMs: number
}

export type CanEscStatus = {
  readonly escIndex: number
  readonly nodeId: number
  readonly rpm: number
  readonly voltage?: number
  readonly current?: number
  readonly temperatureK?: number
  readonly temperatureC?: number
  readonly errorCount: number
  readonly powerRatingPct: number
  readonly lastSeenAtMs: number
}

export type CanParameterSave = {
  readonly nodeId: number
  readonly status: "pending" | "saved" | "error"
  readonly error?: string
}

export type CanFirmwareUpdate = {
  readonly nodeId: number
  readonly fileName: string
  readonly fileSize: number
  readonly bytesServed: number
  readonly status: "starting" | "in_progress" | "completed" | "error"
  readonly error?: string
  readonly startedAtMs: number
  readonly updatedAtMs: number
  /** Goes on after the update is completed: the node may still ask for a piece that got lost. */
  readonly lastReadAtMs?: number
}

export type CanBusSnapshot = {
  readonly status: "idle" | "requesting" | "active" | "stopping"
  /** 1 or 2, while active. */
  readonly bus?: number
  readonly error?: string
  readonly framesReceived: number
  readonly lastFrameAtMs?: number
  /** Ascending by `nodeId`. */
  readonly nodes: readonly CanNode[]
  /** Ascending by `escIndex`. */
  readonly escTelemetry: readonly CanEscStatus[]
  readonly parameterSaves: readonly CanParameterSave[]
  readonly firmwareUpdate?: CanFirmwareUpdate
}

export type CanBusServiceHost = {
  /** Completes once the vehicle has accepted to forward this bus. */
  readonly confirmForward: (bus: number) => Promise<void>
  readonly sendCommand: SendCommand
  readonly scheduler: Scheduler
  readonly session: Pick<MessageLink, "send"> & {
    readonly sendTogether: (messages: readonly MavlinkMessage[]) => Promise<void>
  }
  readonly emit: () => void
  readonly appendStatusEntry: AppendStatusEntry
  readonly getTargetSystem: () => number
  readonly getTargetComponent: () => number
  readonly isArmed: () => boolean
}

export type CanBusService = {
  readonly getSnapshot: () => CanBusSnapshot
  /** The link has no room for the bus that it forwards. */
  readonly isStarved: () => boolean
  readonly start: (bus: number) => Promise<void>
  readonly stop: () => Promise<void>
  readonly processCanFrame: (frame: MessageOf<"CAN_FRAME">) => void
  readonly refreshNode: (nodeId: number) => Promise<void>
  readonly restartNode: (nodeId: number) => Promise<void>
  readonly fetchAllParameters: (nodeId: number) => Promise<void>
  readonly writeParameter: (nodeId: number, name: string, value: CanValue) => Promise<void>
  readonly saveParameters: (nodeId: number) => Promise<void>
  readonly applyAndSave: (
    nodeId: number,
    writes: readonly { readonly name: string; readonly value: CanValue }[],
  ) => Promise<void>
  readonly startFirmwareUpdate: (nodeId: number, fileName: string, image: Uint8Array) => Promise<void>
  readonly cancelFirmwareUpdate: () => void
  readonly reset: () => void
  readonly destroy: () => void
}

// ---- Onboard logs. Two engines: a plain one that lists, and one that proves what it downloaded.

export type OnboardLogEntry = {
  readonly id: number
  readonly sizeBytes: number
  /** Seconds since 1970; 0 when the vehicle doesn't know. */
  readonly timeUtc: number
}

export type OnTransferProgress = (progress: TransferProgress) => void

export type LogDownloadHost = {
  readonly scheduler: Scheduler
  readonly session: MessageLink
  readonly getVehicle: () => VehicleIdentity | undefined
}

export type TextCodec = {
  readonly encode: (text: string) => Uint8Array
  readonly decode: (bytes: Uint8Array) => string
}

export type VerifiedLogDownloadHost = LogDownloadHost & {
  readonly session: { readonly onStatus: (listener: (status: TransportStatus) => void) => () => void }
  readonly text: TextCodec
  /** A clock that never jumps. */
  readonly nowMs: () => number
  /** Whether the other engine is reading. */
  readonly isReadElsewhere: () => boolean
}

export type LogDownloadPhase = "downloading" | "verifying"

export type VerifiedLogOptions = {
  readonly timeUtc?: number
  readonly signal?: AbortSignal
  readonly onPhase?: (phase: LogDownloadPhase) => void
}

export type LogSelection = {
  readonly id: number
  readonly sizeBytes: number
  readonly timeUtc?: number
  readonly path?: string
}

export type LogTransferReport = {
  readonly method: string
  /** As it was checked. A log that was still open may have grown since it was chosen. */
  readonly selection: LogSelection
  /** The request window; null where there is none. */
  readonly packets: number | null
  readonly sizeBytes: number
  readonly transferMs: number
  readonly verificationMs: number
  readonly totalMs: number
  readonly bytesPerSecond: number
  readonly requests: number
  readonly retries: number
  readonly transferRequests: number
  readonly transferRetries: number
  readonly verification: "log-coverage" | "independent-log-reread" | "remote-crc32-before-after"
  /** Eight hexadecimal digits. */
  readonly crc32: string
}

export type VerifiedLog = { readonly bytes: Uint8Array; readonly report: LogTransferReport }

export type OnboardLogsHost = {
  /** Runs long work while screens are told less often. */
  readonly bulk: <Result>(work: () => Promise<Result>) => Promise<Result>
  /** Adds a line for the user. */
  readonly notice: (text: string) => void
}

export type MavftpLogOptions = Pick<MavftpBurstOptions, "signal"> & {
  /** Adds no line for the user. */
  readonly silent?: boolean
}

export type LogCommandsHost = {
  readonly assertNotArmed: (text: string) => void
  readonly getVehicle: () => VehicleIdentity | undefined
  readonly send: (message: MavlinkMessage) => Promise<void>
  readonly appendStatusEntry: AppendStatusEntry
  readonly emit: () => void
}

// ---- Video transmitter, on-screen display, firmware

export type VtxBand = {
  readonly name: string
  /** One character, or empty. */
  readonly letter: string
  readonly isFactory: boolean
  /** In MHz, one per channel; 0 is a disabled channel. */
  readonly frequencies: readonly number[]
}

export type VtxTable = {
  readonly version: 2
  readonly numChannels: number
  readonly bands: readonly VtxBand[]
}

export type VtxDomain = {
  readonly readVtxTable: () => Promise<VtxTable | undefined>
  readonly writeVtxTable: (table: VtxTable) => Promise<void>
  readonly restoreDefaultVtxTable: () => Promise<VtxTable>
}

export type OsdShorthandEntry = { readonly from: string; readonly to: string }

export type OsdShorthandTable = { readonly entries: readonly OsdShorthandEntry[] }

export type OsdDomain = {
  readonly readOsdShorthand: () => Promise<OsdShorthandTable | undefined>
  readonly writeOsdShorthand: (table: OsdShorthandTable) => Promise<void>
}

export type BootloaderImages = {
  readonly embedded?: Uint8Array
  readonly installed?: Uint8Array
  readonly embeddedError?: string
  readonly installedError?: string
}

export type FirmwareDomainHost = {
  readonly remoteFiles: RemoteFileClient
  readonly commands: VehicleCommands
  readonly discardRetainedParameters: () => void
  readonly isConnected: () => boolean
}

export type FirmwareDomain = {
  readonly readBootloaderImages: () => Promise<BootloaderImages>
  readonly rebootToBootloader: () => Promise<void>
  readonly rebootToDfu: () => Promise<void>
  readonly flashBootloader: () => Promise<void>
}

export type BlobFileHost = {
  readonly remoteFiles: RemoteFileClient
  readonly appendStatusEntry: AppendStatusEntry
}

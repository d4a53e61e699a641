// The border between the page and the desktop host. What is not written here does not cross.
// The host puts `nimbrelDesktop` on the page before any script of the page runs. In a plain browser it is
// missing, and only what needs it is left out. Records are copied on their way, never shared, and a failed
// call rejects with an Error whose message is the host's own sentence.
import type { VideoStreamConfig } from "../basics/videoStreamConfig"
import type { TransportStatus } from "./link"
import type { UsbDeviceFacts, UsbResult, UsbSetup } from "./usb"

export type DesktopBridge = {
  /** Names the kind of desktop host. Nothing reads it. */
  readonly platform: string
  readonly video: VideoBridge
  readonly updates: UpdatesBridge
  readonly maps: MapsBridge
  readonly luaLibrary: LuaLibraryBridge
  readonly logs: LogsBridge
  readonly downloads: DownloadsBridge
  readonly listSerialPorts: () => Promise<readonly NativeSerialPortInfo[]>
  /** Nothing when the user cancels the file dialog. */
  readonly openSnapshotFile: () => Promise<SnapshotFile | undefined>
  readonly saveSnapshotLibrary: (request: SnapshotSaveRequest) => Promise<SavedFile | undefined>
  readonly saveSnapshotBackup: (request: SnapshotSaveRequest) => Promise<SavedFile | undefined>
  readonly firmware: FirmwareBridge
  readonly socket: SocketBridge
}

declare global {
  var nimbrelDesktop: DesktopBridge | undefined
  /** The standalone video window has this one alone. */
  var nimbrelVideo: VideoBridge | undefined
}

export type Unsubscribe = () => void

// Native links ------------------------------------------------------------------------------------------

/** Sockets and serial ports that the host holds for the page. The page chooses the id: a new one per link. */
export type SocketBridge = {
  /** Resolves when the link is up. Subscribe first: the statuses on the way there are sent at once. */
  readonly open: (socketId: string, options: NativeSocketOpenOptions) => Promise<void>
  /** Resolves when the bytes are written. */
  readonly send: (socketId: string, bytes: Uint8Array) => Promise<void>
  /** Ignores an id that is not open. */
  readonly close: (socketId: string) => Promise<void>
  readonly subscribe: (
    socketId: string,
    onFrame: (bytes: Uint8Array) => void,
    onStatus: (status: TransportStatus) => void,
  ) => Unsubscribe
}

export type NativeSocketOpenOptions = {
  readonly kind: "native-serial" | "tcp" | "udp"
  /** Serial: the path as listed. */
  readonly path?: string
  /** Serial: a whole number from 1200 to 2,000,000. */
  readonly baudRate?: number
  /** TCP and UDP: the peer. UDP without a peer stays with the first that speaks. */
  readonly remoteHost?: string
  readonly remotePort?: number
  /** UDP: the port to listen on. */
  readonly localPort?: number
}

export type NativeSerialPortInfo = {
  readonly path: string
  readonly friendlyName?: string
  readonly manufacturer?: string
  readonly serialNumber?: string
  /** Present on USB ports alone. */
  readonly vendorId?: string
  readonly productId?: string
}

// Files -------------------------------------------------------------------------------------------------

export type SavedFile = { readonly path: string; readonly name: string }
export type SnapshotFile = SavedFile & { readonly contents: string }

export type SnapshotSaveRequest = {
  /** Written without asking, where the host allows it. */
  readonly existingPath?: string
  readonly title?: string
  readonly suggestedName?: string
  readonly contents: string
}

/** The folder that receives downloaded logs and telemetry recordings. */
export type LogsBridge = {
  readonly getDirectory: () => Promise<string | undefined>
  /** Nothing when the user cancels the folder dialog. */
  readonly chooseDirectory: () => Promise<string | undefined>
  /** Never overwrites: an existing name gets a number. Up to 512 MiB. */
  readonly save: (name: string, bytes: Uint8Array) => Promise<SavedFile>
}

/** What the browser saves for the page. */
export type DownloadsBridge = {
  /**
   * To be asked once for each `blob:` address, before its download begins. Resolves when the browser has ended it,
   * and answers nothing when there is no file: cancelled, the disk is full, the folder refuses.
   */
  readonly ended: (address: string) => Promise<SavedFile | undefined>
}

/** The library crosses as JSON text. */
export type LuaLibraryBridge = {
  readonly load: () => Promise<string | undefined>
  readonly save: (library: string) => Promise<void>
  readonly fetchSource: (httpsAddress: string) => Promise<string>
}

export type MapsBridge = { readonly tile: (path: string) => Promise<MapTileResult> }
export type MapTileResult = {
  readonly type: "image/png" | "image/jpeg" | "image/webp"
  readonly bytes: Uint8Array
}

// Camera streams ----------------------------------------------------------------------------------------

export type VideoBridge = {
  /** Null when nothing was saved yet. */
  readonly load: () => Promise<readonly VideoStreamConfig[] | null>
  readonly save: (streams: readonly VideoStreamConfig[]) => Promise<void>
  /** The first call starts the relay. */
  readonly endpoint: () => Promise<VideoRelayEndpoint>
  readonly openWindow: () => Promise<void>
  /** For the standalone video window alone. Answers the new state. */
  readonly setAlwaysOnTop: (onTop: boolean) => Promise<boolean>
}

/** What the relay tells a player between the pictures. After any but "connecting" it closes the connection. */
export type VideoRelayStatus = {
  readonly type: "status"
  readonly state: "connecting" | "error" | "denied" | "invalid"
  readonly message: string
}

export type VideoRelayEndpoint = {
  readonly url: string
  readonly token: string
  readonly maxStreams: number
  readonly alwaysOnTop: boolean
}

// Application update ------------------------------------------------------------------------------------

export type UpdatesBridge = {
  /** Resolves when the check has ended, with all its prompts. */
  readonly check: () => Promise<void>
  readonly onMessage: (listener: (message: UpdatePromptMessage) => void) => Unsubscribe
  /** The response is the index of the chosen button. */
  readonly reply: (id: string, response: number, checkboxChecked: boolean) => void
}

export type UpdatePromptMessage =
  | {
      readonly kind: "prompt"
      readonly id: string
      readonly title: string
      readonly detail: string
      readonly buttons: readonly string[]
      /** What Escape answers. */
      readonly cancelId?: number
      /** Offers to stay quiet for a week. */
      readonly snooze?: boolean
      /** 0 to 100 */
      readonly percent?: number
    }
  | { readonly kind: "progress"; readonly id: string; readonly percent: number }
  | { readonly kind: "close"; readonly id: string }

export type UpdatePromptReply = {
  readonly id: string
  readonly response: number
  readonly checkboxChecked: boolean
}

// Firmware ----------------------------------------------------------------------------------------------

export type FirmwareBridge = DfuDeviceBridge & {
  /** Keeps the page's timers exact while it flashes over DFU. */
  readonly setDfuActive: (active: boolean) => Promise<void>
  readonly dfuScan: () => Promise<readonly DfuDevice[]>
  readonly dfuSelect: (deviceId: string) => Promise<void>
  readonly flashSerial: (
    request: SerialFlashRequest,
    onProgress: FlashProgress,
  ) => Promise<BootloaderIdentity>
  readonly list: (boardId: number, vehicleType?: string) => Promise<FirmwareListing>
  readonly listDronecanNode: (boardId: number) => Promise<FirmwareListing>
  readonly download: (address: string) => Promise<Uint8Array>
}

/** The one DFU device that `dfuSelect` has named. It is closed when the page goes away. */
export type DfuDeviceBridge = {
  readonly dfuOpen: () => Promise<UsbDeviceFacts>
  readonly dfuSelectConfiguration: (value: number) => Promise<UsbDeviceFacts>
  readonly dfuClaimInterface: (interfaceNumber: number) => Promise<void>
  readonly dfuSelectAlternate: (interfaceNumber: number, alternateSetting: number) => Promise<void>
  readonly dfuControlIn: (
    setup: UsbSetup,
    length: number,
  ) => Promise<UsbResult & { readonly bytes?: Uint8Array }>
  readonly dfuControlOut: (setup: UsbSetup, bytes: Uint8Array) => Promise<UsbResult>
  readonly dfuClose: () => Promise<void>
}

/** The ratio runs from 0 to 1 in every phase. */
export type FlashProgress = (phase: string, ratio: number) => void

export type DfuDevice = {
  readonly deviceId: string
  readonly productName?: string
  readonly serialNumber?: string
}

export type SerialFlashRequest = {
  /** "firmware-" and 1 to 64 letters, digits or dashes. */
  readonly id: string
  /** The USB serial port, as listed. */
  readonly path: string
  readonly image: FlashImage
}

export type FlashImage = {
  /** The board that it was built for. */
  readonly boardId: number
  readonly image: Uint8Array
  /** What belongs into external flash. */
  readonly extf?: Uint8Array
}

export type BootloaderIdentity = {
  readonly bootloaderRevision: number
  readonly boardId: number
  readonly boardRevision: number
  /** In bytes: what the firmware may occupy. */
  readonly flashSize: number
  readonly bootloaderVersion?: string
}

export type FirmwareListing = {
  readonly releaseTypes: readonly string[]
  readonly entries: readonly FirmwareManifestEntry[]
}

export type FirmwareManifestEntry = {
  readonly vehicletype: "Copter" | "Plane" | "Rover" | "Sub" | "AntennaTracker" | "AP_Periph" | "Blimp"
  readonly platform: string
  readonly boardId: number
  readonly url: string
  /** OFFICIAL, BETA, LATEST, DEV, DIRTY or STABLE-4.6.3 */
  readonly releaseType: string
  readonly versionStr: string
  readonly latest: boolean
  readonly format: string
  readonly brandName?: string
  readonly manufacturer?: string
  readonly imageSize?: number
  readonly gitSha?: string
}

// What travels between the page and the host: requests with their answers, and events from the host.
// The names and types of the requests follow from the bridge that the page sees.
import type {
  BootloaderIdentity,
  DesktopBridge,
  FirmwareBridge,
  SerialFlashRequest,
  UpdatePromptMessage,
  UpdatesBridge,
} from "../../contracts/desktop"
import type { TransportStatus } from "../../contracts/link"

/** {"socket.open": (socketId, options) => Promise<void>, ...} */
export type BridgeRequests = Calls<"video", DesktopBridge["video"]> &
  Calls<"updates", Omit<UpdatesBridge, "onMessage">> &
  Calls<"maps", DesktopBridge["maps"]> &
  Calls<"luaLibrary", DesktopBridge["luaLibrary"]> &
  Calls<"logs", DesktopBridge["logs"]> &
  Calls<"downloads", DesktopBridge["downloads"]> &
  Calls<"firmware", Omit<FirmwareBridge, "flashSerial">> &
  Calls<"socket", Omit<DesktopBridge["socket"], "subscribe">> &
  Pick<
    DesktopBridge,
    "listSerialPorts" | "openSnapshotFile" | "saveSnapshotLibrary" | "saveSnapshotBackup"
  > & {
    /** Its progress arrives as "flashProgress" events. */
    readonly "firmware.flashSerial": (request: SerialFlashRequest) => Promise<BootloaderIdentity>
  }

type Calls<Group extends string, Bridge> = {
  readonly [Name in keyof Bridge & string as `${Group}.${Name}`]: Bridge[Name]
}

export type RequestName = keyof BridgeRequests

export type BridgeEvents = {
  readonly socketFrame: [socketId: string, bytes: Uint8Array]
  readonly socketStatus: [socketId: string, status: TransportStatus]
  readonly updatePrompt: [message: UpdatePromptMessage]
  readonly flashProgress: [requestId: string, phase: string, ratio: number]
}

export type EventName = keyof BridgeEvents

/** Without an id nobody waits for the answer. */
export type PageMessage = {
  readonly request: string
  readonly id?: number
  readonly args: readonly unknown[]
}

export type HostMessage =
  | { readonly answer: number; readonly value?: unknown }
  /** `unknownRequest`: this host is older than the page's bridge. */
  | { readonly answer: number; readonly error: string; readonly unknownRequest?: true }
  | { readonly event: EventName; readonly args: readonly unknown[] }

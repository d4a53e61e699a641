// What the firmware controller knows, what it needs from outside, and what it shows.

import { withoutUndefined } from "../../basics/records"
import type {
  BootloaderIdentity,
  FirmwareManifestEntry,
  FlashImage,
  FlashProgress,
} from "../../contracts/desktop"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import type { BootloaderIo } from "../bootloader/BootloaderIo"
import {
  type BoardTarget,
  type FirmwareChannel,
  type FirmwareVehicle,
  installedFirmwareVersion,
} from "../builds/filterFirmwareBuilds"
import type { ReportDfuProgress } from "../dfu/DfuSeFlasher"
import type { DfuResult } from "../dfu/runDfuFlash"
import type { Inflate } from "../images/apj"
import type { HexImage } from "../images/intelHex"

export type FirmwareUpdateHost = {
  readonly targets: readonly BoardTarget[]
  readonly list: (boardId: number) => Promise<readonly FirmwareManifestEntry[]>
  readonly download: (address: string) => Promise<Uint8Array>
  readonly inflate: Inflate
  readonly base64: (text: string) => Uint8Array
  /** Fails on what is not UTF-8. */
  readonly decode: (bytes: Uint8Array) => string
  /** In hexadecimal digits. */
  readonly md5: (bytes: Uint8Array) => string
  readonly now: () => number
  /** Ends the link although the controller is busy, and detaches the controller. */
  readonly disconnect: () => Promise<void>
  // These three go to the port or device that the user has chosen.
  readonly openSerial: () => Promise<BootloaderIo>
  readonly dfu: (image: HexImage, progress: ReportDfuProgress) => Promise<DfuResult>
  readonly flashSerial?: (image: FlashImage, progress: FlashProgress) => Promise<BootloaderIdentity>
}

export type FirmwareRuntime = Pick<
  ArduPilotRuntime,
  | "getSnapshot"
  | "subscribe"
  | "reboot"
  | "rebootToBootloader"
  | "rebootToDfu"
  | "resetParametersToDefaults"
  | "listRemoteDirectory"
  | "uploadRemoteFile"
  | "downloadRemoteFileBurst"
  | "deleteRemotePath"
  | "renameRemotePath"
>

/** The vehicle as it was when an operation began. `check` fails once it is another, or may not be touched. */
export type CapturedVehicle = { readonly port: FirmwareRuntime; readonly check: () => void }

export type FirmwareMode = "usb" | "sd" | "dfu"
export type FirmwareCommand = "reboot" | "bootloader" | "dfu" | "reset"
export type Report = (label: string, ratio?: number) => void

export type CurrentBoard = {
  readonly name: string
  readonly boardId: number
  readonly version: string
  /** For example "ArduCopter". */
  readonly vehicle: string
  readonly heli: boolean
}

/** A file of the user's own has no entry. */
type LoadedFile = { readonly name: string; readonly entry?: FirmwareManifestEntry }
export type LoadedApj = LoadedFile & FlashImage & { readonly kind: "apj"; readonly signed: boolean }
export type LoadedHex = LoadedFile & { readonly kind: "hex"; readonly hex: HexImage }
export type LoadedFirmware = LoadedApj | LoadedHex

export type FirmwareState = {
  /** The label of the one operation that runs. It holds the page in place. */
  readonly busy: string
  /** That operation changes a device, and must not be cut off: it holds the link and the window, too. */
  readonly writing: boolean
  readonly error: string
  readonly notice: string
  readonly progress: { readonly label: string; readonly ratio?: number } | undefined
  readonly usb: boolean
  /** Kept when the link ends: flashing over USB begins only then. */
  readonly current: CurrentBoard | undefined
  readonly target: BoardTarget | undefined
  readonly vehicle: FirmwareVehicle
  readonly channel: FirmwareChannel
  readonly mode: FirmwareMode
  /** Nothing until the server has answered for this target. */
  readonly entries: readonly FirmwareManifestEntry[] | undefined
  readonly listBusy: boolean
  readonly listError: string
  readonly update: { readonly version: string; readonly target: string } | undefined
  readonly updateError: string
  readonly loaded: LoadedFirmware | undefined
  /** The whole .abin file, once it is known to hold the loaded image. */
  readonly sdBytes: Uint8Array | undefined
  readonly sdStatus: string
  readonly identity: BootloaderIdentity | undefined
  readonly cache: { readonly count: number; readonly bytes: number }
  /** Goes up whenever what would be written may have changed. */
  readonly artifactRevision: number
}

export type LoadedSummary = {
  readonly name: string
  readonly kind: LoadedFirmware["kind"]
  readonly size: number
  readonly boardId?: number
  readonly signed: boolean
  readonly version?: string
  readonly source?: string
}

export type FirmwareSnapshot = Omit<FirmwareState, "entries" | "loaded" | "sdBytes"> & {
  readonly connected: boolean
  /** Why the connected vehicle may not be touched. */
  readonly blocked: string
  /** The server has answered for this target. */
  readonly listed: boolean
  readonly builds: readonly FirmwareManifestEntry[]
  readonly loaded: LoadedSummary | undefined
  readonly sdReady: boolean
}

export const NOTHING_LOADED = { loaded: undefined, sdBytes: undefined, sdStatus: "尚未检测" } as const
export const NOTHING_SAID = { error: "", notice: "", progress: undefined } as const

export const FIRST_STATE: FirmwareState = {
  ...NOTHING_LOADED,
  ...NOTHING_SAID,
  busy: "",
  writing: false,
  usb: false,
  current: undefined,
  target: undefined,
  vehicle: "Copter",
  channel: "all",
  mode: "usb",
  entries: undefined,
  listBusy: false,
  listError: "",
  update: undefined,
  updateError: "",
  identity: undefined,
  cache: { count: 0, bytes: 0 },
  artifactRevision: 0,
}

const VEHICLES: Readonly<Record<string, FirmwareVehicle>> = {
  ArduCopter: "Copter",
  ArduPlane: "Plane",
  ArduRover: "Rover",
}

export function readCurrentBoard({
  hardware: { board },
  vehicle,
}: RuntimeSnapshot): CurrentBoard | undefined {
  return (
    board && {
      name: board.reportedBoardName ?? "",
      boardId: board.boardType,
      version: installedFirmwareVersion(board),
      vehicle: vehicle?.vehicle ?? "",
      heli: vehicle?.isHelicopter === true,
    }
  )
}

/** Nothing for a vehicle whose firmware isn't offered here. */
export const firmwareVehicleOf = ({ heli, vehicle }: CurrentBoard): FirmwareVehicle | undefined =>
  heli ? "Heli" : VEHICLES[vehicle]

// The server keeps the other forms of a build beside its .apj file.
export const hexAddress = (apjAddress: string): string => apjAddress.replace(/\.apj$/, "_with_bl.hex")
export const abinAddress = (apjAddress: string): string => apjAddress.replace(/\.apj$/, ".abin")

export function summarize(loaded: LoadedFirmware): LoadedSummary {
  const { name, kind, entry } = loaded
  const image =
    loaded.kind === "hex"
      ? { size: loaded.hex.totalBytes, signed: false, source: entry && hexAddress(entry.url) }
      : { size: loaded.image.length, signed: loaded.signed, source: entry?.url, boardId: loaded.boardId }
  return withoutUndefined({ name, kind, version: entry?.versionStr, ...image })
}

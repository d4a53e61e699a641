// Which board and which firmware does the vehicle run? After identification this asks for the version message and
// the boot banner. From the answers follow the hardware record, whether the vehicle serves files, and which
// profile describes its parameters.

import { errorText } from "../../basics/errorText"
import { withoutUndefined } from "../../basics/records"
import { Turns } from "../../basics/Turns"
import type { MessageOf } from "../../contracts/messages"
import type { ParameterEntry } from "../../contracts/parameters"
import type { VehicleFirmware, VehicleMetadata } from "../../contracts/profiles"
import type { SendCommand } from "../../contracts/services"
import type { HardwareBoard, HardwareState, UartsFile, VehicleKind } from "../../contracts/vehicle"
import { COPTER_47_OVERRIDES } from "../../metadata/profiles"
import { isFirmwareAtLeast } from "../../metadata/releases"
import { MAV_CMD } from "../../protocol/enumerations"
import { MAVLINK_MESSAGE_IDS } from "../../protocol/messageCatalogue"
import { type Wait, Waits } from "../Waits"
import { parseBoardIdLine, parseFirmwareBanner, parseRcOutLine } from "./bootBanner"
import { type BannerFacts, readHardwareBoard } from "./hardwareBoard"
import { ParameterOrder } from "./ParameterOrder"
import { UartsFileWatch, type UartsFileWatchHost, type UartsRefreshContext } from "./UartsFileWatch"

const VERSION_TIMEOUT_MS = 3000
/** Long enough for a second request: a radio may lose the first, or its answer. */
const SUPPORT_TIMEOUT_MS = 8000
/** Only the banner names the board, and not every board has a name. */
const BANNER_REQUESTS = 5
/** All of its lines have come by then. */
const BANNER_PERIOD_MS = 3000
const NO_FTP = "This controller did not advertise MAVFTP support."

export type MetadataByVehicle = Readonly<Partial<Record<VehicleFirmware, VehicleMetadata>>>

export type VehicleMetadataDomainHost = UartsFileWatchHost & {
  readonly sendCommand: SendCommand
}

export class VehicleMetadataDomain {
  readonly #host: VehicleMetadataDomainHost
  readonly #defaultMetadata: VehicleMetadata
  readonly #metadataByVehicle: MetadataByVehicle
  readonly #versionWaits: Waits<HardwareBoard>
  readonly #uarts: UartsFileWatch
  readonly #parameterOrder = new ParameterOrder()
  #metadata: VehicleMetadata
  #board: HardwareBoard | undefined
  #banner: BannerFacts = {}
  #pwmOutputCount: number | undefined
  #bannerRequests = { count: 0, lastMs: 0 }
  #autopilotVersionRequested = false
  /** One for each link. */
  readonly #turns = new Turns()

  constructor(
    host: VehicleMetadataDomainHost,
    defaultMetadata: VehicleMetadata,
    metadataByVehicle: MetadataByVehicle = {},
  ) {
    this.#host = host
    this.#defaultMetadata = defaultMetadata
    this.#metadataByVehicle = metadataByVehicle
    this.#metadata = defaultMetadata
    this.#versionWaits = new Waits(host.scheduler)
    this.#uarts = new UartsFileWatch(host)
  }

  // ---- The profile

  getActiveMetadata(): VehicleMetadata {
    return this.#metadata
  }

  applyFirmwareMetadata(vehicle: VehicleKind): void {
    const metadata = vehicle === "Unknown" ? undefined : this.#metadataByVehicle[vehicle]
    if (!metadata || metadata === this.#metadata) return
    this.#metadata = metadata
    this.#host.emit()
  }

  // ---- The board

  heartbeat(): void {
    this.#askForBanner()
    if (!this.#autopilotVersionRequested) void this.requestAutopilotVersion()
  }

  #askForBanner(): void {
    const { count, lastMs } = this.#bannerRequests
    const nowMs = this.#host.scheduler.nowMs()
    if (this.#banner.reportedBoardName !== undefined || count === BANNER_REQUESTS) return
    if (count > 0 && nowMs - lastMs < BANNER_PERIOD_MS) return
    this.#bannerRequests = { count: count + 1, lastMs: nowMs }
    this.#host.sendCommand(MAV_CMD.DO_SEND_BANNER, [0, 0, 0, 0, 0, 0, 0]).catch(() => {})
  }

  /** Never fails: the next heartbeat asks again. */
  async requestAutopilotVersion(): Promise<void> {
    this.#autopilotVersionRequested = true
    const isCurrent = this.#turns.join()
    const wait = this.#beginVersionWait(VERSION_TIMEOUT_MS)
    try {
      // The message itself is the answer.
      const params = [MAVLINK_MESSAGE_IDS.AUTOPILOT_VERSION, 0, 0, 0, 0, 0, 0] as const
      await this.#host.sendCommand(MAV_CMD.REQUEST_MESSAGE, params)
      await wait.result
    } catch (failure) {
      const reason = errorText(failure, "Unknown AUTOPILOT_VERSION request error.")
      wait.cancel(new Error(reason))
      if (!isCurrent()) return
      this.#autopilotVersionRequested = false
      this.#host.appendStatusEntry("warning", `Failed to identify board metadata: ${reason}`)
      this.#host.emit()
    }
  }

  processAutopilotVersion(message: MessageOf<"AUTOPILOT_VERSION">): void {
    const board = readHardwareBoard(message, this.#banner, this.#host.scheduler.nowMs())
    this.#board = board
    this.#versionWaits.resolveAll(board)
    this.#uarts.begin(board.ftpSupported)
  }

  /** Hears every text of the vehicle and keeps what the boot banner tells. */
  acceptNoticeMetadata(text: string): void {
    this.#pwmOutputCount = parseRcOutLine(text) ?? this.#pwmOutputCount
    const reportedBoardName = parseBoardIdLine(text)
    const reportedFirmwareString = parseFirmwareBanner(text)
    if (reportedBoardName === undefined && reportedFirmwareString === undefined) return
    const found: BannerFacts = {
      ...(reportedBoardName !== undefined && { reportedBoardName }),
      ...(reportedFirmwareString !== undefined && { reportedFirmwareString }),
    }
    this.#banner = { ...this.#banner, ...found }
    if (!this.#board) return
    this.#board = { ...this.#board, ...found }
    this.#host.emit()
  }

  waitForAutopilotVersion(timeoutMs = VERSION_TIMEOUT_MS): Wait<HardwareBoard> {
    if (this.#board) return { result: Promise.resolve(this.#board), cancel() {} }
    return this.#beginVersionWait(timeoutMs)
  }

  rejectAutopilotVersionWaiters(error: Error): void {
    this.#versionWaits.rejectAll(error)
  }

  /** Completes when the vehicle serves files, and fails when it does not. */
  async requireMavftpSupport(): Promise<void> {
    if (!this.#host.vehicle()) throw new Error("MAVFTP requires an identified vehicle.")
    if (!this.#board && !this.#autopilotVersionRequested) void this.requestAutopilotVersion()
    const board = await this.waitForAutopilotVersion(SUPPORT_TIMEOUT_MS).result
    if (!board.ftpSupported) throw new Error(NO_FTP)
  }

  getBoard(): HardwareBoard | undefined {
    return this.#board
  }

  getUarts(): UartsFile {
    return this.#uarts.file
  }

  getPwmOutputCount(): number | undefined {
    return this.#pwmOutputCount
  }

  getHardware(): HardwareState {
    return withoutUndefined({
      board: this.getBoard(),
      uartsFile: this.getUarts(),
      pwmOutputCount: this.getPwmOutputCount(),
    })
  }

  // ---- The serial ports

  setUartsRefreshContext(context: UartsRefreshContext): void {
    this.#uarts.setContext(context)
  }

  clearUartsRefresh(): void {
    this.#uarts.clearRefresh()
  }

  // ---- The parameter list

  /** Sorted by name, and with the definitions of the firmware that really runs. */
  decorateParameters(entries: readonly ParameterEntry[]): readonly ParameterEntry[] {
    const sorted = this.#parameterOrder.sort(entries)
    return this.#usesCopter47() ? sorted.map(applyVersionedDefinition) : sorted
  }

  // ---- Life

  reset(): void {
    this.#turns.begin()
    this.#board = undefined
    this.#banner = {}
    this.#bannerRequests = { count: 0, lastMs: 0 }
    this.#pwmOutputCount = undefined
    this.#autopilotVersionRequested = false
    this.#metadata = this.#defaultMetadata
    this.#uarts.reset()
  }

  shutdown(): void {
    this.#turns.begin()
    this.#uarts.clearRefresh()
    this.#versionWaits.rejectAll(new Error("Runtime destroyed before AUTOPILOT_VERSION was received."))
  }

  #usesCopter47(): boolean {
    const isCopter = this.#host.vehicle()?.vehicle === "ArduCopter"
    return isCopter && isFirmwareAtLeast(this.#board?.firmwareVersionParts, 4, 7) === true
  }

  #beginVersionWait(timeoutMs: number): Wait<HardwareBoard> {
    return this.#versionWaits.begin(
      timeoutMs,
      () => new Error(`Timed out waiting for AUTOPILOT_VERSION after ${timeoutMs}ms.`),
    )
  }
}

function applyVersionedDefinition(entry: ParameterEntry): ParameterEntry {
  const { definition } = entry
  const changes = definition && COPTER_47_OVERRIDES[definition.id]
  return changes ? { ...entry, definition: { ...definition, ...changes } } : entry
}

// The vehicle keeps a file that lists its serial ports and counts their bytes. It is read once after the vehicle
// is known, and again and again while the user looks at the serial ports over USB; never while another file is
// on its way.

import { errorText } from "../../basics/errorText"
import { Turns } from "../../basics/Turns"
import type { MavftpReadOptions } from "../../contracts/files"
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import type { AppendStatusEntry } from "../../contracts/services"
import type { UartsFile, VehicleIdentity } from "../../contracts/vehicle"
import { parseUartsText } from "../../parameters/uarts"

const UARTS_FILE_PATH = "@SYS/uarts.txt"
const READ_TIMEOUT_MS = 15_000
const REFRESH_INTERVAL_MS = 20_000

export const IDLE_UARTS_FILE: UartsFile = { status: "idle", path: UARTS_FILE_PATH, mappings: [] }

export type UartsRefreshContext = {
  readonly usbConnected: boolean
  /** The serial ports are on the screen. */
  readonly requested: boolean
}

export type UartsFileWatchHost = {
  readonly scheduler: Scheduler
  readonly vehicle: () => VehicleIdentity | undefined
  readonly remoteFiles: {
    readonly isTransferInFlight: () => boolean
    readonly readRemoteTextFile: (path: string, options: MavftpReadOptions) => Promise<string>
  }
  readonly appendStatusEntry: AppendStatusEntry
  readonly emit: () => void
}

export class UartsFileWatch {
  readonly #host: UartsFileWatchHost
  #file: UartsFile = IDLE_UARTS_FILE
  #context: UartsRefreshContext = { usbConnected: false, requested: false }
  /** The vehicle serves files, and the first read has begun. */
  #started = false
  #timer: Cancellable | undefined
  /** One for each link. */
  readonly #turns = new Turns()

  constructor(host: UartsFileWatchHost) {
    this.#host = host
  }

  get file(): UartsFile {
    return this.#file
  }

  /** The vehicle has told whether it serves files. */
  begin(ftpSupported: boolean): void {
    if (this.#started || this.#file.status !== "idle") return
    if (!ftpSupported) {
      this.#file = { ...IDLE_UARTS_FILE, status: "unsupported" }
      return
    }
    this.#started = true
    void this.fetch()
    this.ensureRefresh()
  }

  setContext(context: UartsRefreshContext): void {
    this.#context = { ...context }
    if (this.#isWanted()) this.ensureRefresh()
    else this.clearRefresh()
  }

  ensureRefresh(): void {
    if (this.#timer || !this.#started || !this.#isWanted()) return
    this.#timer = this.#host.scheduler.repeat(() => {
      const busy = this.#file.status === "loading" || this.#host.remoteFiles.isTransferInFlight()
      if (!busy && this.#isWanted()) void this.fetch()
    }, REFRESH_INTERVAL_MS)
  }

  clearRefresh(): void {
    this.#timer?.cancel()
    this.#timer = undefined
  }

  /** Never fails: the record tells how it went. */
  async fetch(): Promise<void> {
    if (!this.#host.vehicle()) return
    const isCurrent = this.#turns.join()
    const { error: _, ...before } = this.#file
    this.#file = { ...before, status: "loading" }
    this.#host.emit()
    try {
      const text = await this.#read()
      if (!isCurrent()) return
      this.#file = withText(before, text, this.#host.scheduler.nowMs())
      this.#host.appendStatusEntry("info", `Fetched ${UARTS_FILE_PATH} via MAVFTP.`)
    } catch (failure) {
      if (!isCurrent()) return
      const error = errorText(failure, "Unknown MAVFTP error.")
      this.#file = { ...IDLE_UARTS_FILE, status: isNotFound(failure) ? "missing" : "error", error }
      this.#host.appendStatusEntry("warning", `Unable to fetch ${UARTS_FILE_PATH}: ${error}`)
    }
    this.#host.emit()
  }

  reset(): void {
    this.#turns.begin()
    this.#file = IDLE_UARTS_FILE
    this.#started = false
    this.clearRefresh()
  }

  /** A missing file stays missing; anything else deserves a second try. */
  async #read(): Promise<string> {
    const read = () =>
      this.#host.remoteFiles.readRemoteTextFile(UARTS_FILE_PATH, { timeoutMs: READ_TIMEOUT_MS })
    try {
      return await read()
    } catch (failure) {
      if (isNotFound(failure)) throw failure
      return read()
    }
  }

  #isWanted(): boolean {
    return this.#context.usbConnected && this.#context.requested
  }
}

/** Keeps the last text that differed: comparing the two shows which ports are busy. */
function withText(before: UartsFile, rawText: string, fetchedAtMs: number): UartsFile {
  const changed = before.rawText !== undefined && before.rawText !== rawText
  const previousRawText = changed ? before.rawText : before.previousRawText
  const previousFetchedAtMs = changed ? before.fetchedAtMs : before.previousFetchedAtMs
  return {
    status: "ready",
    path: UARTS_FILE_PATH,
    mappings: parseUartsText(rawText),
    rawText,
    fetchedAtMs,
    ...(previousRawText !== undefined && { previousRawText }),
    ...(previousFetchedAtMs !== undefined && { previousFetchedAtMs }),
  }
}

function isNotFound(failure: unknown): boolean {
  return /file not found/i.test(errorText(failure, ""))
}

// The vehicle's logs as the rest of the program reaches them: over the log messages, and as files on its card.
import type { RemoteEntry, RemoteFileDownloads } from "../../contracts/files"
import type {
  LogCommandsHost,
  MavftpLogOptions,
  OnboardLogEntry,
  OnboardLogsHost,
  OnTransferProgress,
} from "../../contracts/services"
import type { LogDownload } from "./LogDownload"
import { targetOf } from "./logMessages"

/** A flight controller's, then the simulator's. */
export const MAVFTP_LOG_DIRECTORIES: readonly string[] = ["/APM/LOGS", "/logs"]

export class OnboardLogsApi {
  readonly #logDownload: LogDownload
  readonly #files: RemoteFileDownloads
  readonly #host: OnboardLogsHost

  constructor(logDownload: LogDownload, files: RemoteFileDownloads, host: OnboardLogsHost) {
    this.#logDownload = logDownload
    this.#files = files
    this.#host = host
  }

  listOnboardLogs(): Promise<readonly OnboardLogEntry[]> {
    return this.#logDownload.listLogs()
  }

  listMavftpLogs(): Promise<readonly RemoteEntry[]> {
    return listMavftpLogFiles(path => this.#files.listRemoteDirectory(path))
  }

  async downloadOnboardLog(
    id: number,
    sizeBytes: number,
    onProgress?: OnTransferProgress,
  ): Promise<Uint8Array> {
    const bytes = await this.#host.bulk(() => this.#logDownload.downloadLog(id, sizeBytes, onProgress))
    this.#host.notice(`Downloaded onboard log ${id} (${bytes.length} bytes).`)
    return bytes
  }

  async downloadMavftpLog(
    path: string,
    onProgress?: OnTransferProgress,
    { silent, ...options }: MavftpLogOptions = {},
  ): Promise<Uint8Array> {
    const bytes = await this.#files.downloadRemoteFileBurst(path, onProgress, options)
    if (!silent) this.#host.notice(`Downloaded ${path} via MAVFTP (${bytes.length} bytes).`)
    return bytes
  }
}

export class LogCommands {
  readonly #host: LogCommandsHost

  constructor(host: LogCommandsHost) {
    this.#host = host
  }

  /** The vehicle never answers this: whoever asks must look at its storage afterwards. */
  async eraseOnboardLogs(): Promise<void> {
    const host = this.#host
    host.assertNotArmed("Disarm the vehicle before erasing onboard logs.")
    const vehicle = host.getVehicle()
    if (!vehicle) throw new Error("Connect to a vehicle before erasing onboard logs.")
    await host.send({ type: "LOG_ERASE", ...targetOf(vehicle) })
    host.appendStatusEntry("warning", "Erasing all onboard dataflash logs (LOG_ERASE sent).")
    host.emit()
  }
}

/** The files of the first directory that has any. Fails only when no directory could be listed. */
export async function listMavftpLogFiles(
  list: RemoteFileDownloads["listRemoteDirectory"],
  directories = MAVFTP_LOG_DIRECTORIES,
): Promise<readonly RemoteEntry[]> {
  const failures: unknown[] = []
  for (const directory of directories) {
    try {
      const files = (await list(directory)).filter(entry => entry.kind === "file")
      if (files.length > 0) return files
    } catch (error) {
      failures.push(error)
    }
  }
  if (failures.length > 0 && failures.length === directories.length) throw failures[0]
  return []
}

export type MavftpLogEntry = { readonly log: OnboardLogEntry; readonly path: string; readonly name: string }

/** The logs among a directory's files, one for each number, by rising number. */
export function mavftpLogEntries(entries: readonly RemoteEntry[]): readonly MavftpLogEntry[] {
  const byId = new Map<number, MavftpLogEntry>()
  for (const { name, path, sizeBytes = 0 } of entries) {
    const id = Number(/^(\d+)\.bin$/i.exec(name.trim())?.[1])
    if (!Number.isNaN(id) && !byId.has(id)) byId.set(id, { log: { id, sizeBytes, timeUtc: 0 }, path, name })
  }
  return [...byId.values()].sort((a, b) => a.log.id - b.log.id)
}

// The vehicle's files as the rest of the program uses them: the client's operations, each change told in the
// status lines, and long downloads kept from loading the page.
import type {
  MavftpBurstOptions,
  MavftpUploadOptions,
  RemoteEntry,
  RemoteEntryKind,
  RemoteFileClient,
  TransferProgress,
} from "../../contracts/files"

/**
 * 536,870,912 bytes, passed as maxBytes with every download that goes through
 * downloadRemoteFileBurst.
 */
const REMOTE_BURST_CAP_BYTES = 512 * 1024 * 1024
const PARAM_PACK_CAP_BYTES = 4 * 1024 * 1024
/** The question mark asks the firmware to add its default values. */
const PARAM_PACK_REMOTE_PATH = "@PARAM/param.pck?withdefaults=1"

export type RemoteFilesHost = {
  /** Runs long work while snapshots come less often. */
  readonly bulk: <T>(work: () => Promise<T>) => Promise<T>
  /**
   * Called only after the client's promise has resolved, so a failed operation leaves no line
   * here.
   */
  readonly notice: (text: string) => void
}

/**
 * Renaming is optional, so a client without it still fits; renameRemotePath looks for it at each
 * call.
 */
export type RemoteFilesClient = Omit<RemoteFileClient, "renameRemotePath"> &
  Partial<Pick<RemoteFileClient, "renameRemotePath">>

export class RemoteFilesApi {
  readonly #client: RemoteFilesClient
  readonly #host: RemoteFilesHost

  constructor(client: RemoteFilesClient, host: RemoteFilesHost) {
    this.#client = client
    this.#host = host
  }

  listRemoteDirectory(path = "@SYS"): Promise<readonly RemoteEntry[]> {
    return this.#client.listRemoteDirectory(path)
  }

  downloadRemoteFile(path: string): Promise<Uint8Array> {
    return this.#client.downloadRemoteFile(path)
  }

  downloadRemoteFileBurst(
    path: string,
    onProgress?: (progress: TransferProgress) => void,
    { signal }: Pick<MavftpBurstOptions, "signal"> = {},
  ): Promise<Uint8Array> {
    // Spreading undefined adds nothing, so without a callback or signal the client gets maxBytes
    // alone, not keys set to undefined.
    const options = {
      maxBytes: REMOTE_BURST_CAP_BYTES,
      ...(onProgress && { onProgress }),
      ...(signal && { signal }),
    }
    // Passed as a function, so that the transfer starts when the host runs it, not before.
    return this.#host.bulk(() => this.#client.downloadRemoteFileBurst(path, options))
  }

  async downloadParamPack(options: MavftpBurstOptions = {}): Promise<Uint8Array> {
    // maxBytes comes last and so replaces the caller's own: a request for 10 MiB still goes out as
    // 4,194,304 bytes. Signal and callback pass through unchanged.
    const capped = { ...options, maxBytes: PARAM_PACK_CAP_BYTES }
    const bytes = await this.#client.downloadRemoteFileBurst(PARAM_PACK_REMOTE_PATH, capped)
    this.#host.notice(`Fetched packed param defaults via MAVFTP (${bytes.length} bytes).`)
    return bytes
  }

  /**
   * A rejection from the client passes to the caller untouched, and the notice is skipped.
   */
  async uploadRemoteFile(path: string, bytes: Uint8Array, options?: MavftpUploadOptions): Promise<void> {
    await this.#client.uploadRemoteFile(path, bytes, options)
    this.#host.notice(`Uploaded ${path} via MAVFTP.`)
  }

  async deleteRemotePath(path: string, kind: RemoteEntryKind = "file"): Promise<void> {
    await this.#client.deleteRemotePath(path, kind)
    this.#host.notice(`Removed ${path} via MAVFTP.`)
  }

  async renameRemotePath(oldPath: string, newPath: string): Promise<void> {
    // Checked before anything is sent. As the method is async, the caller sees a rejected promise,
    // not a synchronous throw.
    if (!this.#client.renameRemotePath) throw new Error("当前连接不支持重命名。")
    await this.#client.renameRemotePath(oldPath, newPath)
    this.#host.notice(`Renamed ${oldPath} to ${newPath} via MAVFTP.`)
  }
}

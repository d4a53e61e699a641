// Files on the vehicle, as the program reads and writes them over MAVLink FTP.

export type RemoteEntryKind = "file" | "directory"

export type RemoteEntry = {
  readonly name: string
  readonly path: string
  readonly kind: RemoteEntryKind
  /** Files only; absent when the vehicle does not tell. */
  readonly sizeBytes?: number
}

export type TransferProgress = {
  /** By whoever the file goes to. */
  readonly bytesReceived: number
  /** 0 when the size is not known. */
  readonly totalBytes: number
}

/** Whoever starts long work keeps the handle and passes the signal on. */
export type AbortHandle = Pick<AbortController, "signal" | "abort">

export type MavftpReadOptions = {
  /** How long one request may wait for its answer. */
  readonly timeoutMs?: number
  /** Stop after this many bytes. */
  readonly byteLimit?: number
  /** Fail beyond this many bytes. */
  readonly maxBytes?: number
  readonly signal?: AbortSignal
  readonly onProgress?: (progress: TransferProgress) => void
}

export type MavftpBurstOptions = Omit<MavftpReadOptions, "byteLimit">

/** An existing file is replaced unless `overwrite` is false. */
export type MavftpUploadOptions = Pick<MavftpReadOptions, "signal" | "onProgress"> & {
  readonly overwrite?: boolean
}

/** The vehicle's files. Operations queue up: one runs at a time. */
export type RemoteFileClient = {
  readonly listRemoteDirectory: (path: string) => Promise<readonly RemoteEntry[]>
  readonly downloadRemoteFile: (path: string) => Promise<Uint8Array>
  readonly readRemoteFile: (path: string, options?: MavftpReadOptions) => Promise<Uint8Array>
  readonly readRemoteTextFile: (path: string, options?: MavftpReadOptions) => Promise<string>
  readonly readRemoteFilePrefix: (
    path: string,
    byteCount: number,
    options?: MavftpReadOptions,
  ) => Promise<Uint8Array>
  readonly downloadRemoteFileBurst: (path: string, options?: MavftpBurstOptions) => Promise<Uint8Array>
  readonly uploadRemoteFile: (path: string, bytes: Uint8Array, options?: MavftpUploadOptions) => Promise<void>
  readonly deleteRemotePath: (path: string, kind?: RemoteEntryKind) => Promise<void>
  readonly renameRemotePath: (oldPath: string, newPath: string) => Promise<void>
  readonly createRemoteDirectory: (path: string) => Promise<void>
}

/** Long downloads as the program's other parts start them: seldom snapshots, and a generous limit. */
export type RemoteFileDownloads = Pick<RemoteFileClient, "listRemoteDirectory"> & {
  readonly downloadRemoteFileBurst: (
    path: string,
    onProgress?: (progress: TransferProgress) => void,
    options?: Pick<MavftpBurstOptions, "signal">,
  ) => Promise<Uint8Array>
}

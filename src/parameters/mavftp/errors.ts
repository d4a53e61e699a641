// How a file operation on the vehicle fails.

import { errorText } from "../../basics/errorText"
import { MAV_FTP_ERR } from "../../protocol/enumerations"
import type { FtpPayload } from "./payload"

const MESSAGES: ReadonlyMap<number, string> = new Map([
  [MAV_FTP_ERR.NONE, "No error"],
  [MAV_FTP_ERR.FAIL, "Unknown FTP failure"],
  [MAV_FTP_ERR.INVALID_DATA_SIZE, "Invalid FTP data size"],
  [MAV_FTP_ERR.INVALID_SESSION, "Invalid FTP session"],
  [MAV_FTP_ERR.NO_SESSIONS_AVAILABLE, "No FTP sessions available"],
  [MAV_FTP_ERR.EOF, "End of file"],
  [MAV_FTP_ERR.UNKNOWN_COMMAND, "Unknown FTP command"],
  [MAV_FTP_ERR.FILE_EXISTS, "File already exists"],
  [MAV_FTP_ERR.FILE_PROTECTED, "File is protected"],
  [MAV_FTP_ERR.FILE_NOT_FOUND, "File not found"],
])

export function mavftpErrorMessage(errorCode: number, errno?: number): string {
  if (errorCode === MAV_FTP_ERR.FAIL_ERRNO)
    return errno === undefined ? "FTP failure with errno" : `FTP failure with errno ${errno}`
  return MESSAGES.get(errorCode) ?? `FTP error ${errorCode}`
}

/** The vehicle said no. */
export class MavftpRequestError extends Error {
  override readonly name = "MavftpRequestError"
  /** MAV_FTP_ERR. */
  readonly errorCode: number
  /** The vehicle's own operating system error, where it tells one. */
  readonly errno?: number

  constructor(errorCode: number, errno?: number) {
    super(mavftpErrorMessage(errorCode, errno))
    this.errorCode = errorCode
    if (errno !== undefined) this.errno = errno
  }

  static from({ data }: FtpPayload): MavftpRequestError {
    return new MavftpRequestError(data[0] ?? 0, data[1])
  }
}

export const isRefusal = (error: unknown, ...errorCodes: readonly number[]): error is MavftpRequestError =>
  error instanceof MavftpRequestError && errorCodes.includes(error.errorCode)

const ENOENT = 2

export const isMavftpNotFound = (error: unknown): boolean =>
  isRefusal(error, MAV_FTP_ERR.FILE_NOT_FOUND) ||
  (isRefusal(error, MAV_FTP_ERR.FAIL_ERRNO) && error.errno === ENOENT)

/** The vehicle said nothing. */
export class MavftpTimeoutError extends Error {
  override readonly name = "MavftpTimeoutError"
}

export class MavftpAbortError extends Error {
  override readonly name = "MavftpAbortError"
  readonly aborted = true

  constructor(message = "MAVFTP burst download was aborted.") {
    super(message)
  }
}

/** The file arrived whole, and the vehicle would not have it. */
export class MavftpUploadRejectedError extends Error {
  override readonly name = "MavftpUploadRejectedError"
  readonly path: string

  constructor(path: string, cause: unknown) {
    super(`The vehicle refused ${path} when it was closed; the previous contents are unchanged.`, { cause })
    this.path = path
  }
}

/** An upload that ended early: why, and what it has left behind on the vehicle. */
export class MavftpUploadError extends Error {
  override readonly name = "MavftpUploadError"
  readonly remains: string

  constructor(failure: unknown, remains: string) {
    // A refused file says of itself what has become of the old one. Here `remains` knows better.
    const cause = failure instanceof MavftpUploadRejectedError ? failure.cause : failure
    super(`${errorText(cause, "Unknown MAVFTP upload error.")} ${remains}`, { cause })
    this.remains = remains
  }
}

/** What a failed download had already received from the beginning of the file. */
export type PartialTransfer = { readonly bytes: Uint8Array; readonly declaredSize: number }

export function withPartialTransfer(error: unknown, partialTransfer: PartialTransfer): unknown {
  const hasBytes = partialTransfer.bytes.length > 0
  return error instanceof Error && hasBytes ? Object.assign(error, { partialTransfer }) : error
}

// Writing a file so that the vehicle never holds half of it under its own name: a half-written script would run
// at the next start. The new content arrives under a temporary name, the old file moves aside, the new one
// takes its place, and the old one goes last. (A card refuses to rename a file onto an existing one.)

import { succeeds } from "../../basics/succeeds"
import type { MavftpUploadOptions } from "../../contracts/files"
import { MAV_FTP_ERR, MAV_FTP_OPCODE } from "../../protocol/enumerations"
import {
  isRefusal,
  MavftpAbortError,
  MavftpRequestError,
  MavftpTimeoutError,
  MavftpUploadError,
  MavftpUploadRejectedError,
} from "./errors"
import type { FtpRequest } from "./FtpRequests"
import { encodePaths, fitsOneRequest } from "./paths"
import { type FtpPayload, MAVFTP_CHUNK_BYTES } from "./payload"

/** No real files: the vehicle takes their content apart when they are closed, and knows no other names there. */
const VIRTUAL_FILE = /^\/?@(?:VTX|OSD)(?:\/|$)/

/** One request and its answer. A refusal fails. */
export type Ask = (request: FtpRequest) => Promise<FtpPayload>

export async function uploadFile(
  ask: Ask,
  path: string,
  bytes: Uint8Array,
  options: MavftpUploadOptions = {},
): Promise<void> {
  const { overwrite = true } = options
  if (VIRTUAL_FILE.test(path)) return writeFile(ask, path, path, bytes, options)
  const isThere = await exists(ask, path)
  if (isThere && !overwrite) throw new MavftpRequestError(MAV_FTP_ERR.FILE_EXISTS)
  const arriving = `${path}.new~`
  const aside = `${path}.old~`
  if (!(await canRename(ask, arriving))) return writeInPlace(ask, path, bytes, isThere, options)
  let isOldAside = false
  try {
    await writeFile(ask, arriving, path, bytes, { ...options, overwrite: true })
    if (isThere) {
      await succeeds(remove(ask, aside))
      // From here on only an answer tells under which name the old file stands.
      isOldAside = true
      await rename(ask, path, aside)
    }
    await rename(ask, arriving, path).catch(async (error: unknown) => {
      // When only the answer got lost, nothing is left under the old name.
      if (!(error instanceof MavftpTimeoutError) || (await exists(ask, arriving))) throw error
    })
  } catch (error) {
    if (isOldAside) {
      await succeeds(rename(ask, aside, path))
      isOldAside = await exists(ask, aside).catch(() => true)
    }
    const isNewGone = await discard(ask, arriving)
    const remains = describeRemains(isThere, isOldAside ? aside : "", isNewGone ? "" : arriving)
    throw new MavftpUploadError(error, remains)
  }
  if (isThere) await succeeds(remove(ask, aside))
}

function describeRemains(isThere: boolean, oldName: string, newName: string): string {
  if (!oldName && !newName) return isThere ? "原文件未改动。" : "飞控上没有留下该文件。"
  const old = oldName ? `原文件可能名为 ${oldName}。` : isThere ? "原文件未改动。" : ""
  return `${old}${newName ? `未完成的内容可能名为 ${newName}。` : ""}请重新连接后检查。`
}

/** For vehicles that can't rename. Here a failure costs the old file, and says so. */
async function writeInPlace(
  ask: Ask,
  path: string,
  bytes: Uint8Array,
  isThere: boolean,
  options: MavftpUploadOptions,
): Promise<void> {
  const session = await createFile(ask, path, true).catch(async (error: unknown) => {
    // Nothing was written. When only the answer got lost, the file may be empty.
    const isAsBefore =
      error instanceof MavftpRequestError && (await exists(ask, path).catch(() => !isThere)) === isThere
    const remains = isAsBefore ? describeRemains(isThere, "", "") : `请检查 ${path}，必要时重新上传。`
    throw new MavftpUploadError(error, remains)
  })
  try {
    await fillFile(ask, session, path, bytes, options)
  } catch (error) {
    const isGone = await discard(ask, path)
    const lost = isThere ? "原文件已被覆盖。" : ""
    const left = isGone ? "飞控上没有留下该文件。" : `${path} 可能不完整，请删除或重新上传。`
    throw new MavftpUploadError(error, `${lost}${left}`)
  }
}

async function writeFile(
  ask: Ask,
  path: string,
  shownPath: string,
  bytes: Uint8Array,
  options: MavftpUploadOptions,
): Promise<void> {
  const session = await createFile(ask, path, options.overwrite ?? true)
  await fillFile(ask, session, shownPath, bytes, options)
}

/** Opens an empty file for writing. */
async function createFile(ask: Ask, path: string, overwrite: boolean): Promise<number> {
  const create = { opcode: MAV_FTP_OPCODE.CREATE_FILE, data: encodePaths(path) }
  const { session } = await ask(create).catch(async (error: unknown) => {
    if (!overwrite || !isRefusal(error, MAV_FTP_ERR.FILE_EXISTS)) throw error
    await remove(ask, path)
    return ask(create)
  })
  return session
}

async function fillFile(
  ask: Ask,
  session: number,
  shownPath: string,
  bytes: Uint8Array,
  { signal, onProgress }: MavftpUploadOptions,
): Promise<void> {
  const close = () => ask({ opcode: MAV_FTP_OPCODE.TERMINATE_SESSION, session })
  try {
    for (let offset = 0; offset < bytes.length; offset += MAVFTP_CHUNK_BYTES) {
      if (signal?.aborted) throw new MavftpAbortError("The file transfer was cancelled.")
      const data = bytes.subarray(offset, offset + MAVFTP_CHUNK_BYTES)
      await ask({ opcode: MAV_FTP_OPCODE.WRITE_FILE, session, offset, data })
      onProgress?.({ bytesReceived: offset + data.length, totalBytes: bytes.length })
    }
  } catch (error) {
    await succeeds(close())
    throw error
  }
  await close().catch((error: unknown) => {
    throw new MavftpUploadRejectedError(shownPath, error)
  })
}

async function exists(ask: Ask, path: string): Promise<boolean> {
  try {
    const { session } = await ask({ opcode: MAV_FTP_OPCODE.OPEN_FILE_RO, data: encodePaths(path) })
    await succeeds(ask({ opcode: MAV_FTP_OPCODE.TERMINATE_SESSION, session }))
    return true
  } catch (error) {
    // A vehicle that is busy with another file refuses too, and has then said nothing about this one.
    // The errno is not looked at: on a board, another thread may have overwritten it.
    if (isRefusal(error, MAV_FTP_ERR.FILE_NOT_FOUND, MAV_FTP_ERR.FAIL_ERRNO)) return false
    throw error
  }
}

/** Asks with a file that isn't there: any answer but "unknown command" comes from a vehicle that can. */
async function canRename(ask: Ask, path: string): Promise<boolean> {
  if (!fitsOneRequest(path, path)) return false
  try {
    await rename(ask, path, path)
    return true
  } catch (error) {
    if (error instanceof MavftpRequestError) return !isRefusal(error, MAV_FTP_ERR.UNKNOWN_COMMAND)
    throw error
  }
}

/** Removes what an upload has left. True when nothing is there any more, or never was. */
async function discard(ask: Ask, path: string): Promise<boolean> {
  try {
    await remove(ask, path)
    return true
  } catch (error) {
    return error instanceof MavftpRequestError && !(await exists(ask, path).catch(() => true))
  }
}

const rename = async (ask: Ask, from: string, to: string): Promise<unknown> =>
  ask({ opcode: MAV_FTP_OPCODE.RENAME, data: encodePaths(from, to) })

const remove = async (ask: Ask, path: string): Promise<unknown> =>
  ask({ opcode: MAV_FTP_OPCODE.REMOVE_FILE, data: encodePaths(path) })

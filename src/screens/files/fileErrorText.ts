// Why a file operation failed, in words for the user.

import { MavftpAbortError, MavftpRequestError, MavftpUploadError } from "../../parameters/mavftp/errors"
import { MAV_FTP_ERR } from "../../protocol/enumerations"

const REFUSALS: ReadonlyMap<number, string> = new Map([
  [MAV_FTP_ERR.FAIL, "飞控拒绝了文件操作"],
  [MAV_FTP_ERR.FAIL_ERRNO, "飞控文件系统错误"],
  [MAV_FTP_ERR.INVALID_DATA_SIZE, "文件路径或请求长度无效"],
  [MAV_FTP_ERR.INVALID_SESSION, "文件会话已失效"],
  [MAV_FTP_ERR.NO_SESSIONS_AVAILABLE, "飞控文件会话正忙"],
  [MAV_FTP_ERR.UNKNOWN_COMMAND, "固件不支持此操作"],
  [MAV_FTP_ERR.FILE_EXISTS, "目标名称已存在"],
  [MAV_FTP_ERR.FILE_PROTECTED, "文件或目录受保护"],
  [MAV_FTP_ERR.FILE_NOT_FOUND, "文件或目录不存在"],
])

const ACCESS_DENIED =
  "飞控拒绝访问（errno 13）：文件可能具有只读属性，或目录非空。MAVFTP 不提供修改 FAT 文件属性的接口；只读文件需通过读卡器清除只读属性后删除。"

export function fileManagerErrorText(error: unknown): string {
  if (error instanceof MavftpAbortError) return "下载已取消。"
  if (error instanceof MavftpUploadError && error.cause instanceof MavftpAbortError)
    return `上传已取消。${error.remains}`
  if (error instanceof MavftpUploadError)
    return `${fileManagerErrorText(error.cause).replace(/[。.]$/, "")}。${error.remains}`
  if (!(error instanceof MavftpRequestError)) return error instanceof Error ? error.message : String(error)
  const { errorCode, errno } = error
  if (errorCode === MAV_FTP_ERR.FAIL_ERRNO && errno === 13) return ACCESS_DENIED
  if (errorCode === MAV_FTP_ERR.FAIL_ERRNO && errno === 0)
    return "固件拒绝了此文件操作，但未提供具体原因（errno 0）。"
  const text = REFUSALS.get(errorCode) ?? "MAVFTP 操作失败"
  return errno === undefined ? text : `${text}（errno ${errno}）`
}

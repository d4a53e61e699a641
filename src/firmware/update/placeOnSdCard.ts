// A bootloader installs whatever it finds under one name on the SD card. So the file goes there under another name,
// is read back, and gets the real one only when every byte is right.
import { sameBytes } from "../../basics/bytes"
import type { TransferProgress } from "../../contracts/files"
import type { CapturedVehicle, Report } from "./firmwareState"

const UPLOAD_PATH = "/ardupilot-upload.tmp"
const UPDATE_PATH = "/ardupilot.abin"

export async function placeOnSdCard(
  { port, check }: CapturedVehicle,
  file: Uint8Array,
  report: Report,
): Promise<void> {
  const begin = (label: string) => {
    check()
    report(label, 0)
    return ({ bytesReceived }: TransferProgress) => report(label, bytesReceived / file.length)
  }
  check()
  const root = await port.listRemoteDirectory("/")
  // The card doesn't tell capitals from small letters.
  const find = (path: string) => root.find(({ name }) => `/${name.toLowerCase()}` === path)
  if ([UPLOAD_PATH, UPDATE_PATH].some(path => find(path)?.kind === "directory")) {
    throw new Error("升级目标路径不是文件。")
  }
  await port.uploadRemoteFile(UPLOAD_PATH, file, { overwrite: true, onProgress: begin("上传到 SD 卡") })
  const readBack = await port.downloadRemoteFileBurst(UPLOAD_PATH, begin("回读校验"))
  if (!sameBytes(readBack, file)) throw new Error("SD 卡回读与固件内容不一致，未启动升级。")
  check()
  if (find(UPDATE_PATH)) await port.deleteRemotePath(UPDATE_PATH, "file")
  check()
  await port.renameRemotePath(UPLOAD_PATH, UPDATE_PATH)
}

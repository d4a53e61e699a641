// Where downloaded logs and telemetry recordings go: on the desktop into the user's log folder, in a browser
// wherever it puts its downloads.
import { type DownloadEnd, downloadBinaryFile, downloadTextFile } from "../ui/download"

/** Makes sure that there is a folder. False when the user wants none. */
async function prepareFolder(outdated: string): Promise<boolean> {
  const desktop = globalThis.nimbrelDesktop
  if (!desktop) return true
  // An older desktop program may show a newer page.
  if (!desktop.logs) throw new Error(outdated)
  return Boolean((await desktop.logs.getDirectory()) || (await desktop.logs.chooseDirectory()))
}

async function save(name: string, bytes: Uint8Array): Promise<void> {
  const desktop = globalThis.nimbrelDesktop
  if (!desktop) {
    downloadBinaryFile(name, bytes)
    return
  }
  if (!desktop.logs) throw new Error("桌面日志保存接口不可用。")
  await desktop.logs.save(name, bytes)
}

export const recordingFiles = {
  prepare: () => prepareFolder("请重启更新后的桌面端。"),
  save,
  // A browser tells no page what became of its download.
  ...(!globalThis.nimbrelDesktop && { savedText: "已交给浏览器下载：" }),
}

const prepareDownload = () => prepareFolder("请重启更新后的桌面端以启用日志下载。")

export const logDownloads = {
  prepareDownload,
  /** The folder may have gone during a long download. Then the user chooses another one, or the log would be lost. */
  async saveFile(name: string, bytes: Uint8Array): Promise<void> {
    await prepareDownload()
    await save(name, bytes)
  },
}

export const logFiles = {
  directory: async (): Promise<string | undefined> => globalThis.nimbrelDesktop?.logs?.getDirectory(),
  choose: async (): Promise<string | undefined> => {
    const logs = globalThis.nimbrelDesktop?.logs
    if (!logs) throw new Error("请更新桌面端以启用日志下载目录。")
    return logs.chooseDirectory()
  },
}

/** A node's firmware comes in, and what is known of a CAN bus goes out. */
export const canFiles = {
  read: async (file: File): Promise<Uint8Array> => new Uint8Array(await file.arrayBuffer()),
  save: (name: string, text: string): void => void downloadTextFile(name, text),
}

/** Parameter lists, missions and fences. */
export const parameterTableFiles = {
  read: (file: File): Promise<string> => file.text(),
  save: (name: string, text: string): Promise<DownloadEnd> => downloadTextFile(name, text, "text/plain"),
}

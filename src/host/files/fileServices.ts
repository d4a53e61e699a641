// The files that the host keeps for the main window: logs, the script library and parameter snapshots.
import { join } from "node:path"
import type { RequestHandlers } from "../bridge/answerRequest"
import { isMainWindow, onlyFor } from "../bridge/senderChecks"
import { showFileDialog } from "../system/showFileDialog"
import { documentsFolder, downloadsFolder } from "../system/userFolders"
import { fetchLuaSource } from "./fetchLuaSource"
import { LogDirectoryStore } from "./LogDirectoryStore"
import { LuaLibraryStore } from "./LuaLibraryStore"
import { SnapshotFileService } from "./SnapshotFileService"

export function fileServices(userData: string): RequestHandlers {
  const logs = new LogDirectoryStore(join(userData, "log-download-directory.json"), present =>
    showFileDialog({ kind: "folder", title: "选择日志下载目录", start: present ?? downloadsFolder() }),
  )
  const library = new LuaLibraryStore(join(userData, "lua-library.json"))
  const snapshots = new SnapshotFileService({ documents: documentsFolder(), userData }, showFileDialog)
  const forLogs = onlyFor(isMainWindow, "仅主窗口可以保存日志。")
  const forLibrary = onlyFor(isMainWindow, "仅主窗口可以访问脚本库。")
  const forSnapshots = onlyFor(isMainWindow, "仅主窗口可以访问快照文件。")
  return {
    "logs.getDirectory": forLogs(() => logs.get()),
    "logs.chooseDirectory": forLogs(() => logs.select()),
    "logs.save": forLogs((_sender, name, bytes) => logs.save(name, bytes)),
    "luaLibrary.load": forLibrary(() => library.load()),
    "luaLibrary.save": forLibrary((_sender, text) => library.save(text)),
    "luaLibrary.fetchSource": forLibrary((_sender, address) => fetchLuaSource(address)),
    openSnapshotFile: forSnapshots(() => snapshots.open()),
    saveSnapshotLibrary: forSnapshots((_sender, request) =>
      snapshots.saveJsonWithDialog(request, "nimbrel-snapshot-library.json"),
    ),
    saveSnapshotBackup: forSnapshots((_sender, request) =>
      snapshots.saveJsonWithDialog(request, "nimbrel-snapshot.json"),
    ),
  }
}

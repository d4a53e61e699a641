// Lets the user choose files in the system's dialog. On a Linux desktop whose portals have none, the browser shows one
// of its own, where a double click and Enter cancel: only its button opens the file.
import { dirname } from "node:path"
import type { FileFilter } from "../system/dialogCommands"
import { showFileDialog } from "../system/showFileDialog"
import { downloadsFolder } from "../system/userFolders"
import type { DevToolsSession } from "./DevToolsPipe"

export async function useSystemFileChooser(session: DevToolsSession): Promise<void> {
  let start = downloadsFolder()
  /** As if the user did it. Answers what the function returns. */
  const onField = async (backendNodeId: number, functionDeclaration: string) => {
    const { object } = await session.send("DOM.resolveNode", { backendNodeId })
    const call = { functionDeclaration, userGesture: true, returnByValue: true }
    const { objectId = "" } = object
    const { result } = await session.send("Runtime.callFunctionOn", { objectId, ...call })
    return result.value
  }
  /** Where no such dialog is installed, the browser's own is better than none. */
  const chooseInBrowser = async (backendNodeId: number) => {
    await session.send("Page.setInterceptFileChooserDialog", { enabled: false })
    await onField(backendNodeId, "function () { this.click() }")
  }
  const choose = async (backendNodeId: number) => {
    const filters = filtersOf(String(await onField(backendNodeId, "function () { return this.accept }")))
    const dialog = { kind: "open", title: "打开文件", start, filters } as const
    const file = await showFileDialog(dialog).catch(() => chooseInBrowser(backendNodeId))
    if (!file) return
    start = dirname(file)
    await session.send("DOM.setFileInputFiles", { files: [file], backendNodeId })
  }
  session.on("Page.fileChooserOpened", ({ backendNodeId }) => {
    // The page may have gone meanwhile.
    if (backendNodeId !== undefined) choose(backendNodeId).catch(() => undefined)
  })
  await session.send("Page.setInterceptFileChooserDialog", { enabled: true })
}

/** Of a field's `accept`. Some write "LOG.BIN", some "log.bin". */
function filtersOf(accept: string): readonly FileFilter[] {
  const all = ["所有文件", "*"] as const
  if (!accept || accept.includes("/")) return [all]
  const endings = accept.split(",").map(ending => ending.trim())
  const name = `${endings.map(ending => ending.slice(1).toUpperCase()).join("、")} 文件`
  return [[name, endings.flatMap(ending => [`*${ending}`, `*${ending.toUpperCase()}`]).join(" ")], all]
}

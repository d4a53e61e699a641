// The system's own dialog for a file or a folder. It is another program, started without a shell. A click on the
// application's window may hide it, and the user asks again: then the new one takes its place.
import { execFile } from "node:child_process"
import { chineseEnvironment } from "./chineseEnvironment"
import { type DialogCommand, dialogCommands, type FileDialog } from "./dialogCommands"

/** The chosen path, or nothing when the user cancels. */
export type ShowFileDialog = (dialog: FileDialog) => Promise<string | undefined>

/** Ends the dialog that is open, as if the user had cancelled it. */
let closeLast: () => unknown = () => undefined

type Outcome = { readonly code: unknown; readonly output: string; readonly errorOutput: string }

export const showFileDialog: ShowFileDialog = async dialog => {
  for (const command of dialogCommands(dialog, process.platform)) {
    const { code, output, errorOutput } = await run(command)
    if (code === "ENOENT") continue
    if (code === 0) return output.replace(/\r?\n$/, "") || undefined
    if (code === 1 && command.wasCancelled(errorOutput)) return undefined
    throw new Error("无法打开系统文件对话框，请确认应用在桌面会话中运行。")
  }
  const remedy = process.platform === "linux" ? "，请安装 zenity 或 kdialog" : ""
  throw new Error(`未找到系统文件对话框${remedy}。`)
}

function run({ program, args, environment }: DialogCommand): Promise<Outcome> {
  closeLast()
  return new Promise(resolve => {
    const options = { env: { ...chineseEnvironment(), ...environment }, windowsHide: true }
    const child = execFile(program, args, options, (failure, output, errorOutput) => {
      process.off("exit", close)
      resolve({ code: failure && !child.killed ? failure.code : 0, output, errorOutput })
    })
    // A dialog must not outlive the application that waits for it.
    const close = () => child.kill()
    process.once("exit", close)
    closeLast = close
  })
}

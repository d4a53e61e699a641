// Lets the browser save something as a file of that name, and tells the user what came of it. On the desktop the host
// hears that from the browser. An ordinary browser shows its downloads, but tells no page whether they succeed.
import { showFileNotice } from "./fileNotice"

/** "handed over": the browser has the file, and nobody will know more. */
export type DownloadEnd = "saved" | "not saved" | "handed over"

export function downloadTextFile(
  name: string,
  text: string,
  type = "application/json",
): Promise<DownloadEnd> {
  return download(name, new Blob([text], { type }))
}

export function downloadBinaryFile(
  name: string,
  bytes: Uint8Array,
  type = "application/octet-stream",
): Promise<DownloadEnd> {
  return download(name, new Blob([Uint8Array.from(bytes)], { type }))
}

/** Never fails: whoever doesn't wait for it need not care. */
async function download(name: string, contents: Blob): Promise<DownloadEnd> {
  const address = URL.createObjectURL(contents)
  const ended = globalThis.nimbrelDesktop?.downloads?.ended(address)
  const link = document.createElement("a")
  link.href = address
  link.download = name
  link.rel = "noopener"
  link.hidden = true
  document.body.append(link)
  link.click()
  link.remove()
  // The browser reads the address after the click has returned.
  setTimeout(() => URL.revokeObjectURL(address))
  if (!ended) return "handed over"
  const saved = await ended.catch(() => undefined)
  if (saved) showFileNotice({ tone: "accent", title: "已保存", text: saved.path })
  else {
    const text = `${name}。如果不是您取消的，请检查下载文件夹的剩余空间和权限，然后重试。`
    showFileNotice({ tone: "warning", title: "文件未保存", text })
  }
  return saved ? "saved" : "not saved"
}

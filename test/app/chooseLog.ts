// Hands the log review a file as the file dialog does: by its place on the disk. The driver's own way copies it
// through the page as text, which takes seconds for each megabyte, and then holds on to the page for good.
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { Application } from "./startApplication"

export async function chooseLog(app: Application, name: string, bytes: Uint8Array): Promise<void> {
  const path = join(app.userDataFolder, name)
  await writeFile(path, bytes)
  await app.page.locator("#lr-file").waitFor({ state: "attached" })
  const browser = await app.page.context().newCDPSession(app.page)
  const { root } = await browser.send("DOM.getDocument", { depth: 0 })
  const { nodeId } = await browser.send("DOM.querySelector", { nodeId: root.nodeId, selector: "#lr-file" })
  await browser.send("DOM.setFileInputFiles", { nodeId, files: [path] })
  await browser.detach()
}

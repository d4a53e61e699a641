// Opens and saves parameter snapshots. A page may name the file to write, but only a JSON file in the user's
// documents or in the application's own folder is written without asking.
import { lstat, readFile, realpath } from "node:fs/promises"
import { basename, dirname, extname, join, resolve, sep } from "node:path"
import type { SavedFile, SnapshotFile, SnapshotSaveRequest } from "../../contracts/desktop"
import type { ShowFileDialog } from "../system/showFileDialog"
import { hasCode, replaceFile } from "./replaceFile"

export type SnapshotFolders = { readonly documents: string; readonly userData: string }

export class SnapshotFileService {
  readonly #folders: SnapshotFolders
  readonly #showDialog: ShowFileDialog

  constructor(folders: SnapshotFolders, showDialog: ShowFileDialog) {
    this.#folders = folders
    this.#showDialog = showDialog
  }

  async open(): Promise<SnapshotFile | undefined> {
    const start = this.#folders.documents
    const path = await this.#showDialog({ kind: "open", title: "Open Snapshot or Library", start })
    return path ? { path, name: basename(path), contents: await readFile(path, "utf8") } : undefined
  }

  async saveJsonWithDialog(
    request: SnapshotSaveRequest,
    defaultName: string,
  ): Promise<SavedFile | undefined> {
    if (typeof request?.contents !== "string") throw new Error("快照内容无效。")
    const path =
      (await this.#permitted(request.existingPath)) ?? (await this.#askForPath(request, defaultName))
    if (!path) return undefined
    // Replacing a link would leave the file behind it as it was.
    await replaceFile(await realpath(path).catch(() => path), request.contents)
    return { path, name: basename(path) }
  }

  #askForPath(
    { title, suggestedName }: SnapshotSaveRequest,
    defaultName: string,
  ): Promise<string | undefined> {
    const name = basename(String(suggestedName ?? "").trim()) || defaultName
    return this.#showDialog({
      kind: "save",
      title: String(title ?? ""),
      start: join(this.#folders.documents, name),
    })
  }

  /** The real path, where it may be written without a dialog. */
  async #permitted(existingPath: unknown): Promise<string | undefined> {
    if (typeof existingPath !== "string") return undefined
    const named = Object.values(this.#folders).map(folder => resolve(folder))
    const real = await Promise.all(named.map(folder => realpath(folder).catch(() => folder)))
    const path = resolve(existingPath)
    if (!isJsonInside(path, [...named, ...real])) return undefined
    const target = await realTarget(path).catch(() => undefined)
    return target && isJsonInside(target, real) ? target : undefined
  }
}

const isJsonInside = (path: string, folders: readonly string[]): boolean =>
  extname(path).toLowerCase() === ".json" && folders.some(folder => path.startsWith(folder + sep))

/** Where a write would end up. Fails for a link that leads nowhere, and for a folder that is missing. */
async function realTarget(path: string): Promise<string> {
  try {
    await lstat(path)
  } catch (failure) {
    if (!hasCode(failure, "ENOENT")) throw failure
    return join(await realpath(dirname(path)), basename(path))
  }
  return realpath(path)
}

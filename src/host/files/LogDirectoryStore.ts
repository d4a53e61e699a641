// The folder that receives downloaded logs and recordings. The user chooses it once. A log never takes the place of
// another: where its name is taken, it gets a number. Under that name it is always whole.
import { randomUUID } from "node:crypto"
import { open, realpath, rm, stat } from "node:fs/promises"
import { join } from "node:path"
import type { SavedFile } from "../../contracts/desktop"
import { finishBeforeExit } from "../beforeExit"
import { hasCode, moveFile, readReplacedFile, replaceFile, writeNewFile } from "./replaceFile"

const LOG_NAME = /^\d{4}(-\d{2}){5}\.(bin|tlog)$/
const MAX_LOG_BYTES = 512 * 1024 * 1024
const MAX_SAME_NAMES = 10_000

/** Is told the present folder, and answers nothing when the user cancels. */
type FolderChooser = (present: string | undefined) => Promise<string | undefined>

export class LogDirectoryStore {
  readonly #settingsFile: string
  readonly #choose: FolderChooser
  #folder: string | undefined
  #selecting: Promise<string | undefined> | undefined

  constructor(settingsFile: string, choose: FolderChooser) {
    this.#settingsFile = settingsFile
    this.#choose = choose
  }

  /** Nothing when the folder has gone, as on a stick that was pulled out. */
  async get(): Promise<string | undefined> {
    const before = this.#folder
    const remembered = before ?? (await this.#readSettings())
    const found = remembered === undefined ? undefined : await realFolder(remembered).catch(() => undefined)
    // The user may have chosen another one meanwhile.
    if (this.#folder === before) this.#folder = found
    return this.#folder
  }

  /** The dialog doesn't block the window. Asked for again, it is opened anew, and its answer counts for everybody. */
  select(): Promise<string | undefined> {
    const answer: Promise<string | undefined> = this.#askUser().then(folder =>
      this.#selecting === answer ? folder : this.#selecting,
    )
    this.#selecting = answer
    return answer
  }

  save(name: unknown, bytes: unknown): Promise<SavedFile> {
    return finishBeforeExit(this.#save(name, bytes))
  }

  async #save(name: unknown, bytes: unknown): Promise<SavedFile> {
    if (typeof name !== "string" || !LOG_NAME.test(name)) throw new Error("日志文件名无效。")
    if (!(bytes instanceof Uint8Array) || bytes.length === 0 || bytes.length > MAX_LOG_BYTES) {
      throw new Error("日志数据无效。")
    }
    const folder = await this.get()
    if (!folder) throw new Error("请重新选择日志下载目录。")
    const part = join(folder, `${name}.${randomUUID()}.part`)
    try {
      await writeNewFile(part, bytes)
      const free = await takeFreeName(folder, name)
      const path = join(folder, free)
      await moveFile(part, path).catch(async failure => {
        await rm(path)
        throw failure
      })
      return { path, name: free }
    } finally {
      await rm(part, { force: true }).catch(() => undefined)
    }
  }

  async #askUser(): Promise<string | undefined> {
    const chosen = await this.#choose(await this.get())
    if (!chosen) return undefined
    const folder = await realFolder(chosen)
    await replaceFile(this.#settingsFile, JSON.stringify(folder))
    this.#folder = folder
    return folder
  }

  async #readSettings(): Promise<string | undefined> {
    try {
      const stored: unknown = JSON.parse((await readReplacedFile(this.#settingsFile)) ?? "null")
      return typeof stored === "string" ? stored : undefined
    } catch {
      return undefined
    }
  }
}

async function realFolder(path: string): Promise<string> {
  const real = await realpath(path)
  if (!(await stat(real)).isDirectory()) throw new Error("请选择有效文件夹。")
  return real
}

/** Puts an empty file in the log's place, so that no other log takes the name. */
async function takeFreeName(folder: string, name: string): Promise<string> {
  for (let number = 0; number < MAX_SAME_NAMES; number++) {
    const candidate = number === 0 ? name : name.replace(".", ` (${number}).`)
    try {
      await (await open(join(folder, candidate), "wx")).close()
      return candidate
    } catch (failure) {
      if (!hasCode(failure, "EEXIST")) throw failure
    }
  }
  throw new Error("同名日志过多，请更换下载目录。")
}

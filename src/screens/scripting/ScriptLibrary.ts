// The user's own scripts on this computer. The library is one list, stored as a whole; what is shown changes only
// once it is stored. A library that can't be read is never written, so that whatever it holds can be rescued.
import { isRecord } from "../../basics/records"
import { validateScriptUpload } from "./scriptRules"

export type ScriptLibraryEntry = {
  readonly id: string
  /** Of its file. */
  readonly name: string
  readonly title: string
  readonly description: string
  readonly text: string
  readonly origin?: string
  /** Only the user's own copies can be changed and removed. */
  readonly personal: boolean
  readonly pinned: boolean
  /** Fetched from an address. */
  readonly remote?: boolean
  /** What may be changed in it, shown beside its text. */
  readonly guide?: string
  readonly updatedAt: number
}

/** A script that need not be in the library yet. */
export type ScriptDraft = Omit<ScriptLibraryEntry, "id" | "pinned" | "updatedAt"> & { readonly id?: string }

export type ScriptingHost = {
  /** Nothing when no library was stored yet. */
  readonly load: () => Promise<unknown>
  readonly save: (entries: readonly ScriptLibraryEntry[]) => Promise<void>
  readonly nextId: () => string
  readonly now: () => number
}

export type LibraryState = {
  readonly ready: boolean
  /** Why the library can't be used. */
  readonly storageError: string
  readonly libraryBusy: boolean
  readonly entries: readonly ScriptLibraryEntry[]
}

export const LONGEST_TITLE = 120
export const LONGEST_DESCRIPTION = 4000

export class ScriptLibrary {
  readonly #host: ScriptingHost
  readonly #onChange: () => void
  readonly #initialized: Promise<void>
  /** With its entries as they are stored. */
  #state: LibraryState = { ready: false, storageError: "", libraryBusy: false, entries: [] }

  constructor(host: ScriptingHost, samples: readonly ScriptLibraryEntry[], onChange: () => void) {
    this.#host = host
    this.#onChange = onChange
    this.#initialized = this.#initialize(samples)
  }

  getSnapshot(): LibraryState {
    const rank = ({ pinned, personal }: ScriptLibraryEntry) => (pinned ? 0 : 2) + (personal ? 0 : 1)
    const entries = this.#state.entries.toSorted((a, b) => rank(a) - rank(b) || a.name.localeCompare(b.name))
    return { ...this.#state, entries }
  }

  /** With an id it replaces that copy, and without one it is a new copy. */
  async saveCopy(draft: ScriptDraft): Promise<ScriptLibraryEntry> {
    await this.#initialized
    this.#assertFree()
    if (this.#state.storageError) throw new Error(this.#state.storageError)
    validateScriptUpload(draft.name, draft.text)
    if (draft.title.length > LONGEST_TITLE || draft.description.length > LONGEST_DESCRIPTION)
      throw new Error("名称或备份说明过长。")
    if (draft.id !== undefined && !this.#isPersonal(draft.id)) throw new Error("公共脚本请另存为个人副本。")
    const id = draft.id ?? this.#host.nextId()
    const saved = { ...draft, id, personal: true, pinned: true, updatedAt: this.#host.now() }
    await this.#store([...this.#without(id), saved])
    return saved
  }

  async removeLocal(id: string): Promise<void> {
    await this.#initialized
    this.#assertFree()
    if (!this.#isPersonal(id)) throw new Error("验证样例保留在仓库中。")
    await this.#store(this.#without(id))
  }

  async #initialize(samples: readonly ScriptLibraryEntry[]): Promise<void> {
    try {
      const stored = await this.#host.load()
      if (stored === undefined) await this.#host.save(samples)
      else if (!isLibrary(stored)) throw new Error("本地脚本库格式错误，未覆盖原数据。")
      this.#show({ ready: true, entries: stored?.map(entry => withPresentOrigin(entry, samples)) ?? samples })
    } catch (failure) {
      this.#show({ ready: true, entries: samples, storageError: `本地仓库读取或初始化失败：${failure}` })
    }
  }

  async #store(entries: readonly ScriptLibraryEntry[]): Promise<void> {
    this.#show({ libraryBusy: true })
    try {
      await this.#host.save(entries)
      this.#show({ entries })
    } finally {
      this.#show({ libraryBusy: false })
    }
  }

  #assertFree(): void {
    if (this.#state.libraryBusy) throw new Error("正在保存仓库。")
  }

  #isPersonal(id: string): boolean {
    return this.#state.entries.some(entry => entry.id === id && entry.personal)
  }

  #without(id: string): readonly ScriptLibraryEntry[] {
    return this.#state.entries.filter(entry => entry.id !== id)
  }

  #show(changes: Partial<LibraryState>): void {
    this.#state = { ...this.#state, ...changes }
    this.#onChange()
  }
}

function isLibrary(stored: unknown): stored is readonly ScriptLibraryEntry[] {
  const texts = ["id", "name", "text", "description", "title"]
  return (
    Array.isArray(stored) &&
    stored.every(entry => isRecord(entry) && texts.every(key => typeof entry[key] === "string"))
  )
}

function withPresentOrigin(
  entry: ScriptLibraryEntry,
  samples: readonly ScriptLibraryEntry[],
): ScriptLibraryEntry {
  const origin = samples.find(({ id }) => id === entry.id)?.origin
  return entry.personal || origin === undefined ? entry : { ...entry, origin }
}

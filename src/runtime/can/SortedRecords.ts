// Records by number, and the list of them that goes into a snapshot: the very same list until one has changed.

export class SortedRecords<Entry> {
  readonly #entries = new Map<number, Entry>()
  #list: readonly Entry[] | undefined

  get(key: number): Entry | undefined {
    return this.#entries.get(key)
  }

  set(key: number, entry: Entry): void {
    this.#entries.set(key, entry)
    this.#list = undefined
  }

  delete(key: number): void {
    this.#entries.delete(key)
    this.#list = undefined
  }

  /** Ascending by key. */
  get list(): readonly Entry[] {
    this.#list ??= [...this.#entries].sort(([one], [other]) => one - other).map(([, entry]) => entry)
    return this.#list
  }
}

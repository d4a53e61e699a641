// Sorts the parameter list by name. A table grows while it is downloaded, and is shown many times meanwhile: as
// long as the list only grows at its end, just the new names are put into place.

export class ParameterOrder {
  readonly #collator = new Intl.Collator()
  #ids: string[] = []
  /** Positions in the list, in the order of the names. */
  #order: number[] = []

  sort<Entry extends { readonly id: string }>(entries: readonly Entry[]): readonly Entry[] {
    const known = this.#ids.length
    const onlyGrown = entries.length >= known && this.#ids.every((id, index) => entries[index]?.id === id)
    if (onlyGrown) {
      for (const { id } of entries.slice(known)) this.#insert(id)
    } else {
      this.#ids = entries.map(({ id }) => id)
      this.#order = this.#ids.map((_, index) => index)
      this.#order.sort((a, b) => this.#compare(a, this.#ids[b]))
    }
    return this.#order.flatMap(index => entries[index] ?? [])
  }

  #insert(id: string): void {
    let from = 0
    let to = this.#order.length
    while (from < to) {
      const middle = (from + to) >>> 1
      if (this.#compare(this.#order[middle], id) <= 0) from = middle + 1
      else to = middle
    }
    this.#order.splice(from, 0, this.#ids.length)
    this.#ids.push(id)
  }

  #compare(index: number | undefined, id: string | undefined): number {
    return this.#collator.compare(this.#ids[index ?? 0] ?? "", id ?? "")
  }
}

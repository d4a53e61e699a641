// Functions that want to hear of something, called in the order in which they came. A listener that throws is
// logged and the others still hear.

export class ListenerSet<Told> {
  readonly #listeners = new Set<(told: Told) => void>()

  get size(): number {
    return this.#listeners.size
  }

  /** Returns what removes the listener again. One that is already there stays where it is. */
  add(listener: (told: Told) => void): () => void {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  /** Whoever comes while the others are being told hears of the next thing only. */
  tell(told: Told): void {
    for (const listener of [...this.#listeners]) if (this.#listeners.has(listener)) callSafely(listener, told)
  }
}

export function callSafely<Told>(listener: (told: Told) => void, told: Told): void {
  try {
    listener(told)
  } catch (thrown) {
    console.error("A listener failed:", thrown)
  }
}

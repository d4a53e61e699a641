// The cards of one page, each drawn by itself: a keystroke in one leaves the others alone. New cards come a few
// in each display frame, the first ones first, so that typing in the search field never has to wait for them.
import { sameItems } from "../../basics/records"
import { html, type Markup } from "../../ui/kit"
import { corvanePatchHTML } from "../../ui/patch"

/** What drawing may take of a frame; the rest belongs to layout and paint. */
const FRAME_BUDGET_MS = 3

export type Card = {
  readonly id: string
  /** While these are the same, so is the card. */
  readonly madeFrom: readonly unknown[]
  readonly draw: () => Markup
}

export class CardList {
  readonly #drawn = new WeakMap<Element, readonly unknown[]>()
  #frame: number | undefined

  /** With `atOnce`, every card stands before this returns. */
  draw(list: Element, cards: readonly Card[], whenEmpty: string, atOnce = false): void {
    this.stop()
    const places = cards.map(
      ({ id }) => html`<div class="parameter-place" data-row="${id}" data-island></div>`,
    )
    corvanePatchHTML(
      list,
      html`${places}${cards.length === 0 && html`<p class="parameter-none">${whenEmpty}</p>`}`,
    )
    this.#fill([...list.children], cards, atOnce ? Number.POSITIVE_INFINITY : FRAME_BUDGET_MS)
  }

  stop(): void {
    if (this.#frame !== undefined) cancelAnimationFrame(this.#frame)
    this.#frame = undefined
  }

  #fill(places: readonly Element[], cards: readonly Card[], budgetMs: number, from = 0): void {
    const endMs = performance.now() + budgetMs
    for (let index = from; index < cards.length; index++) {
      const [place, card] = [places[index], cards[index]]
      if (place && card && !sameItems(this.#drawn.get(place), card.madeFrom)) {
        corvanePatchHTML(place, card.draw())
        this.#drawn.set(place, card.madeFrom)
      }
      if (performance.now() < endMs) continue
      this.#frame = requestAnimationFrame(() => this.#fill(places, cards, budgetMs, index + 1))
      return
    }
    this.#frame = undefined
  }
}

// Draws the parameter table, and keeps what the user looks at. The directory and the cards are drawn apart from the
// page around them, so that a typed letter costs one card.
import { corvanePatchHTML, html, type Markup, type Page, takePage } from "../../ui/kit"
import { CardList } from "./CardList"
import { ALL_GROUPS, CARDS_PER_PAGE, filterRows, firstView, type ParametersPageState } from "./pageState"
import { parameterCard } from "./parameterCard"
import { directory, explainNothing, tablePage } from "./tablePage"
import type { ParameterTableRow } from "./tableRows"
import type { ParameterTableSnapshot } from "./tableState"

type ScrollGoal = "top" | { readonly id: string }

export class TableDrawing {
  readonly #cards = new CardList()
  #view = firstView
  #scrollTo: ScrollGoal | undefined
  #page = html``
  #isComposing = false

  get view(): ParametersPageState {
    return this.#view
  }

  /** From the next drawing on. */
  show(view: ParametersPageState, scrollTo?: ScrollGoal): void {
    this.#view = view
    this.#scrollTo = scrollTo
  }

  /** While an input method is putting a text together, nothing may be drawn. */
  setComposing(isComposing: boolean): void {
    this.#isComposing = isComposing
    if (isComposing) this.#cards.stop()
  }

  stop(): void {
    this.#isComposing = false
    this.#cards.stop()
  }

  rows(table: ParameterTableSnapshot): Page<ParameterTableRow> {
    return takePage(filterRows(table, this.#view), this.#view.page, CARDS_PER_PAGE)
  }

  page(table: ParameterTableSnapshot, failure: string): Markup {
    if (this.#isComposing) return this.#page
    // While the table is read anew, its groups are gone only for a moment.
    if (table.complete && !table.groups.some(({ id }) => id === this.#view.group))
      this.#view = { ...this.#view, group: ALL_GROUPS }
    this.#page = tablePage(table, this.#view, this.rows(table), failure)
    return this.#page
  }

  drawLists(root: HTMLElement, table: ParameterTableSnapshot): void {
    const [list, cards] = [".parameter-directory nav", ".parameter-cards"].map(part =>
      root.querySelector(part),
    )
    if (!list || !cards || this.#isComposing) return
    const goal = this.#scrollTo
    this.#scrollTo = undefined
    // Before anything changes in it: afterwards the browser would have to lay it out anew for this.
    if (goal === "top") cards.scrollTo(0, 0)
    corvanePatchHTML(list, directory(table, this.#view))
    const { blocked, busy, context } = table
    const drawn = this.rows(table).items.map(row => {
      const isChosen = row.id === this.#view.chosenId
      const madeFrom = [row, blocked, busy, context?.vehicle, context?.version, isChosen]
      return { id: row.id, madeFrom, draw: () => parameterCard(row, table, isChosen) }
    })
    const isAtOnce = typeof goal === "object"
    this.#cards.draw(cards, drawn, explainNothing(table), isAtOnce)
    if (isAtOnce)
      cards.querySelector(`[data-row="${CSS.escape(goal.id)}"]`)?.scrollIntoView({ block: "nearest" })
  }
}

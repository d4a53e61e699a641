// What the user has chosen on the inspector's screen. It outlasts leaving the screen.
import { fieldsOf } from "./fieldValues"
import type { InspectorMessageStats, SortOrder } from "./statistics"

export const CUSTOM_MESSAGE = "custom"

/** Received or sent. */
export type Direction = "rx" | "tx"

export const rowKey = (direction: Direction, row: InspectorMessageStats): string => `${direction}:${row.key}`

/** Each table has a search field of its own. */
const searchKey = (direction: Direction, { systemId, componentId }: InspectorMessageStats): string =>
  direction === "tx" ? "tx" : `rx:${systemId}:${componentId}`

export class InspectorChoices {
  order: SortOrder = "name"
  /** A message's number, or CUSTOM_MESSAGE. */
  message = "30"
  customId = ""
  rate = "4"
  readonly searches = new Map<string, string>()
  readonly #opened = new Set<string>()
  /** Rows that a search has opened and the user has closed, each with the text of that search. */
  readonly #closedMatches = new Set<string>()

  get idText(): string {
    return this.message === CUSTOM_MESSAGE ? this.customId.trim() : this.message
  }

  /** NaN unless it is all digits. */
  get messageId(): number {
    return /^\d+$/.test(this.idText) ? Number(this.idText) : Number.NaN
  }

  searched(direction: Direction, row: InspectorMessageStats): string {
    return (this.searches.get(searchKey(direction, row)) ?? "").trim().toLowerCase()
  }

  isShown(direction: Direction, row: InspectorMessageStats): boolean {
    return this.#match(direction, row) !== undefined
  }

  isOpen(direction: Direction, row: InspectorMessageStats): boolean {
    const { marks, mark } = this.#markOf(direction, row)
    return marks.has(mark) === (marks === this.#opened)
  }

  toggle(direction: Direction, row: InspectorMessageStats): void {
    const { marks, mark } = this.#markOf(direction, row)
    if (!marks.delete(mark)) marks.add(mark)
  }

  /** A row that was found by one of its fields opens by itself, to show why. */
  #markOf(direction: Direction, row: InspectorMessageStats): { marks: Set<string>; mark: string } {
    const key = rowKey(direction, row)
    if (this.#match(direction, row) !== "field") return { marks: this.#opened, mark: key }
    return { marks: this.#closedMatches, mark: `${key} ${this.searched(direction, row)}` }
  }

  #match(direction: Direction, row: InspectorMessageStats): "type" | "field" | undefined {
    const searched = this.searched(direction, row)
    const holdsIt = (name: string) => name.toLowerCase().includes(searched)
    if (holdsIt(row.type)) return "type"
    return Object.keys(fieldsOf(row.lastMessage)).some(holdsIt) ? "field" : undefined
  }
}

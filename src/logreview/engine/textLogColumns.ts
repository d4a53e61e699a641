// One column of a message in a text log. Each kind says which texts it takes.
import type { FieldReader } from "../../protocol/dataFlashFields"

export type TextLogColumn = {
  readonly reader: FieldReader
  /** Stores the text's value in the row; false when the text is no value of this column. */
  readonly put: (row: number, text: string) => boolean
}

export class WordColumn implements TextLogColumn {
  readonly #words: string[] = []
  readonly reader: FieldReader = { kind: "text", read: row => this.#words[row] ?? "" }

  put(row: number, text: string): boolean {
    this.#words[row] = text
    return true
  }
}

export class ListColumn implements TextLogColumn {
  readonly #lists: (readonly number[])[] = []
  readonly reader: FieldReader = { kind: "list", read: row => this.#lists[row] ?? [] }

  put(row: number, text: string): boolean {
    const list = parseList(text)
    if (!list) return false
    this.#lists[row] = list
    return true
  }
}

export class NumberColumn implements TextLogColumn {
  #numbers = new Float64Array(64)
  readonly #checked: boolean
  readonly reader: FieldReader

  constructor(checked: boolean) {
    this.#checked = checked
    this.reader = {
      kind: checked ? "whole" : "number",
      read: row => this.#numbers[row] as number,
      readAll: (rows, start, end, into) => {
        for (let index = start; index < end; index++)
          into[index] = this.#numbers[rows[index] as number] as number
      },
    }
  }

  put(row: number, text: string): boolean {
    const number = text.trim() ? Number(text) : Number.NaN
    if (this.#checked && !Number.isFinite(number)) return false
    if (row >= this.#numbers.length) {
      const numbers = new Float64Array(this.#numbers.length * 2)
      numbers.set(this.#numbers)
      this.#numbers = numbers
    }
    this.#numbers[row] = number
    return true
  }
}

function parseList(text: string): readonly number[] | undefined {
  try {
    const list: unknown = JSON.parse(text)
    return Array.isArray(list) && list.every(Number.isFinite) ? list : undefined
  } catch {
    return undefined
  }
}

// One column of a message in a text log. Each kind says which texts it takes.
import type { FieldReader, NumberReader } from "../../protocol/dataFlashFields"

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

/** How programs write a number that is none. A vehicle logs such values all the time, beside others that count. */
const NO_NUMBER = /^[+-]?(nan|inf)/i

export class NumberColumn implements TextLogColumn {
  #numbers = new Float64Array(64)
  readonly #checked: boolean
  readonly reader: FieldReader = {
    kind: "number",
    read: row => this.#numbers[row] as number,
    readAll: (rows, start, end, into) => {
      for (let index = start; index < end; index++)
        into[index] = this.#numbers[rows[index] as number] as number
    },
  }

  /** `checked`: a text that only damage can explain is refused. */
  constructor(checked: boolean) {
    this.#checked = checked
  }

  put(row: number, text: string): boolean {
    const value = text.trim()
    const number = value ? Number(value) : Number.NaN
    if (this.#checked && Number.isNaN(number) && !NO_NUMBER.test(value)) return false
    if (row >= this.#numbers.length) {
      const numbers = new Float64Array(this.#numbers.length * 2)
      numbers.set(this.#numbers)
      this.#numbers = numbers
    }
    this.#numbers[row] = number
    return true
  }
}

/** Many programs that turn a binary log into a text write a flight mode's name in place of its number. */
export class ModeColumn implements TextLogColumn {
  readonly #numbers = new NumberColumn(false)
  readonly #names: (string | undefined)[] = []
  readonly reader: FieldReader = {
    ...(this.#numbers.reader as NumberReader),
    read: row => this.#names[row] ?? (this.#numbers.reader.read(row) as number),
  }

  put(row: number, text: string): boolean {
    const value = text.trim()
    this.#names[row] = Number.isNaN(Number(value)) ? value : undefined
    return value !== "" && this.#numbers.put(row, value)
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

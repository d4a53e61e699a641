// The records of one message, in file order. A record is kept as nothing but the place where it begins;
// its fields are read from there when somebody asks. That is what lets a log of 500 MB open in seconds.
import type { LogValue } from "../../contracts/logReview"
import type { FieldReader } from "../../protocol/dataFlashFields"

/** How to read the records of one format, by field name and in field order. */
export type RecordLayout = ReadonlyMap<string, FieldReader>

/** From which record on a layout holds. A log may define a message anew on its way. */
type LayoutRun = { readonly from: number; readonly layout: RecordLayout }

export class RecordList {
  readonly name: string
  readonly count: number
  readonly #places: Uint32Array
  readonly #runs: readonly LayoutRun[]

  constructor(name: string, places: Uint32Array, runs: readonly LayoutRun[]) {
    this.name = name
    this.count = places.length
    this.#places = places
    this.#runs = runs
  }

  /** Those of the first record. */
  get fieldNames(): readonly string[] {
    return [...(this.#runs[0]?.layout.keys() ?? [])]
  }

  has(field: string): boolean {
    return this.#runs.some(run => run.layout.has(field))
  }

  /** Where the first record stands; infinitely far away when there is none. */
  get firstPlace(): number {
    return this.#places[0] ?? Number.POSITIVE_INFINITY
  }

  /** The field's finite numbers, one per record: NaN where a record has none. */
  column(field: string): Float64Array {
    const numbers = new Float64Array(this.count)
    this.#eachRun((layout, start, end) => {
      const reader = layout.get(field)
      if (reader?.kind !== "whole" && reader?.kind !== "number")
        return void numbers.fill(Number.NaN, start, end)
      reader.readAll(this.#places, start, end, numbers)
      if (reader.kind === "whole") return
      for (let index = start; index < end; index++)
        if (!Number.isFinite(numbers[index])) numbers[index] = Number.NaN
    })
    return numbers
  }

  /** Reads a field as it is stored, whatever it holds. */
  values(field: string): (index: number) => LogValue {
    return index =>
      this.#layoutAt(index)
        ?.get(field)
        ?.read(this.#places[index] as number)
  }

  /** Whether a record holds a list of exactly so many numbers. */
  hasList(field: string, length: number): (index: number) => boolean {
    const read = this.values(field)
    return index => {
      const reader = this.#layoutAt(index)?.get(field)
      if (reader?.kind !== "list") return false
      return reader.length === length || (read(index) as readonly number[]).length === length
    }
  }

  texts(field: string): (index: number) => string | undefined {
    const read = this.values(field)
    return index => {
      const value = read(index)
      return typeof value === "string" ? value : undefined
    }
  }

  /** At least one record holds a finite number in the field. */
  isNumeric(field: string): boolean {
    const kinds = new Set(this.#runs.map(run => run.layout.get(field)?.kind))
    if (kinds.has("whole")) return true
    if (!kinds.has("number")) return false
    const read = this.values(field)
    for (let index = 0; index < this.count; index++) if (Number.isFinite(read(index))) return true
    return false
  }

  where(keep: (index: number) => boolean): RecordList {
    const partOf = new Int32Array(this.count)
    for (let index = 0; index < this.count; index++) partOf[index] = keep(index) ? 0 : -1
    return this.split(1, partOf)[0] ?? this
  }

  /** From `start` up to, not including, `end`. */
  slice(start: number, end: number): RecordList {
    const runs: LayoutRun[] = []
    this.#eachRun((layout, from, to) => {
      if (from < end && to > start) runs.push({ from: Math.max(0, from - start), layout })
    })
    return new RecordList(this.name, this.#places.subarray(start, end), runs)
  }

  /** One record of so many. */
  every(stride: number): RecordList {
    return stride > 1 ? this.where(index => index % stride === 0) : this
  }

  /** Deals the records out to several lists, each to the one that `partOf` names. Below 0 means none. */
  split(parts: number, partOf: Int32Array): readonly RecordList[] {
    const sizes = new Uint32Array(parts)
    for (const part of partOf) if (part >= 0) sizes[part] = (sizes[part] as number) + 1
    if (sizes[0] === this.count) return [this]
    const places = this.#places
    const split = Array.from(sizes, size => ({ places: new Uint32Array(size), runs: [] as LayoutRun[] }))
    const filled = new Uint32Array(parts)
    this.#eachRun((layout, start, end) => {
      const before = filled.slice()
      for (let index = start; index < end; index++) {
        const part = partOf[index] as number
        if (part < 0) continue
        const target = split[part] as { places: Uint32Array }
        const position = filled[part] as number
        target.places[position] = places[index] as number
        filled[part] = position + 1
      }
      before.forEach((from, part) => {
        if (filled[part] !== from) split[part]?.runs.push({ from, layout })
      })
    })
    return split.map(part => new RecordList(this.name, part.places, part.runs))
  }

  #eachRun(visit: (layout: RecordLayout, start: number, end: number) => void): void {
    this.#runs.forEach(({ from, layout }, position) => {
      visit(layout, from, this.#runs[position + 1]?.from ?? this.count)
    })
  }

  /** Nearly every list has one layout only. */
  #layoutAt(index: number): RecordLayout | undefined {
    let low = 0
    let high = this.#runs.length - 1
    while (low < high) {
      const middle = (low + high + 1) >> 1
      if ((this.#runs[middle]?.from ?? 0) <= index) low = middle
      else high = middle - 1
    }
    return this.#runs[low]?.layout
  }
}

/** Gathers the records of one message. */
export class RecordCollector {
  readonly #name: string
  #places = new Uint32Array(64)
  #count = 0
  #layout: RecordLayout | undefined
  readonly #runs: LayoutRun[] = []

  constructor(name: string) {
    this.#name = name
  }

  add(place: number, layout: RecordLayout): void {
    if (layout !== this.#layout) {
      this.#layout = layout
      this.#runs.push({ from: this.#count, layout })
    }
    if (this.#count === this.#places.length) {
      const grown = new Uint32Array(this.#count * 2)
      grown.set(this.#places)
      this.#places = grown
    }
    this.#places[this.#count++] = place
  }

  finish(): RecordList {
    return new RecordList(this.#name, this.#places.slice(0, this.#count), this.#runs)
  }
}

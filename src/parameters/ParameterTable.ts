// The live table: the last value that the vehicle reported for each parameter, and which of them a download
// has counted. A parameter stands once, under its current name, and is found under its former name too.

import { entryOf, withoutUndefined } from "../basics/records"
import type { MessageOf } from "../contracts/messages"
import type { ParameterEntry } from "../contracts/parameters"
import type { VehicleMetadata } from "../contracts/profiles"
import { currentParameterName, otherParameterName } from "./aliases"
import type { ParamPack } from "./paramPack"

export type ReceivedParameter = Omit<MessageOf<"PARAM_VALUE">, "type">

/** Said by a vehicle that sends a value outside of a list. */
export const NO_INDEX = 65535

type Definitions = VehicleMetadata["parameters"]

/** As reported; the second definition is that of the parameter's other name. */
type StoredParameter = {
  readonly entry: ParameterEntry
  readonly aliasDefinition?: ParameterEntry["definition"]
}

export class ParameterTable {
  readonly #stored = new Map<string, StoredParameter>()
  /** Names as reported, in the order of their arrival. */
  readonly #counted = new Set<string>()
  readonly #receivedParameterIndices = new Set<number>()
  /** What getAll() answers until something changes: it is asked with every message of the vehicle. */
  #all: ReadonlyMap<string, ParameterEntry> | undefined
  #revision = 0
  /** The size of the table as the vehicle last told it; 0 before that. */
  total = 0
  /** The vehicle told a larger size in the middle of a download: every index may have moved. */
  hasGrown = false

  /** Rises with every change. */
  get revision(): number {
    return this.#revision
  }

  get countedNames(): number {
    return this.#counted.size
  }

  get isEmpty(): boolean {
    return this.#stored.size === 0
  }

  store(received: ReceivedParameter, definitions: Definitions): ParameterEntry {
    const { paramId: id, paramValue: value, paramType, paramIndex: index, paramCount: count } = received
    const defaultValue = this.get(id)?.defaultValue
    return this.#put(
      { id, value, index, count, paramType, ...withoutUndefined({ defaultValue }) },
      definitions,
    )
  }

  /** Notes that the running download has this value. Returns whether its name is new. */
  count({ paramId, paramIndex, paramCount }: ReceivedParameter): boolean {
    const isNew = !this.#counted.has(paramId)
    this.#counted.add(paramId)
    if (this.total > 0 && paramCount > this.total) {
      this.#receivedParameterIndices.clear()
      this.hasGrown = true
    }
    this.total = paramCount
    if (paramIndex < paramCount) this.#receivedParameterIndices.add(paramIndex)
    if (isNew) this.#touch()
    return isNew
  }

  missingParameterIndices(): readonly number[] {
    return Array.from({ length: this.total }, (_, index) => index).filter(
      index => !this.#receivedParameterIndices.has(index),
    )
  }

  /** Takes over a whole packed table; values that came in meanwhile are newer than the file. */
  replaceWith(
    pack: ParamPack,
    newer: ReadonlyMap<string, ReceivedParameter>,
    definitions: Definitions,
  ): void {
    this.clear()
    pack.entries.forEach(({ name, value, paramType, defaultValue }, index) => {
      const update = newer.get(name)
      const reported = { value: update?.paramValue ?? value, paramType: update?.paramType ?? paramType }
      const entry = {
        id: name,
        ...reported,
        index,
        count: pack.totalParams,
        ...withoutUndefined({ defaultValue }),
      }
      this.#put(entry, definitions)
      this.#counted.add(name)
      this.#receivedParameterIndices.add(index)
    })
    this.total = pack.totalParams
  }

  clear(): void {
    this.#stored.clear()
    this.#counted.clear()
    this.#receivedParameterIndices.clear()
    this.total = 0
    this.hasGrown = false
    this.#touch()
  }

  /** Finds a parameter under its current or its former name. */
  get(id: string): ParameterEntry | undefined {
    const stored = this.#stored.get(currentParameterName(id))
    if (!stored || stored.entry.id === id) return stored?.entry
    const { definition: _, ...entry } = stored.entry
    const { aliasDefinition: definition } = stored
    return { ...entry, id, aliasedFrom: stored.entry.id, ...withoutUndefined({ definition }) }
  }

  /** Every counted parameter, an aliased one under both names. */
  getAll(): ReadonlyMap<string, ParameterEntry> {
    this.#all ??= this.#collect()
    return this.#all
  }

  #collect(): ReadonlyMap<string, ParameterEntry> {
    const all = new Map<string, ParameterEntry>()
    for (const name of this.#counted)
      for (const id of [name, otherParameterName(name)]) {
        const entry = id === undefined ? undefined : this.get(id)
        if (entry) all.set(entry.id, entry)
      }
    return all
  }

  #put(reported: Omit<ParameterEntry, "definition">, definitions: Definitions): ParameterEntry {
    const definition = entryOf(definitions, reported.id)
    const otherName = otherParameterName(reported.id)
    const aliasDefinition = otherName === undefined ? undefined : entryOf(definitions, otherName)
    const entry: ParameterEntry = { ...reported, ...withoutUndefined({ definition }) }
    this.#stored.set(currentParameterName(reported.id), { entry, ...withoutUndefined({ aliasDefinition }) })
    this.#touch()
    return entry
  }

  #touch(): void {
    this.#revision++
    this.#all = undefined
  }
}

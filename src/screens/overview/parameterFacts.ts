// What the overview takes from the parameter table. The table is long and rarely changes, so each one is read once.
import type { ParameterEntry } from "../../contracts/parameters"
import type { SensorInventoryEntry } from "../../contracts/sensors"
import { decodeDeviceId } from "../../metadata/decodeDeviceId"

export type ParameterFacts = {
  readonly inventory: readonly SensorInventoryEntry[]
  readonly loopRateHz?: number
  readonly osdCellCount?: number
}

const factsByTable = new WeakMap<readonly ParameterEntry[], ParameterFacts>()

export function parameterFacts(table: readonly ParameterEntry[]): ParameterFacts {
  const known = factsByTable.get(table)
  if (known) return known
  const facts = readFacts(table)
  factsByTable.set(table, facts)
  return facts
}

function readFacts(table: readonly ParameterEntry[]): ParameterFacts {
  const read = (id: string) => table.find(entry => entry.id === id)?.value
  const loopRateHz = read("SCHED_LOOP_RATE")
  const osdCellCount = read("OSD_CELL_COUNT")
  return {
    // An entry that is found under a second name would show its sensor twice.
    inventory: decodeDeviceId(table.filter(entry => entry.aliasedFrom === undefined)),
    ...(loopRateHz !== undefined && { loopRateHz }),
    ...(osdCellCount !== undefined && { osdCellCount }),
  }
}

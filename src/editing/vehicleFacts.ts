// What screens read from a vehicle's snapshot again and again, each worked out once for as long as it holds.
import { sameItems } from "../basics/records"
import type { ParameterEntry } from "../contracts/parameters"
import type { TableReference } from "../contracts/reference"
import type { RuntimeSnapshot } from "../contracts/vehicle"
import { documentedLine, REFERENCE_RELEASES, type ReferenceRelease } from "../metadata/releases"
import { nearestWorkbookContext } from "../metadata/workbookContext"
import { workbookState } from "../metadata/workbookData"

export type { ReferenceRelease }

type Table = Pick<RuntimeSnapshot, "parameters"> | undefined

export type ParameterMap = ReadonlyMap<string, ParameterEntry>

const NO_PARAMETERS: ParameterMap = new Map()
const maps = new WeakMap<readonly ParameterEntry[], ParameterMap>()

/**
 * The listed parameters in their order, each under the name that the vehicle uses. What the vehicle answers by name
 * without listing it is in the runtime's `getParameter` only.
 */
export function parametersById(vehicle: Table): ParameterMap {
  if (!vehicle) return NO_PARAMETERS
  const known = maps.get(vehicle.parameters)
  if (known) return known
  const own = vehicle.parameters.filter(entry => entry.aliasedFrom === undefined)
  const map = new Map(own.map(entry => [entry.id, entry]))
  maps.set(vehicle.parameters, map)
  return map
}

/** A feature that was just switched on has its other parameters only in the next list. */
export const READ_AGAIN_HINT = "请重新读取参数，以显示其余设置。"

export const parameterValue = (vehicle: Table, id: string): number | undefined =>
  parametersById(vehicle).get(id)?.value

/** The same text for as long as none of the included parameters has come, gone or changed. */
export function parameterFingerprint(vehicle: Table, includes: (id: string) => boolean): string {
  const entries = [...parametersById(vehicle).values()].filter(({ id }) => includes(id))
  return entries
    .map(({ id, value }) => `${id}=${value}`)
    .sort()
    .join()
}

/** The release whose reference tables come closest. Nothing until the board has told its firmware. */
export function referenceRelease(
  vehicle: Pick<RuntimeSnapshot, "hardware"> | undefined,
): ReferenceRelease | undefined {
  const parts = vehicle?.hardware.board?.firmwareVersionParts
  if (!parts || !(parts.major > 0 && parts.minor >= 0)) return undefined
  return REFERENCE_RELEASES[documentedLine(parts)]
}

/** The column of the workbook that comes closest. Nothing for vehicles that it doesn't document. */
export const nearestContext = (vehicle: RuntimeSnapshot | undefined): TableReference | undefined =>
  nearestWorkbookContext(vehicle?.vehicle?.vehicle, vehicle?.hardware.board?.firmwareVersion)

/** All that decides which parameters there are and what is known of them. */
export const tableFacts = (vehicle: RuntimeSnapshot | undefined): readonly unknown[] => [
  vehicle?.parameters,
  vehicle?.start,
  vehicle?.vehicle?.vehicle,
  vehicle?.hardware.board?.firmwareVersion,
  workbookState(),
]

/**
 * For what is costly to make of the parameters, such as a screen's fields. It is made again only when a parameter,
 * the firmware or a further argument has changed, or the workbook has arrived.
 */
export function oncePerTable<More extends readonly unknown[], Result>(
  make: (vehicle: RuntimeSnapshot | undefined, ...more: More) => Result,
): (vehicle: RuntimeSnapshot | undefined, ...more: More) => Result {
  let last: { readonly madeFrom: readonly unknown[]; readonly result: Result } | undefined
  return (vehicle, ...more) => {
    const madeFrom = [...tableFacts(vehicle), ...more]
    if (!last || !sameItems(last.madeFrom, madeFrom)) last = { madeFrom, result: make(vehicle, ...more) }
    return last.result
  }
}

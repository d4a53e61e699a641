// What has changed since the vehicle started. Some values count only after its next start, and a screen that has such
// fields asks for one: rebootRequired: awaitsRestart(vehicle, ({ id }) => id === "WINCH_TYPE"). Nobody has to remember
// what was written, whose answer got lost, or what another ground station has changed.
import type { RuntimeSnapshot, VehicleStart } from "../contracts/vehicle"
import { parameterValuesEqual } from "../parameters/values"
import { isTableComplete } from "./guards"
import { parametersById } from "./vehicleFacts"
import type { WriteItem } from "./writeRun"

type Changes = { readonly madeFrom: RuntimeSnapshot["parameters"]; readonly list: readonly WriteItem[] }

const changes = new WeakMap<VehicleStart, Changes>()

/** Each with the value of the start as its `before`. While the table is read again, as it was. */
function changedSinceStart(vehicle: RuntimeSnapshot | undefined): readonly WriteItem[] {
  if (!vehicle?.start) return []
  const { start, parameters } = vehicle
  const known = changes.get(start)
  if (known && (known.madeFrom === parameters || !isTableComplete(vehicle))) return known.list
  const list = [...parametersById(vehicle).values()].flatMap(({ id, value, paramType }) => {
    const before = start.values.get(id)
    return before === undefined || parameterValuesEqual(before, value, paramType) ? [] : { id, before, value }
  })
  changes.set(start, { madeFrom: parameters, list })
  return list
}

/** Some value differs from that of the vehicle's start, and `countsThen`: only after the next one. */
export const awaitsRestart = (
  vehicle: RuntimeSnapshot | undefined,
  countsThen: (changed: WriteItem) => boolean,
): boolean => changedSinceStart(vehicle).some(countsThen)

type Field = { readonly id: string; readonly meta: { readonly rebootRequired: boolean } }

/** The same for a screen's fields, as the references know them. */
export const fieldsAwaitRestart = (vehicle: RuntimeSnapshot | undefined, fields: readonly Field[]): boolean =>
  awaitsRestart(vehicle, ({ id }) => fields.some(field => field.id === id && field.meta.rebootRequired))

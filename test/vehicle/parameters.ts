// The scripted vehicle's parameters: listed, read and written one at a time.
import type { ScriptedVehicle } from "./ScriptedVehicle"
import type { Fields } from "./wire"

/** MAV_PARAM_TYPE of the types that an autopilot stores. */
export const PARAMETER_TYPES = { INT8: 2, INT16: 4, INT32: 6, REAL32: 9 } as const
export type ParameterTypeName = keyof typeof PARAMETER_TYPES

/** A number alone is a REAL32 at its default. */
export type ParameterInput = number | readonly [type: ParameterTypeName, value: number, defaultValue?: number]

export type VehicleParameter = {
  readonly type: ParameterTypeName
  readonly value: number
  readonly defaultValue: number
}

export function toParameter(input: ParameterInput): VehicleParameter {
  const [type, value, defaultValue = value] = typeof input === "number" ? (["REAL32", input] as const) : input
  return { type, value, defaultValue }
}

/** The echo, and an answer in each second in which the write still waits. */
const ANSWERS_IN_ONE_WAIT = 5

/** The n-th write from now on (1 is the next) takes effect, but nothing tells so while the program waits for it. */
export function loseEcho(vehicle: ScriptedVehicle, nth = 1): void {
  const write = vehicle.heard("PARAM_SET").length + nth - 1
  const isItsEcho = ({ param_id, param_index }: Fields) =>
    param_index === NO_INDEX && param_id === vehicle.heard("PARAM_SET")[write]?.param_id
  vehicle.whenSaying("PARAM_VALUE", { where: isItsEcho, lose: true, times: ANSWERS_IN_ONE_WAIT })
}

const VALUES_PER_BEAT = 20
const BEAT_MS = 10
/** What a vehicle gives when it isn't answering about a place in the list. */
const NO_INDEX = 65535

/** Tells its value to everybody. */
export function sayParameter(vehicle: ScriptedVehicle, name: string, index = NO_INDEX): void {
  const parameter = vehicle.parameters.get(name)
  if (!parameter) return
  vehicle.say("PARAM_VALUE", {
    param_id: name,
    param_value: parameter.value,
    param_type: PARAMETER_TYPES[parameter.type],
    param_count: vehicle.listedParameters.size,
    param_index: index,
  })
}

export function serveParameters(vehicle: ScriptedVehicle): void {
  const sayValue = (name: string, index?: number) => sayParameter(vehicle, name, index)
  let listing = { cancel: () => {} }

  vehicle.onReboot(() => listing.cancel())

  vehicle.on("PARAM_REQUEST_LIST", () => {
    listing.cancel()
    const names = [...vehicle.listedParameters.keys()]
    let next = 0
    const sayMore = () => {
      const end = Math.min(names.length, next + VALUES_PER_BEAT)
      for (; next < end; next++) sayValue(names[next] ?? "", next)
      if (next < names.length) listing = vehicle.later(sayMore, BEAT_MS)
    }
    sayMore()
  })

  vehicle.on("PARAM_REQUEST_READ", ({ param_index, param_id }) => {
    const index = Number(param_index)
    if (index < 0) sayValue(String(param_id))
    else sayValue([...vehicle.listedParameters.keys()][index] ?? "", index)
  })

  // A name that the vehicle doesn't have gets no answer.
  vehicle.on("PARAM_SET", ({ param_id, param_value }) => {
    const name = String(param_id)
    vehicle.setParameter(name, Number(param_value))
    sayValue(name)
  })
}

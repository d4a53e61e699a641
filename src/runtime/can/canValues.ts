// A parameter's value has two forms: on the wire an int64 is a bigint, in a snapshot it is decimal text. And here is
// how the user reads it.
import type { DroneCanValue } from "../../contracts/droneCan"
import type { CanValue } from "../../contracts/services"

export const canValueToSnapshot = (value: DroneCanValue): CanValue =>
  value.tag === "int64" ? { tag: "int64", int64: value.int64.toString() } : value

export const canValueFromSnapshot = (value: CanValue): DroneCanValue =>
  value.tag === "int64" ? { tag: "int64", int64: BigInt(value.int64) } : value

export const isEmptyCanValue = (value: CanValue | DroneCanValue | undefined): boolean =>
  value === undefined || value.tag === "empty"

/** An empty value equals nothing, not even another one. */
export function canValuesEqual(one: DroneCanValue, other: DroneCanValue): boolean {
  if (one.tag === "int64" && other.tag === "int64") return one.int64 === other.int64
  if (one.tag === "real32" && other.tag === "real32")
    return Math.fround(one.real32) === Math.fround(other.real32)
  if (one.tag === "bool" && other.tag === "bool") return one.bool === other.bool
  return one.tag === "string" && other.tag === "string" && one.string === other.string
}

export function formatCanParameterValue(value: CanValue | undefined): string {
  switch (value?.tag) {
    case "int64":
      return value.int64
    case "real32":
      return Number.isFinite(value.real32) ? String(value.real32) : "—"
    case "bool":
      return String(value.bool)
    case "string":
      return value.string
    default:
      return "—"
  }
}

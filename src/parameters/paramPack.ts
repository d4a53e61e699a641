// The packed parameter file: the vehicle's whole table in one small file, each name sharing its beginning
// with the one before. Layout of an entry, little-endian:
//   type byte      bits 0-3 the value's type (0 is a filler byte), bit 4 "a default follows the value"
//   name byte      bits 0-3 characters kept from the previous name, bits 4-7 new characters minus one
//   characters, value, and the default in the value's type
import { viewOf } from "../basics/bytes"
import { MAV_PARAM_TYPE } from "../protocol/enumerations"

export type ParamPackEntry = {
  readonly name: string
  readonly value: number
  /** MAV_PARAM_TYPE. */
  readonly paramType: number
  /** The file says that the value differs from the firmware's default. */
  readonly nonDefault: boolean
  readonly defaultValue?: number
}

export type ParamPack = {
  readonly withDefaults: boolean
  readonly numParams: number
  readonly totalParams: number
  /** In the order of the file. */
  readonly entries: readonly ParamPackEntry[]
  readonly nonDefaultParamIds: ReadonlySet<string>
  readonly defaultsByParamId: ReadonlyMap<string, number>
}

/** The parts of the file don't fit together: a vehicle that has just started changes its table meanwhile. */
export class InconsistentParamPackError extends Error {}

const MAGIC_PLAIN = 0x671b
const MAGIC_WITH_DEFAULTS = 0x671c
const HEADER_BYTES = 6
const HAS_DEFAULT = 0x10
/** What a vehicle calls its parameters. */
export const PARAMETER_NAME = /^[A-Z0-9_]{1,16}$/

type ValueType = {
  readonly bytes: number
  readonly paramType: number
  readonly read: (view: DataView, at: number) => number
}

const VALUE_TYPES: ReadonlyMap<number, ValueType> = new Map([
  [1, { bytes: 1, paramType: MAV_PARAM_TYPE.INT8, read: (view, at) => view.getInt8(at) }],
  [2, { bytes: 2, paramType: MAV_PARAM_TYPE.INT16, read: (view, at) => view.getInt16(at, true) }],
  [3, { bytes: 4, paramType: MAV_PARAM_TYPE.INT32, read: (view, at) => view.getInt32(at, true) }],
  [4, { bytes: 4, paramType: MAV_PARAM_TYPE.REAL32, read: (view, at) => view.getFloat32(at, true) }],
])

export const isParamPack = (bytes: Uint8Array): boolean =>
  bytes.length >= HEADER_BYTES && (magicOf(bytes) === MAGIC_PLAIN || magicOf(bytes) === MAGIC_WITH_DEFAULTS)

/** Accepts nothing but a complete and well-formed table. */
export const decodeParamPackStrict = (bytes: Uint8Array): ParamPack =>
  decodeParamPack(bytes, { strict: true })

/** Without `strict`, reads as far as it can and takes what it finds. */
export function decodeParamPack(bytes: Uint8Array, { strict = false } = {}): ParamPack {
  if (!isParamPack(bytes)) throw new Error("Not a param.pck (bad magic)")
  const view = viewOf(bytes)
  const withDefaults = magicOf(bytes) === MAGIC_WITH_DEFAULTS
  const numParams = view.getUint16(2, true)
  const totalParams = view.getUint16(4, true)
  const demand = (holds: boolean, otherwise: string) => {
    if (strict && !holds) throw new InconsistentParamPackError(otherwise)
    return holds
  }
  demand(numParams > 0 && numParams === totalParams, "Invalid param.pck full-table counts")

  const entries: ParamPackEntry[] = []
  const names = new Set<string>()
  let previousName = ""
  let at = HEADER_BYTES
  while (at < bytes.length) {
    const typeByte = view.getUint8(at)
    const hasDefault = (typeByte & HAS_DEFAULT) !== 0
    demand(typeByte < 0x20 && typeByte !== HAS_DEFAULT, "Invalid param.pck flags")
    if ((typeByte & 0x0f) === 0) {
      at++
      continue
    }
    const type = VALUE_TYPES.get(typeByte & 0x0f)
    if (!demand(type !== undefined, "Unknown param.pck type") || !type) break
    if (!demand(at + 2 <= bytes.length, "Truncated param.pck entry")) break
    demand(withDefaults || !hasDefault, "Unexpected param.pck default")

    const nameByte = view.getUint8(at + 1)
    const keptCharacters = nameByte & 0x0f
    const valueAt = at + 2 + (nameByte >> 4) + 1
    const end = valueAt + type.bytes * (hasDefault ? 2 : 1)
    if (!demand(end <= bytes.length, "Truncated param.pck value")) break

    const name =
      previousName.slice(0, keptCharacters) + String.fromCharCode(...bytes.subarray(at + 2, valueAt))
    const isNewName = keptCharacters <= previousName.length && PARAMETER_NAME.test(name) && !names.has(name)
    demand(isNewName, "Invalid or duplicate param.pck name")
    const value = type.read(view, valueAt)
    const defaultValue = hasDefault ? type.read(view, valueAt + type.bytes) : value
    demand(Number.isFinite(value) && Number.isFinite(defaultValue), "Non-finite param.pck value")

    const { paramType } = type
    entries.push({ name, value, paramType, nonDefault: hasDefault, ...(withDefaults && { defaultValue }) })
    demand(entries.length <= numParams, "Extra param.pck entries")
    names.add(name)
    previousName = name
    at = end
  }
  demand(entries.length === numParams, "Incomplete param.pck table")

  const nonDefaultParamIds = new Set(entries.filter(entry => entry.nonDefault).map(entry => entry.name))
  const defaultsByParamId = new Map<string, number>()
  for (const { name, defaultValue } of entries)
    if (defaultValue !== undefined) defaultsByParamId.set(name, defaultValue)
  return { withDefaults, numParams, totalParams, entries, nonDefaultParamIds, defaultsByParamId }
}

const magicOf = (bytes: Uint8Array): number => (bytes[0] ?? 0) | ((bytes[1] ?? 0) << 8)

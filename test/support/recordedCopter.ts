// All 1,363 parameters of a real copter, as its packed parameter file has them.
import { readFileSync } from "node:fs"
import { decodeParamPackStrict } from "../../src/parameters/paramPack"
import { PARAMETER_TYPES, type ParameterInput, type ParameterTypeName } from "../vehicle/parameters"

const TYPE_NAMES = new Map(
  Object.entries(PARAMETER_TYPES).map(([name, code]) => [code as number, name as ParameterTypeName]),
)

export const recordedPack = decodeParamPackStrict(readFileSync("test/recordings/copter.param.pck"))

export const recordedCopter: Readonly<Record<string, ParameterInput>> = Object.fromEntries(
  recordedPack.entries.map(({ name, value, defaultValue, paramType }) => [
    name,
    [TYPE_NAMES.get(paramType) ?? "REAL32", value, defaultValue ?? value],
  ]),
)

// The one check that every value passes before it is sent to a vehicle. First what holds for all parameters,
// then the reference table that the screen works with, and only without one the parameter's own definition.
import type { ParameterDefinition } from "../contracts/profiles"
import type { ParameterCheckRequest } from "../contracts/reference"
import { MAV_PARAM_TYPE } from "../protocol/enumerations"
import { validateBatteryValue } from "./features/battery"
import { documentedMask, isFloat32, NO_VERDICT, type Refusal } from "./features/featureTable"
import { validateLoggingValue } from "./features/logging"
import { validateMotorValue } from "./features/motors"
import { validateOsdValue } from "./features/osd"
import { validateSerialValue } from "./features/serialPorts"
import { validateVtxValue } from "./features/vtx"
import { resolveParameterDefinition } from "./sensorDefinitions"
import { isOutside, judgeWorkbookValue, listsExamples, lookupWorkbookReference } from "./workbook"

export { resolveParameterDefinition } from "./sensorDefinitions"

/** The two 64-bit types have no range that a number here could leave. */
const INTEGER_RANGES: Readonly<Record<number, readonly [low: number, high: number]>> = {
  [MAV_PARAM_TYPE.UINT8]: [0, 255],
  [MAV_PARAM_TYPE.INT8]: [-128, 127],
  [MAV_PARAM_TYPE.UINT16]: [0, 65535],
  [MAV_PARAM_TYPE.INT16]: [-32768, 32767],
  [MAV_PARAM_TYPE.UINT32]: [0, 4294967295],
  [MAV_PARAM_TYPE.INT32]: [-2147483648, 2147483647],
  [MAV_PARAM_TYPE.UINT64]: [-Infinity, Infinity],
  [MAV_PARAM_TYPE.INT64]: [-Infinity, Infinity],
}

/** Firmware up to 4.5 crashes at every start when a stick has no channel, and then nobody can put it right. */
const STICK_CHANNEL = /^RCMAP_/

/** Nothing for floats, and while the type is unknown. */
export const integerRange = (
  paramType: number | undefined,
): readonly [low: number, high: number] | undefined =>
  paramType === undefined ? undefined : INTEGER_RANGES[paramType]

/** Nothing when the value may be written, else "<ID>：<reason>". */
export function validateParameterValue(request: ParameterCheckRequest): string | undefined {
  const { id, value, definition } = request
  const wrongType = typeProblem(value, request.paramType)
  if (wrongType !== undefined) return `${id}：${wrongType}`
  if (STICK_CHANNEL.test(id) && !(value >= 1 && value <= 16)) return `${id}：摇杆通道须为 1～16。`
  const verdict = verdictOfContext(request)
  if (verdict !== NO_VERDICT) return verdict
  const resolved = resolveParameterDefinition(id, definition)
  const problem = resolved && definitionProblem(value, resolved, request.allowOutOfRange)
  return problem && `${id}：${problem}`
}

function typeProblem(value: number, paramType: number | undefined): string | undefined {
  if (!Number.isFinite(value)) return "请输入有效的有限数值。"
  const range = integerRange(paramType)
  if (range) {
    const [low, high] = range
    if (!Number.isInteger(value)) return "该参数必须为整数。"
    if (value < low || value > high) return `数值超出参数类型范围 ${low}～${high}。`
  }
  const isSentAsFloat = paramType === undefined || paramType === MAV_PARAM_TYPE.REAL32
  return isSentAsFloat && !isFloat32(value) ? "数值超出飞控浮点参数范围。" : undefined
}

/**
 * The first context given decides. Motors and serial ports leave what is not theirs to the next, and what the
 * workbook lacks is left to the parameter's definition.
 */
function verdictOfContext(request: ParameterCheckRequest): Refusal | typeof NO_VERDICT {
  const { id, value, tableReference, osd, battery, vtx, logging, motorVersion, serial } = request
  const { allowOutOfRange = false } = request
  if (tableReference) {
    const documented = lookupWorkbookReference(id, tableReference)
    return documented.available ? judgeWorkbookValue(documented, value, allowOutOfRange) : NO_VERDICT
  }
  if (osd) return validateOsdValue(id, value, osd.version, osd.currentValue, allowOutOfRange)
  if (battery) return validateBatteryValue(id, value, battery, allowOutOfRange)
  if (vtx) return validateVtxValue(id, value, vtx.version, vtx.currentValue, vtx.userBands, allowOutOfRange)
  if (logging) return validateLoggingValue(id, value, logging.version, logging.currentValue, allowOutOfRange)
  const motors = motorVersion ? validateMotorValue(id, value, motorVersion, allowOutOfRange) : NO_VERDICT
  if (motors !== NO_VERDICT) return motors
  return serial
    ? validateSerialValue(id, value, serial.version, serial.currentValue, allowOutOfRange)
    : NO_VERDICT
}

function definitionProblem(
  value: number,
  { id, minimum, maximum, unit, bitmask, options }: ParameterDefinition,
  allowOutOfRange = false,
): string | undefined {
  const withUnit = (bound: number | undefined) => (unit ? `${bound} ${unit}` : `${bound}`)
  if (!allowOutOfRange && isOutside(value, minimum)) return `不得小于 ${withUnit(minimum)}。`
  if (!allowOutOfRange && isOutside(value, undefined, maximum)) return `不得大于 ${withUnit(maximum)}。`
  if (bitmask) {
    if (!Number.isSafeInteger(value) || value < 0) return "位掩码须为非负整数。"
    const isUndefinedBitSet = options && (BigInt(value) & ~documentedMask(options)) !== 0n
    return isUndefinedBitSet ? "包含未定义的选项位。" : undefined
  }
  if (!options || listsExamples(id) || options.some(option => option.value === value)) return undefined
  return `可选值为 ${options.map(option => option.value).join("、")}。`
}

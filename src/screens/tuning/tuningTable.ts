// The tuned parameters of one vehicle, made once for each state of its table, and what may be written into them.
import type { TableReference, WorkbookReference } from "../../contracts/reference"
import type { TuningField } from "../../contracts/tuning"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { oncePerTable, type ParameterMap, parametersById } from "../../editing/vehicleFacts"
import { integerRange } from "../../metadata/validateParameterValue"
import { judgeWorkbookValue } from "../../metadata/workbook"
import { tuningWorkbookContext } from "../../metadata/workbookContext"
import { forAirframe } from "../../parameters/tableReference"
import { isIntegerType, parameterValuesEqual } from "../../parameters/values"
import { judgeQuickTuneValue } from "./quickTune"
import { tuningAdvice } from "./tuningAdvice"
import { isQuickTuneId, tuningGroupFor } from "./tuningGroups"
import { quickTuneMetadata } from "./tuningMetadata"

export type TuningTable = {
  /**
   * Undefined when no workbook context can be made for the vehicle; the table then has no fields.
   */
  readonly context: TableReference | undefined
  readonly quad: boolean
  /** A multicopter or a QuadPlane. */
  readonly hovers: boolean
  /**
   * All parameters of the vehicle, tuned or not. The judgements below take the parameter types
   * from here.
   */
  readonly parameters: ParameterMap
  readonly fields: readonly TuningField[]
  readonly fieldsById: ReadonlyMap<string, TuningField>
}

export const tuningContext = (vehicle: RuntimeSnapshot | undefined): TableReference | undefined =>
  forAirframe(
    tuningWorkbookContext(vehicle?.vehicle?.vehicle, vehicle?.hardware.board?.firmwareVersion),
    vehicle?.vehicle,
  )

/**
 * The steps build on each other: the context tells the kind of vehicle, quad needs the context and
 * Q_ENABLE, and the choice of fields needs both.
 */
export const tuningTable = oncePerTable((vehicle): TuningTable => {
  const context = tuningContext(vehicle)
  const parameters = parametersById(vehicle)
  // A missing Q_ENABLE counts as no QuadPlane, and so does any value but 1.
  const quad = context?.vehicle === "Plane" && parameters.get("Q_ENABLE")?.value === 1
  const fields = context ? listFields(parameters, context, quad) : []
  const fieldsById = new Map(fields.map(field => [field.id, field]))
  const isMulticopter = context?.vehicle === "Copter" && !context.isHelicopter
  return { context, quad, hovers: quad || isMulticopter, parameters, fields, fieldsById }
})

/**
 * Turns each parameter that has a group into a field and drops the rest by returning an empty list
 * for them.
 */
function listFields(parameters: ParameterMap, context: TableReference, quad: boolean): TuningField[] {
  const fields = [...parameters.values()].flatMap(({ id, value, paramType }) => {
    const group = tuningGroupFor(id, context, quad)
    if (!group) return []
    const meta = withStorableBits(quickTuneMetadata(id, context), paramType)
    const title = notchTitle(id, meta.translation.title || meta.title || id)
    // A tuned parameter without reference data is still listed, but cannot be edited.
    const editable = meta.available && !meta.readOnly && !meta.volatile
    return { id, current: value, group, meta, title, advice: tuningAdvice(id, group), editable }
  })
  // By name, the second notch would come first.
  return fields.toSorted((one, other) => notchNumber(one.id) - notchNumber(other.id))
}

/** 0 for whatever belongs to no notch. */
const notchNumber = (id: string): number =>
  ["INS_HNTCH_", "INS_HNTC2_"].findIndex(stem => id.startsWith(stem)) + 1

/** Both have the same settings, so the workbook's texts name neither. */
function notchTitle(id: string, title: string): string {
  const number = notchNumber(id)
  // The general word for the filter is cut out, as the prefix already says it and adds the number.
  return number === 0 ? title : `谐波陷波 ${number} · ${title.replace("谐波陷波滤波器", "")}`
}

/** Older firmware has smaller masks than the reference describes. */
function withStorableBits(meta: WorkbookReference, paramType: number | undefined): WorkbookReference {
  // Without an integer range there is no highest value, and the options stay as they are.
  const [, highest] = integerRange(paramType) ?? []
  if (!meta.bitmask || highest === undefined) return meta
  // The options hold bit positions. If the highest value is 127, bit 6 stays with 64 and bit 7
  // goes with 128. A power is used because a shift would turn negative at bit 31.
  return { ...meta, options: meta.options.filter(({ value: bit }) => 2 ** bit <= highest) }
}

/**
 * Tells whether a field already has this value, compared in the way its parameter type calls for.
 * False for an id that is not a field.
 */
export function holdsValue({ fieldsById, parameters }: TuningTable, id: string, value: number): boolean {
  const field = fieldsById.get(id)
  return field !== undefined && parameterValuesEqual(field.current, value, parameters.get(id)?.paramType)
}

/** Nothing when the value may be staged. */
export function judgeTuningValue(
  table: TuningTable,
  { id, meta }: TuningField,
  value: number,
  allowOutOfRange: boolean,
): string | undefined {
  // allowOutOfRange reaches only the workbook's judgement, so the script's ranges cannot be
  // waived.
  const refusal = isQuickTuneId(id)
    ? judgeQuickTuneValue(meta, value)
    : judgeWorkbookValue(meta, value, allowOutOfRange)
  const isWhole = isIntegerType(table.parameters.get(id)?.paramType)
  // The first refusal is the one reported; the check for whole numbers speaks only when there was
  // none.
  return refusal ?? (isWhole && !Number.isInteger(value) ? `${id} 必须为整数。` : undefined)
}

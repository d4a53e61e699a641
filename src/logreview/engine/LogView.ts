// A log as the analyses read it: by message name, with all instances together, on the log's own clock.
import type { NumericField } from "../../contracts/logReview"
import type { LogDocument } from "./LogDocument"
import { type ParameterChange, parameterChanges } from "./logParameters"
import { recordsOf } from "./ParsedLog"
import type { RecordList } from "./RecordList"
import { type OpenRange, recordTimes, timeInRange } from "./times"

export type ViewField = {
  /** The message's name. */
  readonly type: string
  readonly field: string
  readonly unit: string
  readonly factor: number
}

const TIME_FIELDS = new Set(["TimeUS", "TimeMS", "SampleUS"])

export class LogView {
  readonly document: LogDocument
  /** The last value of each. */
  readonly params: ReadonlyMap<string, number>
  /** A message with several instances lists its fields once for each. */
  readonly fields: readonly ViewField[]

  constructor(document: LogDocument) {
    this.document = document
    this.params = new Map(document.parameters.map(({ name, value }) => [name, value]))
    this.fields = document.groups.flatMap(({ name: type, fields }) =>
      fields.map(({ name: field, unit, factor }) => ({ type, field, unit, factor })),
    )
  }

  rows(message: string, range: OpenRange = {}, instance?: number): RecordList {
    const records = recordsOf(this.document.log, message)
    const instances = instance === undefined ? undefined : this.instances(message)
    const own = instances ? records.where(index => instances[index] === instance) : records
    if (range.start === undefined && range.end === undefined) return own
    const times = recordTimes(own)
    return own.where(index => timeInRange(times[index] ?? Number.NaN, range))
  }

  /** One for each record of the message. A record that names none belongs to the first. */
  instances(message: string): Float64Array {
    const column = this.document.instanceColumns.get(message) ?? ""
    return recordsOf(this.document.log, message)
      .column(column)
      .map(instance => instance || 0)
  }

  parameterChanges(): readonly ParameterChange[] {
    return parameterChanges(this.document.log)
  }
}

/** Everything that can be plotted, without the times themselves. */
export function listNumericFields({ document }: LogView): readonly NumericField[] {
  return document.groups.flatMap(({ key, name: type, instance, fields }) =>
    fields
      .filter(({ name, numeric }) => numeric && !TIME_FIELDS.has(name))
      .map(({ name: field, unit }) => ({
        id: JSON.stringify([key, field]),
        label: instance ? `${type} [${instance}].${field}` : `${type}.${field}`,
        unit,
        type,
        field,
        key,
      })),
  )
}

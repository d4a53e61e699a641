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
    const own = instance === undefined ? records : ofInstance(records, instance)
    if (range.start === undefined && range.end === undefined) return own
    const times = recordTimes(own)
    return own.where(index => timeInRange(times[index] ?? Number.NaN, range))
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

/** A record that names no instance belongs to the first. */
function ofInstance(records: RecordList, wanted: number): RecordList {
  const [named, short] = [records.column("Instance"), records.column("I")]
  return records.where(index => {
    const own = named[index] ?? Number.NaN
    return (Number.isNaN(own) ? short[index] || 0 : own) === wanted
  })
}

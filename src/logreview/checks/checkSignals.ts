// What a check reads of a log: the records of one instance of a message, and one field of them over time.
import type { MessageGroup } from "../../contracts/logReview"
import type { LogDocument } from "../engine/LogDocument"
import { splitByInstance } from "../engine/messageGroups"
import type { RecordList } from "../engine/RecordList"

export type CheckStream = {
  readonly group: MessageGroup
  readonly instance: string
  readonly rows: RecordList
  /** Such as BAT[0] or ATT. */
  readonly label: string
}

/** All four lists have one entry per point, in file order. */
export type SignalPoints = {
  /** Seconds since the log's start. */
  readonly t: Float64Array
  /** In the unit that was asked for. */
  readonly v: Float64Array
  /** The armed interval that the point lies in. */
  readonly interval: Int32Array
  /** 1 where records were passed over just before the point. */
  readonly breakBefore: Uint8Array
}

export type CheckSignal = {
  readonly stream: CheckStream
  readonly field: string
  readonly unit: string
  readonly points: SignalPoints
  /** Records in scope that hold no usable value. */
  readonly missing: number
  /** Why there are no points at all. */
  readonly reason?: string
}

export const NO_POINTS: SignalPoints = {
  t: new Float64Array(0),
  v: new Float64Array(0),
  interval: new Int32Array(0),
  breakBefore: new Uint8Array(0),
}

/** The fields that tell instances apart, the best one first. */
const STREAM_INSTANCE_FIELDS: ReadonlyMap<string, readonly string[]> = new Map([
  ["BAT", ["Inst", "Instance", "I"]],
  ["GPS", ["I", "Instance"]],
  ["GPA", ["I", "Instance"]],
  ["VIBE", ["IMU", "I"]],
  ["IMU", ["I", "Instance"]],
  ["MAG", ["I", "Instance"]],
  ["XKF4", ["C"]],
  ["NKF4", ["C"]],
  ["ESC", ["Instance", "I"]],
  ["ARSP", ["I", "Instance"]],
  ["BARO", ["I", "Instance"]],
  ["GYR", ["I", "Instance"]],
  ["ACC", ["I", "Instance"]],
])

export function splitStreams(document: LogDocument): readonly CheckStream[] {
  return document.groups.flatMap(group => {
    const records = document.records(group.key)
    const field = STREAM_INSTANCE_FIELDS.get(group.name)?.find(each => records.isNumeric(each))
    const parts = field ? splitByInstance(records, field) : [[group.instance, records] as const]
    return parts.map(([instance, rows]) => ({
      group,
      instance,
      rows,
      label: instance ? `${group.name}[${instance}]` : group.name,
    }))
  })
}

// What a check reads of a log: the records of one instance of a message, and one field of them over time.
import type { MessageGroup } from "../../contracts/logReview"
import type { LogDocument } from "../engine/LogDocument"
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

export function listStreams(document: LogDocument): readonly CheckStream[] {
  return document.groups.map(group => ({
    group,
    instance: group.instance,
    rows: document.records(group.key),
    label: group.instance ? `${group.name}[${group.instance}]` : group.name,
  }))
}

/**
 * A signal worked out of others, at the moments when all of them have a point. `combine` gets their values in
 * the same order, and gives nothing for a moment that is to be left out.
 */
export function combineSignals(
  [first, ...others]: readonly [CheckSignal, ...CheckSignal[]],
  field: string,
  unit: string,
  combine: (...values: number[]) => number | undefined,
): CheckSignal {
  const t = first.points.t.slice()
  const v = first.points.v.slice()
  const interval = first.points.interval.slice()
  const breakBefore = first.points.breakBefore.slice()
  const readers = others.map(({ points }) => valueReader(points))
  let count = 0
  let passedOver = 0
  for (let index = 0; index < t.length; index++) {
    const time = t[index] as number
    const values = readers.map(read => read(time))
    const value = values.includes(Number.NaN) ? undefined : combine(v[index] as number, ...values)
    passedOver |= breakBefore[index] as number
    if (value === undefined) continue
    t[count] = time
    v[count] = value
    interval[count] = interval[index] as number
    breakBefore[count++] = passedOver
    passedOver = 0
  }
  const points = slicePoints({ t, v, interval, breakBefore }, 0, count)
  return { ...first, field, unit, points }
}

/** To be asked for rising times. Each point is given once; NaN where there is none at the time. */
function valueReader({ t, v }: SignalPoints): (time: number) => number {
  let next = 0
  return time => {
    while (next < t.length && (t[next] as number) < time) next++
    return t[next] === time ? (v[next++] as number) : Number.NaN
  }
}

/** Without the points before a moment. */
export function signalFrom(signal: CheckSignal, start: number): CheckSignal {
  const first = signal.points.t.findIndex(time => time >= start)
  return { ...signal, points: first < 0 ? NO_POINTS : slicePoints(signal.points, first) }
}

export function slicePoints(
  { t, v, interval, breakBefore }: SignalPoints,
  from: number,
  to?: number,
): SignalPoints {
  return {
    t: t.slice(from, to),
    v: v.slice(from, to),
    interval: interval.slice(from, to),
    breakBefore: breakBefore.slice(from, to),
  }
}

export function hasField({ group }: CheckStream, field: string): boolean {
  return group.fields.some(({ name }) => name === field)
}

/** The fields C1, C2, … of receiver inputs and of outputs. */
export function channelFields({ group }: CheckStream): readonly string[] {
  return group.fields.map(({ name }) => name).filter(name => /^C\d+$/.test(name))
}

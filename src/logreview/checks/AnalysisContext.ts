// The log as the checks see it. One context serves one run: it settles once what counts as flight and which
// records belong together, and keeps every signal that a check has asked for, since others ask for it again.
import type { AnalysisScope, AutoCheckOptions } from "../../contracts/logChecks"
import type { TimeRange } from "../../contracts/logReview"
import type { ReleaseLine } from "../../contracts/reference"
import type { LogDocument } from "../engine/LogDocument"
import { firmwareLines } from "../engine/logEvents"
import { recordTimes, resolveLogRange } from "../engine/times"
import { findScope } from "./analysisScope"
import {
  type CheckSignal,
  type CheckStream,
  listStreams,
  NO_POINTS,
  type SignalPoints,
  slicePoints,
} from "./checkSignals"
import { readVehicleIdentity } from "./logIdentity"
import { type ParameterSample, ParameterTimeline } from "./ParameterTimeline"
import { unitFactor } from "./signalUnits"

/** Their records carry no time of their own, or one that means nothing. */
const TIMELESS = new Set(["FMT", "FMTU", "UNIT", "MULT"])

export class AnalysisContext {
  readonly doc: LogDocument
  readonly options: AutoCheckOptions
  /** Seconds since the log's start, like every time in here. */
  readonly range: TimeRange
  readonly firmware: readonly string[]
  readonly vehicle: string
  readonly versionBucket: ReleaseLine | undefined
  readonly scope: AnalysisScope
  readonly streams: readonly CheckStream[]
  readonly parameters: ParameterTimeline
  /** Labels of streams whose times go backwards. */
  readonly nonMonotonic: ReadonlySet<string>
  /** The last thing that the log says about arming is "armed". */
  readonly terminalArmed: boolean
  /** The first arming is concluded, not recorded. */
  readonly armedFromStart: boolean
  readonly #memo = new Map<string, unknown>()
  readonly #signals = new Map<string, CheckSignal>()

  constructor(document: LogDocument, range: TimeRange, options: AutoCheckOptions = {}) {
    resolveLogRange(document, range)
    const identity = readVehicleIdentity(document.log)
    const parameters = new ParameterTimeline(document)
    const found = findScope(document, parameters, range, options.armedOnly !== false)
    this.doc = document
    this.options = options
    this.range = { start: range.start, end: range.end }
    this.firmware = firmwareLines(document.events)
    this.vehicle = identity.vehicle
    this.versionBucket = identity.bucket
    this.scope = found.scope
    this.terminalArmed = found.terminalArmed
    this.armedFromStart = found.armedFromStart
    this.parameters = parameters
    this.streams = listStreams(document)
    this.nonMonotonic = new Set(
      this.streams.filter(stream => this.#goesBack(stream)).map(({ label }) => label),
    )
  }

  /** One time per record; NaN for a record without time. */
  times(stream: CheckStream): Float64Array {
    const times = recordTimes(stream.rows)
    const { start } = this.doc
    for (let index = 0; index < times.length; index++) times[index] = (times[index] as number) - start
    return times
  }

  /** Which armed interval a moment lies in: 0 when the scope knows none, -1 when the moment does not count. */
  intervalIndex(time: number, armedOnly = false): number {
    if (!(time >= this.range.start && time <= this.range.end)) return -1
    if (!armedOnly || this.scope.mode !== "armed") return 0
    const duration = this.doc.end - this.doc.start
    return this.scope.armed.findIndex(
      ({ start, end }) =>
        start <= time && (time < end || (time === end && this.terminalArmed && end === duration)),
    )
  }

  list(messages: readonly string[]): readonly CheckStream[] {
    return this.streams.filter(({ group }) => messages.includes(group.name))
  }

  rows(stream: CheckStream, armedOnly = false): CheckStream["rows"] {
    const times = this.times(stream)
    return stream.rows.where(index => this.intervalIndex(times[index] ?? Number.NaN, armedOnly) >= 0)
  }

  param(name: string, time: number): number | undefined {
    return this.parameters.at(name, time)
  }

  changes(name: string, from = this.range.start, to = this.range.end): readonly ParameterSample[] {
    return this.parameters.changes(name, from, to)
  }

  /** Never fails: a signal that cannot be had says why. Shared by all checks, so nobody may change it. */
  signal(stream: CheckStream, field: string, unit: string, armedOnly = false): CheckSignal {
    const key = JSON.stringify([stream.label, stream.group.key, field, unit, armedOnly])
    const known = this.#signals.get(key)
    if (known) return known
    const signal = this.#buildSignal(stream, field, unit, armedOnly)
    this.#signals.set(key, signal)
    return signal
  }

  /** For results that several checks share and that take long to work out. */
  memoized<Value>(key: string, compute: () => Value): Value {
    if (!this.#memo.has(key)) this.#memo.set(key, compute())
    return this.#memo.get(key) as Value
  }

  clearMemo(): void {
    this.#memo.clear()
  }

  #buildSignal(stream: CheckStream, field: string, unit: string, armedOnly: boolean): CheckSignal {
    const { label, group } = stream
    const without = (reason: string) => ({ stream, field, unit, points: NO_POINTS, missing: 0, reason })
    const info = group.fields.find(each => each.name === field)
    if (!info) return without(`缺少 ${label}.${field}`)
    if (this.nonMonotonic.has(label)) return without(`${label} 时间戳倒序，不能确定区间归属`)
    const conversion = unitFactor(info.unit, unit)
    if (conversion === undefined) return without(`${label}.${field} 单位 ${info.unit} 与所需 ${unit} 不一致`)
    const { points, missing } = this.#readPoints(stream, field, info.factor * conversion, armedOnly)
    return { stream, field, unit, points, missing }
  }

  #readPoints(
    stream: CheckStream,
    field: string,
    factor: number,
    armedOnly: boolean,
  ): { readonly points: SignalPoints; readonly missing: number } {
    const times = this.times(stream)
    const values = stream.rows.column(field)
    const interval = new Int32Array(times.length)
    const breakBefore = new Uint8Array(times.length)
    let count = 0
    let missing = 0
    let passedOver = 0
    for (let index = 0; index < times.length; index++) {
      const time = times[index] as number
      const value = (values[index] as number) * factor
      const position = this.intervalIndex(time, armedOnly)
      if (position < 0 || !Number.isFinite(value)) {
        if (position >= 0) missing++
        passedOver = 1
        continue
      }
      times[count] = time
      values[count] = value
      interval[count] = position
      breakBefore[count++] = passedOver
      passedOver = 0
    }
    return { points: slicePoints({ t: times, v: values, interval, breakBefore }, 0, count), missing }
  }

  #goesBack(stream: CheckStream): boolean {
    if (TIMELESS.has(stream.group.name)) return false
    let latest = Number.NEGATIVE_INFINITY
    for (const time of this.times(stream)) {
      if (time < latest) return true
      if (!Number.isNaN(time)) latest = time
    }
    return false
  }
}

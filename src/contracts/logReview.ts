// What the log review's screen and its background workers say to each other. One worker holds one open log
// and answers questions about it; a second kind lives for a single spectrum and knows no log.
// Times are seconds from the log's start. A field that does not apply is a missing key, never undefined.
import type { HardwareReply, MagFitOptions, MagFitResult } from "./logAnalyses"
import type { AutoCheckOptions, AutoReport, CheckDescription } from "./logChecks"
import type { PidAnalysis, PidAnalysisOptions } from "./pidAnalysis"
import type {
  FilterContext,
  NoiseAnalysis,
  NoiseContext,
  OnboardFftTrack,
  SensorStream,
  SensorSummary,
  SpectrumResult,
} from "./spectrum"

export type TimeRange = { readonly start: number; readonly end: number }

/** Every kind of request, with what it takes and what it answers. */
export type LogReviewRequests = {
  /** A binary file's buffer is moved to the worker: the sender can no longer read it. */
  readonly open: { readonly args: LogSource; readonly value: OpenedLog }
  readonly series: {
    readonly args: {
      readonly fields: readonly FieldReference[]
      readonly range: TimeRange
      /** Longer series are thinned out to about so many. Missing means as many as a chart can show. */
      readonly points?: number
    }
    readonly value: readonly LogSeries[]
  }
  readonly table: {
    readonly args: { readonly key: string; readonly offset: number; readonly range: TimeRange }
    readonly value: LogTablePage
  }
  readonly "export-table": {
    readonly args: { readonly key: string; readonly range: TimeRange }
    readonly value: string
  }
  readonly "export-parameters": { readonly args: NoArguments; readonly value: string }
  readonly hardware: { readonly args: AnalysisArguments; readonly value: HardwareReply }
  readonly mag: { readonly args: AnalysisArguments<MagFitOptions>; readonly value: MagFitResult }
  readonly pid: { readonly args: AnalysisArguments<PidAnalysisOptions>; readonly value: PidAnalysis }
  readonly auto: {
    readonly args: { readonly range: TimeRange; readonly options: AutoCheckOptions }
    readonly value: AutoReport
  }
  readonly "auto-checks": { readonly args: NoArguments; readonly value: readonly CheckDescription[] }
  readonly sensor: { readonly args: { readonly sensor: string }; readonly value: SensorStream }
  readonly "sensor-pair": { readonly args: { readonly sensor: string }; readonly value: SensorPair }
  readonly fft: { readonly args: SpectrumArguments; readonly value: SpectrumReply }
  readonly "export-spectrum": {
    readonly args: { readonly result: SpectrumResult }
    readonly value: string
  }
}

export type LogReviewKind = keyof LogReviewRequests
export type LogReviewArguments<Kind extends LogReviewKind> = LogReviewRequests[Kind]["args"]
export type LogReviewValue<Kind extends LogReviewKind> = LogReviewRequests[Kind]["value"]

export type LogReviewRequest = {
  readonly [Kind in LogReviewKind]: {
    /** Unique among the open requests of one worker. */
    readonly id: number
    readonly kind: Kind
    readonly args: LogReviewArguments<Kind>
  }
}[LogReviewKind]

/** Any number of progress replies, then one value or one error. */
export type LogReviewReply =
  | { readonly id: number; readonly progress: WorkProgress }
  | { readonly id: number; readonly value: LogReviewValue<LogReviewKind> }
  | { readonly id: number; readonly error: string }

export type WorkProgress = { readonly completed: number; readonly total: number }
export type NoArguments = Readonly<Record<string, never>>
export type LogSource = { readonly bytes: ArrayBuffer } | { readonly text: string }
export type FieldReference = { readonly key: string; readonly field: string }
export type AnalysisArguments<Options = Readonly<Record<string, unknown>>> = {
  readonly range: TimeRange
  readonly options: Options
}

export type SensorPair = {
  readonly sensor: SensorStream
  /** The same physical sensor at the other side of the filters. */
  readonly comparison?: SensorStream
  readonly filterContext: FilterContext
}

export type SpectrumArguments = SensorPair & {
  readonly range: TimeRange
  readonly windowSize: number
  readonly noiseContext: NoiseContext
}

export type SpectrumReply = SpectrumResult & {
  readonly noise: NoiseAnalysis
  readonly comparison?: SpectrumResult
  /** Empty when nothing went wrong. */
  readonly comparisonWarning: string
}

/** The records of one message and one instance of it, such as the second barometer. */
export type MessageGroup = {
  /** The JSON text of [name, instance]. */
  readonly key: string
  readonly name: string
  /** Empty when the message has no instances. */
  readonly instance: string
  readonly count: number
  readonly fields: readonly FieldInfo[]
}

export type FieldInfo = {
  readonly name: string
  /** At least one record holds a finite number. */
  readonly numeric: boolean
  readonly unit: string
  /** Turns the stored value into the one to show. */
  readonly factor: number
}

/** One field of one message group that can be plotted. */
export type NumericField = {
  readonly id: string
  readonly label: string
  readonly unit: string
  readonly type: string
  readonly field: string
  /** Of the message group. */
  readonly key: string
}

export type LogParameter = {
  readonly name: string
  /** The last one logged. */
  readonly value: number
  readonly defaultValue?: number
  /** How often the value changed during the log. */
  readonly changes: number
}

export type LogEventType = "MSG" | "MODE" | "ERR" | "EV" | "ARM"
export type LogEvent = { readonly time: number | null; readonly type: LogEventType; readonly text: string }

export type GpsTrack = { readonly instance: string; readonly points: readonly GpsPoint[] }
export type GpsPoint = {
  readonly time: number
  readonly lat: number
  readonly lon: number
  readonly alt?: number
}

export type LogSummary = {
  readonly duration: number
  /** On the log's own clock, in seconds. */
  readonly start: number
  /** All records, format definitions included. */
  readonly messages: number
  readonly skippedBytes: number
  readonly groups: readonly MessageGroup[]
  readonly parameters: readonly LogParameter[]
  readonly events: readonly LogEvent[]
  readonly tracks: readonly GpsTrack[]
  /** Lines that name the firmware or the board. */
  readonly firmware: readonly string[]
}

export type OpenedLog = LogSummary & {
  readonly sensors: readonly SensorSummary[]
  readonly warnings: readonly string[]
  readonly onboardFft: readonly OnboardFftTrack[]
}

/** A field's stored value: absent where the record lacks the field. */
export type LogValue = number | string | readonly number[] | undefined

export type LogTablePage = {
  readonly columns: readonly string[]
  readonly rows: readonly (readonly LogValue[])[]
  /** Of the whole range, not only of this page. */
  readonly total: number
}

export type SeriesPoint = readonly [time: number, value: number]

export type LogSeries = {
  readonly key: string
  readonly label: string
  readonly unit: string
  readonly points: readonly SeriesPoint[]
  /** Before the points were thinned out, like the three values below. */
  readonly count: number
  readonly minimum: number
  readonly maximum: number
  readonly mean: number
}

/** What the screen renders. Replaced on every change, never edited. */
export type LogReviewState = {
  readonly status: "empty" | "loading" | "ready" | "error"
  readonly fileName: string
  readonly size: number
  /** From 0 to 1. */
  readonly progress: number
  /** The current error or notice. */
  readonly error: string
  readonly fftBusy: boolean
  /** From 0 to 1. */
  readonly fftProgress: number
  readonly summary?: OpenedLog
  /** SHA-256 in lower-case hexadecimal digits. */
  readonly fileHash?: string
  readonly importPlan?: ImportPlan
  readonly fft?: SpectrumReply
}

/** Which part of a new log is analysed by itself, and whether it is worth it. */
export type ImportPlan = { readonly range: TimeRange; readonly eligible: boolean; readonly notice: string }

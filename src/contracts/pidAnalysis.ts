// How one control loop of a log follows its target: in time, over frequency, and after a step.
// In a list of numbers NaN stands where nothing can be said.
import type { AnalysisCurve } from "./logAnalyses"
import type { CheckSource } from "./logChecks"
import type { LogParameter, NumericField, SeriesPoint, TimeRange } from "./logReview"
import type { Axis, FilterModelResponse } from "./spectrum"

export type ThrottleScale = "metadata" | "percent" | "fraction"

/** An empty text is the same as none. */
export type PidToolboxOptions = {
  /** The target must move at least so far within a segment, in the loop's unit. */
  readonly minInput?: number
  /** Larger targets are left out. */
  readonly maxInput?: number
  /** As a share of the largest input power. */
  readonly regularization?: number
  /** Samples to either side. */
  readonly smoothing?: number
  readonly normalize?: boolean
  readonly spectrumField?: string
  readonly throttleField?: string
  readonly throttleScale?: ThrottleScale
  readonly filterAxis?: Axis | ""
  readonly modelAnalysis?: boolean
  /** Of every stick, output and ESC. They take longer than all the rest. */
  readonly channelStatistics?: boolean
  readonly stickField?: string
}

export type PidAnalysisOptions = PidToolboxOptions & {
  /** A PID message, or one axis of RATE as in "RATE.R". */
  readonly source?: string
  readonly windowSize?: number
}

/** Of no values there is only the count. */
export type SummaryStatistics = {
  readonly count: number
  readonly mean?: number
  readonly std?: number
  readonly rms?: number
  /** The mean of the absolute values, whose 95th percentile is `p95`. */
  readonly mae?: number
  readonly p95?: number
  readonly min?: number
  readonly max?: number
  readonly bins: readonly { readonly x: number; readonly probability: number }[]
}

export type LatencyEstimate = { readonly ms: number; readonly correlation: number; readonly count: number }

/** The errors while the target's size lay between `low` and `high`. */
export type AmplitudeBin = SummaryStatistics & {
  readonly low: number
  readonly high: number
  readonly latency: LatencyEstimate | null
}

export type StickStatistics = {
  readonly id: string
  readonly unit: string
  readonly bins: readonly {
    readonly x: number
    readonly count: number
    readonly target: number | null
    readonly actual: number | null
    readonly error: number | null
  }[]
}

export type ChannelStatistics = SummaryStatistics & AnalysisCurve

export type DeconvolutionSettings = Required<
  Pick<PidToolboxOptions, "minInput" | "maxInput" | "regularization" | "smoothing" | "normalize">
>

export type StepMetrics = Readonly<
  Record<"steady" | "peak" | "peakMs" | "overshoot" | "riseMs" | "settlingMs", number | null>
>

/** Its curves give the share of the step over the seconds since it. */
export type StepResponse = {
  readonly method: string
  /** Segments that were kept. */
  readonly count: number
  readonly candidates: number
  readonly rejected: number
  readonly mean: readonly SeriesPoint[]
  /** The 10th percentile; `high` is the 90th. */
  readonly low: readonly SeriesPoint[]
  readonly high: readonly SeriesPoint[]
  readonly segments: readonly (readonly SeriesPoint[])[]
  readonly metrics: StepMetrics
  readonly normalized: boolean
}

export type TransferFunctionEstimate = {
  readonly windows: number
  readonly frequency: Float64Array
  /** In dB. */
  readonly gain: Float64Array
  /** In degrees, unwrapped. */
  readonly phase: Float64Array
  readonly coherence: Float64Array
  /** The phase delay, in ms like the group delay. */
  readonly delay: Float64Array
  readonly groupDelay: Float64Array
}

export type ThrottleRange = { readonly min: number; readonly max: number; readonly unit: string }

/** The mean spectrum of the windows about one throttle value. */
export type ThrottleBin = { readonly value: number; readonly count: number; readonly psd: Float64Array }
/** The mean spectrum of neighbouring windows; `value` is their middle in time. */
export type HeatColumn = TimeRange & ThrottleBin

export type ThrottleSpectrumResult = {
  readonly frequency: Float64Array
  readonly windows: number
  readonly psd: Float64Array
  readonly heat: readonly HeatColumn[]
  readonly throttle: readonly ThrottleBin[]
  readonly throttleRange: ThrottleRange
}

export type SignalSpectrum = ThrottleSpectrumResult & {
  readonly id: string
  readonly unit: string
  readonly rate: number
}

export type FilterDelayMeasurement = {
  readonly input: string
  readonly output: string
  readonly unit: string
  readonly rate: number
  /** How many samples found their partner. */
  readonly aligned: number
  readonly response: TransferFunctionEstimate
}

export type PidToolboxResult = {
  readonly version: 1
  /** Target and actual value have the same, known unit. Only then can they be compared. */
  readonly unitsCompatible: boolean
  readonly unit: string
  readonly frequencyAnalysis: true
  readonly warnings: readonly string[]
  readonly error: SummaryStatistics
  readonly input: SummaryStatistics
  readonly actual: SummaryStatistics
  readonly amplitude: readonly AmplitudeBin[]
  readonly stick?: StickStatistics
  readonly step?: StepResponse
  readonly response?: TransferFunctionEstimate
  readonly spectrum?: SignalSpectrum
  readonly filter?: FilterDelayMeasurement
  readonly filterModel?: FilterModelResponse
  readonly filterDiagnostics: readonly string[]
  readonly channels: readonly ChannelStatistics[]
  readonly loggedParameters: readonly Omit<LogParameter, "defaultValue">[]
  readonly fields: readonly NumericField[]
  readonly throttleSource?: string
  readonly settings: DeconvolutionSettings & { readonly windowSize: number }
  /** Into how many runs without a gap the samples fall. */
  readonly segments: number
}

export type ComponentSpectrum = {
  readonly id: string
  readonly unit: string
  readonly frequency: Float64Array
  /** Amplitude, in the unit per √Hz. */
  readonly density: Float64Array
  readonly db: Float64Array
  readonly windows: number
}

export type TuneAdvice = {
  /** No reason stands against advice. */
  readonly eligible: boolean
  readonly reasons: readonly string[]
  readonly suggestions: readonly string[]
  /** How to record a log that can be judged. */
  readonly acquisition: readonly string[]
  readonly sources: readonly CheckSource[]
  readonly metrics: { readonly peak: number; readonly tail: number; readonly steps: number }
  readonly method: string
}

/** All that is told when the log lacks the loop. */
export type PidOutline = {
  /** Of the whole log, whatever the range. */
  readonly sources: readonly string[]
  readonly advice: TuneAdvice
  /** Target and actual value first, then the controller's terms. */
  readonly curves: readonly AnalysisCurve[]
  readonly spectra: readonly ComponentSpectrum[]
  readonly warnings: readonly string[]
  /** The mean response to the steps that the target really made. */
  readonly steps: readonly SeriesPoint[]
}

export type LoopAnalysis = PidOutline & {
  readonly source: string
  readonly toolbox: PidToolboxResult
  readonly stepCount: number
  readonly sampleRate: number
  readonly samples: number
  readonly rms?: number
  readonly peakError?: number
  readonly targetCount: number
  readonly actualCount: number
}

export type PidAnalysis = (PidOutline | LoopAnalysis) & { readonly range: TimeRange }

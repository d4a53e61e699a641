// Evenly sampled vibration data, its spectra, and what the filters on board make of it.
// Samples stand in typed arrays, so that a long flight crosses between threads without a copy.
import type { LogParameter } from "./logReview"

export type SensorSource = "batch" | "raw"
export type SensorKind = "gyro" | "accel"
/** Before or after the autopilot's own filters. */
export type FilterStage = "pre" | "post" | "unknown"
export type Axis = "x" | "y" | "z"
export type AxisValues = { readonly [Name in Axis]: Float64Array }

export type SensorIdentity = {
  /** Source, kind and logged instance, as in batch:gyro:0. */
  readonly id: string
  readonly source: SensorSource
  readonly sensor: SensorKind
  /** As logged. */
  readonly instance: number
  /** 0 is the first sensor of the board. Missing when the stage is unknown. */
  readonly physicalInstance?: number
  readonly stage: FilterStage
  readonly label: string
  readonly unit: string
}

export type SensorStream = SensorIdentity & {
  /** Never empty, in time order. */
  readonly segments: readonly SampleSegment[]
}

/** A run of samples without a gap. */
export type SampleSegment = AxisValues & {
  /** Of the first sample, in seconds. */
  readonly time: number
  /** In Hz. */
  readonly rate: number
}

export type SensorSummary = SensorIdentity & {
  /** How many segments there are. */
  readonly batches: number
  readonly maxSegmentSamples: number
  readonly samples: number
  readonly start: number
  readonly end: number
  /** Different sample rates, in whole Hz. */
  readonly rates: readonly number[]
}

export type SpectrumResult = {
  readonly sensor: SensorSummary
  /** Samples in one window. */
  readonly windowSize: number
  readonly windows: number
  /** In Hz. */
  readonly rate: number
  /** Hz from one bin to the next. */
  readonly resolution: number
  readonly frequency: Float64Array
  /** One-sided power spectral density, in the square of the stream's unit per Hz. */
  readonly psd: AxisValues
  readonly spectrogram: readonly SpectrogramFrame[]
  readonly heatmap: readonly HeatmapFrame[]
  readonly warnings: readonly string[]
}

export type SpectrogramFrame = { readonly time: number; readonly psd: AxisValues }
/** The mean of neighbouring windows. Never spans a gap in the samples. */
export type HeatmapFrame = SpectrogramFrame & { readonly start: number; readonly end: number }

export type OnboardFftTrack = {
  readonly id: string
  readonly label: string
  readonly axis: Axis | "all"
  /** Time and frequency in Hz. NaN where no peak was found. */
  readonly points: readonly (readonly [time: number, frequency: number])[]
  /** The longest step, in seconds, that a line may bridge. */
  readonly gap: number
}

export type OnboardFftPeakSummary = {
  readonly id: string
  readonly label: string
  readonly axis: Axis | "all"
  /** The median, in Hz. */
  readonly frequency: number
  readonly min: number
  readonly max: number
  readonly count: number
}

/** What the model of the filters needs of a log, so that a thread without the log can build it. */
export type FilterContext = {
  /** The log's start on its own clock, in seconds. Tracking data stand on that clock. */
  readonly start: number
  /** Of the gyro filter and both notch groups, and whether a third is on. */
  readonly parameters: readonly LogParameter[]
  /** A message that the log lacks has no records here. */
  readonly log: { readonly messagesByType: ReadonlyMap<FilterMessage, MessageColumns> }
}

export type FilterMessage = "VER" | "MSG" | "ESC" | "RPM" | "FTN" | "FTN1" | "FTN2" | "RATE" | "CTUN"

/** The records of one message, column by column, in file order. */
export type MessageColumns = {
  readonly count: number
  /** On the log's own clock, in seconds. NaN for a record without time. */
  readonly time: Float64Array
  /** NaN where the record holds no finite number. A column that the message lacks is missing. */
  readonly numbers: ReadonlyMap<string, Float64Array>
  readonly texts: ReadonlyMap<string, readonly string[]>
}

/** What a model of the filters was made from, as far as it got. */
export type FilterModelFacts = {
  /** Of a refusal: its one reason. */
  readonly warnings: readonly string[]
  /** What each notch group follows. */
  readonly sources: readonly string[]
  readonly parameters: readonly { readonly name: string; readonly value: number }[]
}

export type RefusedFilterModel = FilterModelFacts & { readonly available: false }

/** The mean over a stretch of flight. Gain in dB, phases in degrees, delays in ms; no delay (NaN) at 0 Hz. */
export type ModelledFilterResponse = FilterModelFacts & {
  readonly available: true
  readonly sensor: string
  readonly rate: number
  readonly filterVersion: number | null
  /** The instants at which the notches' places are known. */
  readonly windows: number
  readonly totalWindows: number
  readonly frequency: Float64Array
  readonly gain: Float64Array
  readonly phase: Float64Array
  readonly phaseMin: Float64Array
  readonly phaseMax: Float64Array
  readonly delay: Float64Array
  readonly delayMin: Float64Array
  readonly delayMax: Float64Array
  readonly groupDelay: Float64Array
}

export type FilterModelResponse = RefusedFilterModel | ModelledFilterResponse

export type ProcessorClass = "H7" | "F7" | "F4"

export type NoiseContext = {
  /** Those that did not change during the log. */
  readonly parameters: ReadonlyMap<string, number>
  /** Texts that may name the board. */
  readonly firmware: readonly string[]
  /** Confirmed by the user. */
  readonly mcu?: ProcessorClass
  /** How many motors make noise, from 1 to 12, as the user said. */
  readonly sources?: number
}

export type SpectralPeak = {
  readonly frequency: number
  readonly start: number
  readonly end: number
  readonly width: number
  readonly prominence: number
  readonly ratio: number
  readonly amplitude: number
  readonly floor: number
  readonly bin: number
}

export type HarmonicEvidence = {
  readonly harmonic: 2 | 3
  readonly peak?: number
  readonly enabled: boolean
  readonly residualRatio: number
  readonly attenuationDb: number
  readonly reason: string
}

export type FilterRecommendation = { readonly id: string; readonly value: number; readonly reason: string }

/** One, two or three notches for each harmonic. */
export type NotchComposite = 1 | 2 | 3

export type NotchCapacity = {
  readonly board: string | null
  readonly mcu: ProcessorClass | null
  readonly identitySource: "用户确认" | "官方 hwdef" | "未知"
  readonly limit?: number
  readonly sources?: number
  readonly imus?: number
  readonly other?: number
  readonly counts: readonly { readonly composite: NotchComposite; readonly count?: number }[]
  readonly selected?: NotchComposite
  readonly known: boolean
  readonly remaining?: number
}

export type PostFilterPrediction = {
  readonly available: boolean
  readonly warnings: readonly string[]
  readonly estimated: Float64Array
  readonly windows: number
  readonly totalWindows: number
  readonly sources: readonly string[]
  readonly parameters?: readonly { readonly name: string; readonly value: number }[]
}

type NoiseFindings = {
  readonly reason: string
  readonly warnings: readonly string[]
  readonly peaks: readonly SpectralPeak[]
  readonly frequency: Float64Array
  readonly amplitude: Float64Array
  readonly recommendations: readonly FilterRecommendation[]
}

export type NoiseAnalysis =
  | (NoiseFindings & { readonly usable: false })
  | (NoiseFindings & {
      readonly usable: true
      readonly fundamental: SpectralPeak
      readonly measuredWidth: number
      readonly bandwidth: number
      readonly bandwidthUncertainty: number
      readonly lowpass: number
      readonly attenuation: number
      /** Share of the windows in which the fundamental stands out. */
      readonly coverage: number
      /** Begins with 1. */
      readonly harmonics: readonly number[]
      readonly evidence: readonly HarmonicEvidence[]
      readonly capacity: NotchCapacity
      readonly composite: NotchComposite
      readonly options: number
      readonly estimatedFirst: Float64Array
      readonly estimatedPost: Float64Array
      readonly prediction: PostFilterPrediction
      readonly filterContext?: FilterContext
      readonly exportable: boolean
    })

export type IdentifiedNoise = Extract<NoiseAnalysis, { readonly usable: true }>

/** How a power density is shown. */
export type AmplitudeScale = "linear" | "db"

// What a log tells of the hardware that wrote it, and of how well its compasses are calibrated.
// Times are seconds from the log's start.
import type { LogEvent, LogParameter, SeriesPoint, TimeRange } from "./logReview"
import type { SensorInventoryEntry } from "./sensors"

/** A value over time, thinned out for a chart. */
export type AnalysisCurve = {
  readonly id: string
  readonly unit: string
  readonly points: readonly SeriesPoint[]
}

export type HardwareReport = {
  readonly firmware: readonly string[]
  readonly groups: readonly { readonly title: string; readonly parameters: readonly LogParameter[] }[]
  readonly stats: readonly HealthStatistics[]
  readonly warnings: readonly string[]
  /** Of the whole log, whatever the range. */
  readonly changes: readonly {
    readonly time: number | null
    readonly id: string
    readonly old: number
    readonly value: number
  }[]
  readonly events: readonly LogEvent[]
  readonly details: readonly DiagnosticRecord[]
  readonly counts: readonly { readonly name: string; readonly count: number }[]
  readonly range: TimeRange
}

export type HealthStatistics = {
  readonly id: string
  readonly unit: string
  readonly count: number
  readonly min: number
  readonly max: number
  readonly mean: number
}

export type DiagnosticRecord = { readonly type: string; readonly time: number | null; readonly text: string }

export type HardwareReply = HardwareReport & { readonly sensors: readonly SensorInventoryEntry[] }

/** Offsets alone, with one scale factor, or with a whole soft-iron matrix. */
export type MagFitModel = "offset" | "scale" | "iron"
/** The logged motor compensation stays, or one is fitted against the battery current or the throttle. */
export type MagFitMotor = "keep" | "current" | "throttle"

export type MagFitOptions = {
  /** As logged: 0 is the first compass. */
  readonly instance?: number
  /** "ATT" or "AHR2". */
  readonly attitude?: string
  readonly model?: MagFitModel
  readonly motor?: MagFitMotor
}

export type MagFitRecommendation = { readonly id: string; readonly value: number; readonly reason: string }

/** All that a refused fit has: its one warning is the reason. */
export type MagFitOutline = {
  readonly instances: readonly number[]
  readonly attitudes: readonly string[]
  /** The fit is good enough to be used. Only then are there recommendations. */
  readonly valid: boolean
  readonly recommendations: readonly MagFitRecommendation[]
  readonly warnings: readonly string[]
  readonly curves: readonly AnalysisCurve[]
}

export type CompleteMagFit = MagFitOutline &
  Required<MagFitOptions> & {
    readonly samples: number
    /** In how many different directions the vehicle has pointed. */
    readonly coverage: number
    /** In mG, over the samples that were held back from the fit. */
    readonly beforeRms: number
    readonly afterRms: number
    /** In mG. */
    readonly earth: readonly [north: number, east: number, down: number]
  }

export type MagFitResult = (MagFitOutline | CompleteMagFit) & { readonly range: TimeRange }

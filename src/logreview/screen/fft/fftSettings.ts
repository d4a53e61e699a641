// What the user has chosen on the FFT tab. A value: every change makes a new one.

import type { LogReviewState } from "../../../contracts/logReview"
import type { AmplitudeScale, Axis, FilterStage } from "../../../contracts/spectrum"
import { largestWindow } from "../../engine/largestWindow"

export type FftSettings = {
  /** The id of the stream to analyse; empty without one. */
  readonly sensor: string
  readonly window: number
  readonly scale: AmplitudeScale
  readonly axes: ReadonlySet<Axis>
  readonly logFrequency: boolean
  /** In Hz. */
  readonly minFrequency: number
  readonly maxFrequency: number
  readonly heatScale: AmplitudeScale
  readonly heatAxis: Axis
  readonly stages: ReadonlySet<FilterStage>
  readonly onboardOverlay: boolean
}

export const AXES: readonly Axis[] = ["x", "y", "z"]
export const WINDOWS = [32, 64, 128, 256, 512, 1024, 2048, 4096, 8192] as const

const ALL_STAGES: ReadonlySet<FilterStage> = new Set(["pre", "post", "unknown"])

export const FIRST_SETTINGS: FftSettings = {
  sensor: "",
  window: 1024,
  scale: "linear",
  axes: new Set(AXES),
  logFrequency: false,
  minFrequency: 0,
  maxFrequency: 1000,
  heatScale: "db",
  heatAxis: "x",
  stages: ALL_STAGES,
  onboardOverlay: false,
}

/** Another log brings other streams; how things are shown stays. */
export function settingsForLog(settings: FftSettings, { summary }: LogReviewState): FftSettings {
  const sensors = summary?.sensors ?? []
  const chosen = sensors.find(({ sensor, stage }) => sensor === "gyro" && stage === "pre") ?? sensors[0]
  return {
    ...settings,
    sensor: chosen?.id ?? "",
    window: largestWindow(chosen?.maxSegmentSamples || 256),
    stages: ALL_STAGES,
    onboardOverlay: false,
  }
}

export function toggled<Value>(set: ReadonlySet<Value>, value: Value, on: boolean): ReadonlySet<Value> {
  const next = new Set(set)
  if (on) next.add(value)
  else next.delete(value)
  return next
}

const ENOUGH_S = 30

/** Whether a spectrum starts by itself: only of a gyro before the filters, and of more than a moment. */
export function wantsSpectrum(state: LogReviewState, sensorId: string, start: number, end: number): boolean {
  const sensor = state.summary?.sensors.find(({ id }) => id === sensorId)
  if (state.status !== "ready" || state.fft || state.fftBusy) return false
  if (sensor?.sensor !== "gyro" || sensor.stage !== "pre") return false
  const overlap = Math.min(end, sensor.end) - Math.max(start, sensor.start)
  return end - start > ENOUGH_S && overlap > ENOUGH_S
}

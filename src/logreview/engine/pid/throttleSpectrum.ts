// The mean spectrum of one signal, and how it differs over time and over the throttle.
import { mean } from "../../../basics/numbers"
import type { HeatColumn, ThrottleRange, ThrottleSpectrumResult } from "../../../contracts/pidAnalysis"
import { addTo } from "../addTo"
import { computePeriodogram, countWindows } from "../fft"
import type { Trace } from "../traces"
import { resampleUniform } from "./signals"
import { binCentre, binOf } from "./statistics"

export type ThrottleSampler = (time: number) => number | undefined

export const PERCENT: ThrottleRange = { min: 0, max: 100, unit: "%" }
export const NO_THROTTLE: ThrottleSampler = () => undefined

const THROTTLE_BINS = 20
const HEAT_COLUMNS = 160

export function throttleSpectrum(
  { time, value }: Trace,
  rate: number,
  windowSize: number,
  throttleAt: ThrottleSampler,
  throttleRange = PERCENT,
): ThrottleSpectrumResult {
  const { min, max } = throttleRange
  const runs = resampleUniform({ t: time, x: value, y: value }, rate)
  const windows = runs.reduce((sum, { t }) => sum + countWindows(t.length, windowSize), 0)
  const perColumn = Math.max(1, Math.ceil(windows / HEAT_COLUMNS))
  const newSum = () => new PowerSum(windowSize / 2, rate)
  const all = newSum()
  const byThrottle = Array.from({ length: THROTTLE_BINS }, newSum)
  const heat: HeatColumn[] = []

  for (const { t, x } of runs) {
    const starts = Array.from(
      { length: countWindows(t.length, windowSize) },
      (_, index) => (index * windowSize) / 2,
    )
    const endOf = (start: number) => t[start + windowSize - 1] as number
    for (let first = 0; first < starts.length; first += perColumn) {
      const own = starts.slice(first, first + perColumn)
      const centres = own.map(start => ((t[start] as number) + endOf(start)) / 2)
      const column = newSum()
      own.forEach((start, index) => {
        const { power } = computePeriodogram(x.subarray(start, start + windowSize), rate)
        const throttle = throttleAt(centres[index] as number) ?? Number.NaN
        const bin =
          throttle >= min && throttle <= max
            ? byThrottle[binOf(throttle, min, max, THROTTLE_BINS)]
            : undefined
        for (const sum of [all, column, bin]) sum?.add(power)
      })
      const span = { start: t[own[0] as number] as number, end: endOf(own.at(-1) as number) }
      heat.push({ ...span, value: mean(centres), ...column.average() })
    }
  }
  return {
    frequency: Float64Array.from({ length: windowSize / 2 }, (_, bin) => (bin * rate) / windowSize),
    windows,
    psd: all.average().psd.map(density => density || 0),
    heat,
    throttle: byThrottle.map((sum, bin) => ({
      value: binCentre(bin, min, max, THROTTLE_BINS),
      ...sum.average(),
    })),
    throttleRange,
  }
}

class PowerSum {
  readonly #sum: Float64Array
  readonly #rate: number
  #count = 0

  constructor(bins: number, rate: number) {
    this.#sum = new Float64Array(bins)
    this.#rate = rate
  }

  add(power: Float64Array): void {
    addTo(this.#sum, power)
    this.#count++
  }

  /** As a density. NaN without any window. */
  average(): { readonly count: number; readonly psd: Float64Array } {
    return { count: this.#count, psd: this.#sum.map(power => power / (this.#count * this.#rate)) }
  }
}

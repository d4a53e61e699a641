// How fast a copter turns for a stick position. Other firmware has curves of three numbers; ours has one rate and one
// expo, which are fitted to them. Sticks go from -1 to 1, and rates are in degrees per second.
import { clamp, mean, rounded, wholeNumbers } from "../../basics/numbers"

export const RATE_MODELS = ["Actual", "Betaflight", "Quick", "Raceflight", "KISS"] as const
export type RateModel = (typeof RATE_MODELS)[number]

export type RateCurveInput = {
  readonly model: RateModel
  /** Actual and Raceflight: the rate near the centre. The others: a factor, where 1 is 200 °/s. */
  readonly rate: number
  /** Actual and Quick: the rate at full stick. Raceflight: percent. The others: 0 to 1. */
  readonly superRate: number
  readonly expo: number
  readonly limit: number
  /** Quick only: the expo bends the stick, not the super rate. */
  readonly quickExpo?: boolean
}

export type AcroFitBounds = Readonly<
  Record<"minimumRate" | "maximumRate" | "minimumExpo" | "maximumExpo", number>
>

export type RatePoint = { readonly stick: number; readonly source: number; readonly target: number }

export type AcroRateFit = {
  readonly rate: number
  readonly expo: number
  readonly rms: number
  readonly maxError: number
  /** Some curve ends at another rate than the fitted one. */
  readonly limited: boolean
  /** One for each curve that was given, from the centre to full stick. */
  readonly curves: readonly (readonly RatePoint[])[]
}

const LINEAR_FROM_EXPO = 0.95
const STRONGEST_EXPO = 0.949
const EXPO_STEPS = 2000
const STICKS = wholeNumbers(0, 100).map(percent => percent / 100)
const RATE_OF_FACTOR_ONE = 200
/** The other firmware's own ceiling, whatever limit the user has set. */
export const HIGHEST_RATE = 1998

export function rateExpoCurve(stick: number, rate: number, expo: number): number {
  const position = clamp(stick, -1, 1)
  if (expo >= LINEAR_FROM_EXPO) return rate * position
  return (rate * (1 - expo) * position) / (1 - expo * Math.abs(position))
}

const blend = (straight: number, bent: number, expo: number) => bent * expo + straight * (1 - expo)
const capped = (rate: number) => clamp(rate, -HIGHEST_RATE, HIGHEST_RATE)
const boosted = (rate: number, deflection: number, superRate: number) =>
  rate / clamp(1 - Math.abs(deflection) * superRate, 0.01, 1)

const MODELS: Readonly<Record<RateModel, (stick: number, curve: RateCurveInput) => number>> = {
  Actual: (stick, { rate, superRate, expo }) =>
    stick * rate + Math.max(0, superRate - rate) * Math.abs(stick) * blend(stick, stick ** 5, expo),
  Betaflight: (stick, { rate, superRate, expo }) => {
    const factor = rate > 2 ? rate + 14.54 * (rate - 2) : rate
    const bent = blend(stick, stick * Math.abs(stick) ** 3, expo)
    return boosted(RATE_OF_FACTOR_ONE * factor * bent, stick, superRate)
  },
  KISS: (stick, { rate, superRate, expo }) =>
    capped(boosted(RATE_OF_FACTOR_ONE * rate * blend(stick, stick ** 3, expo), stick, superRate)),
  Raceflight: (stick, { rate, superRate, expo }) =>
    rate * (1 + expo * (stick ** 2 - 1)) * stick * (1 + (Math.abs(stick) * superRate) / 100),
  Quick: (stick, { rate, superRate, expo, quickExpo }) => {
    const centre = RATE_OF_FACTOR_ONE * rate
    const boost = 1 - centre / Math.max(superRate, centre)
    const bent = blend(stick, stick ** 3, expo)
    return capped(quickExpo ? boosted(bent * centre, stick, boost) : boosted(stick * centre, bent, boost))
  },
}

export function rateCurveValue(stick: number, curve: RateCurveInput): number {
  const { model, rate, superRate, expo, limit } = curve
  const areNumbers = [stick, rate, superRate, expo, limit].every(Number.isFinite)
  const areInRange = rate > 0 && superRate >= 0 && expo >= 0 && expo <= 1 && limit > 0
  if (!RATE_MODELS.includes(model) || !areNumbers || !areInRange)
    throw new Error("请输入有效的 Rate、Expo 和角速度上限。")
  if ((model === "Betaflight" || model === "KISS") && superRate > 1)
    throw new Error("Super Rate 使用 0–1 数值。")
  return clamp(MODELS[model](clamp(stick, -1, 1), curve), -limit, limit)
}

/** The rate is the mean of the curves' ends; the expo is the one with the least squared error. */
export function fitAcroRateExpo(curves: readonly RateCurveInput[], bounds: AcroFitBounds): AcroRateFit {
  if (curves.length === 0) throw new Error("至少输入一条曲线。")
  const ends = curves.map(curve => rateCurveValue(1, curve))
  const rate = clamp(mean(ends), bounds.minimumRate, bounds.maximumRate)
  const sampled = curves.map(curve => STICKS.map(stick => ({ stick, source: rateCurveValue(stick, curve) })))
  const samples = sampled.flat()
  const squaredError = (expo: number) => {
    let sum = 0
    for (const { stick, source } of samples) sum += (rateExpoCurve(stick, rate, expo) - source) ** 2
    return sum
  }
  const expo = rounded(
    leastAt(squaredError, bounds.minimumExpo, Math.min(STRONGEST_EXPO, bounds.maximumExpo)),
    3,
  )
  const points = sampled.map(curve =>
    curve.map(point => ({ ...point, target: rateExpoCurve(point.stick, rate, expo) })),
  )
  return {
    rate: rounded(rate, 3),
    expo,
    rms: Math.sqrt(squaredError(expo) / samples.length),
    maxError: Math.max(...points.flat().map(({ source, target }) => Math.abs(source - target))),
    limited: ends.some(end => Math.abs(end - rate) > 0.001),
    curves: points,
  }
}

function leastAt(errorOf: (expo: number) => number, low: number, high: number): number {
  let best = { expo: low, error: Number.POSITIVE_INFINITY }
  for (let step = 0; step <= EXPO_STEPS; step++) {
    const expo = low + ((high - low) * step) / EXPO_STEPS
    const error = errorOf(expo)
    if (error < best.error) best = { expo, error }
  }
  return best.expo
}

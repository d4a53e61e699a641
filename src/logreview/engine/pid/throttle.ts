// Finds the throttle in a log, and on which scale it was written: the vehicle's own output, or else the stick.
import { extent } from "../../../basics/numbers"
import type { TimeRange } from "../../../contracts/logReview"
import type { PidToolboxOptions, ThrottleRange, ThrottleScale } from "../../../contracts/pidAnalysis"
import { type LogView, listNumericFields } from "../LogView"
import { logsThrottleInPercent } from "../logEvents"
import { sampleRateOf } from "../traces"
import { extractSignal, isKnownUnit, type LogSignal, makeInterpolatingSampler, readSignal } from "./signals"
import { PERCENT, type ThrottleSampler } from "./throttleSpectrum"

export type Throttle = {
  /** The signal's label, even when it cannot be used. */
  readonly source: string | undefined
  /** Missing when there is no throttle to go by. */
  readonly at?: ThrottleSampler
  readonly range: ThrottleRange
}

const SCALES = ["metadata", "percent", "fraction"]
const RC_CHANNEL = /^RCIN( \[.*\])?\.C\d+$/
const USUAL_CHANNEL = 3

export function findThrottle(view: LogView, range: TimeRange, options: PidToolboxOptions): Throttle {
  const { throttleField, throttleScale = "metadata" } = options
  const signal = throttleField ? extractSignal(view, throttleField, range) : usualThrottle(view, range)
  if (!SCALES.includes(throttleScale)) throw new Error("油门量程无效。")
  const source = signal?.id
  const rate = signal ? sampleRateOf(signal.time) : 0
  if (!signal || !rate) return { source, range: PERCENT }
  const at = makeInterpolatingSampler(signal, Math.min(0.25, 2 / rate))
  if (RC_CHANNEL.test(signal.id)) return { source, at, range: stickRange(signal) }
  const factor = percentFactor(view, signal, throttleScale)
  if (!factor) return { source, range: PERCENT }
  const inPercent = (time: number) => {
    const value = at(time)
    return value === undefined ? undefined : value * factor
  }
  return { source, at: inPercent, range: PERCENT }
}

function usualThrottle(view: LogView, range: TimeRange): LogSignal | undefined {
  const read = (message: string, name: string) => {
    const found = listNumericFields(view).find(({ type, field }) => type === message && field === name)
    return found && readSignal(view, found, range)
  }
  const output = read("CTUN", "ThO")
  if (output?.time.length) return output
  const mapping = view.document.parameters.find(({ name }) => name === "RCMAP_THROTTLE")
  const channel = mapping?.value ?? USUAL_CHANNEL
  const isSettled = !mapping?.changes && channel <= 16
  return (isSettled ? read("RCIN", `C${channel}`) : undefined) ?? output
}

/** A stick has no scale but how far it was moved. */
function stickRange({ value, unit }: LogSignal): ThrottleRange {
  const [min, max] = extent(value)
  const margin = min === max ? 0.5 : 0
  return { min: min - margin, max: max + margin, unit: isKnownUnit(unit) ? unit : "PWM" }
}

/** Nothing when neither the log nor the user tells the scale. */
function percentFactor(
  { document }: LogView,
  { id, unit }: LogSignal,
  scale: ThrottleScale,
): number | undefined {
  if (scale !== "metadata") return scale === "fraction" ? 100 : 1
  if (id === "CTUN.ThO" && !isKnownUnit(unit)) return logsThrottleInPercent(document.events) ? 1 : 100
  if (unit === "%/100") return 100
  return unit === "%" ? 1 : undefined
}

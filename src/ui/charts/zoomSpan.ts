// Makes a span wider or narrower about a point that stays where it is.
import { clamp } from "../../basics/numbers"

export type Span = readonly [low: number, high: number]

/** Never beyond the bounds. `anchor`: where the fixed point lies within the span, from 0 to 1. */
export function zoomSpan([low, high]: Span, factor: number, anchor: number, bounds: Span): Span {
  const whole = bounds[1] - bounds[0]
  const center = low + (high - low) * anchor
  const span = clamp((high - low) * factor, whole * 1e-6, whole)
  const start = clamp(center - span * anchor, bounds[0], bounds[1] - span)
  return [start, start + span]
}

const NARROWEST = 1e-12
const WIDEST = 1e15

/** Without bounds, but never so far that numbers lose their meaning. */
export function zoomFreely([low, high]: Span, factor: number, anchor: number): Span {
  const center = low + (high - low) * anchor
  const span = clamp((high - low) * factor, NARROWEST, WIDEST)
  return [center - span * anchor, center + span * (1 - anchor)]
}

/** As wide as before, about another middle. */
export function centeredSpan([low, high]: Span, middle: number): Span {
  const half = (high - low) / 2
  return [middle - half, middle + half]
}

// Makes a span wider or narrower about a point that stays where it is.

export type Span = readonly [low: number, high: number]

/** Never beyond the bounds. `anchor`: where the fixed point lies within the span, from 0 to 1. */
export function zoomSpan([low, high]: Span, factor: number, anchor: number, bounds: Span): Span {
  const whole = bounds[1] - bounds[0]
  const center = low + (high - low) * anchor
  const span = Math.min(whole, Math.max(whole * 1e-6, (high - low) * factor))
  const start = Math.min(bounds[1] - span, Math.max(bounds[0], center - span * anchor))
  return [start, start + span]
}

const NARROWEST = 1e-12
const WIDEST = 1e15

/** Without bounds, but never so far that numbers lose their meaning. */
export function zoomFreely([low, high]: Span, factor: number, anchor: number): Span {
  const center = low + (high - low) * anchor
  const span = Math.min(WIDEST, Math.max(NARROWEST, (high - low) * factor))
  return [center - span * anchor, center + span * (1 - anchor)]
}

/** As wide as before, about another middle. */
export function centeredSpan([low, high]: Span, middle: number): Span {
  const half = (high - low) / 2
  return [middle - half, middle + half]
}

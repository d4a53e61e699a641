// Where an output stands between its limits, for a bar on the screen.
import { clamp } from "../../basics/numbers"

export type LiveOutputLevel = {
  readonly pwm?: number
  /** 0 to 1. */
  readonly fraction?: number
  /** The vehicle drives nothing here. */
  readonly undriven: boolean
  readonly atLimit: boolean
}

export function liveOutputLevel({
  pwm,
  min,
  max,
}: {
  readonly pwm?: number | undefined
  readonly min?: number | undefined
  readonly max?: number | undefined
}): LiveOutputLevel {
  if (!isKnown(pwm)) return { undriven: false, atLimit: false }
  if (pwm === 0) return { pwm, undriven: true, atLimit: false }
  if (!isKnown(min) || !isKnown(max) || max <= min) return { pwm, undriven: false, atLimit: false }
  const fraction = (clamp(pwm, min, max) - min) / (max - min)
  return { pwm, fraction, undriven: false, atLimit: pwm <= min || pwm >= max }
}

function isKnown(value: number | undefined): value is number {
  return value !== undefined && Number.isFinite(value)
}

// Records how far every channel travels, and makes its new limits of that. Trims are never touched.
import { wholeNumbers } from "../../basics/numbers"
import type { PwmList } from "../../contracts/vehicle"
import { isValidReceiverPwm, validPwm } from "../../editing/receiverInput"
import { RCMAP_PARAMS } from "./receiverReference"
import type { ReceiverValues, WantedValues } from "./receiverRules"

export type RcCalibrationWizard = {
  readonly kind: "calibration"
  readonly phase: "prepare" | "capture" | "review"
  /** When the capture begins by itself. */
  readonly due: number
  /** A channel that was not valid when the capture began holds no number, and never gets one. */
  readonly low: PwmList
  readonly high: PwmList
}

export type CalibrationResult = {
  readonly wanted: WantedValues
  /** Auxiliary channels that keep their limits. */
  readonly unmoved: readonly number[]
  /** With such a trim the vehicle refuses to arm and to test its motors. */
  readonly trimOutside: readonly number[]
}

const PREPARE_MS = 10_000
const LEAST_TRAVEL_US = 200

export const newCalibration = (nowMs: number): RcCalibrationWizard => ({
  kind: "calibration",
  phase: "prepare",
  due: nowMs + PREPARE_MS,
  low: [],
  high: [],
})

export function beginCapture(wizard: RcCalibrationWizard, channels: PwmList): RcCalibrationWizard {
  const low = channels.map(pwm => (isValidReceiverPwm(pwm) ? pwm : undefined))
  return { ...wizard, phase: "capture", low, high: low }
}

export function capture(wizard: RcCalibrationWizard, channels: PwmList): RcCalibrationWizard {
  const widen = (ends: PwmList, further: (a: number, b: number) => number) =>
    ends.map((end, index) => end && further(end, validPwm(channels, index + 1) ?? end))
  return { ...wizard, low: widen(wizard.low, Math.min), high: widen(wizard.high, Math.max) }
}

/** Throws for a stick that has not travelled far enough. */
export function calibrationResult(wizard: RcCalibrationWizard, values: ReceiverValues): CalibrationResult {
  const sticks = RCMAP_PARAMS.map(id => values.get(id) ?? 0)
  const wanted: [string, number][] = []
  const unmoved: number[] = []
  const trimOutside: number[] = []
  for (const channel of wholeNumbers(1, Math.max(wizard.low.length, ...sticks))) {
    if (!values.has(`RC${channel}_MIN`)) continue
    const [low = 0, high = 0] = [wizard.low[channel - 1], wizard.high[channel - 1]]
    if (high - low < LEAST_TRAVEL_US) {
      if (sticks.includes(channel)) throw new Error(`CH ${channel} 行程不足，请移动到两个极限。`)
      if (channel <= wizard.low.length) unmoved.push(channel)
      continue
    }
    wanted.push([`RC${channel}_MIN`, low], [`RC${channel}_MAX`, high])
    const trim = values.get(`RC${channel}_TRIM`) ?? low
    if (trim < low || trim > high) trimOutside.push(channel)
  }
  return { wanted, unmoved, trimOutside }
}

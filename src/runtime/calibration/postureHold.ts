// Does the vehicle lie still in the posture that was asked for? Both questions are about the direction of
// gravity alone: how far the vehicle is turned about the vertical doesn't matter.
import {
  ACCEL_POSTURE_ATTITUDES,
  ACCEL_POSTURES,
  DEGREES_TO_RADIANS,
  normalizeAngleDeg,
} from "../../parameters/accelerometerPostures"
import { angleBetweenDeg, type Vector } from "./vectors"

export type RollPitch = { readonly rollDeg: number; readonly pitchDeg: number }

/** The vehicle has been held in one posture since then. The first sample stays the measure of "still". */
export type PostureHold = RollPitch & { readonly stepIndex: number; readonly sinceMs: number }

const POSTURE_TOLERANCE_DEG = 17
const HOLD_TOLERANCE_DEG = 15

/** The hold after one more sample; nothing when the vehicle lies in another posture. */
export function followHold(
  hold: PostureHold | undefined,
  stepIndex: number,
  sample: RollPitch,
  nowMs: number,
): PostureHold | undefined {
  const posture = ACCEL_POSTURES[stepIndex]
  if (!posture || angleBetween(sample, ACCEL_POSTURE_ATTITUDES[posture]) > POSTURE_TOLERANCE_DEG)
    return undefined
  if (hold?.stepIndex === stepIndex && angleBetween(sample, hold) <= HOLD_TOLERANCE_DEG) return hold
  return { stepIndex, sinceMs: nowMs, ...sample }
}

function angleBetween(a: RollPitch, b: RollPitch): number {
  return angleBetweenDeg(gravityInBody(a), gravityInBody(b))
}

function gravityInBody(attitude: RollPitch): Vector {
  const roll = normalizeAngleDeg(attitude.rollDeg) * DEGREES_TO_RADIANS
  const pitch = normalizeAngleDeg(attitude.pitchDeg) * DEGREES_TO_RADIANS
  return [-Math.sin(pitch), Math.sin(roll) * Math.cos(pitch), Math.cos(roll) * Math.cos(pitch)]
}

// Whether a stick has moved the way that it was asked to.
import { deepFreeze } from "../../../basics/snapshotStore"
import type { RcAxisId } from "./stickRoles"

export type RcDirectionSample = {
  readonly axisId: RcAxisId
  readonly pwm?: number
  readonly trim?: number
  /** Where the throttle rests. */
  readonly restReference?: number
  readonly reversed: boolean
}

export type RcDirectionVerdict = "idle" | "correct" | "reversed"

export const RC_DIRECTION_MOVE_THRESHOLD_US = 150

export const RC_DIRECTION_PROMPTS = deepFreeze({
  roll: { prompt: "Roll right", movement: "Move the roll stick to the right" },
  pitch: { prompt: "Pitch up", movement: "Pull the pitch stick back (pitch up)" },
  throttle: { prompt: "Throttle up", movement: "Push the throttle stick up" },
  yaw: { prompt: "Yaw right", movement: "Move the yaw stick to the right" },
})

export function evaluateRcDirection(sample: RcDirectionSample): RcDirectionVerdict {
  const us = deflectionUs(sample)
  if (us === 0) return "idle"
  return us > 0 === sample.reversed ? "reversed" : "correct"
}

/** The verdict stays while the stick returns to its middle. */
export const latchRcDirection = (
  previous: RcDirectionVerdict,
  next: RcDirectionVerdict,
): RcDirectionVerdict => (next === "idle" ? previous : next)

export function activeRcDirectionAxis(samples: readonly RcDirectionSample[]): RcAxisId | undefined {
  const moved = samples.filter(sample => deflectionUs(sample) !== 0)
  return moved.sort((a, b) => Math.abs(deflectionUs(b)) - Math.abs(deflectionUs(a)))[0]?.axisId
}

/** 0 for one that is too small to count. */
function deflectionUs({ axisId, pwm, trim, restReference }: RcDirectionSample): number {
  const reference = axisId === "throttle" ? restReference : trim
  const us = pwm === undefined || reference === undefined ? 0 : pwm - reference
  return Math.abs(us) >= RC_DIRECTION_MOVE_THRESHOLD_US ? us : 0
}

// What both exercises share. Their states are values: an operation answers the very state that it was given when
// nothing has changed, and a new one otherwise.

export type ExerciseState = {
  readonly status: "idle" | "running" | "passed" | "failed"
  readonly startedAtMs?: number
  readonly completedAtMs?: number
  readonly failureReason?: string
}

export const failed = <State extends ExerciseState>(
  state: State,
  failureReason: string,
  nowMs: number,
): State => ({
  ...state,
  status: "failed",
  failureReason,
  completedAtMs: nowMs,
})

/** The band of the exercises is that of a calibration. */
export const isValidRcPwm = (pwm: number | undefined): pwm is number =>
  pwm !== undefined && pwm >= 800 && pwm <= 2200

// Guided actions: what the program does together with the autopilot, step by step, while a person follows
// along. There are five, each with one record that every screen may read. While any of them is requested
// or running, no parameter may be written.

export type GuidedActionId =
  | "request-parameters"
  | "calibrate-accelerometer"
  | "calibrate-level"
  | "calibrate-compass"
  | "reboot-autopilot"

/** requested: the command is sent, its answer is awaited. running: the vehicle is at work. */
export type GuidedActionStatus = "idle" | "requested" | "running" | "succeeded" | "failed"

export type GuidedAction = {
  readonly actionId: GuidedActionId
  readonly status: GuidedActionStatus
  /** One line for the user. */
  readonly summary: string
  /** What the user should do now. */
  readonly instructions: readonly string[]
  /** The lines of the vehicle that moved this action, newest first, at most five. */
  readonly statusTexts: readonly string[]
  /** Names the button that confirms a posture. Present only while a posture waits for the user. */
  readonly ctaLabel?: string
  /** Whole number from 0 to 100; the compass calibration alone reports it. */
  readonly progressPct?: number
  readonly startedAtMs?: number
  readonly updatedAtMs?: number
  /** Present only once the action has succeeded or failed. */
  readonly completedAtMs?: number
}

/** All five, always. */
export type GuidedActions = Readonly<Record<GuidedActionId, GuidedAction>>

/** What the parameter download and the write gate use of the service. */
export type GuidedActionRegistry = {
  /** Later changes don't touch this record. */
  readonly getAction: (actionId: GuidedActionId) => GuidedAction
  readonly setAction: (actionId: GuidedActionId, action: GuidedAction) => void
  /** Marks the action failed, with the error's message for the user. */
  readonly failAction: (actionId: GuidedActionId, error: unknown) => void
  readonly hasActiveAction: () => boolean
}

// Gains, filters and flight feel: the parameters that are tuned, and the changes that wait to be written.
import type { ParameterDraft, SnapshotSource } from "./pages"
import type { TableReference, WorkbookReference } from "./reference"

export type TuningGroupId =
  | "acro"
  | "angle"
  | "alt"
  | "loiter"
  | "waypoint"
  | "rtl"
  | "performance"
  | "roll"
  | "pitch"
  | "yaw"
  | "autotune"
  | "quick"
  | "battery"

export type TuningField = {
  readonly id: string
  readonly current: number
  readonly group: TuningGroupId
  readonly meta: WorkbookReference
  readonly title: string
  readonly advice: string
  /** It is documented for this release, and the firmware does not manage it by itself. */
  readonly editable: boolean
}

export type TuningDraft = ParameterDraft & {
  readonly reason: string
  readonly status: "pending" | "confirmed" | "failed"
  /** Only in a failed draft. */
  readonly error?: string
}

export type TuningValue = { readonly id: string; readonly value: number; readonly reason?: string }

export type TuningSnapshot = {
  /** Changes with the link, the vehicle and its firmware. Empty without a link. */
  readonly identity: string
  /** Missing until a copter or a plane has told its firmware. */
  readonly context?: TableReference
  /** A plane that also hovers. */
  readonly quad: boolean
  readonly fields: readonly TuningField[]
  readonly groups: readonly (readonly [id: TuningGroupId, title: string])[]
  readonly chemistries: readonly string[]
  /** conflict: the vehicle no longer holds the value that the draft was to replace. */
  readonly drafts: readonly (TuningDraft & { readonly conflict: boolean })[]
  readonly busy: boolean
  readonly error: string
  readonly notice: string
  /** Why nothing can be staged or written right now. */
  readonly blocked: string
  readonly rebootRequired: boolean
  /** The QuickTune script runs on the vehicle. */
  readonly quickLoaded: boolean
  readonly initialAvailable: boolean
}

/** How the log review writes the filters that it recommends. Every refusal is thrown, in words for the user. */
export type NoiseTuning = SnapshotSource<TuningSnapshot> & {
  readonly discard: () => void
  /** All or none. A value that the vehicle holds already makes no draft. */
  readonly stageValues: (values: readonly TuningValue[]) => void
  /** Writes and reads back one draft after the other, until the first failure. */
  readonly apply: () => Promise<void>
}

/** The live parameters and the firmware's own words, to count a vehicle's notches by. Empty without one. */
export type VehicleNoiseContext = {
  readonly parameters: Readonly<Record<string, number>>
  readonly firmware: readonly string[]
}

export type NoiseVehicle = { readonly tuning: NoiseTuning; readonly noiseContext: () => VehicleNoiseContext }

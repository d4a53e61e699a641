// What the program knows by heart about a vehicle firmware: its parameters with limits and choices,
// presets, and the steps that make it ready. The data stands in metadata/profiles; nobody changes it.
// A field that does not apply is a missing key, never undefined.
import type { GuidedActionId } from "./guidedActions"

export type VehicleFirmware = "ArduCopter" | "ArduPlane" | "ArduRover" | "ArduSub"

export type VehicleMetadata = {
  readonly firmware: VehicleFirmware
  /** The screens of the tool, in ascending order. */
  readonly appViews: readonly AppView[]
  readonly categories: Readonly<Record<string, ParameterCategory>>
  readonly presetGroups: Readonly<Record<string, ParameterPresetGroup>>
  readonly presets: Readonly<Record<string, ParameterPreset>>
  readonly parameters: Readonly<Record<string, ParameterDefinition>>
  /** In the order in which they are judged and shown. */
  readonly setupSections: readonly SetupSection[]
}

export type AppView = {
  readonly id: string
  readonly label: string
  readonly description: string
  /** May be a fraction. */
  readonly order: number
}

export type ParameterCategory = AppView & {
  /** The view on which the category is edited. */
  readonly viewId: string
}

export type ParameterPresetGroup = AppView

export type ParameterPreset = {
  readonly id: string
  readonly label: string
  readonly description: string
  readonly groupId: string
  readonly order: number
  readonly values: readonly PresetValue[]
  readonly note?: string
  readonly tags: readonly string[]
  /** What must be done before the preset is applied. */
  readonly prerequisites?: readonly string[]
  readonly cautions: readonly string[]
  readonly compatibility?: { readonly frameClasses: readonly number[] }
}

export type PresetValue = { readonly paramId: string; readonly value: number }

export type ParameterDefinition = {
  readonly id: string
  readonly label: string
  readonly description: string
  readonly category: string
  /** For display only. */
  readonly unit?: string
  /** Still allowed. */
  readonly minimum?: number
  /** Still allowed. */
  readonly maximum?: number
  readonly step?: number
  readonly options?: readonly ParameterOption[]
  /** The value is a set of bits, and each option's value is a bit number. */
  readonly bitmask?: true
  readonly rebootRequired?: true
  readonly notes?: readonly string[]
  readonly visibleWhen?: { readonly paramId: string; readonly in: readonly number[] }
  /** Switches on all parameters that share its id up to the last "_". */
  readonly enableGate?: true
  /** Left out of parameter backups. */
  readonly snapshotExcluded?: true
}

export type ParameterOption = {
  readonly value: number
  readonly label: string
  readonly description?: string
}

export type LiveSignal = "rc-input" | "battery-telemetry"

export type SetupSection = {
  readonly id: string
  readonly title: string
  readonly description: string
  readonly requiredParameters: readonly string[]
  readonly requiredNonZeroParameters?: readonly string[]
  readonly requiredAnyNonZeroParameters?: readonly string[]
  readonly requiredLiveSignals?: readonly LiveSignal[]
  /** Status lines that show that the step was carried out. */
  readonly completionStatusTexts?: readonly string[]
  /** A value other than 0 in any of them proves that the step was carried out. */
  readonly completionEvidenceNonZeroParameters?: readonly string[]
  readonly actions?: readonly GuidedActionId[]
}

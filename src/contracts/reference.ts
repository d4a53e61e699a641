// What the reference tables answer about a parameter, and what a value check is asked. The tables document
// Copter and Plane, a column for each release line. A field that does not apply is a missing key.
import type { ParameterDefinition, ParameterOption } from "./profiles"

/** The lines that the tables document. metadata/releases.ts finds the one that speaks for a firmware. */
export type ReleaseLine = "4.6" | "4.7"

/** Which column of the parameter workbook applies. */
export type TableReference = {
  readonly vehicle: "Copter" | "Plane"
  readonly version: ReleaseLine
  /** Its controllers have ranges of their own. */
  readonly isHelicopter?: true
  /** The BATTn_MONITOR value of the battery that the parameter belongs to. Battery parameters only. */
  readonly monitor?: number
}

/** What the workbook says about one parameter of one vehicle and release. */
export type WorkbookReference = {
  readonly id: string
  /** The entry's key: the id, followed by the driver's name where several drivers document it. */
  readonly key?: string
  /** The row that the English facts come from. */
  readonly sourceRow?: number
  /** The row that the Chinese translation belongs to. */
  readonly translationRow?: number
  /** Exactly one entry applies. When false, every text is empty and every list too. */
  readonly available: boolean
  readonly title: string
  readonly description: string
  readonly notes: string
  readonly unit: string
  /** As written, for example "0 to 3"; empty when none is documented. */
  readonly range: string
  /** The limits of the range, or of the newer release's where this one only gives examples. */
  readonly minimum?: number
  readonly maximum?: number
  readonly step?: number
  /** The listed values, or for a bitmask the bits, each with its bit number. */
  readonly options: readonly ParameterOption[]
  /** The listed values are all there are. When false, they are examples, or bits. */
  readonly exhaustive: boolean
  readonly bitmask: boolean
  readonly calibration: boolean
  readonly readOnly: boolean
  readonly volatile: boolean
  readonly rebootRequired: boolean
  readonly translation: WorkbookTranslation
  /** The Chinese description covers both releases in one text and was left out. */
  readonly translationCombined: boolean
  /** The keys among which the lookup could not choose. Only in an unavailable record. */
  readonly ambiguous?: readonly string[]
}

/** Chinese texts; empty where none is written yet. */
export type WorkbookTranslation = {
  readonly title: string
  readonly description: string
  readonly notes: string
  readonly unit: string
  /** Items such as "0 = 关闭", separated by "；". */
  readonly options: string
  /** Bits in the same form. */
  readonly bitmask: string
}

/** What every feature table answers about a parameter of one release. */
export type FeatureReference = {
  readonly id: string
  readonly description: string
  readonly notes: string
  readonly unit: string
  readonly minimum?: number
  readonly maximum?: number
  readonly step?: number
  readonly options: readonly ParameterOption[]
}

/** In these three tables `options` holds the bits when `bitmask` is true. */
export type OsdReference = FeatureReference & {
  readonly title: string
  readonly readonly: boolean
  readonly bitmask: boolean
  readonly row: number
}

export type LoggingReference = FeatureReference & {
  readonly title: string
  readonly bitmask: boolean
  readonly row: number
}

export type VtxReference = OsdReference & {
  /** "firmware": only builds with extended support for video transmitters have the parameter. */
  readonly source: "workbook" | "firmware"
}

export type BatteryReference = FeatureReference & {
  /** The id, followed by the driver's name where the release documents it for each driver. */
  readonly key: string
  readonly row: number
}

/** In these two tables the bits stand apart from the listed values. */
export type MotorReference = FeatureReference & {
  readonly bits: readonly ParameterOption[]
  readonly row: number
}

export type SerialReference = FeatureReference & {
  readonly bits: readonly ParameterOption[]
  /** The release text asked for. */
  readonly version: string
}

/** A release text such as "4.7.1", and the parameter's live value where there is one. */
export type FeatureCheckContext = { readonly version: string; readonly currentValue?: number }

/** The monitor is the live value of the battery's BATTn_MONITOR. */
export type BatteryCheckContext = { readonly version: string; readonly monitor?: number }

export type VtxCheckContext = FeatureCheckContext & {
  /** The vehicle has the parameters of the two user-defined bands. */
  readonly userBands?: boolean
}

/** A value on its way to the vehicle. The first context given decides, in the order of the fields. */
export type ParameterCheckRequest = {
  readonly id: string
  readonly value: number
  readonly definition?: ParameterDefinition
  /** MAV_PARAM_TYPE, as the vehicle reported it. */
  readonly paramType?: number
  readonly tableReference?: TableReference
  readonly osd?: FeatureCheckContext
  readonly battery?: BatteryCheckContext
  readonly vtx?: VtxCheckContext
  readonly logging?: FeatureCheckContext
  /** The release text of the motor and ESC table. */
  readonly motorVersion?: string
  readonly serial?: FeatureCheckContext
  /** Lifts documented minimums and maximums, and nothing else. */
  readonly allowOutOfRange?: boolean
}

/** A write that the user must confirm first. */
export type RangeConfirmationRequest = {
  readonly id: string
  readonly value: number
  readonly currentValue?: number
  /** Only for a large change: at least 1.5, or from 0 to 0.5. */
  readonly changeRatio?: number
  readonly outOfRange: boolean
  readonly minimum?: number
  readonly maximum?: number
  /** As the user sees it. */
  readonly range: string
  readonly title: string
  readonly originalTitle: string
  readonly description: string
  readonly originalDescription: string
  readonly unit: string
  /** Where the facts come from. */
  readonly source: string
}

// The parameters of a connected vehicle: the table, how far its download is, and verified writes.
// A value counts as written only when the vehicle has said it back.
// A field that does not apply is a missing key, never undefined.
import type { ParameterDefinition } from "./profiles"
import type { BatteryCheckContext, TableReference, VtxCheckContext } from "./reference"
import type { VehicleIdentity } from "./vehicle"

export type ParameterEntry = {
  /** The name under which the entry was asked for: 1 to 16 characters. */
  readonly id: string
  /** As the vehicle reported it last. */
  readonly value: number
  /** The firmware's default; known only after a download by packed file. */
  readonly defaultValue?: number
  /** 65535 when the value came without an index. */
  readonly index: number
  /** The size of the table, as reported with the value. */
  readonly count: number
  /** MAV_PARAM_TYPE, as the vehicle reported it. */
  readonly paramType?: number
  readonly definition?: ParameterDefinition
  /** The name that the vehicle uses. Only in an entry found under the parameter's other name. */
  readonly aliasedFrom?: string
}

/** confirming: read in full, but the vehicle has not answered a write, and is asked what it holds. */
export type ParameterSyncStatus =
  "idle" | "awaiting-vehicle" | "requesting" | "streaming" | "confirming" | "complete"

export type ParameterStats = {
  readonly status: ParameterSyncStatus
  readonly downloaded: number
  /** 0 until the vehicle has told it. */
  readonly total: number
  readonly duplicateFrames: number
  /** 0 to 1; absent while the total is 0. */
  readonly progress?: number
  readonly requestedAtMs?: number
  readonly completedAtMs?: number
  /** The parameters that are being asked for. Only while "confirming". */
  readonly unknownIds?: readonly string[]
}

export type ParameterSyncState = ParameterStats & {
  readonly targetSystemId?: number
  readonly targetComponentId?: number
}

/** How the table is being fetched: as one packed file, or value by value. */
export type ParameterPackState = {
  readonly phase: "idle" | "downloading" | "complete" | "failed" | "fallback" | "cancelled"
  readonly source?: "param-pack" | "parameter-protocol"
  readonly bytesReceived: number
  /** An estimate; 0 while unknown. */
  readonly totalBytes: number
  readonly withDefaults: boolean
  /** Why the download failed, fell back or was cancelled. */
  readonly reason?: string
}

export type ParameterListRequest = {
  /** Start from an empty table, even when an interrupted download could go on. */
  readonly fresh?: boolean
  /** auto: the packed file first, the stream when it fails. */
  readonly strategy?: "auto" | "param-pack" | "parameter-protocol"
  readonly packTimeoutMs?: number
  /** How long to wait for the vehicle's heartbeat. */
  readonly timeoutMs?: number
}

/** The table of a lost link. Its values may be out of date. */
export type RetainedParameterTable = {
  /** Tells vehicles apart: "<system>:<component>:<firmware>:<vehicle>". */
  readonly key: string
  readonly sinceMs: number
  readonly vehicle: VehicleIdentity
  readonly downloaded: number
  readonly total: number
}

/** What is to be written. The name alone will do where the value makes no difference to the user's safety. */
export type PlannedValue = string | { readonly id: string; readonly value: number }

/**
 * A write has no tolerance: it counts when the vehicle says back the very value, as it can hold it
 * (parameterValuesEqual in parameters/values.ts).
 */
export type ParameterWriteOptions = {
  readonly verifyTimeoutMs?: number
  /** The reference that judges the value; without one, the program finds it itself. */
  readonly tableReference?: TableReference
  readonly serialReferenceVersion?: string
  readonly motorReferenceVersion?: string
  readonly batteryReference?: BatteryCheckContext
  readonly loggingReferenceVersion?: string
  readonly vtxReference?: VtxCheckContext
  readonly osdReferenceVersion?: string
  /** All that is written in one go with this one. The user is asked once, before the first. */
  readonly together?: readonly PlannedValue[]
  /** Throws what speaks against the write by now. Called after a question, as it may have stood open for minutes. */
  readonly recheck?: () => void
  /** Called when nothing more is asked or checked, just before the value is sent. */
  readonly onSending?: () => void
  /** Puts back what the program itself has changed: that never waits for a question. */
  readonly isRelease?: boolean
}

export type ParameterWriteResult = {
  /** The name that the caller gave. */
  readonly paramId: string
  readonly previousValue?: number
  readonly requestedValue: number
  /** As the vehicle said it back. */
  readonly confirmedValue: number
  readonly confirmedAtMs: number
}

export type ParameterBatchRow = { readonly paramId: string; readonly paramValue: number }

export type ParameterBatchProgress = {
  readonly completed: number
  readonly total: number
  readonly paramId: string
}

export type ParameterBatchResult = {
  /** In the order of writing. */
  readonly applied: readonly ParameterWriteResult[]
  readonly rolledBack: readonly ParameterWriteResult[]
  /** Sent, but never said back. */
  readonly unconfirmed: readonly {
    readonly paramId: string
    readonly requestedValue: number
    readonly reason: string
  }[]
}

/** How every part of the program writes parameters. */
export type ParameterApi = {
  readonly setParameter: (
    paramId: string,
    value: number,
    options?: ParameterWriteOptions,
  ) => Promise<ParameterWriteResult>
  readonly setParameters: (
    rows: readonly ParameterBatchRow[],
    options?: ParameterWriteOptions,
    onProgress?: (progress: ParameterBatchProgress) => void,
  ) => Promise<ParameterBatchResult>
}

/** How the reading of the table goes, as the status bar shows it. */
export type ParameterReadingSnapshot = {
  readonly connected: boolean
  /** Missing while there is no vehicle link. */
  readonly stats?: ParameterStats
  readonly pack?: ParameterPackState
  readonly busy: boolean
  /** Why the last reading failed; gone once the table is complete. */
  readonly error?: string
  /** How many parameters came with their default, and how many there are. 0 until the table is complete. */
  readonly defaultCount: number
  readonly parameterCount: number
}

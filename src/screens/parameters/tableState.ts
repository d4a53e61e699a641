// What the parameter table knows, and what it shows of that.
import type { TableReference } from "../../contracts/reference"
import { NO_DRAFTS } from "../../editing/drafts"
import { AT_REST, type EditingState } from "../../editing/EditingController"
import type { ParameterImportFile } from "./importFile"
import type { ParameterImportPreview } from "./importPreview"
import type { ParameterGroup, ParameterTableRow } from "./tableRows"

export type ParameterTableSnapshot = {
  /** By name. */
  readonly rows: readonly ParameterTableRow[]
  readonly groups: readonly ParameterGroup[]
  readonly context?: TableReference
  readonly connected: boolean
  /** The link is open, but nobody answers on it. */
  readonly silent: boolean
  readonly complete: boolean
  /** Why nothing can be edited; empty when it can. */
  readonly blocked: string
  /** With drafts of parameters that the vehicle no longer has. */
  readonly dirtyCount: number
  readonly stagedCount: number
  readonly invalidCount: number
  readonly importPreview?: ParameterImportPreview
  readonly pendingMissing?: { readonly name: string; readonly ids: readonly string[] }
  readonly expert: boolean
  readonly rebootRequired: boolean
} & Pick<TableState, "revision" | "busy" | "progress" | "error" | "note" | "skipPortable">

export type ParameterTableReview = {
  readonly token: number
  readonly rows: readonly {
    readonly id: string
    readonly before: number
    readonly value: number
    readonly rebootRequired: boolean
  }[]
  readonly rebootRequired: boolean
}

/** The vehicle's value when a draft was begun, and the reference that judged it then. */
export type ParameterDraftOrigin = {
  readonly before: number
  readonly context: string
}

/** What a file had and the vehicle lacked. */
export type MissingParameters = ParameterImportFile & {
  /** Of the vehicle's board. */
  readonly uid: string | undefined
  /** The kind of vehicle that the board was, such as "ArduCopter". */
  readonly vehicle: string | undefined
}

export type TableState = EditingState & {
  readonly revision: number
  /** One for each text in the draft store. */
  readonly originals: ReadonlyMap<string, ParameterDraftOrigin>
  /** Files leave out what belongs to one airframe. */
  readonly skipPortable: boolean
  readonly imported: ParameterImportFile | undefined
  /** They may appear after a restart. */
  readonly pending: MissingParameters | undefined
}

export const FIRST_STATE: TableState = {
  ...AT_REST,
  revision: 0,
  originals: NO_DRAFTS,
  skipPortable: true,
  imported: undefined,
  pending: undefined,
}

/** No operation is under way, and none has failed. */
export const IDLE = { busy: false, progress: "", error: "" } as const

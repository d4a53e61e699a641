// The parameters of a vehicle as they are kept in a file, with a note of which vehicle they came from.

import { withoutUndefined } from "../../basics/records"
import type { ParameterEntry } from "../../contracts/parameters"
import type { HardwareBoard, RuntimeSnapshot, VehicleIdentity } from "../../contracts/vehicle"
import { isKeptByFirmware } from "../../metadata/workbook"
import {
  type ImportExclusionCategory,
  isStatisticsParameter,
  parameterImportExclusionCategory,
} from "./importExclusion"

export const BACKUP_APPLICATION = "Nimbrel" as const

export type BackupParameter = {
  readonly id: string
  readonly value: number
  readonly category?: string
  readonly label?: string
  readonly unit?: string
}

/** The order of the fields is that of the file. */
export type ParameterBackup = {
  readonly schemaVersion: 1
  readonly application: typeof BACKUP_APPLICATION
  readonly appVersion?: string
  readonly appGitHash?: string
  readonly appGitBranch?: string
  /** The kind of vehicle, for example "ArduCopter"; "Unknown" without one. */
  readonly firmware: string
  readonly firmwareVersion?: string
  readonly firmwareGitHash?: string
  readonly exportedAt: string
  readonly parameterCount: number
  readonly vehicle?: Pick<VehicleIdentity, "firmware" | "vehicle" | "systemId" | "componentId" | "flightMode">
  readonly hardware?: Pick<HardwareBoard, "boardVersion" | "boardType" | "vendorId" | "productId" | "uid">
  /** By id. */
  readonly parameters: readonly BackupParameter[]
}

export type ParameterBackupAppInfo = Pick<ParameterBackup, "appVersion" | "appGitHash" | "appGitBranch">

export type ParameterBackupOptions = {
  readonly excludeCategories?: readonly ImportExclusionCategory[]
  /** All when absent. */
  readonly includeParamIds?: ReadonlySet<string>
}

export type BackupSource = Pick<RuntimeSnapshot, "vehicle" | "hardware" | "parameters">

export function createParameterBackup(
  nowMs: number,
  { vehicle, hardware: { board }, parameters }: BackupSource,
  app: ParameterBackupAppInfo = {},
  { excludeCategories = [], includeParamIds }: ParameterBackupOptions = {},
): ParameterBackup {
  const chosen = parameters.filter(entry => {
    const category = parameterImportExclusionCategory(entry.id)
    // A file with a NaN in it can't be read again.
    if (!Number.isFinite(entry.value)) return false
    if (isExcludedFromBackup(entry) || (category && excludeCategories.includes(category))) return false
    return includeParamIds?.has(entry.id) ?? true
  })
  return withoutUndefined({
    schemaVersion: 1 as const,
    application: BACKUP_APPLICATION,
    appVersion: app.appVersion,
    appGitHash: app.appGitHash,
    appGitBranch: app.appGitBranch,
    firmware: vehicle?.vehicle ?? "Unknown",
    firmwareVersion: board?.firmwareVersion,
    firmwareGitHash: board?.firmwareGitHash,
    exportedAt: new Date(nowMs).toISOString(),
    parameterCount: chosen.length,
    vehicle: vehicle && {
      firmware: vehicle.firmware,
      vehicle: vehicle.vehicle,
      systemId: vehicle.systemId,
      componentId: vehicle.componentId,
      flightMode: vehicle.flightMode,
    },
    hardware:
      board &&
      withoutUndefined({
        boardVersion: board.boardVersion,
        boardType: board.boardType,
        vendorId: board.vendorId,
        productId: board.productId,
        uid: board.uid,
      }),
    parameters: chosen.map(describeParameter).sort(compareById),
  })
}

const describeParameter = ({ id, value, definition }: ParameterEntry): BackupParameter =>
  withoutUndefined({
    id,
    value,
    category: definition?.category,
    label: definition?.label,
    unit: definition?.unit,
  })

/** A second name, what must stay where it is, a flight statistic, or what only the firmware may write. */
export const isExcludedFromBackup = ({ id, aliasedFrom, definition }: ParameterEntry): boolean =>
  aliasedFrom !== undefined ||
  definition?.snapshotExcluded === true ||
  isStatisticsParameter(id) ||
  isKeptByFirmware(id)

export const compareById = (a: { readonly id: string }, b: { readonly id: string }): number =>
  a.id.localeCompare(b.id)

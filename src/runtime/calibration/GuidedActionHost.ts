// What the guided actions need of the runtime that they live in.
import type { MavlinkMessage } from "../../contracts/messages"
import type { ParameterSyncStatus } from "../../contracts/parameters"
import type { Scheduler } from "../../contracts/Scheduler"
import type { AppendStatusEntry, SendCommand } from "../../contracts/services"
import type { VehicleIdentity } from "../../contracts/vehicle"

export type GuidedActionHost = {
  readonly scheduler: Scheduler
  readonly session: { readonly send: (message: MavlinkMessage) => Promise<void> }
  readonly getVehicle: () => VehicleIdentity | undefined
  readonly getParameters: () => ReadonlyMap<string, { readonly value: number }>
  readonly getParameterSyncStatus: () => ParameterSyncStatus
  readonly isConnected: () => boolean
  readonly sendCommand: SendCommand
  readonly appendStatusEntry: AppendStatusEntry
  readonly emit: () => void

  // Timings. Each has a default that suits real vehicles.
  readonly accelerometerInitialWarmupMs?: number
  readonly accelerometerStepAdvanceMs?: number
  readonly accelerometerAutoHoldMs?: number
  readonly compassGuidanceTimeoutMs?: number
  /** How long a calibration may go without any news of the vehicle. */
  readonly calibrationSilenceMs?: number
}

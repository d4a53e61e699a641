// What the parameters of a vehicle need from the runtime around them.
import type { TransferProgress } from "../contracts/files"
import type { GuidedActionRegistry } from "../contracts/guidedActions"
import type { TransportStatus } from "../contracts/link"
import type { VehicleMetadata } from "../contracts/profiles"
import type { Scheduler } from "../contracts/Scheduler"
import type { AppendStatusEntry, MessageLink } from "../contracts/services"
import type { VehicleIdentity } from "../contracts/vehicle"
import type { ParamPack } from "./paramPack"
import type { PropellerQuestion } from "./propellers/PropellerQuestion"

export type ParameterDomainHost = {
  readonly scheduler: Scheduler
  /** How long a silent stream is left alone before it is asked again. */
  readonly stallRetryMs?: number
  readonly protocol: Pick<MessageLink, "send">
  /** Fetches and decodes the packed parameter file. */
  readonly downloadParameterPack?: (options: {
    readonly signal: AbortSignal
    readonly onProgress: (progress: TransferProgress) => void
  }) => Promise<ParamPack>
  readonly guidedActions: GuidedActionRegistry
  readonly vehicle: () => VehicleIdentity | undefined
  /** It is silent, or back from a silence and has not yet shown that it is the same. Never, when absent. */
  readonly isVehicleInDoubt?: () => boolean
  /** Nobody is asked, when absent. */
  readonly propellers?: PropellerQuestion
  readonly connection: () => TransportStatus
  readonly metadata: () => Pick<VehicleMetadata, "parameters">
  readonly hasActiveMotorTest: () => boolean
  readonly waitForVehicle: (options: { readonly timeoutMs?: number }) => Promise<VehicleIdentity>
  readonly appendStatusEntry: AppendStatusEntry
  /** Asks for a new snapshot. */
  readonly emit: () => void
  readonly beginBatch: () => void
  readonly endBatch: () => void
  readonly onTableComplete: () => void
}

// Reads every domain and makes one record of it. The domains keep their state as values that nobody changes, so
// most of the snapshot is shared with the one before. The parameter list is by far the longest part: it is made
// again only when the table, the vehicle's kind or its firmware has changed.
import type { ParameterEntry } from "../contracts/parameters"
import type { RuntimeSnapshot } from "../contracts/vehicle"
import type { RuntimeDomains } from "./RuntimeDomains"

export class SnapshotBuilder {
  readonly #domains: RuntimeDomains
  #parameters: { readonly key: string; readonly list: readonly ParameterEntry[] } | undefined

  constructor(domains: RuntimeDomains) {
    this.#domains = domains
  }

  build(): RuntimeSnapshot {
    const { connection, metadata, telemetry, parameters, guidedActions, motorTest } = this.#domains
    const vehicle = connection.getVehicle()
    const unsupportedAutopilot = connection.getUnsupportedAutopilot()
    const retained = parameters.getRetained()
    const start = this.#domains.getStart()
    return {
      connection: connection.getConnection(),
      ...(vehicle && { vehicle }),
      vehicleSilent: connection.isVehicleSilent(),
      vehicleRevision: connection.getVehicleRevision(),
      ...(connection.hasChangedWhileArmed() && { changedWhileArmed: true }),
      ...(unsupportedAutopilot && { unsupportedAutopilot }),
      ...(retained && {
        staleLink: {
          sinceMs: retained.sinceMs,
          vehicle: retained.vehicle,
          downloaded: retained.downloaded,
          total: retained.total,
        },
      }),
      hardware: metadata.getHardware(),
      availableModes: telemetry.getModes(),
      parameterStats: parameters.getStats(),
      parameters: this.#listParameters(),
      ...(start && { start }),
      setupSections: this.#domains.setupSections.buildSetupSections(),
      guidedActions: guidedActions.getActions(),
      motorTest: motorTest.getState(),
      liveVerification: telemetry.getLiveVerification(),
      preArmStatus: telemetry.buildPreArmStatus(),
      statusTexts: telemetry.getNotices(),
      canNodes: this.#domains.canDiscovery.getSnapshot(),
      canBus: this.#domains.canBus.getSnapshot(),
    }
  }

  #listParameters(): readonly ParameterEntry[] {
    const { connection, metadata, parameters } = this.#domains
    const key = [
      parameters.getTableRevision(),
      connection.getVehicle()?.vehicle,
      metadata.getBoard()?.firmwareVersion,
    ].join()
    if (this.#parameters?.key !== key) {
      const list = metadata.decorateParameters([...parameters.getParameters().values()])
      this.#parameters = { key, list }
    }
    return this.#parameters.list
  }
}

// The flight modes that the firmware itself announces. Newer firmware can do this, and scripts may add modes.
import type { MessageOf } from "../../contracts/messages"
import type { SendCommand } from "../../contracts/services"
import type { FlightMode, VehicleIdentity } from "../../contracts/vehicle"
import { MAV_CMD } from "../../protocol/enumerations"
import { MAVLINK_MESSAGE_IDS } from "../../protocol/messageCatalogue"

const INTERVAL_US = 100_000
const ALL_MODES = 0

export type FlightModesHost = {
  readonly vehicle: () => VehicleIdentity | undefined
  readonly sendCommand: SendCommand
  readonly emit: () => void
}

export class FlightModes {
  readonly #host: FlightModesHost
  #modes: readonly FlightMode[] = []
  #sequence: number | undefined
  #requested = false

  constructor(host: FlightModesHost) {
    this.#host = host
  }

  /** Ascending by number. */
  get list(): readonly FlightMode[] {
    return this.#modes
  }

  processAvailableMode({ customMode, name, standardMode, properties }: MessageOf<"AVAILABLE_MODE">): void {
    const known = this.#modes.find(mode => mode.customMode === customMode)
    if (known?.name === name && known.standardMode === standardMode && known.properties === properties) return
    const others = this.#modes.filter(mode => mode !== known)
    this.#modes = [...others, { customMode, name, standardMode, properties }].sort(
      (a, b) => a.customMode - b.customMode,
    )
    this.#host.emit()
  }

  /** The vehicle counts this number up whenever its modes have changed. */
  processAvailableModesMonitor({ sequence }: MessageOf<"AVAILABLE_MODES_MONITOR">): void {
    if (sequence === this.#sequence) return
    this.#sequence = sequence
    this.#modes = []
    void this.request()
    this.#host.emit()
  }

  /** Never fails: most firmware has no such list. */
  async request(): Promise<void> {
    if (!this.#host.vehicle()) return
    const { AVAILABLE_MODES: id } = MAVLINK_MESSAGE_IDS
    try {
      await this.#host.sendCommand(MAV_CMD.SET_MESSAGE_INTERVAL, [id, INTERVAL_US, 0, 0, 0, 0, 0])
      await this.#host.sendCommand(MAV_CMD.REQUEST_MESSAGE, [id, ALL_MODES, 0, 0, 0, 0, 0])
    } catch {}
  }

  reset(): void {
    this.#modes = []
    this.#sequence = undefined
    this.#requested = false
  }

  requestOnce(): void {
    if (this.#requested) return
    this.#requested = true
    void this.request()
  }
}

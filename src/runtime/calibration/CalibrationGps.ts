// Stands in for a GPS receiver where there is no reception: the vehicle's first GPS is switched to MAVLink
// input and told one fixed position, five times a second. Stopping puts the former GPS type back.

import { Turns } from "../../basics/Turns"
import type { MavlinkMessage } from "../../contracts/messages"
import type { ParameterApi, ParameterEntry } from "../../contracts/parameters"
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"

export type CalibrationGpsHost = {
  readonly scheduler: Scheduler
  readonly protocol: { readonly send: (message: MavlinkMessage) => Promise<void> }
  readonly getParameter: (id: string) => ParameterEntry | undefined
  readonly setParameter: ParameterApi["setParameter"]
  readonly setActive: (active: boolean) => void
}

const GPS_TYPE = "GPS1_TYPE"
const MAVLINK_INPUT = 14
const PERIOD_MS = 200
/** Horizontal and vertical velocity, and the accuracy of the speed. */
const IGNORE_VELOCITY = 8 | 16 | 32
const FIX_3D = 3

export class CalibrationGps {
  readonly #host: CalibrationGpsHost
  #fakeGpsTimer: Cancellable | undefined
  #fakeGpsOriginalType: number | undefined
  /** One for each start and stop: a start may be overtaken while it waits. */
  readonly #turns = new Turns()

  constructor(host: CalibrationGpsHost) {
    this.#host = host
  }

  /** Takes degrees and metres. Fails when the vehicle doesn't take the GPS type. */
  async startFakeGps(latitudeDeg: number, longitudeDeg: number, altitudeM = 0): Promise<void> {
    if (this.#fakeGpsTimer) await this.stopFakeGps()
    const isCurrent = this.#turns.begin()
    const originalType = this.#host.getParameter(GPS_TYPE)?.value
    await this.#host.setParameter(GPS_TYPE, MAVLINK_INPUT)
    this.#fakeGpsOriginalType = originalType
    if (!isCurrent()) {
      await this.#restoreType()
      return
    }
    const position: MavlinkMessage = {
      type: "GPS_INPUT",
      gpsId: 0,
      ignoreFlags: IGNORE_VELOCITY,
      fixType: FIX_3D,
      latitudeE7: Math.round(latitudeDeg * 1e7),
      longitudeE7: Math.round(longitudeDeg * 1e7),
      altitudeM,
      hdop: 1,
      vdop: 1,
      satellitesVisible: 12,
    }
    const send = () => void this.#host.protocol.send(position).catch(() => undefined)
    send()
    this.#fakeGpsTimer = this.#host.scheduler.repeat(send, PERIOD_MS)
    this.#host.setActive(true)
  }

  async stopFakeGps(): Promise<void> {
    this.#stopStream()
    await this.#restoreType()
  }

  /** For a lost link, over which nothing can be written back. */
  stopFakeGpsStream(): void {
    this.#fakeGpsOriginalType = undefined
    this.#stopStream()
  }

  isFakeGpsActive(): boolean {
    return this.#fakeGpsTimer !== undefined
  }

  #stopStream(): void {
    this.#turns.begin()
    this.#fakeGpsTimer?.cancel()
    this.#fakeGpsTimer = undefined
    this.#host.setActive(false)
  }

  async #restoreType(): Promise<void> {
    const type = this.#fakeGpsOriginalType
    this.#fakeGpsOriginalType = undefined
    if (type !== undefined)
      await this.#host.setParameter(GPS_TYPE, type, { isRelease: true }).catch(() => undefined)
  }
}

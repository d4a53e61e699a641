// Sits directly on the link. It decides from the heartbeats who the vehicle is, hands every received message
// on, asks for the telemetry streams, and forgets the vehicle when the link ends. The first ArduPilot heartbeat
// after a reset fixes the vehicle; other systems on the same link are never taken for it. When the vehicle restarts
// or is exchanged behind a link that stays up (VehicleWatch), all that was known of it is forgotten and asked anew.

import { errorText } from "../../basics/errorText"
import { ListenerSet } from "../../basics/ListenerSet"
import { Turns } from "../../basics/Turns"
import type { TransportStatus } from "../../contracts/link"
import type { MavlinkEnvelope } from "../../contracts/messages"
import type { Scheduler } from "../../contracts/Scheduler"
import type { AppendStatusEntry, SendCommand } from "../../contracts/services"
import type { HardwareBoard, UnsupportedAutopilot, VehicleIdentity } from "../../contracts/vehicle"
import { MAV_CMD } from "../../protocol/enumerations"
import type { MavlinkSession } from "../../protocol/MavlinkSession"
import { MAVLINK_MESSAGE_IDS } from "../../protocol/messageCatalogue"
import { isArduPilotHeartbeat, isVehicleType } from "../../protocol/vehicleHeartbeat"
import { Waits } from "../Waits"
import { LiveTelemetryStreams } from "./liveTelemetryStreams"
import { TelemetryRates } from "./TelemetryRates"
import { HEARTBEAT_GAP_MS, type Uptime, type VehicleChange, VehicleWatch } from "./VehicleWatch"
import {
  decodeVehicleIdentity,
  describeUnsupportedAutopilot,
  type Heartbeat,
  isAutopilot,
} from "./vehicleIdentity"

const VEHICLE_TIMEOUT_MS = 20_000

export type ConnectionDomainHost = {
  readonly scheduler: Scheduler
  readonly protocol: MavlinkSession
  /** Keeps the parameter table of a link that ends. */
  readonly retainParameters: () => void
  /** Forgets everything else that was known about the vehicle. */
  readonly resetDomains: () => void
  /** Fails whatever still waits for the vehicle. */
  readonly onDisconnected: (error: Error) => void
  /** Fails what waits for the vehicle of before, and forgets what was known of it. The link stays. */
  readonly onVehicleChanged: (change: VehicleChange) => void
  readonly getBoard: () => HardwareBoard | undefined
  readonly onEnvelope: (envelope: MavlinkEnvelope) => void
  readonly onVehicleIdentity: (vehicle: VehicleIdentity) => void
  readonly onParameterHeartbeat: (vehicle: VehicleIdentity) => void
  readonly onMetadataHeartbeat: () => void
  readonly awaitingVehicle: () => void
  readonly ensurePreArmRefresh: () => void
  readonly sendCommand: SendCommand
  /** A CAN bus is forwarded over a link that has no room for it. */
  readonly isBusStarved: () => boolean
  readonly isLogRead: () => boolean
  readonly isTableStreaming: () => boolean
  readonly requestCanNodeInfoBroadcastOnConnect: () => Promise<void>
  readonly appendStatusEntry: AppendStatusEntry
  readonly emit: () => void
  /** Publishes a snapshot now. */
  readonly flush: () => void
}

export class ConnectionDomain {
  readonly #host: ConnectionDomainHost
  readonly #vehicleWaits: Waits<VehicleIdentity>
  readonly #messageListeners = new ListenerSet<MavlinkEnvelope>()
  readonly #watch: VehicleWatch
  #connection: TransportStatus
  #vehicleRevision = 0
  #changedWhileArmed = false
  #vehicle: VehicleIdentity | undefined
  #unsupportedAutopilot: UnsupportedAutopilot | undefined
  #liveTelemetryRequestsIssued = false
  readonly rates: TelemetryRates
  #lastHeartbeatAtMs: number | undefined
  /** One for each vehicle that answers on this link. */
  readonly #turns = new Turns()
  #stopListening: (() => void) | undefined

  constructor(host: ConnectionDomainHost) {
    this.#host = host
    this.#vehicleWaits = new Waits(host.scheduler)
    this.#watch = new VehicleWatch({
      ...host,
      ask: message => this.#askFor(MAVLINK_MESSAGE_IDS[message]),
      countRefusedFrames: () => host.protocol.getSignatureRejectionCount(),
    })
    this.rates = new TelemetryRates(host)
    this.#connection = host.protocol.getTransportStatus()
  }

  attach(): void {
    if (this.#stopListening) throw new Error("Vehicle session already attached.")
    const stopMessages = this.#host.protocol.onMessage(envelope => this.#receive(envelope))
    const stopStatus = this.#host.protocol.onStatus(status => this.#followLink(status))
    this.#stopListening = () => {
      stopStatus()
      stopMessages()
    }
  }

  onMessage(listener: (envelope: MavlinkEnvelope) => void): () => void {
    return this.#messageListeners.add(listener)
  }

  onSentMessage(listener: (envelope: MavlinkEnvelope) => void): () => void {
    return this.#host.protocol.onSentMessage(listener)
  }

  async connect(): Promise<void> {
    this.resetLiveState()
    await this.#host.protocol.connect()
  }

  async disconnect(): Promise<void> {
    this.resetLiveState()
    this.#host.emit()
    await this.#host.protocol.disconnect()
  }

  getConnection(): TransportStatus {
    return this.#connection
  }

  getVehicle(): VehicleIdentity | undefined {
    return this.#vehicle
  }

  getVehicleRevision(): number {
    return this.#vehicleRevision
  }

  hasChangedWhileArmed(): boolean {
    return this.#changedWhileArmed
  }

  getUptime(): Uptime | undefined {
    return this.#watch.uptime
  }

  isVehicleSilent(): boolean {
    return this.#watch.isSilent
  }

  isVehicleInDoubt(): boolean {
    return this.#watch.isInDoubt
  }

  isVehicleUnverified(): boolean {
    return this.#watch.isUnverified
  }

  getUnsupportedAutopilot(): UnsupportedAutopilot | undefined {
    return this.#unsupportedAutopilot
  }

  async waitForVehicle({
    timeoutMs = VEHICLE_TIMEOUT_MS,
  }: {
    readonly timeoutMs?: number
  } = {}): Promise<VehicleIdentity> {
    if (this.#vehicle) return this.#vehicle
    this.#host.awaitingVehicle()
    return this.#vehicleWaits.begin(
      timeoutMs,
      () => new Error(`Timed out waiting for vehicle heartbeat after ${timeoutMs}ms.`),
    ).result
  }

  resolveVehicleWaiters(vehicle: VehicleIdentity): void {
    this.#vehicleWaits.resolveAll(vehicle)
  }

  rejectVehicleWaiters(error: Error): void {
    this.#vehicleWaits.rejectAll(error)
  }

  processHeartbeat(heartbeat: Heartbeat, systemId: number, componentId: number): void {
    if (!isVehicleType(heartbeat.vehicleType, componentId)) return
    if (!isArduPilotHeartbeat(heartbeat)) {
      this.#noteUnsupportedAutopilot(heartbeat)
      return
    }
    this.#unsupportedAutopilot = undefined
    const known = this.#vehicle
    if (known && (known.systemId !== systemId || known.componentId !== componentId)) return

    const vehicle = decodeVehicleIdentity(heartbeat, systemId, componentId)
    this.#vehicle = vehicle

    // A long silence may have been a restart, after which the vehicle sends nothing that it isn't asked for.
    const nowMs = this.#host.scheduler.nowMs()
    const pauseMs = nowMs - (this.#lastHeartbeatAtMs ?? nowMs)
    this.#lastHeartbeatAtMs = nowMs
    if (pauseMs > HEARTBEAT_GAP_MS) this.#liveTelemetryRequestsIssued = false

    const change = this.#watch.hearHeartbeat(vehicle, pauseMs)
    if (change) this.#meetAnew(vehicle, change)
    else this.#meet(vehicle)
  }

  /** For each heartbeat. Never fails: the next one tries again. */
  async requestLiveTelemetryStreams(): Promise<void> {
    const isCurrent = this.#turns.join()
    const areAllDue = !this.#liveTelemetryRequestsIssued
    if (areAllDue) this.rates.forget()
    this.#liveTelemetryRequestsIssued = true
    try {
      await this.rates.ask()
      if (!areAllDue || !isCurrent()) return
      const labels = LiveTelemetryStreams.map(({ label }) => label).join(", ")
      this.#host.appendStatusEntry("info", `Requested live telemetry streams: ${labels}.`)
    } catch (error) {
      if (!isCurrent()) return
      this.#liveTelemetryRequestsIssued = false
      const reason = errorText(error, "Unknown live telemetry request error.")
      this.#host.appendStatusEntry("warning", `Failed to request live telemetry streams: ${reason}`)
    }
    await this.#host.requestCanNodeInfoBroadcastOnConnect()
  }

  /** The vehicle is about to restart, or could not hear us so far: its next heartbeat asks for the streams again. */
  restartStreams(): void {
    this.#liveTelemetryRequestsIssued = false
  }

  resetLiveState(): void {
    this.#turns.begin()
    this.#host.retainParameters()
    // What a domain still tells the vehicle while it ends must reach this one.
    this.#host.resetDomains()
    this.#watch.reset()
    this.rates.reset()
    this.#changedWhileArmed = false
    this.#vehicle = undefined
    this.#liveTelemetryRequestsIssued = false
    this.#lastHeartbeatAtMs = undefined
  }

  shutdown(): void {
    this.#turns.begin()
    this.#watch.reset()
    this.#stopListening?.()
    this.#stopListening = undefined
    this.rejectVehicleWaiters(new Error("Runtime destroyed before vehicle heartbeat was received."))
  }

  /** Asks for whatever is not known of the vehicle yet. */
  #meet(vehicle: VehicleIdentity): void {
    this.#host.onVehicleIdentity(vehicle)
    this.#host.onParameterHeartbeat(vehicle)
    this.resolveVehicleWaiters(vehicle)
    void this.requestLiveTelemetryStreams()
    this.#host.onMetadataHeartbeat()
    this.#host.ensurePreArmRefresh()
  }

  /** Everybody is told before any wait goes on, so that nothing meant for the vehicle of before reaches this one. */
  #meetAnew(vehicle: VehicleIdentity, change: VehicleChange): void {
    this.#turns.begin()
    this.#liveTelemetryRequestsIssued = false
    this.#changedWhileArmed = this.#watch.takeArmed()
    this.#host.onVehicleChanged(change)
    this.#vehicleRevision++
    this.#meet(vehicle)
    this.#host.flush()
  }

  #watchVehicle({ header, message }: MavlinkEnvelope): void {
    const vehicle = this.#vehicle
    if (vehicle?.systemId !== header.systemId || vehicle.componentId !== header.componentId) return
    // A simulated vehicle has a pace of its own, whatever it is asked for.
    if (!this.#host.protocol.isSimulated) this.rates.hear(message, vehicle.armed)
    const change = this.#watch.hear(message)
    if (change) this.#meetAnew(vehicle, change)
  }

  /** A request that gets lost is made again with the next heartbeat. */
  #askFor(messageId: number): void {
    this.#host.sendCommand(MAV_CMD.REQUEST_MESSAGE, [messageId, 0, 0, 0, 0, 0, 0]).catch(() => {})
  }

  /** Asks for one snapshot, whichever domains the message has changed. */
  #receive(envelope: MavlinkEnvelope): void {
    this.#watchVehicle(envelope)
    this.#host.onEnvelope(envelope)
    this.#messageListeners.tell(envelope)
    // These two come in thousands while a file or a log is read.
    const { type } = envelope.message
    if (type !== "FILE_TRANSFER_PROTOCOL" && type !== "LOG_DATA") this.#host.emit()
  }

  #followLink(status: TransportStatus): void {
    this.#connection = status
    const error = describeLinkEnd(status)
    if (error) {
      this.rejectVehicleWaiters(error)
      this.#host.onDisconnected(error)
      this.resetLiveState()
    }
    this.#host.emit()
  }

  #noteUnsupportedAutopilot(heartbeat: Heartbeat): void {
    if (this.#vehicle || !isAutopilot(heartbeat)) return
    if (this.#unsupportedAutopilot?.autopilot === heartbeat.autopilot) return
    this.#unsupportedAutopilot = describeUnsupportedAutopilot(heartbeat.autopilot)
    this.#host.emit()
  }
}

function describeLinkEnd(status: TransportStatus): Error | undefined {
  if (status.kind === "error") return new Error(status.message)
  if (status.kind === "disconnected")
    return new Error(status.reason || "Vehicle link closed before the request completed.")
  return undefined
}

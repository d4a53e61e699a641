// Turns what the vehicle reports into the state that screens read: status texts, what keeps it from arming, live
// readings and flight modes. Each message has its own method here; what it means stands in the files beside.

import { toDegrees } from "../../basics/numbers"
import type { MessageOf } from "../../contracts/messages"
import type { ParameterEntry } from "../../contracts/parameters"
import type {
  FlightMode,
  LiveVerification,
  PreArmIssue,
  PreArmStatus,
  StatusLevel,
  StatusTextEntry,
} from "../../contracts/vehicle"
import { withRcChannels, withRcChannelsRaw, withServoOutputs } from "./channels"
import { FlightModes } from "./FlightModes"
import { EMPTY_LIVE_VERIFICATION } from "./liveVerification"
import { withAttitude, withAttitudeQuaternion, withGlobalPosition, withGpsReceiver, withImu } from "./motion"
import { PreArmChecks, type PreArmChecksHost } from "./PreArmChecks"
import { withBatteryMonitor, withBatteryTelemetry, withEscTelemetry } from "./power"
import { withOpticalFlow, withRangefinder } from "./ranging"
import { StatusTextChunks } from "./StatusTextChunks"
import { type ExpectedStatusText, StatusTexts, statusSeverityName } from "./StatusTexts"
import { withSensorHealth } from "./sensorHealth"

/** While the newer channel message comes, the older one would only bring the same channels late. */
const RC_CHANNELS_FRESH_MS = 1000

/**
 * PreArmChecksHost brings the scheduler and emit() that are used below; this type adds only what
 * the other duties need.
 */
export type TelemetryDomainHost = PreArmChecksHost & {
  /**
   * A function, not a map, so that each use reads the parameter table as it stands at that moment.
   */
  readonly parameters: () => ReadonlyMap<string, ParameterEntry>
  readonly calibration: {
    /**
     * Gets each complete text, never a single piece of one.
     */
    readonly processStatusText: (text: string) => void
    readonly handleAttitudeSample: (rollDeg: number, pitchDeg: number) => void
  }
  /** Hears every text of the vehicle. */
  readonly onNotice: (text: string) => void
}

/**
 * Keeps all live readings in one value, #live. A message is handed with the old value to a
 * function beside, and the value that comes back takes its place; nothing is changed inside the
 * old one. Texts, arming and modes are passed on to helpers with a state of their own. The methods
 * that replace #live for a message don't call emit() themselves.
 */
export class TelemetryDomain {
  readonly #host: TelemetryDomainHost
  /**
   * Holds the pieces of texts that are too long for one message until they can be put together.
   */
  readonly #chunks = new StatusTextChunks()
  readonly #statusTexts: StatusTexts
  readonly #preArm: PreArmChecks
  readonly #modes: FlightModes
  #live: LiveVerification = EMPTY_LIVE_VERIFICATION
  /**
   * Minus infinity makes the age of the last RC_CHANNELS infinite, so the older message counts
   * from the start. With 0 here, a clock that begins near 0 would hold it back for the first
   * second.
   */
  #rcChannelsAtMs = Number.NEGATIVE_INFINITY

  constructor(host: TelemetryDomainHost) {
    this.#host = host
    this.#statusTexts = new StatusTexts(host.scheduler)
    this.#preArm = new PreArmChecks(host)
    this.#modes = new FlightModes(host)
  }

  // ---- Status texts

  processStatusText(message: MessageOf<"STATUSTEXT">, componentId: number): void {
    // The collector answers with a list. While it is empty nothing goes out; otherwise each text
    // takes the same way as one that came whole.
    for (const { severity, text } of this.#chunks.add(message, componentId, this.#nowMs()))
      this.emitStatusText(severity, text)
  }

  /** A complete text of the vehicle. */
  emitStatusText(mavSeverity: number, text: string): void {
    // Named once, because both the list and the arming checks need it. The list comes first and
    // onNotice last, so whoever hears the notice finds the text already handed to the others. An
    // exception in one step keeps the text from those after it.
    const severity = statusSeverityName(mavSeverity)
    this.#statusTexts.addVehicleText(severity, text)
    this.#preArm.record(text, severity)
    this.#host.calibration.processStatusText(text)
    this.#host.onNotice(text)
  }

  /** A line for the pilot stands among the vehicle's messages, on every screen that shows them. */
  readonly appendStatusEntry = (level: StatusLevel, text: string, isForPilot = false): void => {
    // An arrow function in a field keeps its `this`, so it can be handed on as a plain callback.
    // The line goes to the list alone: neither the arming checks nor the calibration take it for a
    // text of the vehicle.
    this.#statusTexts.addOwnLine(level, text, isForPilot)
  }

  clearStatusTexts(): void {
    // With an empty list nobody is told, and a text that is still arriving in pieces may go on.
    if (this.#statusTexts.entries.length === 0) return
    this.#statusTexts.clear()
    // Otherwise a text begun before the clearing could still be completed and appear after it.
    this.#chunks.clear()
    this.#host.emit()
  }

  waitForStatusText(text: string, timeoutMs: number): Promise<void> {
    return this.#statusTexts.waitFor(text, timeoutMs)
  }

  expectStatusText(text: string): ExpectedStatusText {
    return this.#statusTexts.expect(text)
  }

  /** Newest first. */
  getNotices(): readonly StatusTextEntry[] {
    return this.#statusTexts.entries
  }

  // ---- Arming

  ensurePreArmRefresh(): void {
    this.#preArm.ensureRefresh()
  }

  clearPreArmRefresh(): void {
    this.#preArm.clearRefresh()
  }

  buildPreArmStatus(): PreArmStatus {
    return this.#preArm.getStatus()
  }

  getPreArmIssues(): ReadonlyMap<string, PreArmIssue> {
    return this.#preArm.issues
  }

  // ---- Live readings

  getLiveVerification(): LiveVerification {
    // Hands out the value itself, not a copy. As it is replaced and not altered, a reader may keep
    // it and compare by identity.
    return this.#live
  }

  setFakeGpsActive(fakeGpsActive: boolean): void {
    // The same answer again makes no new value and wakes no screen.
    if (fakeGpsActive === this.#live.fakeGpsActive) return
    this.#live = { ...this.#live, fakeGpsActive }
    this.#host.emit()
  }

  processRcChannels(message: MessageOf<"RC_CHANNELS">): void {
    // Noted even when no channel has a valid pulse: what counts is that the newer message comes.
    this.#rcChannelsAtMs = this.#nowMs()
    this.#live = withRcChannels(this.#live, message, this.#nowMs())
  }

  processRcChannelsRaw(message: MessageOf<"RC_CHANNELS_RAW">): void {
    // With RC_CHANNELS at 5000 ms, an older message at 5999 ms is dropped and one at 6000 ms is
    // taken.
    if (this.#nowMs() - this.#rcChannelsAtMs < RC_CHANNELS_FRESH_MS) return
    this.#live = withRcChannelsRaw(this.#live, message, this.#nowMs())
  }

  processServoOutputRaw(message: MessageOf<"SERVO_OUTPUT_RAW">): void {
    this.#live = withServoOutputs(this.#live, message, this.#nowMs())
  }

  processGpsRawInt(message: MessageOf<"GPS_RAW_INT">): void {
    this.#live = withGpsReceiver(this.#live, message, this.#nowMs())
  }

  processAttitude(message: MessageOf<"ATTITUDE">): void {
    this.#live = withAttitude(this.#live, message, this.#nowMs())
    // Calibration gets the full angle, while the reading is rounded: 0.1 rad arrives here as
    // 5.7296 degrees and is shown as 5.7.
    this.#host.calibration.handleAttitudeSample(toDegrees(message.rollRad), toDegrees(message.pitchRad))
  }

  processAttitudeQuaternion(message: MessageOf<"ATTITUDE_QUATERNION">): void {
    this.#live = withAttitudeQuaternion(this.#live, message)
  }

  processScaledImu(message: MessageOf<"SCALED_IMU">): void {
    this.#live = withImu(this.#live, message)
  }

  processGlobalPosition(message: MessageOf<"GLOBAL_POSITION_INT">): void {
    this.#live = withGlobalPosition(this.#live, message, this.#nowMs())
  }

  processOpticalFlow(message: MessageOf<"OPTICAL_FLOW">): void {
    this.#live = withOpticalFlow(this.#live, message, this.#nowMs())
  }

  processDistanceSensor(message: MessageOf<"DISTANCE_SENSOR">): void {
    this.#live = withRangefinder(this.#live, message, this.#nowMs())
  }

  processEscTelemetry(message: MessageOf<"ESC_TELEMETRY">): void {
    // A parameter that is missing or negative gives 0, and 3.6 gives 4. It is read for each
    // message, so a change counts from the next one. Controllers listed under their former numbers
    // stay until the readings are reset.
    const offset = Math.max(0, Math.round(this.#host.parameters().get("ESC_TLM_MAV_OFS")?.value ?? 0))
    this.#live = withEscTelemetry(this.#live, message, offset, this.#nowMs())
  }

  processBatteryStatus(message: MessageOf<"BATTERY_STATUS">): void {
    this.#live = withBatteryMonitor(this.#live, message, this.#nowMs())
  }

  processSysStatus(message: MessageOf<"SYS_STATUS">): void {
    // Taken once, so that sensors, battery and arming checks carry the same time for the same
    // message.
    const nowMs = this.#nowMs()
    // The inner call sets the sensors, the outer one adds the battery to its result. Both must
    // build on one another, or the second would throw away what the first has set.
    this.#live = withBatteryTelemetry(withSensorHealth(this.#live, message, nowMs), message, nowMs)
    this.#preArm.processSysStatus(message, nowMs)
  }

  // ---- Flight modes

  processAvailableMode(message: MessageOf<"AVAILABLE_MODE">): void {
    this.#modes.processAvailableMode(message)
  }

  processAvailableModesMonitor(message: MessageOf<"AVAILABLE_MODES_MONITOR">): void {
    this.#modes.processAvailableModesMonitor(message)
  }

  requestAvailableModes(): Promise<void> {
    return this.#modes.request()
  }

  onParameterTableComplete(): void {
    this.#modes.requestOnce()
  }

  /** Ascending by number. */
  getModes(): readonly FlightMode[] {
    return this.#modes.list
  }

  // ---- Life

  /** The next vehicle may be another one. What it can do (its modes) it tells again by itself. */
  reset(): void {
    // The modes are not touched here; forgetModes() does that apart.
    this.resetReadings()
    this.#statusTexts.clear()
  }

  /** As reset(), but the status lines stay. */
  resetReadings(): void {
    this.#live = EMPTY_LIVE_VERIFICATION
    // The next vehicle may send only the older channel message, and must not wait because of its
    // predecessor.
    this.#rcChannelsAtMs = Number.NEGATIVE_INFINITY
    // Pieces from before the reset must not be joined to those that come after it.
    this.#chunks.clear()
    this.#statusTexts.forgetListeners()
    this.#preArm.reset()
  }

  forgetModes(): void {
    this.#modes.reset()
  }

  shutdown(): void {
    // The readings stay as they are; only the arming checks are shut down.
    this.#preArm.shutdown()
  }

  #nowMs(): number {
    // All times come from the scheduler's clock, so ages may be reckoned between any two of them.
    return this.#host.scheduler.nowMs()
  }
}

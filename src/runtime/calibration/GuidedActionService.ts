// The guided actions of one connected vehicle: it keeps their records and runs the dialogues of four of
// them. (The parameter download moves "request-parameters" itself.) What the vehicle says comes in through
// the handle... and process... calls; what the user wants through run, cancel and reset.
import type {
  GuidedAction,
  GuidedActionId,
  GuidedActionRegistry,
  GuidedActions,
} from "../../contracts/guidedActions"
import type { MessageOf } from "../../contracts/messages"
import type { CommandOptions, CommandParams } from "../../contracts/services"
import { GUIDED_ACTION_IDS, guidedActionInstructions } from "../../parameters/guidedActions"
import { appendRecentStatusText } from "../../parameters/statusTexts"
import { MAV_CMD } from "../../protocol/enumerations"
import { CommandUnanswered } from "../commands/CommandRefusal"
import { AccelerometerDialogue } from "./AccelerometerDialogue"
import { CompassDialogue } from "./CompassDialogue"
import { classifyCalibrationStatusText, LEVEL_DONE } from "./classifyCalibrationStatusText"
import type { GuidedActionHost } from "./GuidedActionHost"
import { GuidedActionRecords } from "./GuidedActionRecords"
import { linkLostText, restartText, silenceText } from "./interruptions"

const LEVEL_ONLY: CommandParams = [0, 0, 0, 0, 2, 0, 0]
/** All compasses, again after a failure, saved by the vehicle, no delay, no reboot. */
const ALL_COMPASSES: CommandParams = [0, 1, 1, 0, 0, 0, 0]
const REBOOT_AUTOPILOT: CommandParams = [1, 0, 0, 0, 0, 0, 0]

type Request = {
  readonly queued: string
  readonly running: string
  readonly command: number
  readonly params: CommandParams
  readonly options?: CommandOptions
}

export class GuidedActionService implements GuidedActionRegistry {
  readonly #host: GuidedActionHost
  readonly #silenceMs: number
  readonly #records: GuidedActionRecords
  readonly #accelerometer: AccelerometerDialogue
  readonly #compass: CompassDialogue

  constructor(host: GuidedActionHost) {
    this.#host = host
    this.#silenceMs = host.calibrationSilenceMs ?? 90_000
    this.#records = new GuidedActionRecords(host.scheduler, this.#silenceMs, id => this.#endSilentAction(id))
    this.#accelerometer = new AccelerometerDialogue(host, this.#records)
    this.#compass = new CompassDialogue(host, this.#records)
  }

  // ---- The records

  readonly getActions = (): GuidedActions => this.#records.all

  readonly getAction = (actionId: GuidedActionId): GuidedAction => this.#records.get(actionId)

  readonly setAction = (actionId: GuidedActionId, action: GuidedAction): void =>
    this.#records.store({ ...action, actionId })

  readonly hasActiveAction = (): boolean => this.#records.hasActive()

  readonly failAction = (actionId: GuidedActionId, error: unknown): void =>
    this.#records.fail(actionId, error)

  // ---- What the user wants

  /** For the rest of this connection, the accelerometer dialogue moves on by the user's word alone. */
  useManualFirmwareSteps(): void {
    if (this.hasActiveAction())
      throw new Error("Cannot change calibration interaction during an active task.")
    this.#accelerometer.useManualSteps()
  }

  /** Starts an action, or confirms the posture that waits. Fails when the vehicle refuses or is silent. */
  async runCalibrationAction(actionId: GuidedActionId): Promise<void> {
    if (actionId === "calibrate-accelerometer") await this.#accelerometer.start()
    if (actionId === "calibrate-level") await this.#calibrateLevel()
    if (actionId === "calibrate-compass") await this.#calibrateCompass()
    if (actionId === "reboot-autopilot") await this.#reboot()
  }

  cancelAction(actionId: GuidedActionId): void {
    if (!this.#records.isActive(actionId)) return
    if (actionId === "calibrate-compass") this.#compass.cancelOnVehicle()
    if (actionId === "calibrate-accelerometer") {
      this.#accelerometer.forget()
      this.#host.appendStatusEntry(
        "warning",
        "Accelerometer calibration cancelled in the configurator — the onboard routine may keep waiting until it times out or the autopilot reboots.",
      )
    }
    this.#records.toIdle(actionId)
    this.#host.appendStatusEntry(
      "info",
      `Guided action cancelled by operator (${actionId}) — reset to its first step.`,
    )
    this.#host.emit()
  }

  /**
   * For every connect, disconnect and loss of the link. A calibration that a lost link tore apart stays
   * visible as failed until the next connect; everything else returns to its first step.
   */
  reset(): void {
    const connected = this.#host.isConnected()
    if (connected && this.#records.isActive("calibrate-compass")) this.#compass.cancelOnVehicle()
    this.#endAll(actionId => (connected ? undefined : linkLostText(actionId)))
  }

  /** The vehicle restarted behind a link that stays up: that is what a reboot waits for, and it ends all else. */
  handleRestart(): void {
    const wasAskedFor = this.#records.isActive("reboot-autopilot")
    this.#endAll(restartText)
    if (wasAskedFor)
      this.#records.succeed("reboot-autopilot", { summary: "Autopilot restarted.", instructions: [] })
  }

  /** An active action for which there is a reason stays visible as failed. */
  #endAll(reasonFor: (actionId: GuidedActionId) => string | undefined): void {
    for (const actionId of GUIDED_ACTION_IDS) {
      const reason = this.#records.isActive(actionId) ? reasonFor(actionId) : undefined
      this.#records.toIdle(actionId)
      if (reason === undefined) continue
      this.#records.fail(actionId, new Error(reason))
      this.#host.appendStatusEntry("warning", reason)
    }
    this.#accelerometer.forget()
    this.#compass.heard()
    this.#compass.forget()
  }

  /** Ends all timers. */
  destroy(): void {
    this.#accelerometer.forget()
    this.#compass.heard()
    this.#records.destroy()
  }

  // ---- What the vehicle says

  handleCommandLong(message: MessageOf<"COMMAND_LONG">, systemId: number, componentId: number): void {
    const vehicle = this.#host.getVehicle()
    if (message.command !== MAV_CMD.ACCELCAL_VEHICLE_POS || !vehicle) return
    if (vehicle.systemId !== systemId || vehicle.componentId !== componentId) return
    this.#accelerometer.handlePosition(message)
  }

  handleMagCalProgress(message: MessageOf<"MAG_CAL_PROGRESS">): void {
    this.#compass.handleProgress(message)
  }

  handleMagCalReport(message: MessageOf<"MAG_CAL_REPORT">): void {
    this.#compass.handleReport(message)
  }

  reconcileCompassCalibrationAvailability(): void {
    this.#compass.reconcileAvailability()
  }

  handleAttitudeSample(rollDeg: number | undefined, pitchDeg: number | undefined): void {
    this.#accelerometer.handleAttitude(rollDeg, pitchDeg)
  }

  /** One line may move several actions, and one that nobody started here. */
  processStatusText(text: string): void {
    for (const actionId of GUIDED_ACTION_IDS) {
      const action = this.#records.get(actionId)
      const verdict = classifyCalibrationStatusText(actionId, action, text)
      if (!verdict) continue
      if (actionId === "calibrate-compass") this.#compass.heard()
      const nowMs = this.#host.scheduler.nowMs()
      this.#records.store({
        actionId,
        ...verdict,
        statusTexts: appendRecentStatusText(action.statusTexts, text),
        ...(verdict.status === "running" && action.ctaLabel !== undefined && { ctaLabel: action.ctaLabel }),
        startedAtMs: action.startedAtMs ?? nowMs,
        updatedAtMs: nowMs,
        ...(verdict.status !== "running" && { completedAtMs: nowMs }),
      })
      if (verdict.status === "running") this.#records.heard(actionId)
      else if (actionId === "calibrate-accelerometer") this.#accelerometer.forget()
      if (actionId === "calibrate-accelerometer" && verdict.status === "succeeded")
        this.#host.appendStatusEntry("info", "Accelerometer calibration complete.")
    }
  }

  // ---- The simple dialogues

  async #calibrateLevel(): Promise<void> {
    const accepted = await this.#request("calibrate-level", {
      queued: "Board level calibration queued.",
      running:
        "Board level calibration in progress — keep the vehicle motionless while ArduPilot samples gravity.",
      command: MAV_CMD.PREFLIGHT_CALIBRATION,
      params: LEVEL_ONLY,
      options: { waitForAck: true, ackTimeoutMs: 15_000, requireFinalAck: true },
    })
    if (!accepted) return
    this.#records.succeed("calibrate-level", {
      summary: "Board level calibration complete.",
      instructions: LEVEL_DONE,
    })
    this.#host.emit()
  }

  async #calibrateCompass(): Promise<void> {
    if (!this.#compass.prepare()) return
    const accepted = await this.#request("calibrate-compass", {
      queued: "Compass calibration command queued.",
      running: "Compass calibration started. Rotate the vehicle through all axes.",
      command: MAV_CMD.DO_START_MAG_CAL,
      params: ALL_COMPASSES,
      options: { waitForAck: true, ackTimeoutMs: 3000 },
    }).catch((failure: unknown) => {
      // It may be at work all the same, and then it can't be armed. A new start takes its place.
      const isReplaced = this.#records.isActive("calibrate-compass")
      if (failure instanceof CommandUnanswered && !isReplaced) this.#compass.cancelOnVehicle()
      throw failure
    })
    if (accepted) this.#compass.awaitGuidance()
  }

  async #reboot(): Promise<void> {
    await this.#request("reboot-autopilot", {
      queued: "Autopilot reboot request queued.",
      running: "Reboot request sent. Expect the link to drop if the autopilot accepts it.",
      command: MAV_CMD.PREFLIGHT_REBOOT_SHUTDOWN,
      params: REBOOT_AUTOPILOT,
    })
  }

  /** True when the vehicle has answered; false when the action has ended otherwise meanwhile. */
  async #request(actionId: GuidedActionId, request: Request): Promise<boolean> {
    const instructions = guidedActionInstructions(actionId)
    const run = this.#records.begin(actionId, { summary: request.queued, instructions })
    this.#host.emit()
    try {
      await this.#host.sendCommand(request.command, request.params, request.options)
    } catch (error) {
      if (!run.isCurrent()) throw error
      // The vehicle's own words tell of its work and its success as well, and then only its answer was lost.
      const { status } = this.#records.get(actionId)
      if (status === "succeeded") return false
      if (status === "running" && error instanceof CommandUnanswered) return true
      this.#records.fail(actionId, error)
      this.#host.emit()
      throw error
    }
    if (!run.isCurrent()) return false
    this.#records.run(actionId, { summary: request.running, instructions })
    this.#host.emit()
    return true
  }

  /** Nothing more was heard of it, and an active action blocks every parameter write. */
  #endSilentAction(actionId: GuidedActionId): void {
    const reason = silenceText(actionId, this.#silenceMs)
    if (actionId === "calibrate-compass") this.#compass.cancelOnVehicle()
    if (actionId === "calibrate-accelerometer") this.#accelerometer.forget()
    this.#records.fail(actionId, new Error(reason))
    this.#host.appendStatusEntry("warning", reason)
    this.#host.emit()
  }
}

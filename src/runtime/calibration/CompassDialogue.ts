// The compass calibration runs on the vehicle, for all its compasses at once. This side starts it, follows
// the progress and the final report of each compass, and has the result saved when the vehicle didn't.

import { clamp } from "../../basics/numbers"
import { succeeds } from "../../basics/succeeds"
import { Turns } from "../../basics/Turns"
import type { MessageOf } from "../../contracts/messages"
import type { Cancellable } from "../../contracts/Scheduler"
import type { CommandParams } from "../../contracts/services"
import { countUsableCompasses } from "../../parameters/compasses"
import { MAV_CMD } from "../../protocol/enumerations"
import {
  compassIdsFromMask,
  compassMissingExplanation,
  MAG_CAL_BAD_ORIENTATION,
  MAG_CAL_SUCCESS,
  magCalStatusName,
} from "./compassTexts"
import type { GuidedActionHost } from "./GuidedActionHost"
import type { GuidedActionRecords } from "./GuidedActionRecords"

const ACTION = "calibrate-compass"
const NO_PARAMS: CommandParams = [0, 0, 0, 0, 0, 0, 0]
const CANCEL_ANSWER_MS = 1000
const MOST_CANCELS = 10

const NO_GUIDANCE =
  "No compass calibration guidance arrived from the autopilot even though it accepted the start command. The onboard calibration was cancelled — check the link and the SRx_EXTRA3 telemetry stream rate, then re-run the calibration."

type Report = { readonly compassId: number; readonly calStatus: number; readonly autosaved: boolean }

export class CompassDialogue {
  readonly #host: GuidedActionHost
  readonly #records: GuidedActionRecords
  /** By compass, in the order in which they first reported. */
  readonly #magCalReports = new Map<number, Report>()
  #magCalExpectedMask = 0
  #guidanceTimer: Cancellable | undefined
  readonly #turns = new Turns()

  constructor(host: GuidedActionHost, records: GuidedActionRecords) {
    this.#host = host
    this.#records = records
  }

  /** False when the vehicle has no compass to calibrate; the action has failed then. */
  prepare(): boolean {
    this.heard()
    this.forget()
    if (countUsableCompasses(this.#host.getParameters()) > 0) return true
    this.#failLoudly(compassMissingExplanation(this.#host.getParameters()))
    this.#host.emit()
    return false
  }

  /** The vehicle took the command. If it then says nothing, its telemetry doesn't reach us. */
  awaitGuidance(): void {
    this.heard()
    this.#guidanceTimer = this.#host.scheduler.schedule(() => {
      if (!this.#records.isActive(ACTION) || this.#records.get(ACTION).statusTexts.length > 0) return
      this.cancelOnVehicle()
      this.#failLoudly(NO_GUIDANCE)
      this.#host.emit()
    }, this.#host.compassGuidanceTimeoutMs ?? 5000)
  }

  /** The vehicle said something about this calibration. */
  heard(): void {
    this.#guidanceTimer?.cancel()
  }

  handleProgress({ completionPct }: MessageOf<"MAG_CAL_PROGRESS">): void {
    if (!this.#records.isActive(ACTION)) return
    this.heard()
    const progressPct = clamp(Math.round(completionPct), 0, 100)
    const summary = `Compass calibration ${progressPct}% — keep rotating the vehicle through all axes.`
    this.#records.run(ACTION, { ...this.#instructions(), summary, progressPct })
  }

  handleReport({ compassId, calMask, calStatus, autosaved }: MessageOf<"MAG_CAL_REPORT">): void {
    // The vehicle goes on repeating the reports of its last calibration, also while a new one is requested.
    if (this.#records.get(ACTION).status !== "running") return
    this.heard()
    this.#magCalReports.set(compassId, { compassId, calStatus, autosaved: autosaved !== 0 })
    this.#magCalExpectedMask |= calMask
    const expected = this.#magCalExpectedMask
      ? compassIdsFromMask(this.#magCalExpectedMask)
      : [...this.#magCalReports.keys()]
    const reports = expected.map(id => this.#magCalReports.get(id)).filter(report => report !== undefined)
    const missing = expected.length - reports.length
    if (missing > 0) {
      this.#waitForMore(missing)
      return
    }
    this.forget()
    if (reports.every(report => report.calStatus === MAG_CAL_SUCCESS)) this.#succeed(reports)
    else this.#fail(reports.filter(report => report.calStatus !== MAG_CAL_SUCCESS))
  }

  /** Ends a calibration that began before the table showed that no compass is there. */
  reconcileAvailability(): void {
    if (!this.#records.isActive(ACTION) || this.#host.getParameterSyncStatus() !== "complete") return
    const parameters = this.#host.getParameters()
    if (countUsableCompasses(parameters) === 0) this.#failLoudly(compassMissingExplanation(parameters))
  }

  /** Says it until the vehicle has heard it: one that goes on calibrating can't be armed. */
  cancelOnVehicle(): void {
    this.heard()
    this.forget()
    if (this.#host.isConnected()) void this.#cancelUntilAnswered()
  }

  async #cancelUntilAnswered(): Promise<void> {
    const isCurrent = this.#turns.join()
    const options = { waitForAck: true, rejectAckOnFailure: false, ackTimeoutMs: CANCEL_ANSWER_MS }
    const cancel = () => succeeds(this.#host.sendCommand(MAV_CMD.DO_CANCEL_MAG_CAL, NO_PARAMS, options))
    let isHeard = false
    for (let sends = 0; sends < MOST_CANCELS && isCurrent() && !isHeard; sends++) isHeard = await cancel()
    // What the vehicle said until then has shown it as running again.
    if (!isHeard || !isCurrent() || !this.#records.isActive(ACTION)) return
    this.#records.toIdle(ACTION)
    this.#host.emit()
  }

  /** A cancel that is still being repeated would end the next calibration. */
  forget(): void {
    this.#turns.begin()
    this.#magCalReports.clear()
    this.#magCalExpectedMask = 0
  }

  #waitForMore(missing: number): void {
    const list = [...this.#magCalReports.values()].map(describe).join(", ")
    const summary = `Compass calibration finishing — ${list}; waiting for ${missing} more compass${missing === 1 ? "" : "es"}.`
    this.#records.run(ACTION, { ...this.#instructions(), summary })
  }

  #fail(failures: readonly Report[]): void {
    const misplaced = failures.some(report => report.calStatus === MAG_CAL_BAD_ORIENTATION)
    const hint = misplaced ? " Check COMPASS/AHRS_ORIENTATION." : ""
    const list = failures.map(describe).join("; ")
    this.#records.fail(ACTION, new Error(`Compass calibration failed — ${list}.${hint}`))
  }

  #succeed(reports: readonly Report[]): void {
    if (reports.some(report => !report.autosaved)) this.#sendAndForget(MAV_CMD.DO_ACCEPT_MAG_CAL)
    const label = reports.length === 1 ? "compass" : `all ${reports.length} compasses`
    const summary = `Compass calibration complete (${label}).`
    this.#host.appendStatusEntry("info", summary)
    const instructions = ["Reboot the autopilot and refresh parameters before flight."]
    this.#records.succeed(ACTION, { summary, instructions })
  }

  #instructions(): { readonly instructions: readonly string[] } {
    return { instructions: this.#records.get(ACTION).instructions }
  }

  #failLoudly(reason: string): void {
    this.#records.fail(ACTION, new Error(reason))
    this.#host.appendStatusEntry("warning", reason)
  }

  /** The dialogue never depends on the answer to such a command. */
  #sendAndForget(command: number): void {
    this.#host.sendCommand(command, NO_PARAMS).catch(() => undefined)
  }
}

function describe({ compassId, calStatus }: Report): string {
  return `compass ${compassId + 1}: ${magCalStatusName(calStatus)}`
}

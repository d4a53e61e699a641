// The accelerometer calibration: the autopilot asks for six postures, one after the other, and the user
// confirms each. The autopilot alone decides when it is done; silence never counts as success.
// On its own the dialogue also helps along vehicles that don't send their requests: it shows the next
// posture after a while, and confirms one in which the vehicle is held still. Manual mode leaves that out.
import type { MessageOf } from "../../contracts/messages"
import type { Cancellable } from "../../contracts/Scheduler"
import { ACCEL_CALIBRATION_STEPS, type AccelCalibrationStep } from "../../parameters/accelerometerPostures"
import { guidedActionInstructions } from "../../parameters/guidedActions"
import { MAV_CMD, MAV_RESULT } from "../../protocol/enumerations"
import { deferred } from "../Waits"
import type { GuidedActionHost } from "./GuidedActionHost"
import type { GuidedActionRecords } from "./GuidedActionRecords"
import { followHold, type PostureHold } from "./postureHold"

const ACTION = "calibrate-accelerometer"
const POSITION_SUCCESS = 16777215
const POSITION_FAILED = 16777216
/** The vehicle repeats a request every second. One that arrives right after our answer only crossed it. */
const CROSSING_MS = 1000
/** The vehicle calibrates its gyros before it answers, and takes longer when it is nudged. */
const START_TIMEOUT_MS = 15_000

/** Where the dialogue stands. Each posture gets a new one, so a late answer knows that it is late. */
type Progress = { readonly stepIndex: number; readonly waitingForCompletion: boolean }

export class AccelerometerDialogue {
  readonly #host: GuidedActionHost
  readonly #records: GuidedActionRecords
  #manualFirmwareSteps = false
  #progress: Progress | undefined
  #hold: PostureHold | undefined
  #confirming = false
  #confirmedAtMs = 0
  #onAsked = () => {}
  #promptTimer: Cancellable | undefined
  #advanceTimer: Cancellable | undefined

  constructor(host: GuidedActionHost, records: GuidedActionRecords) {
    this.#host = host
    this.#records = records
  }

  /** From now on nothing moves on by itself, but by the vehicle and the user. */
  useManualSteps(): void {
    this.#manualFirmwareSteps = true
  }

  /** Starts the calibration, or confirms the posture that waits for the user. */
  async start(): Promise<void> {
    if (this.#progress && this.#records.isActive(ACTION)) return this.#confirm(this.#progress)
    this.forget()
    const run = this.#records.begin(ACTION, {
      summary: "Accelerometer calibration command queued.",
      instructions: guidedActionInstructions(ACTION),
    })
    this.#host.emit()
    const asked = deferred<void>()
    this.#onAsked = asked.resolve
    try {
      const params = [0, 0, 0, 0, 1, 0, 0] as const
      const answer = this.#host.sendCommand(MAV_CMD.PREFLIGHT_CALIBRATION, params, {
        waitForAck: true,
        ackTimeoutMs: START_TIMEOUT_MS,
      })
      // A vehicle that asks for a posture has started, whatever became of its answer.
      await Promise.race([answer, asked.promise])
    } catch (error) {
      if (run.isCurrent()) this.#fail(error)
      throw error
    }
    if (!run.isCurrent() || !this.#records.isActive(ACTION)) return
    if (!this.#progress) {
      this.#progress = { stepIndex: 0, waitingForCompletion: false }
      this.#records.run(ACTION, {
        summary: "Preparing accelerometer calibration…",
        instructions: ["Keep the vehicle level and still while ArduPilot prepares the first posture sample."],
      })
      this.#schedulePrompt()
    }
    this.#host.emit()
  }

  /** The vehicle asks for a posture, or says how the calibration ended. */
  handlePosition(message: MessageOf<"COMMAND_LONG">): void {
    const position = Math.round(message.params[0] ?? 0)
    const stepIndex = ACCEL_CALIBRATION_STEPS.findIndex(step => step.commandValue === position)
    if (position === POSITION_SUCCESS || position === POSITION_FAILED)
      this.#end(position === POSITION_SUCCESS)
    else if (stepIndex >= 0) this.#askFor(stepIndex)
  }

  /** Confirms a posture in which the vehicle is held still. The first one is always left to the user. */
  handleAttitude(rollDeg: number | undefined, pitchDeg: number | undefined): void {
    const holdMs = this.#host.accelerometerAutoHoldMs ?? 1200
    if (this.#manualFirmwareSteps || holdMs <= 0) return
    if (rollDeg === undefined || pitchDeg === undefined) return
    if (!Number.isFinite(rollDeg) || !Number.isFinite(pitchDeg)) return
    const progress = this.#progress
    if (!progress || progress.stepIndex === 0 || this.#confirming || !this.#waitsForUser()) {
      this.#hold = undefined
      return
    }
    const nowMs = this.#host.scheduler.nowMs()
    this.#hold = followHold(this.#hold, progress.stepIndex, { rollDeg, pitchDeg }, nowMs)
    if (!this.#hold || nowMs - this.#hold.sinceMs < holdMs) return
    this.#hold = undefined
    this.#confirming = true
    const done = () => {
      this.#confirming = false
    }
    this.#confirm(progress).then(done, done)
  }

  /** Leaves the dialogue where it stands; the record is the caller's business. */
  forget(): void {
    this.#clearTimers()
    this.#progress = undefined
  }

  async #confirm(progress: Progress): Promise<void> {
    const step = ACCEL_CALIBRATION_STEPS[progress.stepIndex]
    if (!step || progress.waitingForCompletion)
      throw new Error("Accelerometer calibration is already waiting for completion.")
    const posture = postureWord(step)
    this.#records.run(ACTION, {
      summary: `Hold still — calibrating ${posture}…`,
      instructions: [`Hold the frame still while ArduPilot records the ${posture} posture.`],
    })
    this.#confirmedAtMs = this.#host.scheduler.nowMs()
    this.#host.emit()
    this.#clearTimers()
    const vehicle = this.#host.getVehicle()
    try {
      // This answer is how the autopilot learns that the vehicle lies as asked.
      await this.#host.session.send({
        type: "COMMAND_ACK",
        command: 0,
        result: MAV_RESULT.TEMPORARILY_REJECTED,
        progress: 0,
        resultParam2: 0,
        targetSystem: vehicle?.systemId ?? 1,
        targetComponent: vehicle?.componentId ?? 1,
      })
    } catch (error) {
      if (this.#progress === progress) this.#fail(error)
      throw error
    }
    if (this.#progress !== progress) return
    this.#scheduleAdvance(progress)
    this.#host.emit()
  }

  #askFor(stepIndex: number): void {
    // The vehicle may ask again long after this has ended. Nobody would answer it before a new start.
    if (!this.#records.isActive(ACTION)) return
    this.#onAsked()
    const isRepeated = this.#progress?.stepIndex === stepIndex
    if (isRepeated && this.#waitsForUser()) {
      // Some other line of the vehicle may have changed what the user reads.
      this.#describePosture(stepIndex)
    } else if (isRepeated && this.#host.scheduler.nowMs() - this.#confirmedAtMs < CROSSING_MS) {
      this.#records.heard(ACTION)
    } else {
      this.#clearTimers()
      this.#showPosture(stepIndex)
    }
  }

  #end(success: boolean): void {
    // The vehicle goes on repeating how its last calibration ended, also while a new one is requested.
    if (this.#records.get(ACTION).status !== "running") return
    // Such a message may come after the first request of the new one, which can't have succeeded yet.
    if (success && !this.#progress?.stepIndex) return
    this.forget()
    if (!success) {
      this.#records.fail(ACTION, new Error("Accelerometer calibration failed."))
      return
    }
    this.#host.appendStatusEntry("info", "Accelerometer calibration complete.")
    this.#records.succeed(ACTION, {
      summary: "Accelerometer calibration complete.",
      instructions: ["Review the updated setup state before moving on to compass or radio setup."],
    })
  }

  #waitsForUser(): boolean {
    const { status, ctaLabel } = this.#records.get(ACTION)
    return status === "running" && ctaLabel !== undefined
  }

  #showPosture(stepIndex: number): void {
    this.#progress = { stepIndex, waitingForCompletion: false }
    this.#describePosture(stepIndex)
  }

  #describePosture(stepIndex: number): void {
    const step = ACCEL_CALIBRATION_STEPS[stepIndex]
    if (!step) return
    const { summary, instructions, ctaLabel } = step
    this.#records.run(ACTION, { summary, instructions, ctaLabel })
  }

  #fail(error: unknown): void {
    this.forget()
    this.#records.fail(ACTION, error)
    this.#host.emit()
  }

  #schedulePrompt(): void {
    if (this.#manualFirmwareSteps) return
    this.#promptTimer = this.#host.scheduler.schedule(() => {
      if (this.#progress?.stepIndex !== 0 || !this.#records.isActive(ACTION)) return
      this.#showPosture(0)
      this.#host.emit()
    }, this.#host.accelerometerInitialWarmupMs ?? 6000)
  }

  #scheduleAdvance(progress: Progress): void {
    if (this.#manualFirmwareSteps) return
    this.#advanceTimer = this.#host.scheduler.schedule(() => {
      if (this.#progress !== progress || !this.#records.isActive(ACTION)) return
      const next = progress.stepIndex + 1
      if (next < ACCEL_CALIBRATION_STEPS.length) this.#showPosture(next)
      else this.#finalize(progress.stepIndex)
      this.#host.emit()
    }, this.#host.accelerometerStepAdvanceMs ?? 1500)
  }

  #finalize(stepIndex: number): void {
    this.#progress = { stepIndex, waitingForCompletion: true }
    this.#records.run(ACTION, {
      summary: "Finalizing accelerometer calibration…",
      instructions: ["Keep the vehicle still while ArduPilot stores the new accelerometer calibration."],
    })
  }

  #clearTimers(): void {
    this.#promptTimer?.cancel()
    this.#advanceTimer?.cancel()
    this.#hold = undefined
  }
}

/** "Confirm Left Side Position" is about the "left side". */
function postureWord(step: AccelCalibrationStep): string {
  return step.ctaLabel
    .replace(/^Confirm /, "")
    .replace(/ Position$/, "")
    .toLowerCase()
}

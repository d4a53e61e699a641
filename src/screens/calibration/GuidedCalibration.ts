// The three calibrations that the vehicle runs itself: six postures, level and compass. The runtime holds their
// dialogues; this side starts one, confirms its postures, and takes its success. One that was started elsewhere is
// shown, but neither blocks nor completes anything here.
import type { GuidedAction, GuidedActionId, GuidedActionStatus } from "../../contracts/guidedActions"
import type { MavlinkMessage } from "../../contracts/messages"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import {
  ACCEL_CALIBRATION_STEPS,
  ACCEL_POSTURES,
  type AccelPosture,
} from "../../parameters/accelerometerPostures"
import { isActiveGuidedAction } from "../../parameters/guidedActions"
import { deferred } from "../../runtime/Waits"
import type { CalibrationHost } from "./CalibrationHost"
import { POSE_LABELS } from "./poses"
import { type Stillness, StillnessDetector } from "./stillness"

export type GuidedTool = "accelerometer" | "level" | "compass"

export type ActionProgress = {
  readonly status: GuidedActionStatus
  readonly summary: string
  /** The posture that the vehicle asks for, or is recording; -1 for none. */
  readonly step: number
  readonly pose: AccelPosture | null
  readonly name: string | null
  readonly canNext: boolean
}

const WAIT_NOTES: Readonly<Record<Stillness["state"], string>> = {
  waiting: "正在检测静止状态，放稳后将自动开始校准。",
  moving: "检测到移动或振动，放稳后将自动开始校准。",
  steady: "飞控已放稳，正在开始校准。",
}
const REQUESTED = "已发送校准请求，等待飞控反馈。"
const CANCEL_NOTES: Partial<Record<GuidedActionId, string>> = {
  "calibrate-accelerometer": "已取消地面站流程。飞控可能仍等待校准，请等待其超时或重启后重试。",
  "calibrate-compass": "已请求取消罗盘校准。",
}

export class GuidedCalibration {
  readonly #host: CalibrationHost
  readonly #detector = new StillnessDetector()
  #stillnessWait: ReturnType<typeof deferred<void>> | undefined
  /** Whose calibration was started here, until its end has been taken. */
  #ownTool: GuidedTool | undefined
  /** The user must not be shown another posture while the vehicle records this one. */
  #askedStep = -1

  constructor(host: CalibrationHost) {
    this.#host = host
  }

  get awaitingStillness(): boolean {
    return this.#stillnessWait !== undefined
  }

  stillness(): Stillness {
    return this.#detector.judge(this.#host.nowMs)
  }

  /** The action that was started here, while it runs. */
  running(vehicle = this.#host.runtime?.getSnapshot()): GuidedAction | undefined {
    const action = this.#ownTool && vehicle?.guidedActions[`calibrate-${this.#ownTool}`]
    return action && isActiveGuidedAction(action) ? action : undefined
  }

  describe(vehicle: RuntimeSnapshot | undefined): ActionProgress | null {
    const { tool } = this.#host.state
    if (!vehicle || (tool !== "accelerometer" && tool !== "level" && tool !== "compass")) return null
    const action = vehicle.guidedActions[`calibrate-${tool}`]
    const canNext = isActiveGuidedAction(action) && action.ctaLabel !== undefined
    const recording = this.running(vehicle) ? this.#askedStep : -1
    const step = canNext ? stepOf(action) : recording
    const pose = ACCEL_POSTURES[step] ?? null
    return {
      status: action.status,
      summary: action.summary,
      step,
      pose,
      name: pose && POSE_LABELS[pose],
      canNext,
    }
  }

  /** Ends when the vehicle has taken the command. The caller has passed the guards. */
  start(tool: GuidedTool): Promise<void> {
    const host = this.#host
    return host.operation(async ({ runtime, isCurrent }) => {
      this.#ownTool = undefined
      this.#askedStep = -1
      host.update({ tool, note: "", completedTool: null })
      if (tool === "accelerometer") {
        await this.#waitForStillness()
        if (!isCurrent()) throw new Error("连接已变化，未发送校准命令。")
        host.requireReady()
      }
      this.#ownTool = tool
      // One that another ground station began is taken over: to run it again would confirm its present posture.
      if (tool !== "accelerometer" || !this.running()) await runtime.runGuidedAction(`calibrate-${tool}`)
      const action = this.running()
      if (action) host.update({ note: noteFor(action) })
    })
  }

  async nextAccelerometer(): Promise<void> {
    const action = this.running(this.#host.requireReady())
    if (action?.actionId !== "calibrate-accelerometer" || action.ctaLabel === undefined)
      throw new Error("正在等待飞控请求下一个姿态。")
    this.#askedStep = stepOf(action)
    await this.#host.operation(({ runtime }) => runtime.runGuidedAction(action.actionId))
  }

  cancel(): void {
    if (this.awaitingStillness) {
      const note = "已取消静止检测，未发送校准命令。"
      this.endWait(note)
      this.#host.update({ note })
    }
    const action = this.running()
    if (!action) return
    this.#host.runtime?.cancelGuidedAction(action.actionId)
    this.#host.update({ note: CANCEL_NOTES[action.actionId] ?? "" })
  }

  /** The start that waits for stillness fails with these words. */
  endWait(reason: string): void {
    this.#stillnessWait?.reject(new Error(reason))
    this.#stillnessWait = undefined
    this.#detector.clear()
  }

  hear(message: MavlinkMessage): void {
    if (this.awaitingStillness) this.#detector.hear(message, this.#host.nowMs)
  }

  tick(): void {
    if (!this.#stillnessWait) return
    const { state } = this.stillness()
    this.#host.update({ note: WAIT_NOTES[state] })
    if (state !== "steady") return
    this.#stillnessWait.resolve()
    this.#stillnessWait = undefined
  }

  observe(vehicle: RuntimeSnapshot): void {
    const tool = this.#ownTool
    const action = tool && vehicle.guidedActions[`calibrate-${tool}`]
    if (!action) return
    if (isActiveGuidedAction(action)) {
      if (this.#host.state.note === REQUESTED) this.#host.update({ note: noteFor(action) })
      return
    }
    this.#ownTool = undefined
    if (action.status === "succeeded") void this.#takeSuccess(tool)
    else if (action.status === "failed") this.#host.update({ note: "" })
  }

  #waitForStillness(): Promise<void> {
    this.#detector.clear()
    this.#stillnessWait = deferred<void>()
    this.#host.update({ note: WAIT_NOTES.waiting })
    return this.#stillnessWait.promise
  }

  async #takeSuccess(completedTool: GuidedTool): Promise<void> {
    const host = this.#host
    const isCurrent = host.joinTurn()
    // The user may have opened another tool by now, to which these words don't belong.
    const note = host.state.tool === completedTool ? "校准已完成，需要重启飞控。" : ""
    host.succeed(completedTool, { note })
    // The runtime is still telling the other controllers of this snapshot.
    await Promise.resolve()
    try {
      if (isCurrent()) await host.runtime?.requestParameterList()
    } catch {
      if (isCurrent()) host.update({ error: "校准已成功，但参数重新读取失败，请重启重连后检查。" })
    }
  }
}

/** Once the vehicle has answered, its own state says what to do. */
const noteFor = ({ status }: GuidedAction): string => (status === "requested" ? REQUESTED : "")

const stepOf = (action: GuidedAction): number =>
  ACCEL_CALIBRATION_STEPS.findIndex(({ ctaLabel }) => ctaLabel === action.ctaLabel)

// Finds out how the board is mounted, from gravity in three poses. It only proposes: writing is a step of its own.
import type { MavlinkMessage } from "../../contracts/messages"
import { BOARD_ORIENTATION_OPTIONS } from "../../metadata/tables/boardRotations"
import type { AccelPosture } from "../../parameters/accelerometerPostures"
import { detectBoardOrientation, type PoseSample } from "../../runtime/calibration/boardOrientation"
import { assessAccelSteadiness } from "../../runtime/calibration/steadiness"
import type { Vector } from "../../runtime/calibration/vectors"
import type { CalibrationHost } from "./CalibrationHost"
import { ORIENTATION_POSES, POSE_LABELS } from "./poses"
import { accelerationOf, ReadingWindow } from "./stillness"

export type OrientationProgress = {
  readonly status: "idle" | "capturing" | "succeeded" | "failed" | "cancelled"
  /** How many poses are recorded. */
  readonly step: number
  /**
   * Chosen by the number of samples. Past the end of the pose list it stays "right".
   */
  readonly pose: AccelPosture
  readonly name: string
  /** The proposal. */
  readonly value: number | null
  /** The proposal has been written, and the vehicle still holds it. */
  readonly applied: boolean
}

const ORIENTATION = "AHRS_ORIENTATION"
const RESIDUAL_LIMIT_DEG = 20

export const isStandardOrientation = (value: number): boolean =>
  BOARD_ORIENTATION_OPTIONS.some(option => option.value === value)

export class OrientationWizard {
  readonly #host: CalibrationHost
  readonly #window = new ReadingWindow<Vector>(1500)
  /**
   * Goes from "idle" to "capturing" and ends in "succeeded", "failed" or "cancelled". reset()
   * leads back to "idle", so whoever wants another status must set it after the reset.
   */
  #status: OrientationProgress["status"] = "idle"
  #samples: PoseSample[] = []
  #proposal: number | null = null
  /** The readings arrive turned by the orientation that is set. */
  #originalOrientation = 0
  #orientationApplied = false

  constructor(host: CalibrationHost) {
    this.#host = host
  }

  get isCapturing(): boolean {
    return this.#status === "capturing"
  }

  describe(): OrientationProgress {
    const step = this.#samples.length
    const pose = ORIENTATION_POSES[step] ?? "right"
    // The flag alone isn't enough: applyOrientation() also sets it for an orientation chosen by
    // hand. Comparing with the proposal keeps such a choice, or a later change on the vehicle,
    // from showing the proposal as applied.
    const applied = this.#orientationApplied && this.#host.parameter(ORIENTATION) === this.#proposal
    return { status: this.#status, step, pose, name: POSE_LABELS[pose], value: this.#proposal, applied }
  }

  async startOrientation(): Promise<void> {
    const host = this.#host
    host.requireReady()
    host.requireIdle()
    // A missing value becomes NaN, so the one test below catches both missing and non-finite
    // values.
    const current = host.parameter(ORIENTATION) ?? Number.NaN
    if (!Number.isFinite(current)) throw new Error("未收到 AHRS_ORIENTATION，请先同步参数。")
    // Comes after the checks, so a refused start leaves the earlier result in place.
    this.reset()
    this.#originalOrientation = current
    this.#status = "capturing"
    host.update({ tool: "orientation", error: "", note: "" })
  }

  /** Records the present pose. After a refusal the user can hold it and try again. */
  nextOrientation(): void {
    const host = this.#host
    host.requireReady()
    if (!this.isCapturing) throw new Error("请先开始方向识别。")
    // Asks for at least 5 readings spread over 700 ms, with an age limit of 600 ms. A refusal adds
    // no sample, so the step stays the same.
    const readings = this.#window.read(host.nowMs, { count: 5, spanMs: 700, ageMs: 600 })
    if (!readings) throw new Error("加速度数据不足或过期，请保持当前方向稍候重试。")
    const { accel } = assessAccelSteadiness(readings, Number.POSITIVE_INFINITY)
    if (!accel) throw new Error("姿态变化过大或加速度数据异常，请保持大体方向后重试。")
    // A change halfway would mix samples measured under different rotations, and #detect() assumes
    // a single original orientation for all of them.
    if (host.parameter(ORIENTATION) !== this.#originalOrientation)
      throw new Error("识别期间安装方向参数发生变化，请重新开始。")
    // The pose depends on the number of samples, so it must be read before this one is added;
    // afterwards it would name the next pose.
    this.#samples.push({ pose: this.describe().pose, accel })
    // Otherwise readings from this pose could be counted towards the next one.
    this.#window.clear()
    host.update({ error: "" })
    // Two poses yield the proposal and the third tests it. If the proposal fails, #fail() empties
    // the samples and leaves "capturing", so the third step can't be reached.
    if (this.#samples.length === 2) this.#propose()
    if (this.#samples.length === 3) this.#verify()
  }

  /** Writes the proposal, or the orientation that the user has chosen. */
  async applyOrientation(chosen?: number): Promise<void> {
    const host = this.#host
    host.requireReady()
    // While this wizard is capturing, the calibration in progress may be its own, so it doesn't
    // block the write. Otherwise any calibration does.
    if (!this.isCapturing && host.isCalibrating) throw new Error("当前校准未结束。")
    const value = chosen ?? this.#proposal
    if (value === null || !isStandardOrientation(value)) throw new Error("请选择有效安装方向。")
    // The proposal already exists after two poses and survives a failed third one, so its presence
    // alone doesn't permit writing. An orientation chosen by the user needs no recognition.
    if (chosen === undefined && this.#status !== "succeeded") throw new Error("请先完成三面识别验证。")
    await host.operation(async ({ write }) => {
      // Compared before the write, after which both values would be equal and the advice to
      // restart would be lost.
      const differs = host.parameter(ORIENTATION) !== value
      await write([{ id: ORIENTATION, value }])
      this.#orientationApplied = true
      host.update({
        note: differs
          ? "安装方向已写入并回读确认。请重启飞控并重新连接，再重新进行加速度计和水平校准。"
          : "安装方向已写入并回读确认（方向未变化）。",
      })
    })
  }

  hear(message: MavlinkMessage): void {
    if (this.isCapturing && message.type === "SCALED_IMU")
      this.#window.add(accelerationOf(message), this.#host.nowMs)
  }

  cancel(): void {
    if (!this.isCapturing) return
    this.reset()
    this.#status = "cancelled"
    this.#host.update({ note: "已取消方向识别，未写入参数。" })
  }

  /** The vehicle is gone or another, and what was measured says nothing about the next. */
  interrupt(): void {
    // Read before reset(), which sets the status to "idle". Only an interrupted capture is
    // reported; a finished result is dropped silently.
    const wasCapturing = this.isCapturing
    this.reset()
    if (wasCapturing) this.#fail("连接已断开，请重新识别。")
  }

  reset(): void {
    this.#status = "idle"
    this.#samples = []
    this.#window.clear()
    this.#proposal = null
    this.#orientationApplied = false
  }

  #propose(): void {
    this.#proposal = this.#detect() ?? null
    if (this.#proposal === null) this.#fail("两面数据无法确定标准安装方向，请检查摆放并重新识别。")
  }

  /**
   * The rotation found from all three poses must equal the one found from two. If none is found,
   * the result is undefined and never equals the proposal, so that fails as well.
   */
  #verify(): void {
    if (this.#detect() === this.#proposal) {
      this.#status = "succeeded"
      this.#host.update({ note: "三面验证通过。确认后可写入 AHRS_ORIENTATION。" })
    } else this.#fail("第三面验证失败，请检查右侧朝下的摆放方向并重新识别。")
  }

  /** The rotation that explains every pose so far. */
  #detect(): number | undefined {
    const result = detectBoardOrientation(this.#samples, this.#originalOrientation, RESIDUAL_LIMIT_DEG)
    // A match that had to leave out a pose counts as no match.
    return result.status === "detected" && !result.ignoredPoses ? result.best?.rotation.value : undefined
  }

  /**
   * Emptying the samples puts the step back to 0. The proposal is kept, but "failed" stops
   * applyOrientation() from writing it unasked.
   */
  #fail(error: string): void {
    this.#status = "failed"
    this.#samples = []
    this.#host.update({ error })
  }
}

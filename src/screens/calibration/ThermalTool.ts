// The temperature calibration of the IMUs: prepares a run, follows it through the restart, and stops it. Only the
// vehicle with which a run began is ever written to.
import { Turns } from "../../basics/Turns"
import type { MavlinkMessage } from "../../contracts/messages"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { type Guard, isLinkUp, isTableComplete } from "../../editing/guards"
import type { TurnEnd } from "../../editing/VehicleController"
import type { CalibrationHost, Operation } from "./CalibrationHost"
import type { ReadParameter } from "./compasses"
import { detectedImus, ImuTemperatures } from "./imus"
import {
  awaitsStop,
  identityMatches,
  isUnderWay,
  markThermalRunning,
  ownerOf,
  reconcile,
  remainingSeconds,
  TCAL,
  THERMAL_SETTINGS,
  type ThermalCalibrationRun,
  type ThermalStartRequest,
  tcalId,
} from "./thermalRun"
import { describeThermal, type ThermalSnapshot } from "./thermalSnapshot"

/**
 * The least time between two attempts to stop, so tick() doesn't send one each time it is called.
 */
const STOP_RETRY_MS = 3000
const NOT_BEGUN = { preparedIn: undefined, learningAt: null, unconfirmedId: null, report: "" }
const NO_EVENTS = { reconnected: false, stopRequested: false, failed: false }

export class ThermalTool {
  readonly #host: CalibrationHost
  readonly #read: ReadParameter
  readonly #temperatures = new ImuTemperatures()
  /** One turn for each link, whatever the vehicle behind it does. */
  readonly #links = new Turns()
  /**
   * Looks up #run at the moment of each check, so this one guard serves every run. Without a run
   * it refuses everything.
   */
  readonly #sameVehicle: Guard = [[vehicle => this.#isOwn(vehicle), "飞控身份不匹配，未写入参数。"]]
  /**
   * Replaced by a new object at each change, never altered in place. A method that holds an older
   * one can therefore compare before and after, but must read this field again to see the present
   * state.
   */
  #run: ThermalCalibrationRun | undefined
  #stopTriedAtMs = 0

  constructor(host: CalibrationHost) {
    this.#host = host
    this.#read = id => host.parameter(id)
  }

  get isUnderWay(): boolean {
    return this.#run !== undefined && isUnderWay(this.#run)
  }

  get parameterIds(): string[] {
    return detectedImus(this.#read).flatMap(imu => [
      ...tcalIds(imu),
      `INS_ACC${imu}_CALTEMP`,
      `INS_GYR${imu}_CALTEMP`,
    ])
  }

  describe(vehicle: RuntimeSnapshot | undefined): ThermalSnapshot {
    return describeThermal(this.#run, vehicle, this.#read, this.#temperatures, this.#host.nowMs)
  }

  // ---- What the user wants

  async startThermal(request: ThermalStartRequest): Promise<void> {
    const host = this.#host
    host.requireIdle()
    const vehicle = host.requireAccel()
    // Checked before #run is replaced, so a faulty request doesn't wipe out what is known of the
    // previous run.
    this.#check(request)
    const { targets, minutes, settings } = request
    // Must exist before #prepare() writes, because the guard compares the vehicle with its owner.
    // The present settings are saved here, ahead of their overwriting; one that can't be read is
    // saved as the requested value. 30 minutes become 1,800,000 ms, and 0 means no limit.
    this.#run = {
      ...NOT_BEGUN,
      ...NO_EVENTS,
      owner: ownerOf(vehicle, this.#links.join()),
      phase: "preparing",
      targets,
      durationMs: minutes * 60_000,
      restoreSettings: settings.map(({ id, value }) => ({ id, value: this.#read(id) ?? value })),
    }
    host.update({ tool: "temperature", completedTool: null })
    await host.operation(operation => this.#prepare(request, operation))
  }

  async rebootThermal(): Promise<void> {
    const host = this.#host
    if (!this.#isOwn(host.requireReady())) throw new Error("飞控身份不匹配，未发送重启。")
    // Allowed only once the preparation is complete, and no longer after a stop has been
    // requested.
    if (this.#run?.phase !== "awaiting-reboot" || this.#run.stopRequested)
      throw new Error("当前温度校准阶段不允许重启。")
    await host.operation(async ({ runtime }) => {
      await runtime.reboot()
      host.update({ note: "重启已请求，请重新连接并保持飞控静止。" })
    })
  }

  async requestStop(): Promise<void> {
    // Recorded before the attempt, which may return at once when the host is busy or the link is
    // down. tick() then finds the request and tries again.
    this.#change({ stopRequested: true })
    this.#host.update({ note: "终止请求已记录；连接可用后将停止学习，等待飞控确认。" })
    await this.#stopThermal()
  }

  /** The way out when the run's vehicle is gone, or can't be recognised. Nothing is sent, and no stop is claimed. */
  abandonRun(): void {
    if (!this.#run || !awaitsStop(this.#run)) return
    this.dropRun()
    this.#host.update({
      error: "",
      note: "已放弃本次温度校准。飞控未确认停止学习，请检查其 INS_TCAL 参数。",
    })
  }

  async restoreThermalSettings(): Promise<void> {
    const host = this.#host
    host.requireIdle()
    if (!this.#isOwn(host.requireReady())) throw new Error("飞控身份不匹配。")
    await host.operation(async ({ write }) => {
      await write(this.#run?.restoreSettings ?? [], { whenHeld: "skip", guard: this.#sameVehicle })
      // Reached only after a successful write. A failed one keeps the list, so that the user can
      // try again.
      this.#change({ restoreSettings: [] })
      host.update({ note: "日志与加热目标已恢复。" })
    })
  }

  dropRun(): void {
    this.#run = undefined
  }

  // ---- What happens

  endTurn(why: TurnEnd): void {
    // A different vehicle on the same link keeps the turn, while any other end starts a new one.
    // Temperatures are cleared either way, as they belong to what was connected before.
    if (why !== "vehicle-changed") this.#links.begin()
    this.#temperatures.clear()
    if (this.isUnderWay) this.#change({ reconnected: true })
  }

  hear(message: MavlinkMessage, vehicle: RuntimeSnapshot): void {
    const { nowMs } = this.#host
    this.#temperatures.hear(message, nowMs)
    const run = this.#run
    // Temperatures are taken even without a run, but status texts count only from the run's own
    // vehicle while the run is under way.
    if (!run || !isUnderWay(run) || !identityMatches(run, vehicle)) return
    if (message.type === "STATUSTEXT") this.#hearText(run, message.text)
  }

  observe(vehicle: RuntimeSnapshot): void {
    const [host, before] = [this.#host, this.#run]
    // While an operation is writing, the table may show a state halfway through, so reconciling
    // waits for a later snapshot.
    if (!before || !isUnderWay(before) || host.state.busy) return
    if (!isLinkUp(vehicle) || !isTableComplete(vehicle) || !identityMatches(before, vehicle)) return
    // The values follow the order of the targets; an enable parameter not yet received is passed
    // on as undefined.
    const enables = [...before.targets.keys()].map(imu => this.#read(tcalId(imu, "ENABLE")))
    this.#enter(reconcile(before, vehicle.start, enables, host.nowMs))
    // The comparison with the earlier run shows this error once, when the failure first appears,
    // and not again at each snapshot.
    if (this.#run?.failed && !before.failed)
      host.update({ error: "飞控已停止温度学习，部分 IMU 未完成校准。" })
    if (this.#run?.phase === "complete")
      host.succeed("temperature", {
        error: "",
        note: "所有选中 IMU 均已回报温度校准完成，需要重启飞控。",
      })
  }

  tick(): void {
    const [run, { nowMs }] = [this.#run, this.#host]
    if (!run || !isUnderWay(run)) return
    if (remainingSeconds(run, nowMs) === 0) this.#change({ stopRequested: true })
    // Reads #run again because the line above may have replaced it; the local run would still lack
    // the request.
    if (this.#run?.stopRequested && nowMs - this.#stopTriedAtMs > STOP_RETRY_MS) void this.#stopThermal()
  }

  /** Asks for what the vehicle changes while it learns. */
  async poll(vehicle: RuntimeSnapshot): Promise<void> {
    const host = this.#host
    if (this.isUnderWay && !this.#isOwn(vehicle)) return
    // With a run, even one that has ended, its targets are asked for; without one, all detected
    // IMUs.
    const imus = this.#run ? [...this.#run.targets.keys()] : detectedImus(this.#read)
    await host.requestValues(imus.flatMap(tcalIds))
  }

  #check({ targets, minutes, settings }: ThermalStartRequest): void {
    const detected = detectedImus(this.#read)
    if (targets.size === 0 || [...targets.keys()].some(imu => !detected.includes(imu)))
      throw new Error("请选择固件支持的 IMU。")
    // Both limits are included. Written with every() so that NaN fails the test, as it does for
    // the minutes below.
    if (![...targets.values()].every(target => target >= -70 && target <= 80))
      throw new Error("目标温度须在 −70～80°C 内。")
    if (!(minutes >= 0 && minutes <= 180)) throw new Error("自动停止时间须为 0～180 分钟；0 表示不限制。")
    for (const [imu, value] of targets) {
      this.#host.validate({ id: tcalId(imu, "TMAX"), value }, true)
      this.#host.validate({ id: tcalId(imu, "ENABLE"), value: TCAL.LEARN })
    }
    for (const setting of settings) {
      if (!THERMAL_SETTINGS.includes(setting.id)) throw new Error(`温度校准设置无效：${setting.id}`)
      this.#host.validate(setting)
    }
  }

  async #prepare({ targets, settings }: ThermalStartRequest, { write }: Operation): Promise<void> {
    const guard = this.#sameVehicle
    const enables = [...targets.keys()].map(imu => ({ id: tcalId(imu, "ENABLE"), value: TCAL.LEARN }))
    const limits = [...targets].map(([imu, value]) => ({ id: tcalId(imu, "TMAX"), value }))
    try {
      // The settings go first. If they fail, no IMU has been told to learn yet.
      await write(settings, { guard, whenHeld: "skip" })
      await write([...enables, ...limits], {
        guard,
        allowMissing: true,
        // Between sending and confirmation the vehicle may have taken a value that the table
        // doesn't show. If the answer is lost, this id remains, and #stopThermal() includes that
        // IMU although it doesn't read as learning.
        onSending: ({ id }) => this.#change({ unconfirmedId: id }),
        onConfirmed: () => this.#change({ unconfirmedId: null }),
      })
    } catch (failure) {
      // Some IMUs may already be set to learn, so a failed preparation turns into a stop request.
      // preparedIn stays undefined, which later tells #stopThermal() to keep the error on view.
      this.#change({ phase: "stopping", stopRequested: true })
      this.#host.update({ note: "准备未全部完成，请终止并确认已启用的 IMU 停止学习。" })
      throw failure
    }
    // Notes the vehicle's start in which the preparation took place; observe() later hands the
    // current start to reconcile() together with this run.
    this.#change({ phase: "awaiting-reboot", preparedIn: this.#host.runtime?.getSnapshot().start })
    this.#host.update({ note: "参数已准备。请冷却至起始温度后重新上电；重新上电后请勿触碰飞控。" })
  }

  #hearText(run: ThermalCalibrationRun, text: string): void {
    if (!/tcal|temperature cal/i.test(text)) return
    // Must come before the changes below, since #enter() replaces the whole run with one derived
    // from the argument and would undo them.
    if (/started|learning/i.test(text)) this.#enter(markThermalRunning(run, this.#host.nowMs))
    this.#change({ report: text })
    if (!/fail/i.test(text)) return
    this.#change({ failed: true, stopRequested: true, phase: "stopping" })
    // The vehicle is about to switch the failed IMU off. A stop sent at once would switch it on again.
    this.#stopTriedAtMs = this.#host.nowMs
    this.#host.update({ error: `飞控报告温度校准失败：${text}` })
  }

  /** Never fails: a stop that isn't confirmed stays requested. Without the table nobody knows which IMU still learns. */
  async #stopThermal(): Promise<void> {
    const [host, run] = [this.#host, this.#run]
    const vehicle = host.runtime?.getSnapshot()
    // Returning here loses nothing: the request stays in the run for a later attempt.
    if (!run || host.state.busy || !isLinkUp(vehicle) || !isTableComplete(vehicle)) return
    this.#stopTriedAtMs = host.nowMs
    if (!identityMatches(run, vehicle))
      return host.update({ error: "连接的飞控身份未确认或不匹配，未发送终止参数。" })
    // Picks the IMUs that still read as learning, plus the unconfirmed one. If IMU 1 has finished
    // and IMU 2 is learning, only IMU 2 is written, so the finished one isn't touched.
    const learning = [...run.targets.keys()]
      .map(imu => ({ id: tcalId(imu, "ENABLE"), value: TCAL.ON }))
      .filter(({ id }) => this.#read(id) === TCAL.LEARN || id === run.unconfirmedId)
    // Why the run failed, or its preparation, must still be there to read afterwards.
    const cause = run.failed || run.preparedIn === undefined ? host.state.error : ""
    this.#change({ phase: "stopping" })
    const stop = host.operation(async ({ write }) => {
      await write(learning, { guard: this.#sameVehicle })
      // A run that had failed keeps that outcome; a confirmed stop must not turn it into an
      // ordinary "stopped".
      this.#change({ phase: this.#run?.failed ? "failed" : "stopped" })
      host.update({
        error: cause,
        note: "飞控已确认停止温度学习。已保存的系数保留；本次终止不算完整校准成功。",
      })
    })
    await stop.catch(() => {})
  }

  /** The words about cooling and restarting are out of date once the vehicle learns. */
  #enter(run: ThermalCalibrationRun): void {
    // Compared before the assignment, so the notes are cleared only on the change to "running" and
    // later messages aren't wiped by each snapshot.
    const hasBegun = run.phase === "running" && this.#run?.phase !== "running"
    this.#run = run
    if (hasBegun) this.#host.update({ error: "", note: "" })
  }

  #change(changes: Partial<ThermalCalibrationRun>): void {
    // Does nothing without a run, so a late callback can't bring back one that was dropped.
    this.#run &&= { ...this.#run, ...changes }
  }

  #isOwn(vehicle: RuntimeSnapshot): boolean {
    return this.#run !== undefined && identityMatches(this.#run, vehicle)
  }
}

/**
 * TMIN is asked for here although #prepare() never writes it.
 */
const tcalIds = (imu: number): string[] =>
  (["ENABLE", "TMIN", "TMAX"] as const).map(name => tcalId(imu, name))

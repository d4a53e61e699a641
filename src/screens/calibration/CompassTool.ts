// Which compasses are used and how they are mounted, how far their calibration is, and the calibration by a known
// heading for vehicles that cannot be turned over.
import type { MavlinkMessage } from "../../contracts/messages"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { isLinkUp, isTableComplete } from "../../editing/guards"
import { MAG_CAL_SUCCESS } from "../../runtime/calibration/compassTexts"
import { refuseFixedYawCalibration } from "../../runtime/guards"
import type { CalibrationHost } from "./CalibrationHost"
import {
  type CompassDevice,
  type CompassVerdict,
  compassEnabled,
  compasses,
  compassVerdict,
  offsetIds,
  type ReadParameter,
} from "./compasses"
import { isStandardOrientation } from "./OrientationWizard"

export type CompassProgress = {
  /** The priority. */
  readonly id: number
  /**
   * Comes from the bar or detected device with this priority; hear() falls back to the priority
   * plus one when neither is known.
   */
  readonly slot: number
  readonly percent: number
  /** MAG_CAL_STATUS: 4 is success, all above it failure. */
  readonly status: number
}

export type CompassSnapshot = {
  readonly autoDeclination: number | null
  readonly learn: number | null
  readonly largeGpsReady: boolean
  readonly enableParameter: string | null
  readonly enabled: boolean
  readonly devices: readonly CompassDevice[]
  readonly verdict: CompassVerdict
  /** COMPASS_AUTO_ROT */
  readonly auto: number | null
  readonly orientations: readonly { readonly id: string; readonly value: number; readonly slot: number }[]
  readonly progress: readonly CompassProgress[]
}

/**
 * The values that mean "on"; setCompassAutomatic() writes 0 for "off". tick() compares
 * COMPASS_LEARN with exactly 3, so any other value of it is not polled.
 */
export const AUTOMATIC_ON = { COMPASS_AUTODEC: 1, COMPASS_LEARN: 3 } as const

const LEARN_POLL_MS = 3000
const LEARNING_ON =
  "已开启飞行偏移学习。需要 GPS 定位；学习期间不要使用定点、自动航线等位置控制模式。完成后飞控自动恢复为关闭。"

/**
 * Throws on the first rule broken and returns nothing. The range test is negated so that NaN is
 * refused too: 0 and 359.9 pass, while 360, -1 and NaN throw.
 */
export function checkLargeCompassInput(yawDeg: number, confirmed: boolean): void {
  if (!(yawDeg >= 0 && yawDeg < 360)) throw new Error("请输入 0（含）至 360（不含）度的真北航向。")
  if (!confirmed) throw new Error("请先确认机体放平且罗盘安装方向正确。")
}

export class CompassTool {
  readonly #host: CalibrationHost
  readonly #read: ReadParameter
  readonly #progress = new Map<number, CompassProgress>()
  /** The vehicle repeats the reports of its last calibration until it has accepted the next. */
  #isFollowing = false
  #polledAtMs = 0

  constructor(host: CalibrationHost) {
    this.#host = host
    this.#read = id => host.parameter(id)
  }

  /**
   * A parameter that has no value becomes null. The verdict stays "unknown" until the link is up
   * and the table complete, since a half-read table could make a compass look absent. Bars are
   * sorted by priority because hear() may add one later than the others.
   */
  describe(vehicle: RuntimeSnapshot | undefined): CompassSnapshot {
    const read = this.#read
    const devices = compasses(read)
    return {
      autoDeclination: read("COMPASS_AUTODEC") ?? null,
      learn: read("COMPASS_LEARN") ?? null,
      largeGpsReady: vehicle !== undefined && !refuseFixedYawCalibration(vehicle, this.#host.nowMs),
      enableParameter: read("COMPASS_ENABLE") === undefined ? null : "COMPASS_ENABLE",
      enabled: compassEnabled(read),
      devices,
      verdict: isLinkUp(vehicle) && isTableComplete(vehicle) ? compassVerdict(read) : "unknown",
      auto: read("COMPASS_AUTO_ROT") ?? null,
      orientations: devices.flatMap(({ orientationId: id, orientation: value, slot }) =>
        value === null ? [] : { id, value, slot },
      ),
      progress: [...this.#progress.values()].sort((one, other) => one.id - other.id),
    }
  }

  /** Gives each compass in use a bar, and moves them once the vehicle has accepted the start. */
  async followCalibration(start: () => Promise<void>): Promise<void> {
    // Checked before the old bars are dropped, so a refusal leaves the last result on view.
    const used = this.#requireUsed()
    this.dropProgress()
    for (const { priority: id, slot } of used) this.#progress.set(id, { id, slot, percent: 0, status: 0 })
    try {
      await start()
      // Set only after the start has been accepted. Until then hear() ignores reports, so a
      // repeated success from the last run can't fill the new bars, which stay at 0.
      this.#isFollowing = true
    } catch (failure) {
      // Without an accepted start the bars would stand at 0 for ever, so they go before the
      // failure is passed on.
      this.dropProgress()
      throw failure
    }
  }

  dropProgress(): void {
    this.#progress.clear()
    this.#isFollowing = false
  }

  hear(message: MavlinkMessage): void {
    if (!this.#isFollowing || (message.type !== "MAG_CAL_PROGRESS" && message.type !== "MAG_CAL_REPORT"))
      return
    const { compassId: id, calStatus: status } = message
    // A final report carries no percentage here, so it counts as 100 on success and as 0 on any
    // other status. A progress message brings its own figure.
    const reported = status === MAG_CAL_SUCCESS ? 100 : 0
    const percent = message.type === "MAG_CAL_PROGRESS" ? message.completionPct : reported
    // The existing bar is asked first, which keeps its slot fixed during a run. The device list is
    // searched only for a compass that had no bar.
    const device = this.#progress.get(id) ?? compasses(this.#read).find(({ priority }) => priority === id)
    this.#progress.set(id, { id, slot: device?.slot ?? id + 1, percent, status })
  }

  /** The vehicle switches its learning off by itself, and may not say so. */
  tick(): void {
    const host = this.#host
    const isLearning = this.#read("COMPASS_LEARN") === AUTOMATIC_ON.COMPASS_LEARN
    if (!isLearning || host.state.busy || host.nowMs - this.#polledAtMs < LEARN_POLL_MS) return
    // Noted before the answer arrives, so a slow or lost reply doesn't lead to a request on each
    // tick.
    this.#polledAtMs = host.nowMs
    // A failure is dropped on purpose: the value still reads 3, so a tick more than about three
    // seconds later asks again.
    host.requestValues(["COMPASS_LEARN"]).catch(() => {})
  }

  /**
   * Writes a use flag for each device that can be enabled, including those not chosen, which get
   * 0. With devices in slots 1 and 2 and slots [1], enabling gives 1 and 0. When disabling, a main
   * switch takes the 0 and the flags keep the choice; without one, all flags become 0.
   */
  async saveCompassEnabled(enable: boolean, slots: readonly number[]): Promise<void> {
    const host = this.#passGuards()
    const devices = compasses(this.#read)
    // An empty choice passes this check and clears the flags.
    if (!slots.every(slot => devices.some(device => device.slot === slot && device.canEnable)))
      throw new Error("所选罗盘尚未检测到或缺少启用参数。")
    const hasMainSwitch = this.#read("COMPASS_ENABLE") !== undefined
    const plan = devices.flatMap(({ useId: id, canEnable, slot }) =>
      id !== null && canEnable
        ? { id, value: Number(slots.includes(slot) && (enable || hasMainSwitch)) }
        : [],
    )
    if (hasMainSwitch) plan.push({ id: "COMPASS_ENABLE", value: Number(enable) })
    // Worked out before the write, because afterwards the values read would match the plan and the
    // note would report no change.
    const outcome = plan.some(({ id, value }) => this.#read(id) !== value) ? "已回读确认" : "没有变化"
    await host.operation(async ({ write }) => {
      await write(plan, { whenHeld: "skip" })
      // With the main switch off there may be no devices to list. The plan then holds only
      // COMPASS_ENABLE, and the note tells the user to restart before looking for compasses.
      const awaitsDetection = enable && hasMainSwitch && devices.length === 0
      host.update({ note: `罗盘启用设置${outcome}。${awaitsDetection ? "请重启飞控后检测罗盘。" : ""}` })
    })
  }

  /**
   * In "auto" the given orientations are ignored and only COMPASS_AUTO_ROT = 2 is written. In
   * "manual" it is set to 0 ahead of the orientations in the plan. Firmware without that parameter
   * can still take manual orientations, but "auto" is refused.
   */
  async saveCompass(mode: "auto" | "manual", orientations: Readonly<Record<string, number>>): Promise<void> {
    const host = this.#passGuards()
    const known = compasses(this.#read).filter(({ orientation }) => orientation !== null)
    const plan = mode === "manual" ? Object.entries(orientations).map(([id, value]) => ({ id, value })) : []
    // The whole plan is checked before anything is written, so one bad entry leaves the vehicle as
    // it was.
    for (const { id, value } of plan)
      if (!known.some(device => device.orientationId === id) || !isStandardOrientation(value))
        throw new Error("罗盘方向配置无效。")
    if (this.#read("COMPASS_AUTO_ROT") !== undefined)
      plan.unshift({ id: "COMPASS_AUTO_ROT", value: mode === "auto" ? 2 : 0 })
    else if (mode === "auto") throw new Error("固件未提供罗盘自动朝向检测参数。")
    await host.operation(async ({ write }) => {
      await write(plan)
      host.update({ note: "罗盘朝向设置已回读确认。" })
    })
  }

  async setCompassAutomatic(id: keyof typeof AUTOMATIC_ON, on: boolean): Promise<void> {
    const host = this.#passGuards()
    await host.operation(async ({ write }) => {
      await write([{ id, value: on ? AUTOMATIC_ON[id] : 0 }])
      host.update({ note: on && id === "COMPASS_LEARN" ? LEARNING_ON : "罗盘设置已写入并回读确认。" })
    })
  }

  /** The runtime refuses it without a fresh GPS fix. */
  async startLargeCompass(yawDeg: number, confirmed: boolean): Promise<void> {
    const host = this.#passGuards()
    checkLargeCompassInput(yawDeg, confirmed)
    this.#requireUsed()
    // Any value other than 0 blocks the start, not just 3; a missing parameter lets it pass.
    if (this.#read("COMPASS_LEARN")) throw new Error("请先关闭自动学习偏移，再执行大机体校准。")
    this.dropProgress()
    await host.operation(async ({ runtime, isCurrent }) => {
      // Declared outside the try so that the refresh below can extend it. After a success with a
      // failed refresh the user reads both sentences; after a failed calibration it is empty and
      // only the refresh message appears.
      let note = ""
      try {
        await runtime.calibrateCompassFixedYaw(yawDeg)
        // The link may have changed during the wait, and the answer then says nothing about the
        // vehicle now connected.
        if (!isCurrent()) throw new Error("连接已变化，未确认当前飞控校准结果。")
        note = "飞控已确认大机体校准完成。"
        host.update({ note })
      } finally {
        // Also after a failure: only the answer may have got lost.
        if (isCurrent())
          await runtime
            .requestParameterValues(compasses(this.#read).flatMap(offsetIds), { untilTold: true })
            .catch(() => host.update({ note: `${note}偏移参数刷新失败，请重新读取参数。` }))
      }
    })
  }

  #passGuards(): CalibrationHost {
    this.#host.requireIdle()
    this.#host.requireAccel()
    return this.#host
  }

  /**
   * Needs both the main enabling and at least one enabled device, and returns those devices so
   * that callers needn't filter again.
   */
  #requireUsed(): CompassDevice[] {
    const used = compasses(this.#read).filter(device => device.enabled)
    if (!compassEnabled(this.#read) || used.length === 0) throw new Error("请启用至少一个检测到的罗盘。")
    return used
  }
}

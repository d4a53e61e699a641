// What the six calibration tools share: the vehicle, the guards, and the operation in which one of them at a time
// may talk to it.
import { errorText } from "../../basics/errorText"
import { withoutUndefined } from "../../basics/records"
import type { IsCurrent } from "../../basics/Turns"
import type { ParameterEntry } from "../../contracts/parameters"
import type { Scheduler } from "../../contracts/Scheduler"
import type { RuntimeSnapshot, VehicleStart } from "../../contracts/vehicle"
import {
  type Guard,
  guardText,
  isCopterOrPlane,
  isDisarmed,
  isLinkOpen,
  isTableComplete,
  isVehicleThere,
  refuse,
} from "../../editing/guards"
import { oncePerTable, parametersById } from "../../editing/vehicleFacts"
import { type WriteItem, type WriteRun, writeParameters } from "../../editing/writeRun"
import { validateParameterValue } from "../../metadata/validateParameterValue"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import {
  type AccelCalibrationVerdict,
  accelCalibrationVerdict,
} from "../../runtime/calibration/accelCalibrationVerdict"

export type CalibrationTool = "orientation" | "accelerometer" | "level" | "compass" | "bias" | "temperature"

export type CalibrationState = {
  readonly tool: CalibrationTool | null
  readonly busy: boolean
  readonly error: string
  readonly note: string
  /** The vehicle's start in which a calibration has succeeded: it counts from the next one. */
  readonly succeededIn: VehicleStart | undefined
  /** The tool that has succeeded, until one is started again. */
  readonly completedTool: CalibrationTool | null
  /** The reboot after a calibration runs, with its reconnect. */
  readonly restarting: boolean
  readonly reconnectAttempt: number
}

export type HostOwner = {
  readonly scheduler: Scheduler
  readonly runtime: () => ArduPilotRuntime | undefined
  readonly state: () => CalibrationState
  readonly update: (changes: Partial<CalibrationState>) => void
  readonly joinTurn: () => IsCurrent
  readonly bidFarewell: (text: string) => void
  /** Some tool is at work between its operations. */
  readonly isCalibrating: () => boolean
}

export type WriteOptions = Pick<WriteRun<WriteItem>, "whenHeld" | "onSending" | "onConfirmed"> & {
  /** For parameters that the vehicle has, but lists only once they are in use. */
  readonly allowMissing?: boolean
  /** Tests beside those of every write. */
  readonly guard?: Guard
}

export type Operation = {
  readonly runtime: ArduPilotRuntime
  /** Still the same link, and the vehicle has not restarted. */
  readonly isCurrent: IsCurrent
  /** One after the other, each read back. Throws at the first that fails. */
  readonly write: (items: readonly WriteItem[], options?: WriteOptions) => Promise<void>
}

const VEHICLE_FIT: Guard = [
  [isDisarmed, "飞控已解锁，请先锁定。"],
  [isCopterOrPlane, "当前机型不支持本校准页面。"],
  [isTableComplete, "请等待参数同步完成。"],
]
const READY: Guard = [[isVehicleThere, "请先连接飞控。"], ...VEHICLE_FIT]

export const isReady = (vehicle: RuntimeSnapshot | undefined): boolean => guardText(READY, vehicle) === ""

export const readinessReason = (vehicle: RuntimeSnapshot | undefined): string =>
  vehicle?.vehicle ? guardText(VEHICLE_FIT, vehicle) : "等待飞控身份信息。"

/** Simulated boards of all kinds have the same number. */
const boardKey = ({ hardware, vehicle }: RuntimeSnapshot): string =>
  `${hardware.board?.uid} ${vehicle?.vehicle}`

export class CalibrationHost {
  readonly #owner: HostOwner
  readonly #accelVerdict = oncePerTable(vehicle => (vehicle ? accelCalibrationVerdict(vehicle) : "unknown"))
  /** Boards whose accelerometers were calibrated from here. */
  readonly #calibratedBoards = new Set<string>()
  /** The vehicle with its last whole table. It is shown while the table is read again; nothing is written then. */
  #whole: RuntimeSnapshot | undefined

  constructor(owner: HostOwner) {
    this.#owner = owner
  }

  get runtime(): ArduPilotRuntime | undefined {
    return this.#owner.runtime()
  }

  get state(): CalibrationState {
    return this.#owner.state()
  }

  get nowMs(): number {
    return this.#owner.scheduler.nowMs()
  }

  get isCalibrating(): boolean {
    return this.#owner.isCalibrating()
  }

  /** Nothing until this vehicle's table has been read. */
  get accelVerdict(): AccelCalibrationVerdict | undefined {
    return this.#whole && this.#judgeAccel(this.#whole)
  }

  /** Simulated vehicles have no parameters that would tell. There it counts that a calibration has succeeded. */
  #judgeAccel(vehicle: RuntimeSnapshot): AccelCalibrationVerdict {
    const verdict = this.#accelVerdict(vehicle)
    return verdict === "unknown" && this.#calibratedBoards.has(boardKey(vehicle)) ? "calibrated" : verdict
  }

  update(changes: Partial<CalibrationState> = {}): void {
    this.#owner.update(changes)
  }

  succeed(completedTool: CalibrationTool, changes: Partial<CalibrationState>): void {
    const vehicle = this.runtime?.getSnapshot()
    if (vehicle && completedTool === "accelerometer") this.#calibratedBoards.add(boardKey(vehicle))
    this.update({ ...changes, completedTool, succeededIn: vehicle?.start })
  }

  joinTurn(): IsCurrent {
    return this.#owner.joinTurn()
  }

  observe(vehicle: RuntimeSnapshot): void {
    if (isTableComplete(vehicle)) this.#whole = vehicle
  }

  forgetTable(): void {
    this.#whole = undefined
  }

  // ---- Parameters, also those that the vehicle answers by name only

  entry(id: string): ParameterEntry | undefined {
    return this.runtime?.getParameter(id) ?? parametersById(this.#whole).get(id)
  }

  parameter(id: string): number | undefined {
    return this.entry(id)?.value
  }

  /** The answers come like any other values, or not at all. */
  async requestValues(ids: readonly string[]): Promise<void> {
    const { runtime } = this
    if (ids.length > 0 && isVehicleThere(runtime?.getSnapshot())) await runtime?.requestParameterValues(ids)
  }

  validate({ id, value }: WriteItem, allowMissing = false): void {
    const entry = this.entry(id)
    if (!entry && !allowMissing) throw new Error(`参数未上报：${id}`)
    const known = withoutUndefined({ definition: entry?.definition, paramType: entry?.paramType })
    const allowOutOfRange = this.runtime?.parameterRangeConfirmationAvailable ?? false
    refuse(validateParameterValue({ id, value, ...known, allowOutOfRange }))
  }

  // ---- Guards

  requireReady(): RuntimeSnapshot {
    const vehicle = this.runtime?.getSnapshot()
    const refusal = guardText(READY, vehicle)
    if (refusal || !vehicle) throw new Error(refusal)
    return vehicle
  }

  requireAccel(): RuntimeSnapshot {
    const vehicle = this.requireReady()
    const verdict = this.#judgeAccel(vehicle)
    if (verdict === "unknown") throw new Error("无法确认加速度计校准状态，请先同步参数。")
    if (verdict === "not-calibrated") throw new Error("请先完成加速度计校准。")
    return vehicle
  }

  requireIdle(): void {
    if (this.state.busy || this.isCalibrating) throw new Error("请先结束当前校准。")
  }

  // ---- Operations

  /** What fails is thrown, and kept in `error` too. There it outlives the link only when it broke off with it. */
  async operation(step: (operation: Operation) => Promise<void>): Promise<void> {
    const { runtime } = this
    if (this.state.busy) throw new Error("操作正在执行，请勿重复点击。")
    if (!runtime) throw new Error("请先连接飞控。")
    const hasSameTurn = this.joinTurn()
    // A write may hear of a lost link before the turn has ended with it.
    const isCurrent = () => hasSameTurn() && isLinkOpen(runtime.getSnapshot())
    this.update({ busy: true, error: "" })
    try {
      await step({ runtime, isCurrent, write: (...all) => this.#write(runtime, isCurrent, ...all) })
      if (!isCurrent()) throw new Error("连接已变化，操作结果未应用到新会话。")
    } catch (failure) {
      const error = errorText(failure, "操作失败。")
      if (isCurrent()) this.update({ error })
      else this.#owner.bidFarewell(error)
      throw failure
    } finally {
      this.update({ busy: false })
    }
  }

  async #write(
    runtime: ArduPilotRuntime,
    isCurrent: IsCurrent,
    items: readonly WriteItem[],
    { allowMissing = false, guard = [], ...more }: WriteOptions = {},
  ): Promise<void> {
    const outcome = await writeParameters(runtime, isCurrent, {
      ...more,
      items,
      guard: [...READY, ...guard],
      check: item => {
        const isKnown = allowMissing || this.entry(item.id) !== undefined
        if (!isKnown || !Number.isFinite(item.value)) throw new Error(`参数不可用或数值无效：${item.id}`)
        this.validate(item, allowMissing)
      },
      mismatchText: id => `参数写入未确认：${id}`,
    })
    if (outcome.end === "overtaken") throw new Error("连接已变化，剩余写入已停止。")
    if (outcome.end === "failed") throw new Error(outcome.reason)
  }
}

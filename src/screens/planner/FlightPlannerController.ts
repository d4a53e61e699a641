// Keeps the mission and the fence as drafts, moves them to and from the vehicle, commands it and steers it.
// One transfer or command runs at a time. A write counts only once it was read back, and a mode only once a
// heartbeat has shown it. The drafts outlive every link.

import { errorText } from "../../basics/errorText"
import { ListenerSet } from "../../basics/ListenerSet"
import type { MavlinkEnvelope } from "../../contracts/messages"
import type { Held, PageController } from "../../contracts/pages"
import type { Scheduler } from "../../contracts/Scheduler"
import type { RuntimeSnapshot, VehicleIdentity } from "../../contracts/vehicle"
import { isOtherVehicle, refuse } from "../../editing/guards"
import { modeAbbreviation } from "../../metadata/flightModeLabels"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import { FLIGHT_PLANNER_COMMANDS } from "../../runtime/guards"
import { ModeStep, stepFor } from "./flight/CommandStep"
import {
  COMMAND_PARAMETERS,
  type Command,
  FLIGHT_COMMAND,
  type FlightMode,
  modeCommand,
  offeredModes,
  requiredMode,
} from "./flight/commands"
import { type FlightFacts, factsIn, isForThisStation, NO_FACTS, PLANNER_HEARS } from "./flight/flightFacts"
import type { Operation, OperationProgress, VehicleLine } from "./flight/Operation"
import { isStickMapNew, readStickChannels, type StickChannels } from "./flight/stickChannels"
import { areValidSticks, releaseMessage, sticksMessage } from "./flight/sticks"
import {
  ClearTransfer,
  itemText,
  ReadTransfer,
  type Transfer,
  type TransferSetup,
  WriteTransfer,
} from "./flight/transfers"
import { noteOnDistance } from "./plan/measures"
import { copyItem, FENCE, MISSION, type Plan, type PlanKind, validateMissionItems } from "./plan/missionItems"
import { findDifference, matchesReadBack } from "./plan/readBack"
import { VehiclePlans } from "./plan/VehiclePlans"

export type PlannerRuntime = Pick<
  ArduPilotRuntime,
  "getSnapshot" | "subscribe" | "onMessage" | "sendFlightPlanner" | "requestMessageOnce"
>

type Work = {
  readonly busy: boolean
  readonly status: string
  /** Of which plan `status` and `error` speak, if they speak of one. */
  readonly about?: PlanKind | undefined
  /** Of the last failure; empty when there was none. */
  readonly error: string
  /** From 0 to 100. */
  readonly progress: number
}

export type FlightPlannerSnapshot = Work &
  Pick<FlightFacts, "mode" | "armed" | "home" | "position" | "current" | "reached"> & {
    readonly connected: boolean
    /** Not connected, or not heard for some seconds. */
    readonly stale: boolean
    /** The vehicle restarted or was exchanged while it was armed, and the user has not said yet to know that. */
    readonly replaced: boolean
    readonly vehicle: VehicleIdentity["vehicle"] | null
    /** Neither copter nor plane: it is watched, but gets no command and no plan. */
    readonly otherVehicle: boolean
    readonly modes: readonly FlightMode[]
    readonly modeShort: string
    /** Frozen. A plan is the same list for as long as it has not changed. */
    readonly plans: Readonly<Record<PlanKind, Plan>>
    /** A write of this kind broke off, which leaves old and new items mixed on this vehicle. */
    readonly halfWritten: Readonly<Record<PlanKind, boolean>>
    /** Manual control is on. */
    readonly control: boolean
    readonly desktop: boolean
  }

const TICK_MS = 100
const STALE_AFTER_MS = 4000
const POSITION_LASTS_MS = 5000
/** Manual control lets go when its inputs stop coming, for whatever reason. */
const CONTROL_LASTS_MS = 350
/** Ten times a second. Where a radio loses the only release, the vehicle holds the last sticks for seconds. */
const RELEASES = 10

const HOME_POSITION = 242

const REPLACED = "飞控已重启或被替换。请先在飞行概览上方核对并确认。"
const NOT_READY = "请连接多旋翼或固定翼并等待实时心跳。"
const AWAITING_ANSWER = "等待飞控确认"
const ACCEPTED = "飞控已接受命令 · 以实时状态为准"

type TransferName = "read" | "write" | "clear"
const DRAFT = "本地草稿"
const TRANSFER_STATUS = { read: "正在读取", write: "正在写入", clear: "正在清空" } as const

export class FlightPlannerController implements PageController<FlightPlannerSnapshot, PlannerRuntime> {
  readonly #clock: Scheduler
  readonly #desktop: boolean
  readonly #listeners = new ListenerSet<void>()
  readonly #lossListeners = new ListenerSet<void>()
  #stopFollowing: (() => void)[] = []
  #runtimeSnapshot: RuntimeSnapshot | undefined
  #identity = ""
  #isReplaced = false
  #wasStale = true
  /** Another one for each vehicle, and none while no vehicle is identified. */
  #line: VehicleLine | undefined
  #facts = NO_FACTS
  #plans: FlightPlannerSnapshot["plans"] = { [MISSION]: Object.freeze([]), [FENCE]: Object.freeze([]) }
  readonly #onVehicle = new VehiclePlans()
  /** Drafts that a vehicle or a file has, too. */
  readonly #kept = new WeakSet<Plan>()
  #work: Work = { busy: false, status: DRAFT, error: "", progress: 0 }
  #operation: Pick<Operation<unknown>, "isRunning" | "receive" | "supervise" | "cancel"> | undefined
  /** The vehicle with which the last work was done. */
  #workLine: VehicleLine | undefined
  /** Comes when the present work has ended, well or not. */
  #workEnded: Promise<unknown> = Promise.resolve()
  /** Nothing while manual control is off. */
  #control: { readonly inputAtMs: number; readonly channels: StickChannels } | undefined
  #isSendingSticks = false
  #releasesLeft = 0

  constructor(clock: Scheduler, desktop = false) {
    this.#clock = clock
    this.#desktop = desktop
  }

  // ---- Following the vehicle

  /** While a vehicle is attached, listeners are called ten times a second. */
  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener)

  /** Tells an open question that its vehicle is gone or has fallen silent. */
  readonly onVehicleLost = (listener: () => void): (() => void) => this.#lossListeners.add(listener)

  readonly getSnapshot = (): FlightPlannerSnapshot => {
    const nowMs = this.#clock.nowMs()
    const { heardAtMs, positionAtMs, position, ...facts } = this.#facts
    const vehicle = this.#runtimeSnapshot?.vehicle
    const connected = this.#line !== undefined
    const stale = !connected || facts.mode === null || nowMs - heardAtMs > STALE_AFTER_MS
    return {
      ...this.#work,
      ...facts,
      connected,
      stale,
      replaced: connected && this.#isReplaced,
      vehicle: vehicle?.vehicle ?? null,
      otherVehicle: isOtherVehicle(this.#runtimeSnapshot),
      modes: offeredModes(this.#runtimeSnapshot),
      modeShort: stale ? "—" : this.#nameMode(facts.mode),
      position: nowMs - positionAtMs < POSITION_LASTS_MS ? position : null,
      plans: this.#plans,
      halfWritten: {
        [MISSION]: this.#onVehicle.isMixed(MISSION),
        [FENCE]: this.#onVehicle.isMixed(FENCE),
      },
      control: this.#control !== undefined,
      desktop: this.#desktop,
    }
  }

  emit(): void {
    this.#listeners.tell()
  }

  attach(runtime: PlannerRuntime): void {
    this.detach()
    this.#stopFollowing = [
      runtime.subscribe(snapshot => this.#acceptSnapshot(runtime, snapshot)),
      runtime.onMessage(envelope => this.#receive(runtime, envelope)),
      this.#clock.repeat(() => this.#tick(), TICK_MS).cancel,
    ]
    this.emit()
  }

  detach(): void {
    for (const stop of this.#stopFollowing.splice(0)) stop()
    this.#leaveVehicle("连接已断开；草稿保留。")
    this.#runtimeSnapshot = undefined
    this.#isReplaced = false
    this.emit()
  }

  #leaveVehicle(reason: string): void {
    this.stopControl()
    this.cancel(reason)
    const { busy, status, error } = this.#work
    const isAnswer = status === ACCEPTED || (error !== "" && this.#workLine === this.#line)
    // What breaks off just now is told a moment later, and stays.
    if (isAnswer && !busy) this.#show({ status: DRAFT, error: "" })
    for (const kind of [MISSION, FENCE] as const) this.#doubt(kind, DRAFT)
    this.#onVehicle.meet(undefined)
    this.#facts = NO_FACTS
    this.#identity = ""
    this.#line = undefined
    this.#lossListeners.tell()
  }

  /** The user knows that another vehicle, or a restarted one, gets the commands from now on. */
  acceptReplacement(): void {
    this.#isReplaced = false
    this.emit()
  }

  /** A restart counts as another vehicle. */
  #acceptSnapshot(runtime: PlannerRuntime, snapshot: RuntimeSnapshot): void {
    const vehicle = snapshot.connection.kind === "connected" ? snapshot.vehicle : undefined
    const { hardware, vehicleRevision } = snapshot
    const identity = vehicle ? [vehicle.systemId, vehicle.componentId, vehicleRevision].join() : ""
    const before = this.#runtimeSnapshot
    this.#runtimeSnapshot = snapshot
    if (!vehicle) this.#isReplaced = false
    else if (before?.vehicle && before.vehicleRevision !== vehicleRevision && snapshot.changedWhileArmed)
      this.#isReplaced = true
    if (identity !== this.#identity) this.#meet(runtime, vehicle, identity)
    this.#onVehicle.recognize(hardware.board?.uid)
  }

  #meet(runtime: PlannerRuntime, vehicle: VehicleIdentity | undefined, identity: string): void {
    this.#leaveVehicle("连接改变；本地草稿保留，请核对后重新传输。")
    if (!vehicle) return
    this.#identity = identity
    this.#onVehicle.meet(vehicle)
    this.#line = { vehicle, clock: this.#clock, send: (...all) => runtime.sendFlightPlanner(...all) }
    // A vehicle that refuses this can still be flown.
    runtime.requestMessageOnce(HOME_POSITION).catch(() => {})
  }

  #receive(runtime: PlannerRuntime, { header, message }: MavlinkEnvelope): void {
    if (!PLANNER_HEARS.has(message.type)) return
    this.#acceptSnapshot(runtime, runtime.getSnapshot())
    const vehicle = this.#line?.vehicle
    if (header.systemId !== vehicle?.systemId || header.componentId !== vehicle.componentId) return
    const heardAtMs = this.#clock.nowMs()
    this.#facts = { ...this.#facts, heardAtMs, ...factsIn(message, heardAtMs) }
    if (message.type === "MISSION_CURRENT" && this.#onVehicle.isContradictedBy(message.total))
      this.#doubt(MISSION, "飞控上的任务已改变；请重新读取核对。")
    if (isForThisStation(message) && this.#operation?.isRunning) this.#operation.receive(message)
  }

  #tick(): void {
    if (this.#operation?.isRunning) this.#operation.supervise()
    const { stale } = this.getSnapshot()
    if (this.#control) {
      const isAbandoned = this.#clock.nowMs() - this.#control.inputAtMs > CONTROL_LASTS_MS
      if (isAbandoned || stale) this.stopControl()
    } else this.#release()
    if (stale && !this.#wasStale) {
      // Whoever presses "返航" now would take it for his answer.
      if (this.#work.status === ACCEPTED) this.#show({ status: DRAFT })
      this.#lossListeners.tell()
    }
    this.#wasStale = stale
    this.emit()
  }

  /** Throws unless a copter or a plane is there and alive. */
  guard(requireDisarmed = false): VehicleLine {
    const { stale, otherVehicle, armed, replaced } = this.getSnapshot()
    if (!this.#line || stale || otherVehicle) throw new Error(NOT_READY)
    if (replaced) throw new Error(REPLACED)
    if (requireDisarmed && armed !== false) throw new Error("请先上锁再更改飞控任务或围栏。")
    return this.#line
  }

  // ---- One operation at a time

  cancel(message = "已取消；飞控状态未确认，请重新读取。"): void {
    this.#operation?.cancel(message)
  }

  /** For a pilot in trouble, who must not wait: ends whatever runs, and resolves when a command can go out. */
  async makeWay(): Promise<void> {
    this.cancel("上一操作已取消，结果未确认；请重新读取核对。")
    await this.#workEnded
  }

  #show(change: Partial<Work>): void {
    this.#work = { ...this.#work, ...change }
    this.emit()
  }

  /** The next tick shows it: a transfer reports with every item. */
  readonly #report = (progress: OperationProgress): void => {
    this.#work = { ...this.#work, ...progress }
  }

  /** Holds the controller busy while the steps run. They end with the status that tells their success. */
  #occupy<Result>(
    first: Pick<Work, "status" | "about">,
    onFailure: string,
    steps: () => Promise<Result>,
  ): Promise<Result> {
    this.stopControl()
    this.#workLine = this.#line
    this.#show({ about: undefined, ...first, busy: true, error: "", progress: 0 })
    const work = this.#finish(steps, onFailure)
    this.#workEnded = work.catch(() => {})
    return work
  }

  async #finish<Result>(steps: () => Promise<Result>, onFailure: string): Promise<Result> {
    try {
      return await steps()
    } catch (thrown) {
      const status = thrown instanceof MismatchError ? "校验失败" : onFailure
      this.#work = { ...this.#work, status, error: errorText(thrown, onFailure) }
      throw thrown
    } finally {
      this.#operation = undefined
      this.#show({ busy: false })
    }
  }

  #run<Result>(operation: Operation<Result>, status: string): Promise<Result> {
    this.#operation = operation
    this.#show({ status, progress: 0 })
    operation.start()
    return operation.result
  }

  // ---- Plans

  setPlan(items: Plan, kind: PlanKind = MISSION): void {
    if (this.#work.busy) throw new Error("传输中不能编辑。")
    this.#store(items, kind)
    this.#show({ status: "本地草稿 · 尚未写入", about: kind, error: "" })
  }

  /** The user has this draft in a file. */
  keepPlan(plan: Plan): void {
    this.#kept.add(plan)
  }

  held(): Held {
    const isLost = (kind: PlanKind) => hasItems(this.#plans[kind], kind) && !this.#kept.has(this.#plans[kind])
    if (!isLost(MISSION) && !isLost(FENCE)) return {}
    return {
      closing: "飞行规划尚未写入飞控，也未导出。现在关闭，规划会丢失。",
      restart: "请先写入或导出飞行规划，再安装软件更新。",
    }
  }

  #prove(kind: PlanKind, plan: Plan): void {
    this.#onVehicle.prove(kind, plan)
    this.#kept.add(plan)
  }

  /** What the vehicle holds is no longer known, and nothing may go on saying so. */
  #doubt(kind: PlanKind, status: string): void {
    const { busy, about } = this.#work
    const isTold = !busy && about === kind && this.#onVehicle.holds(kind, this.#plans[kind])
    this.#onVehicle.forget(kind)
    if (isTold) this.#show({ status })
  }

  async download(kind: PlanKind = MISSION): Promise<Plan> {
    this.#store(await this.transfer("read", kind), kind)
    this.#prove(kind, this.#plans[kind])
    this.#show({ status: "已从飞控读取" })
    return this.#plans[kind]
  }

  async upload(kind: PlanKind = MISSION): Promise<void> {
    this.guard(true)
    if (kind !== MISSION && kind !== FENCE) throw new Error("规划类型无效。")
    const draft = this.#plans[kind]
    if (draft.length === 0) throw new Error("草稿为空；请添加航点或使用清空飞控。")
    await this.#transferring("write", kind, draft, async setup => {
      const read = await this.#readBack(setup)
      if (!matchesReadBack(draft, read, kind))
        throw new MismatchError(
          `回读与草稿不一致，请重新读取核对。${itemText(findDifference(draft, read, kind))}`,
        )
      this.#prove(kind, draft)
      this.#report({ status: "写入并回读校验通过", progress: 100 })
    })
  }

  async clear(kind: PlanKind = MISSION): Promise<void> {
    await this.#transferring("clear", kind, [], async setup => {
      const left = await this.#readBack(setup)
      if (hasItems(left, kind)) throw new Error("清空后仍有任务，请重新读取。")
      this.#store(left, kind)
      this.#prove(kind, this.#plans[kind])
      this.#report({ status: "飞控任务已清空并回读", progress: 100 })
    })
  }

  /** One transfer and no proof. Ends with the items that were read, or with none. */
  transfer(operation: TransferName, kind: PlanKind, items: Plan = []): Promise<Plan> {
    return this.#transferring(operation, kind, items, async () => {})
  }

  /** `prove` follows without a gap, so that nothing can come between a write and its read-back. */
  async #transferring(
    name: TransferName,
    kind: PlanKind,
    items: Plan,
    prove: (setup: TransferSetup) => Promise<void>,
  ): Promise<Plan> {
    const setup = { line: this.guard(name !== "read"), kind, report: this.#report }
    if (this.#work.busy) throw new Error("已有任务正在进行。")
    validateMissionItems(items, kind)
    const status = TRANSFER_STATUS[name]
    return this.#occupy({ status, about: kind }, "未确认完成", async () => {
      const brokeOff = name === "read" ? undefined : this.#onVehicle.beginChange(kind)
      const read = await this.#run(createTransfer(name, setup, items), status).catch(thrown => {
        if (name === "write") brokeOff?.()
        throw thrown
      })
      this.#report({ status: "传输完成", progress: 100 })
      await prove(setup)
      return read
    })
  }

  #readBack(setup: TransferSetup): Promise<Plan> {
    if (this.guard() !== setup.line) throw new Error(NOT_READY)
    return this.#run(new ReadTransfer(setup, true), TRANSFER_STATUS.read)
  }

  #store(items: Plan, kind: PlanKind): void {
    validateMissionItems(items, kind)
    // An item that hasn't changed stays the same object: by it the editor knows what was typed over it.
    const known = new Set(this.#plans[kind])
    const stored = items.map(item => (known.has(item) ? item : Object.freeze(copyItem(item))))
    this.#plans = { ...this.#plans, [kind]: Object.freeze(stored) }
  }

  // ---- Commands

  commandMode(id: number, params: readonly number[] = []): number | null {
    const { vehicle, mode } = this.getSnapshot()
    return requiredMode({ id, params }, vehicle === "ArduPlane", mode)
  }

  async command(id: number, params: readonly number[] = []): Promise<void> {
    const line = this.guard()
    if (this.#work.busy) throw new Error("请等待当前操作完成。")
    if (
      !FLIGHT_PLANNER_COMMANDS.has(id) ||
      params.length > COMMAND_PARAMETERS ||
      !params.every(Number.isFinite)
    )
      throw new Error("命令无效。")
    const mode = this.commandMode(id, params)
    await this.#occupy({ status: AWAITING_ANSWER }, "未确认成功", () =>
      this.#commandIn(mode, line, { id, params }),
    )
  }

  async #commandIn(mode: number | null, line: VehicleLine, command: Command): Promise<void> {
    const before = { ...this.#facts, isPlane: this.getSnapshot().vehicle === "ArduPlane" }
    const changesMode = mode !== null && mode !== before.mode
    if (changesMode) {
      const status = `正在切换至 ${this.#nameMode(mode)} · 等待心跳确认`
      await this.#run(new ModeStep(line, this.#report, modeCommand(mode), before), status)
    }
    if (line !== this.#line) throw new Error("连接已改变，后续动作已停止。")
    this.guard()
    if (mode !== null && mode !== this.#facts.mode) throw new Error("飞行模式已改变，后续动作已停止。")
    const Step = stepFor(command, before)
    await this.#run(new Step(line, this.#report, command, before), AWAITING_ANSWER).catch(thrown => {
      if (!changesMode) throw thrown
      // A return or a landing has ended for nothing, and the vehicle doesn't take it up again.
      const change = `飞控已离开 ${this.#nameMode(before.mode)}，停留在 ${this.#nameMode(mode)}；请按需切换飞行模式。`
      throw new Error(`${errorText(thrown, "")}${change}`)
    })
    this.#report({ status: ACCEPTED, progress: 100 })
  }

  #nameMode(mode: number | null): string {
    return modeAbbreviation(this.#runtimeSnapshot?.vehicle?.vehicle, mode ?? undefined)
  }

  async setMode(mode: number): Promise<void> {
    if (!this.getSnapshot().modes.some(({ id }) => id === mode)) throw new Error("当前机型不支持该模式。")
    const { id, params } = modeCommand(mode)
    await this.command(id, params)
  }

  /** The vehicle flies its own mission, whatever the user sees. */
  get showsOtherMission(): boolean {
    const mission = this.#plans[MISSION]
    return hasItems(mission, MISSION) && !this.#onVehicle.holds(MISSION, mission)
  }

  /** For the question before a plan is written or flown. */
  noteOnDistance(kind: PlanKind): string {
    return noteOnDistance(this.#plans[kind], kind, this.getSnapshot().position)
  }

  /** The vehicle knows an item only by its number, so the mission that the user sees must be its own. */
  refuseJump(index: number): string | undefined {
    const mission = this.#plans[MISSION]
    if (index < 1 || !mission[index]) return "请选择有效任务航点。"
    return this.#onVehicle.holds(MISSION, mission)
      ? undefined
      : "当前规划与飞控上的任务可能不同；请先从飞控读取，再选择航点。"
  }

  async setCurrent(index: number): Promise<void> {
    refuse(this.refuseJump(index))
    await this.command(FLIGHT_COMMAND.setCurrent, [index, 0])
  }

  // ---- Manual control

  startControl(): void {
    this.guard()
    if (!this.#desktop) throw new Error("手柄和键盘操控仅在桌面端提供。")
    if (this.#work.busy) throw new Error("请先结束任务操作。")
    const channels = readStickChannels(this.#runtimeSnapshot)
    if (!channels) throw new Error("遥控通道设置未知；请等待参数读取完成后再启用操控。")
    if (isStickMapNew(this.#runtimeSnapshot)) throw new Error("遥控通道映射已更改；请重启飞控后再启用操控。")
    this.#control = { inputAtMs: this.#clock.nowMs(), channels }
    this.emit()
  }

  /** An input that comes while the last one is still being sent is dropped: old sticks must not queue up. */
  async controlInput(roll: number, pitch: number, yaw: number, throttle: number): Promise<void> {
    const line = this.guard()
    const sticks = { roll, pitch, yaw, throttle }
    if (!this.#control) throw new Error("操控未启用。")
    if (!areValidSticks(sticks)) throw new Error("操控输入无效。")
    const { channels } = this.#control
    this.#control = { inputAtMs: this.#clock.nowMs(), channels }
    if (this.#isSendingSticks) return
    this.#isSendingSticks = true
    try {
      await line.send(sticksMessage(line, sticks, channels))
    } catch (thrown) {
      this.stopControl()
      this.#show({ error: errorText(thrown, "飞控未连接。") })
      throw thrown
    } finally {
      this.#isSendingSticks = false
    }
  }

  stopControl(): void {
    if (!this.#control) return
    this.#control = undefined
    this.#releasesLeft = RELEASES
    this.#release()
    this.emit()
  }

  #release(): void {
    if (!this.#line || this.#releasesLeft === 0) return
    this.#releasesLeft--
    // Where it can't be sent, the link is gone, and the vehicle's own time-out lets go.
    this.#line.send(releaseMessage(this.#line)).catch(() => {})
  }
}

class MismatchError extends Error {}

/** A mission may be nothing but its Home. */
const hasItems = (plan: Plan, kind: PlanKind): boolean => plan.length > (kind === MISSION ? 1 : 0)

function createTransfer(name: TransferName, setup: TransferSetup, items: Plan): Transfer {
  if (name === "read") return new ReadTransfer(setup, false)
  return name === "clear" ? new ClearTransfer(setup) : new WriteTransfer(setup, items)
}

// The DroneCAN workbench: starts and stops the forwarding, keeps the drafts, and lets nothing reach a node unless an
// expert looks at the screen, the vehicle is disarmed and the node was heard a moment ago.
//
// Whatever makes a review or a question stale ends the turn, a keystroke too: the turn's number is the `revision`.
import { errorText } from "../../basics/errorText"
import { datesBy } from "../../basics/steadyClock"
import type { Held } from "../../contracts/pages"
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import type { CanBusSnapshot, CanNode } from "../../contracts/services"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { heldChanges } from "../../editing/drafts"
import { isDisarmed, isLinkOpen, refuse } from "../../editing/guards"
import { type FollowedRuntime, type TurnEnd, VehicleController } from "../../editing/VehicleController"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import { idleCanBusSnapshot } from "../../runtime/can/CanBusService"
import { isUpdateRunning } from "../../runtime/can/NodeFirmwareUpdate"
import { cutOff, FIRMWARE_STATUS_LABELS, firmwareFileRefusal, isNodeStale, mayStillRead } from "./busRules"
import {
  type CanParameterDraft,
  type CanRangeConfirmation,
  type CanWriteReview,
  judgeDraft,
  rangeQuestion,
  reviewDrafts,
  type TypedDraft,
  withDraft,
} from "./canDrafts"

type CanRuntime = FollowedRuntime &
  Pick<
    ArduPilotRuntime,
    | "startCanBusForward"
    | "stopCanBusForward"
    | "applyAndSaveCanBusParameters"
    | "refreshCanBusNode"
    | "fetchAllCanBusParameters"
    | "restartCanBusNode"
    | "startCanBusNodeFirmwareUpdate"
    | "cancelCanBusNodeFirmwareUpdate"
  >

/** The signal takes the question back. */
export type ConfirmRange = (question: CanRangeConfirmation, signal: AbortSignal) => Promise<boolean>

type State = {
  /** A start, or a write with its SAVE, is under way. */
  readonly pending: boolean
  readonly savingNode: number | undefined
  readonly error: string
  readonly notice: string
  readonly drafts: readonly TypedDraft[]
}

export type CanWorkbenchSnapshot = Omit<State, "drafts"> & {
  /** After a lost link, as it was last. */
  readonly bus: CanBusSnapshot
  readonly revision: number
  readonly active: boolean
  readonly expert: boolean
  readonly connected: boolean
  readonly armed: boolean
  readonly now: number
  readonly drafts: readonly CanParameterDraft[]
}

const NOT_PENDING = { pending: false, savingNode: undefined } as const
const AT_REST: State = { ...NOT_PENDING, error: "", notice: "", drafts: [] }
const AWAITING_NODES = "已开启 MAVLink CAN 转发，等待节点数据。"
const STOPPED = "CAN 转发已停止，MAVLink 连接保持。"
export const CONNECTION_ENDED = "连接已结束。"
/** Something on a bus changes with every frame. The screen learns of it at this pace. */
const SHOWN_EVERY_MS = 500

export class CanWorkbenchController extends VehicleController<State, CanWorkbenchSnapshot, CanRuntime> {
  readonly #scheduler: Scheduler
  readonly #confirmRange: ConfirmRange
  #bus = idleCanBusSnapshot
  #active = false
  /** Runs while the bus is forwarded only for an update that the user has left. */
  #updateWatch: Cancellable | undefined

  constructor(scheduler: Scheduler, confirmRange: ConfirmRange) {
    super(AT_REST)
    this.#scheduler = scheduler
    this.#confirmRange = confirmRange
  }

  override attach(runtime: CanRuntime): void {
    if (runtime === this.runtime) return
    this.#bus = idleCanBusSnapshot
    super.attach(runtime)
  }

  override setExpertMode(on: boolean): void {
    if (on === this.expert) return
    super.setExpertMode(on)
    this.#followUser()
  }

  setActive(on: boolean): void {
    if (on === this.#active) return
    this.#active = on
    this.#followUser()
  }

  async start(bus: number): Promise<void> {
    const { runtime } = this.#guard()
    this.#idle()
    refuse(bus === 1 || bus === 2 ? "" : "请选择 CAN1 或 CAN2。")
    const isCurrent = this.joinTurn()
    this.update({ pending: true, error: "", notice: "等待飞控确认 CAN 转发…" })
    const failure = await failureOf(runtime.startCanBusForward(bus))
    if (!isCurrent()) return
    this.#sync()
    const { status, error = failure || "飞控未开启转发。" } = this.#bus
    const outcome = status === "active" ? { notice: AWAITING_NODES } : { error }
    this.update({ ...AT_REST, ...outcome })
  }

  /** Always possible, and at once. It also undoes a start that still waits for the vehicle. */
  async stop(): Promise<void> {
    const { runtime, vehicle } = this
    const wasForwarding = vehicle !== undefined && vehicle.canBus.status !== "idle"
    this.#endUpdateWatch()
    this.endTurn()
    this.update({ ...NOT_PENDING, ...(wasForwarding && { error: "", notice: STOPPED }) })
    await runtime?.stopCanBusForward().catch(() => {})
    this.#sync()
  }

  stage(nodeId: number, name: string, raw: string): void {
    this.#setDrafts(withDraft(this.state.drafts, this.#node(nodeId).node, name, raw))
  }

  discard(nodeId: number): void {
    this.#idle()
    this.#setDrafts(this.#draftsOfOthers(nodeId))
  }

  review(nodeId: number): CanWriteReview {
    return {
      nodeId,
      revision: this.session,
      writes: reviewDrafts(this.state.drafts, this.#node(nodeId).node),
    }
  }

  /** Completes when the writes are sent. The node's answers decide later. */
  async apply(review: CanWriteReview): Promise<void> {
    const { nodeId, writes } = review
    const { runtime, node } = this.#node(nodeId)
    const isFresh = () => JSON.stringify(this.review(nodeId)) === JSON.stringify(review)
    refuse(review.revision === this.session ? "" : "页面、连接或预修改已变化，请重新确认。")
    refuse(isFresh() ? "" : "节点参数已变化，请重新确认。")
    const isCurrent = this.joinTurn()
    for (const question of writes.flatMap(write => rangeQuestion(node, write) ?? [])) {
      const agreed = await this.#ask(question)
      if (!isCurrent()) break
      refuse(agreed ? "" : `${question.name}：已取消参数写入。`)
    }
    refuse(isFresh() ? "" : "节点、连接或预修改已变化，请重新确认。")
    const sent = failureOf(runtime.applyAndSaveCanBusParameters(nodeId, writes))
    // Only now: until the service has begun, it still shows how the save before this one ended.
    this.update({ pending: true, savingNode: nodeId, error: "", notice: "等待参数回读与节点 SAVE 确认…" })
    const error = await sent
    if (error && isCurrent()) this.update({ ...NOT_PENDING, error, notice: "" })
    this.#sync()
  }

  /** Only reads, so the vehicle may be armed. */
  async refresh(nodeId: number): Promise<void> {
    const { runtime } = this.#node(nodeId, false)
    this.update({ error: "", notice: "" })
    await Promise.all([runtime.refreshCanBusNode(nodeId), runtime.fetchAllCanBusParameters(nodeId)])
    this.#sync()
  }

  async restart(nodeId: number, revision: number): Promise<void> {
    const runtime = this.#confirmedFor(nodeId, revision)
    await runtime.restartCanBusNode(nodeId)
    if (revision !== this.session) return
    this.update({ error: "", notice: "重启请求已发送，请观察节点重新上线；尚未确认重启完成。" })
  }

  async firmware(nodeId: number, fileName: string, image: Uint8Array, revision: number): Promise<void> {
    const runtime = this.#confirmedFor(nodeId, revision)
    refuse(firmwareFileRefusal(fileName, image.length))
    this.update({ error: "", notice: "" })
    await runtime.startCanBusNodeFirmwareUpdate(nodeId, fileName, image)
    this.#sync()
  }

  cancelFirmware(): void {
    this.#guard().runtime.cancelCanBusNodeFirmwareUpdate()
    this.#sync()
  }

  exportSnapshot(): string {
    const { connected } = this.getSnapshot()
    const file = { protocol: "DroneCAN / UAVCAN v0", capturedAt: this.#scheduler.nowUnixMs(), connected }
    const dateOf = datesBy(this.#scheduler)
    const withDates = (key: string, value: unknown) =>
      key.endsWith("AtMs") && typeof value === "number" ? dateOf(value) : value
    return JSON.stringify({ ...file, bus: this.#bus }, withDates, 2)
  }

  held(): Held {
    return mayStillRead(this.#bus.firmwareUpdate, this.#scheduler.nowMs())
      ? { closing: "正在升级 CAN 节点固件。现在关闭，节点会停留在引导程序中。" }
      : heldChanges("DroneCAN / UAVCAN", this.state.drafts.length > 0)
  }

  protected describe(vehicle: RuntimeSnapshot | undefined): CanWorkbenchSnapshot {
    return {
      ...this.state,
      bus: this.#bus,
      revision: this.session,
      active: this.#active,
      expert: this.expert,
      connected: vehicle !== undefined && isLinkOpen(vehicle),
      armed: vehicle?.vehicle?.armed ?? false,
      now: this.#scheduler.nowMs(),
      drafts: this.state.drafts.map(draft => judgeDraft(draft, this.#bus)),
    }
  }

  protected override watched(vehicle: RuntimeSnapshot): readonly unknown[] {
    const { status, error, firmwareUpdate } = this.#bus
    const beat = status === "active" && Math.floor(this.#scheduler.nowMs() / SHOWN_EVERY_MS)
    return [isLinkOpen(vehicle), status, error, firmwareUpdate?.status, beat]
  }

  protected override observe(vehicle: RuntimeSnapshot): void {
    if (isLinkOpen(vehicle)) this.#bus = vehicle.canBus
    const { notice, savingNode } = this.state
    if (notice === AWAITING_NODES && this.#bus.nodes.length > 0) this.update({ notice: "" })
    if (savingNode === undefined) return
    const save = this.#bus.parameterSaves.find(({ nodeId }) => nodeId === savingNode)
    if (save?.status === "saved")
      this.update({
        ...NOT_PENDING,
        drafts: this.#draftsOfOthers(savingNode),
        notice: "节点已确认保存参数。",
      })
    else if (save?.status === "error" || this.#bus.error)
      this.update({ ...NOT_PENDING, error: save?.error ?? this.#bus.error ?? "保存失败", notice: "" })
  }

  protected override onTurnEnded(why: TurnEnd): State {
    const { status, firmwareUpdate } = this.#bus
    this.#endUpdateWatch()
    this.#bus = cutOff(this.#bus)
    if (why === "detached") return { ...AT_REST, notice: CONNECTION_ENDED }
    if (why === "link-lost") return { ...AT_REST, notice: "连接已断开，显示最后收到的数据。" }
    // A vehicle that has restarted forwards nothing, and its idle bus is about to replace the one we hold.
    const error = isUpdateRunning(firmwareUpdate) ? this.#bus.firmwareUpdate?.error : ""
    return { ...AT_REST, error: error ?? "", notice: status === "idle" ? "" : STOPPED }
  }

  protected override lastWords(runtime: CanRuntime): Promise<void> {
    return runtime.stopCanBusForward()
  }

  /** The bus is forwarded for somebody who looks at it, or for a node that would be left without firmware. */
  #followUser(): void {
    this.#endUpdateWatch()
    this.endTurn()
    this.#sync()
    if (this.#active && this.expert) return
    if (!mayStillRead(this.#bus.firmwareUpdate, this.#scheduler.nowMs())) void this.stop()
    else this.#updateWatch = this.#scheduler.repeat(() => this.#stopAfterUpdate(), SHOWN_EVERY_MS)
  }

  /** The update goes with the bus, so its outcome is kept for the user's return. */
  #stopAfterUpdate(): void {
    const update = this.#bus.firmwareUpdate
    if (mayStillRead(update, this.#scheduler.nowMs())) return
    void this.stop()
    if (!update) return
    const outcome = `节点 ${update.nodeId} · ${FIRMWARE_STATUS_LABELS[update.status]}。`
    this.update(update.error ? { error: outcome + update.error } : { notice: outcome + STOPPED })
  }

  #endUpdateWatch(): void {
    this.#updateWatch?.cancel()
    this.#updateWatch = undefined
  }

  /** Takes the bus as it is now, without waiting for the runtime's next notification. */
  #sync(): void {
    const { vehicle } = this
    if (vehicle) this.observe(vehicle)
    this.emit()
  }

  async #ask(question: CanRangeConfirmation): Promise<boolean> {
    const stale = new AbortController()
    const stopWatching = this.onVehicleLost(() => stale.abort())
    return this.#confirmRange(question, stale.signal).finally(stopWatching)
  }

  #setDrafts(drafts: readonly TypedDraft[]): void {
    this.endTurn()
    this.update({ drafts })
  }

  #draftsOfOthers(nodeId: number): readonly TypedDraft[] {
    return this.state.drafts.filter(draft => draft.nodeId !== nodeId)
  }

  #guard(mustBeDisarmed = false) {
    return this.pass([
      [
        vehicle => isLinkOpen(vehicle) && this.#active && this.expert,
        "请在专家模式下连接飞控并打开 DroneCAN 页面。",
      ],
      [vehicle => !mustBeDisarmed || isDisarmed(vehicle), "飞控已解锁，不能修改节点。"],
    ])
  }

  #idle(): void {
    const isBusy = this.state.pending || isUpdateRunning(this.vehicle?.canBus.firmwareUpdate)
    refuse(isBusy ? "请等待当前节点操作完成，或停止 CAN 会话。" : "")
  }

  /** All that must hold before something is done with a node. */
  #node(nodeId: number, mustBeDisarmed = true): { readonly runtime: CanRuntime; readonly node: CanNode } {
    this.#idle()
    const { runtime, vehicle } = this.#guard(mustBeDisarmed)
    refuse(vehicle.canBus.status === "active" ? "" : "请先连接 CAN 总线。")
    const node = vehicle.canBus.nodes.find(candidate => candidate.nodeId === nodeId)
    if (!node || isNodeStale(node, this.#scheduler.nowMs())) throw new Error("节点离线或数据已过期。")
    return { runtime, node }
  }

  #confirmedFor(nodeId: number, revision: number): CanRuntime {
    const { runtime } = this.#node(nodeId)
    refuse(revision === this.session ? "" : "会话已变化，请重新确认。")
    return runtime
  }
}

/** Empty when the work succeeds. */
const failureOf = (work: Promise<void>): Promise<string> =>
  work.then(
    () => "",
    failure => errorText(failure, "操作失败。"),
  )

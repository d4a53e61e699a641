// Takes part in DroneCAN without a CAN adapter: the autopilot forwards one of its buses over MAVLink, and we are
// one more node on it. Here the forwarding begins, is kept alive and ends; what happens on the bus meanwhile stands
// in ForwardedBus. Operations don't throw: a failure lands in the snapshot's `error`.
import { errorText } from "../../basics/errorText"
import { sameItems, withoutUndefined } from "../../basics/records"
import { Turns } from "../../basics/Turns"
import type { MessageOf } from "../../contracts/messages"
import type { Cancellable } from "../../contracts/Scheduler"
import type {
  CanBusServiceHost,
  CanBusSnapshot,
  CanValue,
  CanBusService as Service,
} from "../../contracts/services"
import { ESC_STATUS_TYPE_ID } from "../../protocol/droneCan/payloads"
import { CanChannel, READ_TYPE_IDS } from "./CanChannel"
import { ForwardedBus } from "./ForwardedBus"
import { otherBoardRefusal } from "./firmwareBoard"
import { isUpdateRunning } from "./NodeFirmwareUpdate"
import { NodeTable } from "./NodeTable"
import type { CanWrite } from "./ParameterWrites"
import { endCanForward, sendCanFilter, sendCanForward } from "./sendCanForward"

const CAN_POLL_INTERVAL_MS = 250
/** The vehicle ends a forwarding by itself when it is not asked for again. */
const CAN_FORWARD_REARM_MS = 2000

export const idleCanBusSnapshot: CanBusSnapshot = {
  status: "idle",
  framesReceived: 0,
  nodes: [],
  escTelemetry: [],
  parameterSaves: [],
}

const noSuchNode = (nodeId: number) => `No DroneCAN node ${nodeId}`

export class CanBusService implements Service {
  readonly #host: CanBusServiceHost
  readonly #lifecycle = new Turns()
  #status: CanBusSnapshot["status"] = "idle"
  #error: string | undefined
  #lastFrameAtMs: number | undefined
  /** These two are there exactly while the status is "active". */
  #forwarded: ForwardedBus | undefined
  #pollTimer: Cancellable | undefined
  #lastForwardArmAtMs = 0
  #transferIdCounter = 0
  #published: { readonly madeFrom: readonly unknown[]; readonly snapshot: CanBusSnapshot } | undefined

  constructor(host: CanBusServiceHost) {
    this.#host = host
  }

  /** The same object while nothing has changed, and otherwise the same nodes and lists where they haven't. */
  getSnapshot(): CanBusSnapshot {
    const forwarded = this.#forwarded
    const fields = {
      status: this.#status,
      bus: forwarded?.context.channel.bus,
      error: this.#error,
      framesReceived: forwarded?.framesReceived ?? 0,
      lastFrameAtMs: this.#lastFrameAtMs,
      nodes: forwarded?.context.nodes.list ?? idleCanBusSnapshot.nodes,
      escTelemetry: forwarded?.escTelemetry.list ?? idleCanBusSnapshot.escTelemetry,
      parameterSaves: forwarded?.writes.parameterSaves ?? idleCanBusSnapshot.parameterSaves,
      firmwareUpdate: forwarded?.firmwareUpdate?.snapshot,
    }
    const madeFrom = Object.values(fields)
    if (!this.#published || !sameItems(this.#published.madeFrom, madeFrom))
      this.#published = { madeFrom, snapshot: withoutUndefined(fields) }
    return this.#published.snapshot
  }

  isStarved(): boolean {
    return this.#forwarded?.pace.isStarved ?? false
  }

  async start(bus: number): Promise<void> {
    if (bus !== 1 && bus !== 2) throw new Error("CAN bus must be 1 or 2")
    if (this.#forwarded?.context.channel.bus === bus) return
    if (this.#forwarded) void this.stop()
    const isCurrent = this.#lifecycle.begin()
    this.#error = undefined
    this.#enter("requesting")
    void sendCanFilter(this.#host, bus, READ_TYPE_IDS)
    try {
      await this.#host.confirmForward(bus)
      if (isCurrent()) this.#open(bus)
    } catch (failure) {
      if (!isCurrent()) return
      // It may forward all the same, and keeps the filter.
      void endCanForward(this.#host, isCurrent)
      this.#error = errorText(failure, "CAN 转发未被飞控确认接受。")
      this.#enter("idle")
    }
  }

  async stop(): Promise<void> {
    if (this.#status === "idle") return
    const isCurrent = this.#lifecycle.begin()
    this.#close()
    if (this.#status !== "stopping") this.#host.appendStatusEntry("info", "CAN: forwarding stopped.")
    this.#enter("stopping")
    await endCanForward(this.#host, isCurrent)
    if (isCurrent()) this.#enter("idle")
  }

  reset(): void {
    this.#lifecycle.begin()
    this.#close()
    this.#status = "idle"
    this.#error = undefined
    this.#lastFrameAtMs = undefined
  }

  destroy(): void {
    this.reset()
  }

  processCanFrame(frame: MessageOf<"CAN_FRAME">): void {
    if (!this.#forwarded) return
    this.#lastFrameAtMs = this.#host.scheduler.nowMs()
    this.#forwarded.receive(frame, this.#lastFrameAtMs)
  }

  async refreshNode(nodeId: number): Promise<void> {
    if (this.#forwarded?.context.nodes.get(nodeId)) await this.#forwarded.requestGetNodeInfo(nodeId)
  }

  async fetchAllParameters(nodeId: number): Promise<void> {
    const gone = `DroneCAN node ${nodeId} is no longer visible on the bus — re-fetch skipped. Wait for its NodeStatus to reappear or reconnect the bus.`
    this.#busWith(nodeId, gone)?.walk.goOn(nodeId)
  }

  async writeParameter(nodeId: number, name: string, value: CanValue): Promise<void> {
    await this.#busWith(nodeId)?.writes.write(nodeId, [{ name, value }])
  }

  async saveParameters(nodeId: number): Promise<void> {
    const forwarded = this.#busWith(nodeId)
    if (forwarded) await forwarded.writes.save(nodeId)
    else this.#forwarded?.writes.failSave(nodeId, noSuchNode(nodeId))
  }

  async applyAndSave(nodeId: number, writes: readonly CanWrite[]): Promise<void> {
    await this.#busWith(nodeId)?.writes.applyAndSave(nodeId, writes)
  }

  async restartNode(nodeId: number): Promise<void> {
    await this.#busWith(nodeId)?.restartNode(nodeId)
  }

  async startFirmwareUpdate(nodeId: number, fileName: string, image: Uint8Array): Promise<void> {
    const held = this.#forwarded?.firmwareUpdate?.snapshot
    if (!this.#forwarded) return this.#fail("Start the bus before updating a node.")
    if (held && isUpdateRunning(held))
      return this.#fail(
        `A firmware update is already in progress on node ${held.nodeId}. Wait for it to finish or cancel it first.`,
      )
    const forwarded = this.#busWith(nodeId)
    const node = forwarded?.context.nodes.get(nodeId)
    if (!forwarded || !node) return
    if (image.length === 0) return this.#fail("The selected firmware image is empty.")
    const refusal = otherBoardRefusal(node, image)
    if (refusal) return this.#fail(refusal)
    await forwarded.startFirmwareUpdate(nodeId, fileName, image)
  }

  cancelFirmwareUpdate(): void {
    this.#forwarded?.cancelFirmwareUpdate()
  }

  /** How every operation on a node begins: the last error goes, and a node that isn't there is the next. */
  #busWith(nodeId: number, otherwise = noSuchNode(nodeId)): ForwardedBus | undefined {
    this.#error = undefined
    if (this.#forwarded?.context.nodes.get(nodeId)) return this.#forwarded
    this.#fail(otherwise)
    return undefined
  }

  #open(bus: number): void {
    const { scheduler, emit, appendStatusEntry } = this.#host
    this.#forwarded = new ForwardedBus({
      scheduler,
      emit,
      appendStatusEntry,
      channel: new CanChannel(this.#host, bus, () => ++this.#transferIdCounter & 31),
      nodes: new NodeTable(),
      fail: text => this.#fail(text),
    })
    this.#lastFrameAtMs = undefined
    this.#keepForwarding(this.#forwarded)
    this.#pollTimer = scheduler.repeat(() => this.#tick(), CAN_POLL_INTERVAL_MS)
    appendStatusEntry("info", `CAN: forwarding bus ${bus} via MAV_CMD_CAN_FORWARD.`)
    this.#enter("active")
  }

  #close(): void {
    this.#pollTimer?.cancel()
    this.#pollTimer = undefined
    this.#forwarded?.close()
    this.#forwarded = undefined
  }

  #tick(): void {
    const nowMs = this.#host.scheduler.nowMs()
    const forwarded = this.#forwarded
    if (!forwarded) return
    if (nowMs - this.#lastForwardArmAtMs >= CAN_FORWARD_REARM_MS) this.#keepForwarding(forwarded)
    forwarded.tick(nowMs)
  }

  #keepForwarding(forwarded: ForwardedBus): void {
    this.#lastForwardArmAtMs = this.#host.scheduler.nowMs()
    void sendCanForward(this.#host, forwarded.context.channel.bus, this.#wantedTypeIds(forwarded))
  }

  /** The reports of ESCs alone can fill a radio. There they wait until all is read, and the motors can turn. */
  #wantedTypeIds({ pace, walk }: ForwardedBus): readonly number[] {
    const isWithoutEscs = pace.isCrowdedOut && (walk.isReading || !this.#host.isArmed())
    return isWithoutEscs ? READ_TYPE_IDS.filter(typeId => typeId !== ESC_STATUS_TYPE_ID) : READ_TYPE_IDS
  }

  #enter(status: CanBusSnapshot["status"]): void {
    this.#status = status
    this.#host.emit()
  }

  #fail(text: string): void {
    this.#error = text
    this.#host.emit()
  }
}

// Stands behind the RTK and the Remote ID screen. It keeps the vehicle's latest reports, writes the parameters that
// belong here, and owns the two things that go on when the screens are left: the injection and the broadcast.
// Both end with the turn, and an end that the user didn't ask for is told on every screen. They wait while the vehicle
// is silent.
import type { MavlinkEnvelope } from "../../contracts/messages"
import type { TableReference } from "../../contracts/reference"
import type { Scheduler } from "../../contracts/Scheduler"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import {
  AT_REST,
  EditingController,
  type EditingRuntime,
  type EditingState,
} from "../../editing/EditingController"
import {
  type Guard,
  isDisarmed,
  isLinkOpen,
  isOtherVehicle,
  isTableComplete,
  isVehicleThere,
} from "../../editing/guards"
import type { TurnEnd } from "../../editing/VehicleController"
import { nearestContext, parameterValue } from "../../editing/vehicleFacts"
import { MAVLINK_MESSAGE_IDS } from "../../protocol/messageCatalogue"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import {
  checkChanges,
  listPositioningFields,
  type PositioningChange,
  type PositioningField,
} from "./positioningFields"
import { type BroadcastStatus, RemoteIdBroadcast } from "./RemoteIdBroadcast"
import { type InjectionStatus, type PositioningSender, RtcmInjection } from "./RtcmInjection"
import { type RemoteIdIdentity, validateRemoteIdIdentity } from "./remoteId"
import {
  type Aged,
  type GpsReport,
  NO_REPORTS,
  RECEIVER_MESSAGES,
  REPORT_MESSAGES,
  type RemoteIdArmStatus,
  type Reports,
  type RtkBaselineReport,
  readReport,
  withAge,
} from "./reports"

export type PositioningRuntime = EditingRuntime &
  Pick<
    ArduPilotRuntime,
    "appendStatusEntry" | "isVehicleInDoubt" | "onMessage" | "requestMessageOnce" | "sendPositioning"
  >

export type PositioningSnapshot = BroadcastStatus & {
  /** Another number for each link and vehicle. */
  readonly identity: number
  readonly connected: boolean
  /** The parameter table is complete. */
  readonly ready: boolean
  readonly stale: boolean
  readonly armed: boolean
  /** Neither copter nor plane: its parameters can only be read. */
  readonly otherVehicle: boolean
  readonly busy: boolean
  readonly error: string
  /** What a lost link or another vehicle has ended. */
  readonly interruption: string
  readonly notice: string
  readonly fields: readonly PositioningField[]
  readonly context: TableReference | undefined
  readonly ridSupported: boolean
  readonly gps: readonly (Aged<GpsReport> | undefined)[]
  readonly baseline: readonly (Aged<RtkBaselineReport> | undefined)[]
  readonly ridStatus: Aged<RemoteIdArmStatus> | undefined
  readonly ridAgeMs: number | undefined
  readonly injection: InjectionStatus
}

type State = EditingState & Reports

const FRESH: State = { ...AT_REST, ...NO_REPORTS }
const NO_LINK = "请连接飞控并等待链路恢复。"
const LINK: Guard = [[isVehicleThere, NO_LINK]]
const SENDING: Guard = [[isLinkOpen, NO_LINK]]
export const WRITTEN = "已写入并回读确认。涉及驱动、端口或估计器的修改请重启飞控，再重新读取参数。"
const CHANGED = "连接或解锁状态改变。"
const ENDED_BY: Readonly<Record<Exclude<TurnEnd, "detached">, string>> = {
  "link-lost": "飞控连接断开",
  "vehicle-changed": "飞控已重启或更换",
}
const INJECTION = "差分注入"
const BROADCAST = "Remote ID 发送"
/** The ages in a snapshot are at most so much behind. */
const AGE_STEP_MS = 500

export class PositioningController extends EditingController<State, PositioningSnapshot, PositioningRuntime> {
  readonly clock: Scheduler
  readonly #injection: RtcmInjection
  readonly #broadcast: RemoteIdBroadcast
  /** What the user has not started again since. It outlasts every link. */
  #interrupted: { readonly cause: string; readonly work: readonly string[] } = { cause: "", work: [] }

  constructor(clock: Scheduler) {
    super(FRESH)
    this.clock = clock
    const sender: PositioningSender = {
      clock,
      send: async message => {
        const { runtime } = this.pass(SENDING)
        if (runtime.isVehicleInDoubt()) return false
        await runtime.sendPositioning(message)
        return true
      },
      awaitAnswer: async () => {
        await this.pass(SENDING).runtime.requestMessageOnce(MAVLINK_MESSAGE_IDS.GPS_RAW_INT)
      },
      emit: () => this.emit(),
      // It ended by itself, perhaps in flight, when nobody looks at this screen.
      showError: error => {
        this.runtime?.appendStatusEntry("warning", error, true)
        this.update({ error })
      },
    }
    this.#injection = new RtcmInjection(sender)
    this.#broadcast = new RemoteIdBroadcast(sender)
  }

  /** A vehicle that has no such data accepts the request and sends nothing. */
  async refresh(): Promise<void> {
    const { runtime } = this.pass(LINK)
    const isCurrent = this.joinTurn()
    for (const name of RECEIVER_MESSAGES) {
      const id = MAVLINK_MESSAGE_IDS[name]
      const { ok, resultLabel } = await runtime.requestMessageOnce(id)
      if (!isCurrent()) return
      if (!ok) this.update({ note: `消息 ${id}：${resultLabel}；保留已收到的数据。` })
    }
  }

  /** Fails with the first failure. What was confirmed until then stays on the vehicle. */
  async write(changes: readonly PositioningChange[], confirmed: boolean): Promise<void> {
    const { vehicle } = this.pass(LINK)
    if (!confirmed || !isTableComplete(vehicle) || !isDisarmed(vehicle) || this.state.busy)
      throw new Error("请等待参数完成、飞控上锁并确认修改。")
    checkChanges(changes, vehicle, this.allowOutOfRange)
    const tableReference = nearestContext(vehicle)
    const outcome = await this.writeRun({
      items: changes,
      guard: [...LINK, [isDisarmed, CHANGED]],
      options: () => ({ ...(tableReference && { tableReference }) }),
      mismatchText: id => `${id}：回读值不一致。`,
    })
    if (outcome.end === "overtaken") throw new Error(outcome.wasSent ? "连接已改变，结果未确认。" : CHANGED)
    if (outcome.end === "failed") {
      const done = outcome.confirmed.map(({ id }) => id).join("、")
      this.update({ error: `${done && `已确认 ${done}；`}${outcome.reason}` })
      throw new Error(outcome.reason)
    }
    this.update({ note: WRITTEN })
  }

  // ---- Corrections

  /** Ends the run before, and answers the token of the new one. */
  startInjection(source: string, stopSource?: () => void): number {
    this.pass(LINK)
    const token = this.#injection.start(source, stopSource)
    this.#forgetInterruption(INJECTION)
    this.update({ error: "" })
    return token
  }

  inject(bytes: Uint8Array, token: number): Promise<void> {
    return this.#injection.inject(bytes, token)
  }

  /** Without a token, whichever run is active. */
  stopInjection(token?: number): void {
    this.#injection.stop(token)
  }

  sourceFailed(message: string, token: number): void {
    this.#injection.fail(message, token)
  }

  // ---- Remote ID

  /** A refusal leaves a running broadcast as it is. */
  async startRid(identity: RemoteIdIdentity, confirmed: boolean): Promise<void> {
    const { vehicle: snapshot } = this.pass(LINK)
    const { vehicle } = snapshot
    if (!confirmed || vehicle?.armed !== false) throw new Error("请在上锁状态确认身份与位置。")
    if (parameterValue(snapshot, "DID_ENABLE") !== 1) throw new Error("请先启用飞控 RID 子系统并重启。")
    validateRemoteIdIdentity(identity)
    this.#forgetInterruption(BROADCAST)
    this.update({ error: "" })
    await this.#broadcast.start(identity, vehicle.systemId)
  }

  stopRid(): void {
    this.#broadcast.stop()
  }

  sendRid(): Promise<void> {
    return this.#broadcast.sendRid()
  }

  // ---- Following the vehicle

  protected describe(vehicle: RuntimeSnapshot | undefined): PositioningSnapshot {
    const { busy, error, note, gps, baseline, ridStatus } = this.state
    const nowMs = this.clock.nowMs()
    const fields = listPositioningFields(vehicle)
    const broadcast = this.#broadcast.status()
    return {
      identity: this.session,
      connected: vehicle?.connection.kind === "connected",
      ready: vehicle !== undefined && isTableComplete(vehicle),
      stale: vehicle !== undefined && (vehicle.vehicleSilent || vehicle.staleLink !== undefined),
      armed: vehicle?.vehicle?.armed ?? false,
      otherVehicle: isOtherVehicle(vehicle),
      busy,
      error,
      interruption: this.#interruption,
      notice: note,
      fields,
      context: nearestContext(vehicle),
      ridSupported: fields.some(({ id }) => id === "DID_ENABLE"),
      gps: gps.map(report => withAge(report, nowMs)),
      baseline: baseline.map(report => withAge(report, nowMs)),
      ridStatus: withAge(ridStatus, nowMs),
      ...broadcast,
      ridAgeMs: broadcast.ridLast === undefined ? undefined : nowMs - broadcast.ridLast,
      injection: this.#injection.status(nowMs),
    }
  }

  protected override watched(): readonly unknown[] {
    return [Math.floor(this.clock.nowMs() / AGE_STEP_MS)]
  }

  protected override whileAttached(runtime: PositioningRuntime): readonly (() => void)[] {
    return [runtime.onMessage(envelope => this.#receive(envelope))]
  }

  protected override onTurnEnded(why: TurnEnd): State {
    if (why !== "detached") this.#tellInterruption(ENDED_BY[why])
    this.#broadcast.reset()
    this.#injection.stop()
    if (why !== "vehicle-changed") this.#injection.forgetLink()
    return FRESH
  }

  get #interruption(): string {
    const { cause, work } = this.#interrupted
    return work.length > 0 ? `${cause}，${work.join("和 ")}已停止。请重新开始。` : ""
  }

  #tellInterruption(cause: string): void {
    const running = [
      ...(this.#injection.isActive ? [INJECTION] : []),
      ...(this.#broadcast.status().ridActive ? [BROADCAST] : []),
    ]
    if (running.length === 0) return
    const before = this.#interrupted.work
    const work = [INJECTION, BROADCAST].filter(each => running.includes(each) || before.includes(each))
    this.#interrupted = { cause, work }
    this.runtime?.appendStatusEntry("warning", this.#interruption, true)
  }

  #forgetInterruption(started: string): void {
    const { cause, work } = this.#interrupted
    this.#interrupted = { cause, work: work.filter(each => each !== started) }
  }

  #receive(envelope: MavlinkEnvelope): void {
    const { message } = envelope
    if (message.type === "TIMESYNC") this.#injection.hearEcho(message)
    // The type first: a log download brings thousands of messages a second, and a snapshot has its price.
    if (!REPORT_MESSAGES.has(message.type)) return
    const vehicle = this.vehicle?.vehicle
    const changes = vehicle && readReport(this.state, envelope, vehicle, this.clock.nowMs())
    if (changes) this.update(changes)
  }
}

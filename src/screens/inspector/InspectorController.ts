// The MAVLink inspector. Each link gets a collector of its own, which listens only while an expert looks at the
// screen. The collector of a link that has ended stays until the next link begins, for its exports.
import { errorText } from "../../basics/errorText"
import { Turns } from "../../basics/Turns"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { isLinkOpen, refuse } from "../../editing/guards"
import { type FollowedRuntime, type TurnEnd, VehicleController } from "../../editing/VehicleController"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import {
  type InspectedLink,
  type InspectorHost,
  type InspectorState,
  InspectorStatsCollector,
} from "./InspectorStatsCollector"
import { describeAnswer, type RequestKind, rateHzToIntervalUs, requestRefusal } from "./messageRequests"
import type { InspectorPlotSpec } from "./statistics"

type InspectorRuntime = FollowedRuntime &
  InspectedLink &
  Pick<ArduPilotRuntime, "requestMessageOnce" | "requestMessageInterval">

type State = { readonly pending: boolean; readonly notice: string; readonly error: string }

export type InspectorSnapshot = InspectorState &
  State & {
    readonly expert: boolean
    readonly active: boolean
    readonly connected: boolean
    /** Another number after each change of link, vehicle, page or mode. */
    readonly revision: number
  }

const AT_REST: State = { pending: false, notice: "", error: "" }
const RECORDING_STOPPED = "录制已停止，已采集消息保留，可下载。"

export const LINK_LOST = "连接不可用，采集与录制已停止。"

const NOTICES_AT_END: Readonly<Record<TurnEnd, string>> = {
  detached: "连接已结束；保留本次统计和录制，可导出。新连接将开始新的统计。",
  "link-lost": LINK_LOST,
  "vehicle-changed": "",
}

export class InspectorController extends VehicleController<State, InspectorSnapshot, InspectorRuntime> {
  readonly #host: InspectorHost
  /** A request stays pending over a change of page or mode, but not over the end of its link. */
  readonly #requests = new Turns()
  #collector: InspectorStatsCollector
  #active = false
  #connected = false

  constructor(host: InspectorHost) {
    super(AT_REST)
    this.#host = host
    this.#collector = this.#newCollector()
  }

  override attach(runtime: InspectorRuntime): void {
    if (runtime === this.runtime) return
    this.#collector.dispose()
    this.#collector = this.#newCollector()
    super.attach(runtime)
    this.update(AT_REST)
  }

  override setExpertMode(on: boolean): void {
    if (on === this.expert) return
    super.setExpertMode(on)
    this.#invalidate()
  }

  setActive(on: boolean): void {
    if (on === this.#active) return
    this.#active = on
    this.#invalidate()
  }

  readonly setPaused = (on: boolean): void => this.#collector.setPaused(on)
  readonly clear = (): void => this.#collector.clear()
  readonly addPlot = (spec: InspectorPlotSpec): void => this.#collector.addPlot(spec)
  readonly removePlot = (key: string): void => this.#collector.removePlot(key)
  readonly exportPlotCsv = (key: string): void => this.#collector.exportPlotCsv(key)
  readonly exportSnapshot = (): void => this.#collector.exportSnapshot()
  readonly stopRecording = (): void => this.#collector.stopRecording()
  readonly downloadRecording = (): void => this.#collector.downloadRecording()

  startRecording(): void {
    this.#requireActive()
    this.#collector.startRecording()
    this.update({ notice: "" })
  }

  async request(kind: RequestKind, id: number, rateHz: number, confirmed = false): Promise<void> {
    const runtime = this.#requireActive()
    if (this.state.pending) throw new Error("请等待当前请求返回。")
    refuse(requestRefusal(kind, id, rateHz, confirmed))
    const isCurrent = this.joinTurn()
    const isOurs = this.#requests.begin()
    this.update({ pending: true, notice: "正在等待飞控 ACK…", error: "" })
    const answer =
      kind === "once"
        ? runtime.requestMessageOnce(id)
        : runtime.requestMessageInterval(id, kind === "stream" ? rateHzToIntervalUs(rateHz) : -1)
    const outcome = await answer.then(
      result => describeAnswer(kind, id, rateHz, result),
      failure => ({ notice: "", error: errorText(failure, "请求失败。") }),
    )
    if (isOurs()) this.update({ pending: false, ...(isCurrent() && outcome) })
  }

  protected describe(): InspectorSnapshot {
    const { expert, session: revision } = this
    return {
      ...this.#collector.getSnapshot(),
      ...this.state,
      expert,
      active: this.#active,
      connected: this.#connected,
      revision,
    }
  }

  /** A vehicle that has fallen silent is no reason to stop: that is when the traffic is worth watching. */
  protected override observe(vehicle: RuntimeSnapshot): void {
    if (isLinkOpen(vehicle) === this.#connected) return
    this.#connected = isLinkOpen(vehicle)
    this.#followConditions()
  }

  protected override onTurnEnded(why: TurnEnd): State {
    this.#requests.begin()
    if (why === "detached") {
      this.#connected = false
      this.#followConditions()
    }
    return { ...AT_REST, notice: NOTICES_AT_END[why] }
  }

  get #isLive(): boolean {
    return this.expert && this.#active && this.#connected
  }

  #requireActive(): InspectorRuntime {
    if (!this.#isLive || !this.runtime) throw new Error("请在专家模式下连接飞控并打开检查器。")
    return this.runtime
  }

  #invalidate(): void {
    this.endTurn()
    const notice = this.state.pending
      ? "页面或模式已变化；已发出的请求不会撤销，请以实际消息流为准。"
      : this.state.notice
    this.update({ notice, error: "" })
    this.#followConditions()
  }

  #followConditions(): void {
    const collector = this.#collector
    const endsRecording = !this.#isLive && collector.getSnapshot().recording
    if (endsRecording) collector.stopRecording()
    collector.update(this.runtime, this.#isLive)
    this.update(endsRecording ? { notice: RECORDING_STOPPED } : {})
  }

  #newCollector(): InspectorStatsCollector {
    const collector = new InspectorStatsCollector(this.#host, null, () =>
      this.update({ notice: RECORDING_STOPPED }),
    )
    collector.subscribe(() => this.emit())
    return collector
  }
}

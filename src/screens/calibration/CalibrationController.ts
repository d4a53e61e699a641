// The calibration screen's model. Each tool is a small class of its own; this one knows which is open, hands them what
// the vehicle says, and restarts the vehicle after a success.
import { errorText } from "../../basics/errorText"
import type { MavlinkEnvelope } from "../../contracts/messages"
import type { Scheduler } from "../../contracts/Scheduler"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { isLinkUp, isSilent, isTableComplete } from "../../editing/guards"
import { type TurnEnd, VehicleController } from "../../editing/VehicleController"
import type { RestartVehicle } from "../../editing/VehicleRestart"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import type { AccelCalibrationVerdict } from "../../runtime/calibration/accelCalibrationVerdict"
import { AutoConfirm, type WaitingPose } from "./AutoConfirm"
import {
  CalibrationHost,
  type CalibrationState,
  type CalibrationTool,
  isReady,
  readinessReason,
} from "./CalibrationHost"
import { type CompassSnapshot, CompassTool } from "./CompassTool"
import { type ActionProgress, GuidedCalibration, type GuidedTool } from "./GuidedCalibration"
import { type BiasField, OffsetTool } from "./OffsetTool"
import { type OrientationProgress, OrientationWizard } from "./OrientationWizard"
import type { Stillness } from "./stillness"
import { ThermalTool } from "./ThermalTool"
import type { ThermalSnapshot } from "./thermalSnapshot"

/**
 * What the page draws from: the stored state, plus values worked out afresh in `describe`.
 * `succeededIn` is left out because the page only needs the answer drawn from it,
 * `rebootRequired`.
 */
export type CalibrationSnapshot = Omit<CalibrationState, "succeededIn"> &
  ThermalSnapshot & {
    /** A calibration waits for the vehicle's next start. */
    readonly rebootRequired: boolean
    readonly connected: boolean
    /** The link is open, but nobody answers on it. */
    readonly silent: boolean
    readonly ready: boolean
    readonly readinessReason: string
    /** The screen must not be left. */
    readonly locked: boolean
    /** A calibration runs that the user takes part in. */
    readonly active: boolean
    readonly awaitingStillness: boolean
    readonly stillness: Stillness
    readonly auto: boolean
    readonly countdown: number | null
    /** Nothing until the table has been read. */
    readonly accelVerdict: AccelCalibrationVerdict | undefined
    /**
     * Null when neither the runtime nor the last whole table has `AHRS_ORIENTATION`.
     */
    readonly currentOrientation: number | null
    readonly orientation: OrientationProgress
    readonly action: ActionProgress | null
    readonly compass: CompassSnapshot
    readonly biasFields: readonly BiasField[]
  }

/**
 * Doubles as a marker: `observe` compares the current note with this text to learn that the
 * reconnect message still stands and may be replaced once the table is complete.
 */
const RECONNECTED = "已重新连接飞控，正在读取参数。"
const TICK_MS = 200
/**
 * Checked on ticks of 200 ms, so a poll falls due about every 25th tick.
 */
const POLL_MS = 5000

const AT_START: CalibrationState = {
  tool: null,
  busy: false,
  error: "",
  note: "",
  succeededIn: undefined,
  completedTool: null,
  restarting: false,
  reconnectAttempt: 0,
}

/**
 * Given to the guided tool when a turn ends, as the reason why its wait for stillness is over. The
 * record type demands a text for each kind of `TurnEnd`.
 */
const WAIT_ENDS: Readonly<Record<TurnEnd, string>> = {
  "link-lost": "连接已断开，未发送校准命令。",
  detached: "连接已变化，已停止校准前静止检测。",
  "vehicle-changed": "连接已变化，已停止校准前静止检测。",
}

/**
 * True for level, compass, bias and temperature. The accelerometer calibration is what supplies
 * the verdict, so demanding it there would lock the user out for good.
 */
export const needsAccelerometer = (tool: CalibrationTool): boolean =>
  tool !== "orientation" && tool !== "accelerometer"

export class CalibrationController extends VehicleController<
  CalibrationState,
  CalibrationSnapshot,
  ArduPilotRuntime
> {
  readonly orientation: OrientationWizard
  readonly guided: GuidedCalibration
  readonly autoConfirm: AutoConfirm
  readonly compass: CompassTool
  readonly offsets: OffsetTool
  readonly thermal: ThermalTool
  readonly #host: CalibrationHost
  readonly #restart: RestartVehicle
  /** As the runtime told it last: messages come too often for a new snapshot each. */
  #observed: RuntimeSnapshot | undefined
  /**
   * Scheduler time of the last poll. Zero makes the next poll due at once, provided the clock has
   * already passed `POLL_MS`.
   */
  #polledAtMs = 0

  constructor(scheduler: Scheduler, restart: RestartVehicle) {
    super(AT_START)
    this.#restart = restart
    // The host gets functions rather than values, so each tool reads the state and runtime of the
    // moment of its call, not those of construction.
    this.#host = new CalibrationHost({
      scheduler,
      runtime: () => this.runtime,
      state: () => this.state,
      update: changes => this.update(changes),
      joinTurn: () => this.joinTurn(),
      bidFarewell: text => this.bidFarewell(text),
      // Makes `requireIdle` refuse also between operations, when `busy` is false: during a
      // temperature run, a restart, a wait for stillness or an orientation capture.
      isCalibrating: () => this.locked() || this.#isActive(this.vehicle),
    })
    this.orientation = new OrientationWizard(this.#host)
    this.guided = new GuidedCalibration(this.#host)
    this.autoConfirm = new AutoConfirm(this.#host)
    this.compass = new CompassTool(this.#host)
    this.offsets = new OffsetTool(this.#host)
    this.thermal = new ThermalTool(this.#host)
    // A temperature run counts its time also without a link.
    scheduler.repeat(() => this.#tick(), TICK_MS)
  }

  /**
   * An arrow property, so that it can be handed over as a bare function, as the screen does, and
   * still find its `this`.
   */
  readonly locked = (): boolean => this.thermal.isUnderWay || this.state.restarting

  /**
   * The open tool returns before the guards, so choosing it again never throws. The guards run
   * before any change, so a refusal leaves the old tool open. The values asked for on opening
   * temperature are optional: a failed request is swallowed.
   */
  open(tool: CalibrationTool): void {
    if (tool === this.state.tool) return
    this.#host.requireIdle()
    if (needsAccelerometer(tool)) this.#host.requireAccel()
    this.#polledAtMs = 0
    this.update({ tool, error: "", note: "" })
    if (tool === "temperature") this.refreshSensorParameters().catch(() => {})
  }

  close(): void {
    this.#host.requireIdle()
    if (this.state.tool === "temperature") this.thermal.dropRun()
    this.update({ tool: null, error: "" })
  }

  /**
   * Readiness is tested first, so without a vehicle the user reads about the connection and not
   * about a running calibration. For the compass, the start is passed as a function, which lets
   * the compass tool wrap its own following around it.
   */
  async start(tool: GuidedTool): Promise<void> {
    this.#host.requireReady()
    this.#host.requireIdle()
    if (needsAccelerometer(tool)) this.#host.requireAccel()
    const start = () => this.guided.start(tool)
    await (tool === "compass" ? this.compass.followCalibration(start) : start())
  }

  async cancel(): Promise<void> {
    // Cancelling a mere wait for stillness keeps automatic confirmation on; cancelling anything
    // later turns it off.
    if (!this.guided.awaitingStillness) this.autoConfirm.setAuto(false)
    // A temperature run is only asked to stop, and the other tools are left alone. `requireIdle`
    // keeps them from starting while it is under way.
    if (this.thermal.isUnderWay) return this.thermal.requestStop()
    this.orientation.cancel()
    this.guided.cancel()
    this.compass.dropProgress()
  }

  /** Asks for those parameters of the open tool that the vehicle has not told yet. */
  refreshSensorParameters(): Promise<void> {
    // Every tool but bias falls to the thermal list. With three ids of which one is already known,
    // two are requested; with all known, the host sends nothing.
    const { parameterIds } = this.state.tool === "bias" ? this.offsets : this.thermal
    return this.#host.requestValues(parameterIds.filter(id => !this.#host.entry(id)))
  }

  /** No operation of a turn: the reconnect replaces the link. */
  async rebootAfterCalibration(): Promise<void> {
    this.#host.requireReady()
    this.#host.requireIdle()
    if (!this.#awaitsRestart(this.vehicle)) throw new Error("没有等待重启的校准结果。")
    // `restarting` makes `locked()` true, and `onTurnEnded` then returns the state untouched.
    // Without it, the link's replacement could wipe the note and close the tool in the middle of
    // the restart.
    this.update({ restarting: true, busy: true, error: "", note: "正在发送重启命令。" })
    try {
      await this.#restart(
        () => this.update({ note: "正在重启飞控，准备自动重连。" }),
        reconnectAttempt => this.update({ reconnectAttempt, note: "正在自动重连。" }),
      )
      this.update({ note: RECONNECTED })
    } catch (failure) {
      this.update({ error: errorText(failure, "操作失败。"), note: "" })
      throw failure
    } finally {
      // Runs after success and failure alike, otherwise the screen would stay locked. The note or
      // error set just before is kept.
      this.update({ restarting: false, busy: false, reconnectAttempt: 0 })
    }
  }

  protected describe(vehicle: RuntimeSnapshot | undefined): CalibrationSnapshot {
    // `succeededIn` is taken out here so that the spread below cannot carry it into the snapshot.
    const { succeededIn: _, ...state } = this.state
    return {
      ...state,
      error: state.error || this.farewell,
      rebootRequired: this.#awaitsRestart(vehicle),
      ...this.autoConfirm.describe(),
      ...this.thermal.describe(vehicle),
      connected: isLinkUp(vehicle),
      silent: isSilent(vehicle),
      ready: isReady(vehicle),
      readinessReason: readinessReason(vehicle),
      locked: this.locked(),
      active: this.#isActive(vehicle),
      awaitingStillness: this.guided.awaitingStillness,
      stillness: this.guided.stillness(),
      accelVerdict: this.#host.accelVerdict,
      currentOrientation: this.#host.parameter("AHRS_ORIENTATION") ?? null,
      orientation: this.orientation.describe(),
      action: this.guided.describe(vehicle),
      compass: this.compass.describe(vehicle),
      biasFields: this.state.tool === "bias" ? this.offsets.biasFields(vehicle) : [],
    }
  }

  protected override watched({ guidedActions }: RuntimeSnapshot): readonly unknown[] {
    return [guidedActions]
  }

  protected override whileAttached(runtime: ArduPilotRuntime): readonly (() => void)[] {
    runtime.useManualCalibrationSteps()
    return [runtime.onMessage(envelope => this.#hear(envelope))]
  }

  protected override observe(vehicle: RuntimeSnapshot): void {
    // Stored first, since messages and ticks work from this copy and not from a fresh snapshot.
    this.#observed = vehicle
    if (this.state.note === RECONNECTED && isTableComplete(vehicle)) this.update({ note: "已重新连接飞控。" })
    this.#host.observe(vehicle)
    this.guided.observe(vehicle)
    this.thermal.observe(vehicle)
  }

  /**
   * Clearing `#observed` makes `#hear` drop messages and `#poll` stand still until the next
   * vehicle is observed. The thermal tool must end its turn before `locked()` is asked, because
   * the answer depends on its run. A lost link keeps tool, note and error; only a detach closes
   * the tool.
   */
  protected override onTurnEnded(why: TurnEnd): CalibrationState {
    this.#observed = undefined
    this.#polledAtMs = 0
    this.#host.forgetTable()
    this.guided.endWait(WAIT_ENDS[why])
    this.autoConfirm.setAuto(false)
    this.compass.dropProgress()
    this.thermal.endTurn(why)
    if (why === "detached") this.orientation.reset()
    else this.orientation.interrupt()
    if (this.locked() || why === "link-lost") return this.state
    return { ...this.state, error: "", note: "", ...(why === "detached" && { tool: null }) }
  }

  /** Of a vehicle that was just met, nobody knows yet when it started. */
  #awaitsRestart(vehicle: RuntimeSnapshot | undefined): boolean {
    // If success came in start A, the answer is yes while the vehicle still reports A, and no once
    // it reports B. With no vehicle identified it stays yes, so the demand survives a broken link.
    const { succeededIn } = this.state
    return succeededIn !== undefined && (!vehicle?.vehicle || vehicle.start === succeededIn)
  }

  /**
   * The temperature run is missing on purpose of the rule: it counts through `locked()` instead.
   */
  #isActive(vehicle: RuntimeSnapshot | undefined): boolean {
    const { guided } = this
    return guided.awaitingStillness || this.orientation.isCapturing || guided.running(vehicle) !== undefined
  }

  /**
   * Other systems and components can speak on the same link. Only messages whose both ids match
   * the observed vehicle reach the tools.
   */
  #hear({ header, message }: MavlinkEnvelope): void {
    const vehicle = this.#observed
    if (this.state.tool === null || vehicle?.vehicle?.systemId !== header.systemId) return
    if (vehicle.vehicle.componentId !== header.componentId) return
    this.guided.hear(message)
    this.orientation.hear(message)
    this.compass.hear(message)
    this.thermal.hear(message, vehicle)
  }

  /**
   * The compass tool ticks even with no tool open; the rest needs one. The closing `emit` renews
   * what depends on time alone, without any change of state.
   */
  #tick(): void {
    this.compass.tick()
    if (this.state.tool === null) return
    this.guided.tick()
    this.thermal.tick()
    this.#poll()
    this.autoConfirm.tick(this.#waitingPose())
    this.emit()
  }

  #poll(): void {
    const [vehicle, { tool, busy }, { nowMs }] = [this.#observed, this.state, this.#host]
    if (busy || !isLinkUp(vehicle) || !isTableComplete(vehicle) || nowMs - this.#polledAtMs < POLL_MS) return
    // Stamped before the request, so a failed one is not repeated on the next tick. After a poll
    // at 12000 the next comes at 17000 or later. Being busy does not use up the turn, as it
    // returns earlier.
    this.#polledAtMs = nowMs
    if (tool === "bias") this.refreshSensorParameters().catch(() => {})
    if (tool === "temperature") this.thermal.poll(vehicle).catch(() => {})
  }

  /**
   * An orientation capture takes precedence over an accelerometer step. The key is built from the
   * step or label being asked for, so it changes when the next pose is wanted.
   */
  #waitingPose(): WaitingPose | undefined {
    if (!isLinkUp(this.#observed)) return undefined
    const { orientation, guided } = this
    if (orientation.isCapturing)
      return {
        key: `orientation:${orientation.describe().step}`,
        confirm: () => orientation.nextOrientation(),
      }
    const asked = guided.running(this.#observed)?.ctaLabel
    return asked === undefined
      ? undefined
      : { key: `accel:${asked}`, confirm: () => guided.nextAccelerometer() }
  }
}

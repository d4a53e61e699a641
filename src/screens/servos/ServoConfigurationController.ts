// The outputs of a copter or a plane: function, travel and direction of each. Every change is written at once.
// While the screen is shown, the modes of the board's timers are read, once for each board.
import { errorText } from "../../basics/errorText"
import { Turns } from "../../basics/Turns"
import type { TableReference } from "../../contracts/reference"
import type { Scheduler } from "../../contracts/Scheduler"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import {
  AT_REST,
  EditingController,
  type EditingRuntime,
  type EditingSnapshot,
  type EditingState,
} from "../../editing/EditingController"
import { guardText, isLinkUp, isTableComplete, parameterToolGuard, refuse } from "../../editing/guards"
import { fieldsAwaitRestart } from "../../editing/sinceStart"
import { validateWorkbookValue } from "../../metadata/workbook"
import { isMavftpNotFound } from "../../parameters/mavftp/errors"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import {
  fieldValue,
  type LiveServo,
  listServoRows,
  readLiveServos,
  type ServoFieldKey,
  type ServoOutputRow,
  servoContext,
} from "./servoRows"
import { deriveTimerGroups, parseTimersText, type TimerGroupSummary, type TimerModes } from "./timerGroups"

type ServoState = EditingState & {
  /** The board whose timers were asked for. */
  readonly timerKey: string
  readonly timers: TimerModes
  readonly timerStatus: string
  readonly timerLoading: boolean
}

export type ServoConfigurationSnapshot = ServoState &
  EditingSnapshot & {
    readonly timerGroups: TimerGroupSummary
    readonly rows: readonly ServoOutputRow[]
    readonly context: TableReference | undefined
    readonly blocked: string
    readonly connected: boolean
  }

const GUARD = parameterToolGuard(vehicle => servoContext(vehicle) !== undefined)
const TIMERS_PATH = "@SYS/timers.txt"
const TIMERS_MAX_BYTES = 65536

export class ServoConfigurationController extends EditingController<
  ServoState,
  ServoConfigurationSnapshot,
  EditingRuntime & Pick<ArduPilotRuntime, "downloadRemoteFile">
> {
  readonly #clock: Pick<Scheduler, "nowMs">
  readonly #timerReads = new Turns()
  #active = false

  constructor(clock: Pick<Scheduler, "nowMs">) {
    super({ ...AT_REST, timerKey: "", timers: new Map(), timerStatus: "", timerLoading: false })
    this.#clock = clock
  }

  /** Not part of the snapshot: they change too often to draw the whole table for them. */
  readonly liveOutputs = (): readonly LiveServo[] => readLiveServos(this.vehicle, this.#clock.nowMs())

  setActive(shown: boolean): void {
    this.#active = shown
    const { vehicle } = this
    if (vehicle) this.observe(vehicle)
  }

  async refreshTimers(): Promise<void> {
    const { runtime } = this
    if (!runtime || !isLinkUp(this.vehicle)) return
    const [isCurrent, isNewest] = [this.joinTurn(), this.#timerReads.begin()]
    this.update({ timers: new Map(), timerLoading: true, timerStatus: `正在读取 ${TIMERS_PATH}…` })
    const result = await runtime
      .downloadRemoteFile(TIMERS_PATH)
      .then(readTimers)
      .catch(failure => ({ timerStatus: `当前模式不可用：${timerFailure(failure)}` }))
    if (isCurrent() && isNewest()) this.update({ ...result, timerLoading: false })
  }

  async setValue(id: string, text: string): Promise<void> {
    if (this.state.busy) throw new Error("正在写入舵机配置。")
    const isCurrent = this.joinTurn()
    this.update({ error: "", note: "" })
    try {
      await this.#write(id, text)
    } catch (failure) {
      if (!isCurrent()) return
      this.update({ error: errorText(failure, "写入失败。") })
      throw failure
    }
  }

  async #write(id: string, text: string): Promise<void> {
    const { vehicle } = this.pass(GUARD)
    const context = servoContext(vehicle)
    const row = listServoRows(vehicle).find(({ fields }) => fields.some(field => field.id === id))
    const field = row?.fields.find(each => each.id === id)
    if (!row || !context || !field?.editable) throw new Error("此功能不使用该设置，或飞控未提供对应参数。")
    const value = Number(text)
    if (!/^[+-]?\d+$/.test(text.trim()) || !Number.isSafeInteger(value))
      throw new Error(`${id}：请输入整数。`)
    refuse(validateWorkbookValue(id, value, context, this.allowOutOfRange))
    checkTravel(row, field.key, value)
    if (value === field.current) return

    const outcome = await this.writeRun({
      items: [{ id, value }],
      guard: GUARD,
      options: () => ({ tableReference: context }),
      mismatchText: () => `${id} 回读不一致，未确认写入。`,
      onSending: () => this.update({ progress: `写入并回读 ${id}` }),
    })
    if (outcome.end === "failed") throw new Error(outcome.reason)
    if (outcome.end === "done") this.update({ note: `${id} 已写入并回读确认。` })
  }

  protected override observe(vehicle: RuntimeSnapshot): void {
    if (!this.#active || !isLinkUp(vehicle) || !isTableComplete(vehicle)) return
    const timerKey = boardIdentity(vehicle)
    if (timerKey === this.state.timerKey) return
    this.update({ timerKey })
    void this.refreshTimers()
  }

  protected override watched({ hardware: { board } }: RuntimeSnapshot): readonly unknown[] {
    return [board?.reportedBoardName, board?.boardType]
  }

  protected describe(vehicle: RuntimeSnapshot | undefined): ServoConfigurationSnapshot {
    const rows = listServoRows(vehicle)
    return {
      ...this.state,
      rebootRequired: fieldsAwaitRestart(
        vehicle,
        rows.flatMap(row => row.fields),
      ),
      timerGroups: deriveTimerGroups(vehicle, this.state.timers),
      rows,
      context: servoContext(vehicle),
      blocked: guardText(GUARD, vehicle),
      connected: vehicle?.connection.kind === "connected",
    }
  }
}

const boardIdentity = ({ hardware: { board } }: RuntimeSnapshot): string =>
  JSON.stringify([board?.reportedBoardName, board?.boardType, board?.firmwareGitHash, board?.uid])

// Old firmware lacks the file, and so does a simulator.
const timerFailure = (failure: unknown): string =>
  isMavftpNotFound(failure) ? "飞控没有提供 timers.txt。" : errorText(failure, "读取失败。")

function readTimers(file: Uint8Array): Pick<ServoState, "timers" | "timerStatus"> {
  if (file.length > TIMERS_MAX_BYTES) throw new Error("timers.txt 超出大小限制。")
  const timers = parseTimersText(new TextDecoder("latin1").decode(file))
  const timerStatus =
    timers.size > 0 ? "timers.txt 已读取；模式为读取时的状态。" : "timers.txt 未提供当前定时器模式。"
  return { timers, timerStatus }
}

function checkTravel(row: ServoOutputRow, changed: ServoFieldKey, value: number): void {
  if (changed === "FUNCTION" || changed === "REVERSED") return
  // A value that the vehicle lacks is in nobody's way: nothing is above or below NaN.
  const after = (key: ServoFieldKey) => (key === changed ? value : (fieldValue(row, key) ?? Number.NaN))
  const [min, trim, max] = [after("MIN"), after("TRIM"), after("MAX")]
  if (min >= max || trim < min || trim > max)
    throw new Error("需满足：最小值 ≤ 中位值 ≤ 最大值，且最小值 < 最大值。")
}

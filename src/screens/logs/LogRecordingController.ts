// The vehicle's onboard logs: what it records, and listing, downloading and erasing what it has recorded.
// One task runs at a time. The list is read beside that, but only a write may begin while it is being read.
import { sleepOn, withDeadline } from "../../basics/deadlines"
import { errorText } from "../../basics/errorText"
import { localTimeName } from "../../basics/localTimeName"
import { type IsCurrent, Turns } from "../../basics/Turns"
import type { AbortHandle, TransferProgress } from "../../contracts/files"
import type { Held } from "../../contracts/pages"
import type { Scheduler } from "../../contracts/Scheduler"
import type { OnboardLogEntry, VerifiedLog } from "../../contracts/services"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import type { EditingRuntime } from "../../editing/EditingController"
import { guardText, isTableComplete, refuse } from "../../editing/guards"
import { awaitsRestart } from "../../editing/sinceStart"
import { VehicleController } from "../../editing/VehicleController"
import { type ReferenceRelease, referenceRelease } from "../../editing/vehicleFacts"
import { type WriteItem, type WriteOutcome, writeParameters } from "../../editing/writeRun"
import { FFT_LOGGING_PARAMETERS, lookupLoggingReference } from "../../metadata/features/logging"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import { LOGS_BUSY } from "../../runtime/logs/logMessages"
import { mavftpLogEntries } from "../../runtime/logs/onboardLogs"
import {
  fftSettingsRefusal,
  LOG_GUARD,
  type LoggingField,
  loggingFields,
  settingRefusal,
} from "./loggingRules"

type LogRuntime = EditingRuntime &
  Pick<
    ArduPilotRuntime,
    | "listOnboardLogs"
    | "listMavftpLogs"
    | "downloadVerifiedOnboardLog"
    | "eraseOnboardLogs"
    | "cancelOnboardLogDownload"
  >

export type LogRecordingHost = {
  readonly scheduler: Scheduler
  readonly createAbort: () => AbortHandle
  /** When the log began, if it knows. */
  readonly gpsTime: (log: Uint8Array) => number | undefined | Promise<number | undefined>
  /** Makes sure that there is a place for the file. False when the user wants none. */
  readonly prepareDownload?: () => Promise<boolean>
  readonly saveFile: (name: string, bytes: Uint8Array) => Promise<void>
}

export type LogRecordingStatus = "idle" | "writing" | "downloading" | "verifying" | "decoding" | "erasing"

type State = {
  readonly status: LogRecordingStatus
  readonly listing: boolean
  /** Newest first. */
  readonly logs: readonly OnboardLogEntry[]
  readonly listed: boolean
  readonly source: "" | "LOG_*"
  readonly message: string
  readonly error: string
  readonly listError: string
  readonly progress: TransferProgress | undefined
  readonly downloadId: number | undefined
}

export type LogRecordingSnapshot = Omit<State, "listError"> & {
  readonly version: ReferenceRelease | undefined
  readonly expert: boolean
  readonly busy: boolean
  readonly blocked: string
  /** Why the recommended settings for a noise analysis can't be written now. */
  readonly fftLoggingBlocked: string
  readonly rebootRequired: boolean
  readonly fields: readonly LoggingField[]
  /** So many logs were downloaded, but could not be saved. They outlive their link. */
  readonly unsaved: number
  /** Another number for each link and each vehicle. */
  readonly session: number
}

type LogFile = { readonly name: string; readonly bytes: Uint8Array }

type Task = { readonly runtime: LogRuntime; readonly isCurrent: IsCurrent }

const NO_TASK = { status: "idle", progress: undefined, downloadId: undefined } as const
const AT_REST: State = {
  ...NO_TASK,
  listing: false,
  logs: [],
  listed: false,
  source: "",
  message: "",
  error: "",
  listError: "",
}

const ERASE_CHECKS = 3
const ERASE_PAUSE_MS = 2500
const ERASE_CHECK_TIMEOUT_MS = 6500

export const isDownloading = (status: LogRecordingStatus): boolean =>
  ["downloading", "verifying", "decoding"].includes(status)

export class LogRecordingController extends VehicleController<State, LogRecordingSnapshot, LogRuntime> {
  readonly #host: LogRecordingHost
  readonly #tasks = new Turns()
  #abort: AbortHandle | undefined
  #transfer: Promise<VerifiedLog> | undefined
  /** Whole logs on their way to the disk. Neither a cancel nor the end of the link stops them. */
  #saving = 0
  /** What did not arrive there. */
  readonly #unsaved: LogFile[] = []

  constructor(host: LogRecordingHost) {
    super(AT_REST)
    this.#host = host
  }

  // ---- Settings

  async setParameter(id: string, value: number): Promise<void> {
    const { runtime, vehicle } = this.pass(LOG_GUARD)
    refuse(settingRefusal(vehicle, { id, value }, this.expert, runtime.parameterRangeConfirmationAvailable))
    await this.#run("writing", async task => {
      this.update({ message: `正在写入并回读 ${id}` })
      const outcome = await this.#write(task, [{ id, value }], () => `${id} 已写入并回读确认。`)
      if (outcome.end === "failed") throw new Error(outcome.reason)
    })
  }

  /** Unlike the other tasks it also throws its failure: the log review has a line of its own for that. */
  async applyFftLoggingSettings(): Promise<void> {
    refuse(this.#fftRefusal(this.vehicle))
    const all = FFT_LOGGING_PARAMETERS.length
    const failure = await this.#run("writing", async task => {
      const outcome = await this.#write(
        task,
        FFT_LOGGING_PARAMETERS,
        done => `推荐设置已写入并回读 ${done} / ${all} 项。`,
      )
      if (outcome.end !== "done") {
        const cause = outcome.end === "failed" ? outcome.reason : "连接已变化，已停止写入。"
        throw new Error(
          `已确认 ${outcome.confirmed.length} / ${all} 项，后续写入已停止；已写入值保留。${cause}`,
        )
      }
      this.update({ message: `${all} 项推荐滤波分析设置已写入并回读确认。请重启飞控后重新采集日志。` })
    })
    refuse(failure)
  }

  #write(
    { runtime, isCurrent }: Task,
    items: readonly WriteItem[],
    wording: (done: number) => string,
  ): Promise<WriteOutcome<WriteItem>> {
    const release = referenceRelease(this.vehicle)
    let done = 0
    return writeParameters(runtime, isCurrent, {
      items,
      guard: LOG_GUARD,
      options: () => (release ? { loggingReferenceVersion: release } : {}),
      mismatchText: id => `${id} 回读不一致。`,
      onConfirmed: () => this.update({ message: wording(++done) }),
    })
  }

  #fftRefusal(vehicle: RuntimeSnapshot | undefined): string {
    return (
      guardText(LOG_GUARD, vehicle) ||
      (this.state.status === "idle" ? fftSettingsRefusal(vehicle) : LOGS_BUSY)
    )
  }

  // ---- The list

  async list(): Promise<void> {
    const { runtime } = this.pass(LOG_GUARD)
    if (this.state.listing || this.state.status !== "idle") return
    const isCurrent = this.joinTurn()
    this.update({ listing: true })
    // However long the list is: the runtime gives up one that falls silent.
    const changes = await runtime.listOnboardLogs().then(listedAs, failure => ({
      listError: `未能读取日志列表：${errorText(failure, "")}`,
    }))
    if (isCurrent()) this.update({ ...changes, listing: false })
  }

  // ---- Downloading

  async download(id: number): Promise<void> {
    const entry = this.state.logs.find(log => log.id === id)
    if (!entry) throw new Error("请重新读取日志列表。")
    await this.#run("downloading", async task => {
      const startMs = this.#host.scheduler.nowUnixMs()
      this.update({ downloadId: id, progress: { bytesReceived: 0, totalBytes: entry.sizeBytes } })
      const hasPlace = await this.#hasPlace()
      if (!task.isCurrent()) return
      if (!hasPlace) return this.update({ message: "已取消下载目录选择。" })
      this.pass(LOG_GUARD)
      const log = await this.#fetch(task, entry)
      if (!task.isCurrent()) return
      refuse(logRefusal(log, entry))
      // A log that was still open has its final size and time only now.
      const { sizeBytes, timeUtc = entry.timeUtc } = log.report.selection
      this.update({
        logs: this.state.logs.map(listed => (listed === entry ? { id, sizeBytes, timeUtc } : listed)),
      })
      await this.#save(task, log.bytes, startMs)
    })
  }

  cancelDownload(): void {
    if (!isDownloading(this.state.status)) return
    this.#dropTask()
    this.update({ ...NO_TASK, message: "已取消下载。" })
  }

  #fetch({ runtime, isCurrent }: Task, { id, sizeBytes, timeUtc }: OnboardLogEntry): Promise<VerifiedLog> {
    this.#abort = this.#host.createAbort()
    const show = (changes: Partial<State>) => isCurrent() && this.update(changes)
    const transfer = runtime.downloadVerifiedOnboardLog(id, sizeBytes, progress => show({ progress }), {
      timeUtc,
      signal: this.#abort.signal,
      onPhase: status => show({ status, message: status === "verifying" ? "正在核对日志长度与完整性…" : "" }),
    })
    this.#transfer = transfer
    return transfer.finally(() => {
      if (this.#transfer === transfer) this.#transfer = undefined
    })
  }

  async #save({ isCurrent }: Task, bytes: Uint8Array, startMs: number): Promise<void> {
    this.update({ status: "decoding", message: "正在读取日志 GPS 时间…" })
    const gpsMs = await this.#host.gpsTime(bytes)
    if (!isCurrent()) return
    const name = logFileName(gpsMs ?? startMs)
    await this.#saveFile({ name, bytes })
    const naming =
      gpsMs === undefined ? "无有效 GPS 时间，采用下载时的本机时间" : "采用日志内 GPS 时间，按本机时区命名"
    if (isCurrent()) this.update({ message: `完整性校验通过；已交给本地下载：${name}（${naming}）。` })
  }

  /** Tries again, without a link too. Whoever has lost sight of the question for a folder calls it again. */
  async saveAgain(): Promise<void> {
    this.update({ error: "", message: "" })
    if (!(await this.#hasPlace())) return
    const files = this.#unsaved.splice(0)
    await Promise.all(files.map(file => this.#saveFile(file)))
    if (files.length > 0)
      this.update({ message: `已交给本地下载：${files.map(({ name }) => name).join("、")}。` })
  }

  async #saveFile(file: LogFile): Promise<void> {
    this.#saving++
    try {
      await this.#host.saveFile(file.name, file.bytes)
    } catch (failure) {
      this.#unsaved.push(file)
      throw new Error(`日志保存失败，数据已保留，请重试保存：${errorText(failure, "")}`)
    } finally {
      this.#saving--
      this.emit()
    }
  }

  async #hasPlace(): Promise<boolean> {
    return (await this.#host.prepareDownload?.()) ?? true
  }

  /** The frame asks for this whenever it is drawn, and a snapshot costs far more. */
  get hasUnsaved(): boolean {
    return this.#unsaved.length > 0
  }

  held(): Held {
    if (this.#saving + this.#unsaved.length === 0) return {}
    return {
      closing: "日志尚未保存。现在关闭，可能需要重新下载。",
      restart: "请先保存日志，再安装软件更新。",
    }
  }

  // ---- Erasing

  async erase(confirmed: boolean): Promise<void> {
    if (!confirmed) throw new Error("请先确认擦除全部机载日志。")
    await this.#run("erasing", async task => {
      this.update({ message: "正在请求擦除并复查存储器…" })
      await this.#eraseAndCheck(task).catch((failure: unknown) => {
        if (task.isCurrent()) this.update({ logs: [], listed: false })
        throw new Error(`擦除状态未确认，请重新读取列表。${errorText(failure, "")}`)
      })
    })
  }

  /** The list names erased logs for some seconds more, so the card itself is asked. */
  async #eraseAndCheck({ runtime, isCurrent }: Task): Promise<void> {
    await runtime.eraseOnboardLogs()
    for (let check = 0; check < ERASE_CHECKS; check++) {
      await sleepOn(this.#host.scheduler, ERASE_PAUSE_MS)
      if (!isCurrent()) return
      this.pass(LOG_GUARD)
      const files = await this.#within(runtime.listMavftpLogs(), ERASE_CHECK_TIMEOUT_MS)
      if (!isCurrent()) return
      const logs = mavftpLogEntries(files).length > 0 ? await runtime.listOnboardLogs() : []
      if (!isCurrent()) return
      this.update(listedAs(logs))
      if (logs.length === 0) return this.update({ message: "擦除后复查：存储器中未发现日志文件。" })
    }
    this.update({
      message: `已发送擦除请求；复查仍发现 ${this.state.logs.length} 份日志，可能正在生成新日志，请再次检查。`,
    })
  }

  // ---- Tasks, and following the vehicle

  /** Throws what speaks against beginning. A later failure goes to `error`, and is the result. */
  async #run(status: LogRecordingStatus, work: (task: Task) => Promise<void>): Promise<string> {
    const { runtime } = this.pass(LOG_GUARD)
    if (this.state.status !== "idle" || (this.state.listing && status !== "writing"))
      throw new Error(LOGS_BUSY)
    const isCurrent = this.#tasks.begin()
    this.update({ status, error: "", message: "" })
    const error = await work({ runtime, isCurrent }).then(
      () => "",
      failure => errorText(failure, "操作失败。"),
    )
    if (isCurrent()) this.update({ ...NO_TASK, ...(error && { error, message: "" }) })
    return error
  }

  #within<Result>(read: Promise<Result>, ms: number): Promise<Result> {
    return withDeadline(read, this.#host.scheduler, ms, "飞控读取超时。")
  }

  #dropTask(): void {
    this.#tasks.begin()
    this.#abort?.abort()
    this.#abort = undefined
    if (isDownloading(this.state.status)) this.runtime?.cancelOnboardLogDownload()
  }

  /** A vehicle that doesn't hear the end of a download streams on, and can't be armed. */
  protected override lastWords(): Promise<unknown> | undefined {
    this.#dropTask()
    return this.#transfer
  }

  protected override onTurnEnded(): State {
    this.#dropTask()
    return AT_REST
  }

  protected describe(vehicle: RuntimeSnapshot | undefined): LogRecordingSnapshot {
    const { listError, ...state } = this.state
    const version = referenceRelease(vehicle)
    const blocked = guardText(LOG_GUARD, vehicle)
    const busy = state.status !== "idle"
    const canWrite = !blocked && !busy && vehicle !== undefined && isTableComplete(vehicle)
    return {
      ...state,
      error: state.error || listError,
      version,
      rebootRequired: awaitsRestart(
        vehicle,
        ({ id }) => lookupLoggingReference(id, version)?.notes.includes("Reboot required") === true,
      ),
      expert: this.expert,
      busy,
      blocked,
      fftLoggingBlocked: this.#fftRefusal(vehicle),
      fields: loggingFields(vehicle, this.expert, canWrite),
      unsaved: this.#unsaved.length,
      session: this.session,
    }
  }
}

export const logFileName = (timeMs: number): string => `${localTimeName(timeMs)}.bin`

const listedAs = (logs: readonly OnboardLogEntry[]): Partial<State> => ({
  logs: logs.toSorted((a, b) => b.id - a.id),
  listed: true,
  source: "LOG_*",
  listError: "",
})

function logRefusal({ bytes, report }: VerifiedLog, listed: OnboardLogEntry): string {
  if (bytes.length === 0) return "收到空日志，未保存文件。"
  const isWhole = bytes.length === report.selection.sizeBytes && bytes.length >= listed.sizeBytes
  return isWhole && report.verification === "log-coverage" ? "" : "日志完整性校验未通过，未保存文件。"
}

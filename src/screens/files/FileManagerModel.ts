// The files on the vehicle, as the file screen shows and changes them. One action runs at a time, and `busy` is
// its name. Every step of an action first asks whether the vehicle is still the one for which it began: after a
// change, and after any silence, an old action neither goes on nor says anything.

import { Turns } from "../../basics/Turns"
import type { AbortHandle, RemoteEntry, TransferProgress } from "../../contracts/files"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { isSilent, isVehicleThere } from "../../editing/guards"
import { type FollowedRuntime, type TurnEnd, VehicleController } from "../../editing/VehicleController"
import { isMavftpNotFound } from "../../parameters/mavftp/errors"
import { massStorageSupport } from "../../parameters/mavftp/massStorageSupport"
import {
  childRemotePath,
  isVirtualRoot,
  isWritableRemotePath,
  validateRemotePath,
} from "../../parameters/mavftp/remotePathRules"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import type { DownloadEnd } from "../../ui/download"
import { deleteRecursively } from "./deleteRecursively"
import { AT_REST, type FileManagerState, type FileWork, NOTHING_LISTED } from "./FileManagerState"
import { fileManagerErrorText } from "./fileErrorText"
import { makeDirectories } from "./makeDirectories"

export type FileManagerRuntime = FollowedRuntime &
  Pick<
    ArduPilotRuntime,
    | "listRemoteDirectory"
    | "createRemoteDirectory"
    | "downloadRemoteFileBurst"
    | "uploadRemoteFile"
    | "renameRemotePath"
    | "deleteRemotePath"
    | "formatRemoteStorage"
    | "rebootToMassStorage"
  >

export type FileManagerHost = {
  readonly createAbort: () => AbortHandle
  /** Hands a file to the user, and says itself why there is none. */
  readonly saveFile: (name: string, bytes: Uint8Array) => Promise<DownloadEnd>
  /** The vehicle restarts as a USB drive: the link is about to end. */
  readonly massStorageAccepted?: (text: string) => Promise<void>
}

const DOWNLOAD_NOTICES: Readonly<Record<DownloadEnd, (name: string) => string>> = {
  saved: name => `已下载 ${name}`,
  "not saved": () => "",
  "handed over": name => `已交给浏览器下载：${name}`,
}

/** Whether an action may go on, or say anything. */
type Current = () => boolean

type Action = (runtime: FileManagerRuntime, current: Current) => Promise<void>

const RESULT_UNKNOWN = "连接已断开，当前操作结果无法确认。"

export class FileManagerModel extends VehicleController<FileWork, FileManagerState, FileManagerRuntime> {
  readonly #host: FileManagerHost
  /** One turn for each runtime that is attached. Detaching ends none. */
  readonly #attachments = new Turns()
  #isShown = false
  #transfer: AbortHandle | undefined

  constructor(host: FileManagerHost) {
    super(AT_REST)
    this.#host = host
  }

  // ---- The vehicle

  override setExpertMode(expert: boolean): void {
    super.setExpertMode(expert)
    this.#loadIfNeeded()
  }

  /** The screen is shown, or left. */
  setActive(isShown: boolean): void {
    this.#isShown = isShown
    this.#loadIfNeeded()
  }

  protected describe(snapshot: RuntimeSnapshot | undefined): FileManagerState {
    return {
      ...this.state,
      connected: isVehicleThere(snapshot),
      silent: isSilent(snapshot),
      expert: this.expert,
      armed: snapshot?.vehicle?.armed !== false,
      session: this.session,
    }
  }

  protected override whileAttached(): readonly (() => void)[] {
    this.#attachments.begin()
    return []
  }

  protected override observe(): void {
    this.#loadIfNeeded()
  }

  protected override onTurnEnded(why: TurnEnd): FileWork {
    const { busy, error, path } = this.state
    this.#abortTransfer()
    if (why === "detached") return AT_REST
    // What a silence has broken off is worth knowing also when somebody else answers next.
    const isUnknown = busy !== "" || error === RESULT_UNKNOWN
    return {
      ...AT_REST,
      path: why === "link-lost" ? path : AT_REST.path,
      error: isUnknown ? RESULT_UNKNOWN : "",
    }
  }

  /** Nobody knows who will answer after a silence: whatever runs or is being asked ends with it. The list stays. */
  protected override onLinkDown(): void {
    this.endTurn()
    if (!this.state.busy) return
    this.#abortTransfer()
    this.update({ ...NOTHING_LISTED, error: RESULT_UNKNOWN })
  }

  #abortTransfer(): void {
    this.#transfer?.abort()
    this.#transfer = undefined
  }

  /** The first listing starts by itself. After an error the user decides. */
  #loadIfNeeded(): void {
    if (!this.#isShown || !this.expert) return
    const { connected, loaded, busy, error, path } = this.getSnapshot()
    if (connected && !loaded && !busy && !error) void this.navigate(path)
  }

  // ---- Looking around

  navigate(path: string): Promise<void> {
    const target = validateRemotePath(path)
    return this.#run("读取目录", async (runtime, current) => {
      this.update({ path: target, entries: [], loaded: false })
      try {
        await this.#list(runtime, current, target)
      } catch (error) {
        const couldExist = isWritableRemotePath(target) && !isVirtualRoot(target) && target !== "/"
        if (current() && isMavftpNotFound(error) && couldExist) this.update({ missingDirectory: target })
        throw error
      }
    })
  }

  refresh(): Promise<void> {
    return this.navigate(this.getSnapshot().path)
  }

  async up(): Promise<void> {
    const { path } = this.getSnapshot()
    const end = path.lastIndexOf("/")
    if (end >= 0) await this.navigate(path.slice(0, end) || "/")
  }

  async #list(runtime: FileManagerRuntime, current: Current, path: string): Promise<void> {
    const listed = await runtime.listRemoteDirectory(path)
    if (!current()) return
    const entries = listed
      .filter(({ name }) => name !== "." && name !== "..")
      .filter(entry => path !== "/" || !isVirtualRoot(entry.path))
      .sort((a, b) => a.kind.localeCompare(b.kind) || a.name.localeCompare(b.name))
    this.update({ path, entries, loaded: true })
  }

  // ---- Single files

  async download(path: string): Promise<void> {
    const { name, kind } = this.#entry(path)
    if (kind !== "file") throw new Error("请选择文件。")
    await this.#run(`下载 ${name}`, async (runtime, current) => {
      const { signal, onProgress } = this.#startTransfer("下载", 0, current)
      const bytes = await runtime.downloadRemoteFileBurst(path, onProgress, { signal })
      if (!current() || signal.aborted) return
      const end = await this.#host.saveFile(name, bytes)
      if (current()) this.update({ notice: DOWNLOAD_NOTICES[end](name) })
    })
  }

  cancelTransfer(): void {
    if (!this.#transfer) return
    this.#transfer.abort()
    this.update({ notice: `正在取消${this.getSnapshot().transfer}…` })
  }

  /** From here on the user sees how far the file is, and can cancel. */
  #startTransfer(transfer: FileManagerState["transfer"], totalBytes: number, current: Current) {
    this.#transfer = this.#host.createAbort()
    this.update({ transfer, progress: { bytesReceived: 0, totalBytes } })
    const onProgress = (progress: TransferProgress) => void (current() && this.update({ progress }))
    return { signal: this.#transfer.signal, onProgress }
  }

  async upload(name: string, readBytes: () => Promise<Uint8Array>, overwrite = false): Promise<void> {
    const target = this.#writableChild(name)
    const { path } = this.getSnapshot()
    await this.#change(`上传 ${name}`, async (runtime, current) => {
      const bytes = await readBytes()
      if (!current()) return
      const there = (await runtime.listRemoteDirectory(path)).find(entry => entry.name === name)
      if (!current()) return
      if (there && (there.kind === "directory" || !overwrite))
        throw new Error("目标名称已存在，请刷新目录并确认覆盖文件。")
      this.#checkConditions("操作条件已变化，请重新确认上传。")
      const transfer = this.#startTransfer("上传", bytes.length, current)
      await runtime.uploadRemoteFile(target, bytes, { overwrite, ...transfer })
      await this.#succeed(runtime, current, `已上传 ${name}`, path)
    })
  }

  async rename(entryPath: string, name: string): Promise<void> {
    const entry = this.#entry(entryPath)
    const { path } = this.getSnapshot()
    const target = childRemotePath(path, name)
    assertWritable(entryPath)
    if (target === entryPath) return
    assertWritable(target)
    if (isVirtualRoot(entryPath) || isVirtualRoot(target))
      throw new Error("固件虚拟入口不能重命名，也不能用作目标名称。")
    await this.#change(`重命名 ${entry.name}`, async (runtime, current) => {
      const siblings = await runtime.listRemoteDirectory(path)
      if (!current()) return
      if (siblings.some(sibling => sibling.name === name)) throw new Error("目标名称已存在，请选择其他名称。")
      this.#checkConditions("操作条件已变化，请重新确认重命名。")
      await runtime.renameRemotePath(entryPath, target)
      await this.#succeed(runtime, current, `已重命名为 ${name}`, path)
    })
  }

  /** A folder goes with all that is in it. */
  async remove(entryPath: string): Promise<void> {
    const { name, kind } = this.#entry(entryPath)
    const { path } = this.getSnapshot()
    assertWritable(entryPath)
    if (isVirtualRoot(entryPath)) throw new Error("此项为固件虚拟入口，不能删除；实际存储目录可单独管理。")
    await this.#change(`删除 ${name}`, async (runtime, current) => {
      let removed = 0
      const check = () => {
        if (!current()) throw new Error("连接已变化，已停止删除。")
        this.#checkConditions("操作条件已变化，已停止删除。")
      }
      const steps = {
        list: (directory: string) => runtime.listRemoteDirectory(directory),
        remove: runtime.deleteRemotePath,
        check,
        onRemoved: () => void removed++,
      }
      try {
        await deleteRecursively(steps, entryPath, kind)
      } catch (error) {
        const count = removed > 0 ? `，已删除 ${removed} 项` : ""
        throw new Error(`删除 ${entryPath} 未完成${count}。${fileManagerErrorText(error)}`)
      }
      await this.#succeed(runtime, current, `已删除 ${name}`, path)
    })
  }

  // ---- Folders

  async createDirectory(name: string): Promise<void> {
    const target = this.#writableChild(name)
    const { path } = this.getSnapshot()
    await this.#change(`新建文件夹 ${name}`, async (runtime, current) => {
      await runtime.createRemoteDirectory(target)
      await this.#succeed(runtime, current, `已新建文件夹 ${name}`, path)
    })
  }

  /** Makes a whole path, as far as it is missing. */
  async createMissingDirectory(path: string): Promise<void> {
    const target = validateRemotePath(path)
    assertWritable(target)
    if (target !== this.getSnapshot().missingDirectory) throw new Error("目录状态已变化，请重新读取。")
    await this.#change(`创建目录 ${target}`, async (runtime, current) => {
      const check = () => this.#checkConditions("操作条件已变化，请重新确认创建目录。")
      const directory = await makeDirectories(runtime, target, current, check)
      if (directory === undefined) return
      await this.#succeed(runtime, current, `目录已就绪：${directory}`, directory)
    })
  }

  // ---- The whole card

  format(): Promise<void> {
    return this.#change("正在格式化存储器，请保持连接", async (runtime, current) => {
      try {
        await runtime.formatRemoteStorage()
      } catch (error) {
        const doubt = "格式化未确认完成。固件可能不支持，或操作失败/连接中断；请检查飞控反馈，不要重复点击。"
        throw new Error(`${doubt}${fileManagerErrorText(error)}`)
      }
      if (!current()) return
      this.update({ notice: "飞控已确认格式化完成。", entries: [], loaded: false })
      await this.#list(runtime, current, "/")
    })
  }

  /** Throws the reason when the vehicle can't become a USB drive now. */
  checkMassStorage(): void {
    const { hardware, vehicle } = this.#require().getSnapshot()
    const reason = massStorageSupport(hardware.board?.firmwareVersionParts)
    if (reason) throw new Error(reason)
    if (vehicle?.armed !== false) throw new Error("请先将飞控上锁，再进入大容量存储模式。")
  }

  async enterMassStorage(): Promise<void> {
    this.checkMassStorage()
    await this.#change("正在请求大容量存储模式", async (runtime, current) => {
      await runtime.rebootToMassStorage()
      if (!current()) return
      const isLastAttached = this.#attachments.join()
      await this.#host.massStorageAccepted?.(MASS_STORAGE_ACCEPTED)
      // The host has ended the link by now, and with it this model's state.
      const hasOnlyDetached = this.runtime === undefined && isLastAttached()
      if (current() || hasOnlyDetached) this.update({ error: "", notice: MASS_STORAGE_ACCEPTED })
    })
  }

  // ---- How an action runs

  /** The runtime, when an action may begin now. */
  #require(): FileManagerRuntime {
    const { connected, expert, busy } = this.getSnapshot()
    if (!this.runtime || !connected) throw new Error("请先连接飞控。")
    if (!expert) throw new Error("MAVFTP 仅供专家模式使用。")
    if (busy) throw new Error("请等待当前文件操作完成。")
    return this.runtime
  }

  /** Runs an action that changes the vehicle's files. One that fails may still have changed some. */
  async #change(label: string, action: Action): Promise<void> {
    this.#require()
    const { armed, path } = this.getSnapshot()
    if (armed) throw new Error("请先将飞控上锁，再修改文件或格式化存储器。")
    await this.#run(label, async (runtime, current) => {
      try {
        await action(runtime, current)
      } catch (error) {
        if (current()) await this.#list(runtime, current, path).catch(() => {})
        throw error
      }
    })
  }

  /** What fails before the action begins is thrown; what fails in it stands in the snapshot. */
  async #run(label: string, action: Action): Promise<void> {
    const runtime = this.#require()
    const current = this.joinTurn()
    this.update({ busy: label, error: "", notice: "", progress: undefined, missingDirectory: undefined })
    try {
      await action(runtime, current)
    } catch (error) {
      if (current()) this.update({ error: fileManagerErrorText(error) })
      // "Cancelling" is over.
      if (current() && this.#transfer?.signal.aborted) this.update({ notice: "" })
    }
    if (!current()) return
    this.#transfer = undefined
    this.update({ busy: "", progress: undefined })
  }

  async #succeed(runtime: FileManagerRuntime, current: Current, notice: string, path: string): Promise<void> {
    if (!current()) return
    this.update({ notice })
    await this.#list(runtime, current, path)
  }

  /** Whether the action that the user confirmed may still change anything. */
  #checkConditions(refusal: string): void {
    const { expert, armed } = this.getSnapshot()
    if (!expert || armed) throw new Error(refusal)
  }

  #entry(path: string): RemoteEntry {
    const entry = this.getSnapshot().entries.find(candidate => candidate.path === path)
    if (!entry) throw new Error("目录内容已变化，请刷新后重试。")
    return entry
  }

  #writableChild(name: string): string {
    const target = childRemotePath(this.getSnapshot().path, name)
    assertWritable(target)
    return target
  }
}

const MASS_STORAGE_ACCEPTED =
  "飞控已接受大容量存储模式请求。请通过 USB 在系统文件管理器中查看存储设备；使用完毕后安全弹出磁盘，并将飞控完全断电后重新上电。"

function assertWritable(path: string): void {
  if (!isWritableRemotePath(path)) throw new Error("内部系统与固件资源仅允许读取。")
}

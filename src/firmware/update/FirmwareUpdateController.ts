// Behind the firmware screen: follows the connected board, keeps what the user has chosen, fetches and checks the
// firmware, and runs one operation at a time. What was chosen and loaded outlives the link, because two of the three
// ways to write it begin only when the link has ended.
import { errorText } from "../../basics/errorText"
import { sameItems } from "../../basics/records"
import { Turns } from "../../basics/Turns"
import type { FirmwareManifestEntry } from "../../contracts/desktop"
import type { Held } from "../../contracts/pages"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import {
  type Guard,
  guardText,
  isDisarmed,
  isIdle,
  isLinkOpen,
  isTableComplete,
  isVehicleThere,
} from "../../editing/guards"
import { type TurnEnd, VehicleController } from "../../editing/VehicleController"
import {
  type BoardTarget,
  compareFirmwareVersions,
  type FirmwareVehicle,
  filterFirmwareBuilds,
  suggestBuild,
} from "../builds/filterFirmwareBuilds"
import { isSameImage, verifyAbin } from "../images/abin"
import { progressFilter } from "../timing"
import { DownloadCache } from "./DownloadCache"
import {
  abinAddress,
  type CapturedVehicle,
  type CurrentBoard,
  FIRST_STATE,
  type FirmwareCommand,
  type FirmwareRuntime,
  type FirmwareSnapshot,
  type FirmwareState,
  type FirmwareUpdateHost,
  firmwareVehicleOf,
  hexAddress,
  type LoadedApj,
  NOTHING_LOADED,
  NOTHING_SAID,
  readCurrentBoard,
  summarize,
} from "./firmwareState"
import {
  commandOperation,
  type FlashConsent,
  flashOperation,
  type Operation,
  type OperationContext,
} from "./operations"
import { readFirmwareFile } from "./readFirmwareFile"

export type FirmwareChoice = Partial<Pick<FirmwareState, "vehicle" | "channel" | "mode">> & {
  readonly target?: string
}

const LOADED = "固件已载入，尚未写入飞控。"
const UNLOADED = "所连飞控与之前的不同，先前载入的固件已移除，请重新载入。"

const GUARD: Guard = [
  [isVehicleThere, "请连接飞控并等待有效心跳。"],
  [isDisarmed, "飞控已解锁，请先上锁。"],
  [isIdle, "请先结束电机测试或校准。"],
]

export class FirmwareUpdateController extends VehicleController<
  FirmwareState,
  FirmwareSnapshot,
  FirmwareRuntime
> {
  readonly targets: readonly BoardTarget[]
  readonly #host: FirmwareUpdateHost
  readonly #cache = new DownloadCache()
  readonly #selections = new Turns()
  readonly #listings = new Turns()
  readonly #isWorthReporting: ReturnType<typeof progressFilter>
  #attachingOverUsb = false
  /** The board and firmware for which an update was last looked for unasked. */
  #autoKey = ""
  /** The board of this link that the target has followed. Afterwards the user may choose another. */
  #followedBoard: string | undefined
  /** What was connected last, also over another link. */
  #followedVehicle: FirmwareVehicle | undefined
  #active = false

  constructor(host: FirmwareUpdateHost) {
    super(FIRST_STATE)
    this.#host = host
    this.targets = Object.freeze(host.targets.map(target => Object.freeze({ ...target })))
    this.#isWorthReporting = progressFilter(host.now)
  }

  protected describe(vehicle: RuntimeSnapshot | undefined): FirmwareSnapshot {
    const { entries, loaded, sdBytes, ...shown } = this.state
    const connected = isConnected(vehicle)
    return {
      ...shown,
      connected,
      blocked: connected ? guardText(GUARD, vehicle) : "",
      listed: entries !== undefined,
      builds:
        entries && shown.target
          ? filterFirmwareBuilds(entries, shown.target, shown.vehicle, shown.channel)
          : [],
      loaded: loaded && summarize(loaded),
      sdReady: sdBytes !== undefined,
    }
  }

  // ---- The connected board

  override attach(runtime: FirmwareRuntime, usb = false): void {
    this.#attachingOverUsb = usb
    super.attach(runtime)
  }

  /** While the screen is shown, the builds for a chosen target are listed unasked. */
  setActive(active: boolean): void {
    this.#active = active
    const vehicle = active && this.vehicle
    if (vehicle) this.observe(vehicle)
    this.#listUnasked()
  }

  protected override whileAttached(): readonly (() => void)[] {
    this.update({ usb: this.#attachingOverUsb, current: undefined })
    return []
  }

  protected override onTurnEnded(why: TurnEnd): FirmwareState {
    this.#autoKey = ""
    this.#followedBoard = undefined
    if (why === "vehicle-changed") return { ...this.state, ...this.#nothingSaid(), update: undefined }
    return { ...this.state, update: undefined, ...(why === "detached" && { usb: false }) }
  }

  protected override observe(vehicle: RuntimeSnapshot): void {
    const board = isConnected(vehicle) && readCurrentBoard(vehicle)
    if (board) this.#followBoard(board, isTableComplete(vehicle))
    if (this.state.update && !isLinkOpen(vehicle)) this.update({ update: undefined })
  }

  #followBoard(board: CurrentBoard, hasParameters: boolean): void {
    const { current: before, loaded } = this.state
    if (!before) this.update(this.#nothingSaid())
    if (!sameItems(before && Object.values(before), Object.values(board))) this.update({ current: board })
    this.#followVehicle(firmwareVehicleOf(board) ?? "Copter")
    if (hasParameters && board.name !== this.#followedBoard) this.#chooseLike(board)
    if (before && isAnotherBoard(before, board)) {
      this.#selections.begin()
      this.update({ ...NOTHING_LOADED, update: undefined })
    }
    if (loaded && !this.state.loaded) this.update({ notice: UNLOADED })
    const key = [board.name, board.boardId, board.version, board.heli].join("|")
    if (board.name && board.version && hasParameters && key !== this.#autoKey) {
      this.#autoKey = key
      void this.checkUpdate()
    }
    this.#listUnasked()
  }

  #listUnasked(): void {
    const { target, entries, listBusy, listError } = this.state
    if (this.#active && target && !entries && !listBusy && !listError) void this.refreshBuilds()
  }

  /** Two kinds may have the same board. What the user chooses stays until the other kind answers, and his own file longer. */
  #followVehicle(vehicle: FirmwareVehicle): void {
    const before = this.#followedVehicle
    this.#followedVehicle = vehicle
    if (!before || [before, this.state.vehicle].includes(vehicle)) return
    this.#selections.begin()
    this.update({ vehicle, ...(this.state.loaded?.entry && NOTHING_LOADED) })
  }

  #chooseLike(board: CurrentBoard): void {
    this.#followedBoard = board.name
    const { target: before, usb } = this.state
    // The text with its name may get lost. Then what was chosen for such a board stays.
    const isNameLost = board.name === "" && board.boardId === before?.boardId
    const target = isNameLost ? before : this.#findTarget(board.name)
    if (target?.name === before?.name) return
    // A file of the user's own may have been loaded before any board was known.
    if (before) this.#selectTarget(target)
    else this.update({ target })
    this.update({ vehicle: firmwareVehicleOf(board) ?? "Copter", ...(target && !usb && { mode: "sd" }) })
  }

  /** What was listed and loaded for another board must not be written to this one. */
  #selectTarget(target: BoardTarget | undefined): void {
    this.#selections.begin()
    this.#listings.begin()
    this.#unload({ target, entries: undefined, listError: "", listBusy: false })
  }

  /** What was said of one vehicle is over when another answers, unless an operation still runs. */
  #nothingSaid(): Partial<FirmwareState> {
    return this.state.busy ? {} : { ...NOTHING_SAID, identity: undefined }
  }

  /** The catalogue doesn't know every board. The connected one is a target, too. */
  #findTarget(name: string): BoardTarget | undefined {
    const wanted = name.trim().toLowerCase()
    const { current } = this.state
    const targets = current
      ? [...this.targets, { name: current.name, boardId: current.boardId }]
      : this.targets
    return wanted ? targets.find(target => target.name.toLowerCase() === wanted) : undefined
  }

  guard(): FirmwareRuntime {
    return this.pass(GUARD).runtime
  }

  capture(): CapturedVehicle {
    const port = this.guard()
    const isCurrent = this.joinTurn()
    const check = () => {
      if (!isCurrent()) throw new Error("连接已变化，请重新操作。")
      this.guard()
    }
    return { port, check }
  }

  // ---- What the user chooses, and what the server has

  configure({ target: name, ...choice }: FirmwareChoice): void {
    this.#requireIdle()
    const target = name === undefined ? undefined : this.#findTarget(name)
    if (name !== undefined && !target) throw new Error("请选择列表中的准确飞控型号。")
    const { usb, artifactRevision } = this.state
    if (choice.mode && choice.mode !== "sd" && isConnected(this.vehicle) && !usb)
      throw new Error("非 USB 连接仅支持 SD 卡升级。")
    if (target) this.#followedBoard = this.state.current?.name
    this.#selections.begin()
    this.#listings.begin()
    this.update({
      ...choice,
      ...(target && { target, entries: undefined, listError: "" }),
      ...((target || choice.vehicle || choice.channel) && NOTHING_LOADED),
      ...NOTHING_SAID,
      identity: undefined,
      listBusy: false,
      artifactRevision: artifactRevision + 1,
    })
  }

  /** Never fails: see `listError`. */
  async refreshBuilds(): Promise<void> {
    const { target } = this.state
    if (!target) return
    const isSameSelection = this.#selections.join()
    const isNewest = this.#listings.begin()
    this.update({ listBusy: true, listError: "" })
    const outcome = await this.#host.list(target.boardId).then(
      entries => (isSameSelection() ? { entries } : {}),
      (cause: unknown) => ({ listError: `固件列表读取失败：${cause}` }),
    )
    if (isNewest()) this.update({ ...outcome, listBusy: false })
  }

  /** Never fails: see `updateError`. */
  async checkUpdate(): Promise<void> {
    const { current } = this.state
    if (!current?.name || !current.version) return
    const isSameLink = this.joinTurn()
    this.update({ updateError: "" })
    try {
      const entries = await this.#host.list(current.boardId)
      if (!isSameLink() || this.state.current !== current) return
      const vehicle = firmwareVehicleOf(current)
      const version = vehicle && filterFirmwareBuilds(entries, current, vehicle, "stable")[0]?.versionStr
      const isNewer = version && compareFirmwareVersions(version, current.version) > 0
      this.update({ update: isNewer ? { version, target: current.name } : undefined })
    } catch (cause) {
      if (isSameLink()) this.update({ update: undefined, updateError: `版本检查失败：${cause}` })
    }
  }

  // ---- Loading

  clearCache(): void {
    this.#requireIdle()
    this.#cache.clear()
    this.#unload({
      ...NOTHING_SAID,
      identity: undefined,
      cache: this.#cache.size,
      notice: "固件缓存已清理。",
    })
  }

  loadFile(name: string, bytes: Uint8Array): Promise<void> {
    return this.run("读取本地固件", async () => {
      this.#unload({ sdStatus: "本地 APJ 不代表支持 SD 卡升级，请选择官方构建检测。" })
      await this.parse(name, bytes)
      this.update({ notice: LOADED })
    })
  }

  async downloadBuild(address: string): Promise<void> {
    const build = this.getSnapshot().builds.find(({ url }) => url === address)
    if (!build) throw new Error("固件选择已变化，请重新选择。")
    await this.run("下载固件", async () => {
      await this.#loadBuild(build, this.state.mode === "dfu" ? hexAddress(address) : address)
      this.update({ notice: LOADED })
      const { mode, loaded } = this.state
      if (mode === "sd" && loaded?.kind === "apj") await this.#probeSdImage(loaded, build)
    })
  }

  /** Looks whether the loaded firmware can go onto the SD card. Without one, it loads the named build first. */
  probeSd(address: string): Promise<void> {
    return this.run("检测 SD 升级", async () => {
      const { builds, channel } = this.getSnapshot()
      const before = this.state.loaded?.kind === "apj" ? this.state.loaded : undefined
      const build =
        before?.entry ?? builds.find(({ url }) => url === address) ?? suggestBuild(builds, channel)
      if (!build) throw new Error("请先选择飞控型号并查询固件版本，再检测 SD 升级支持。")
      if (!before) await this.#loadBuild(build, build.url)
      const { loaded } = this.state
      if (loaded?.kind === "apj") await this.#probeSdImage(loaded, build)
    })
  }

  /** Only another board makes a file worthless. A link may come and go while a long download runs. */
  async parse(name: string, bytes: Uint8Array, entry?: FirmwareManifestEntry): Promise<void> {
    const isUnchanged = this.#selections.join()
    const firmware = await readFirmwareFile(this.#host, name, bytes, this.state.target)
    if (!isUnchanged()) throw new Error("连接或型号已变化，请重新载入固件。")
    this.update({ loaded: { ...firmware, ...(entry && { entry }) } })
  }

  async #loadBuild(build: FirmwareManifestEntry, address: string): Promise<void> {
    const isUnchanged = this.#selections.join()
    this.#unload()
    await this.#useDownload(address, async bytes => {
      if (!isUnchanged()) throw new Error("连接或型号已变化，请重新下载。")
      await this.parse(address.slice(address.lastIndexOf("/") + 1), bytes, build)
    })
  }

  /** A file of the user's own passes for the build only once it has proved to hold the same image. */
  async #probeSdImage(loaded: LoadedApj, entry: FirmwareManifestEntry): Promise<void> {
    // An .abin file has no place for what belongs into external flash.
    if (loaded.extf) return this.update({ sdStatus: "未确认 SD 升级支持：此镜像无法验证 SD 升级兼容性。" })
    this.update({ sdBytes: undefined, sdStatus: "正在检测官方 ABIN" })
    await this.#useDownload(abinAddress(entry.url), sdBytes => {
      const image = verifyAbin(sdBytes, this.#host.decode, this.#host.md5)
      if (!isSameImage(image, loaded.image)) throw new Error("ABIN 与所选 APJ 的镜像不一致。")
      if (this.state.loaded !== loaded) throw new Error("固件选择已变化，请重新检测。")
      const sdStatus = "此构建提供 ABIN；已校验镜像一致性。已安装的 Bootloader 仍须支持 SD 升级。"
      this.update({ loaded: { ...loaded, entry }, sdBytes, sdStatus })
    }).catch((cause: unknown) => this.update({ sdStatus: `未确认 SD 升级支持：${cause}` }))
  }

  /** Keeps only what was of use: a damaged file in the cache would spoil every further attempt. */
  async #useDownload(address: string, use: (bytes: Uint8Array) => void | Promise<void>): Promise<void> {
    const cached = this.#cache.get(address)
    const bytes = cached ?? (await this.#host.download(address))
    await use(bytes)
    if (cached) return
    this.#cache.add(address, bytes)
    this.update({ cache: this.#cache.size })
  }

  #unload(more: Partial<FirmwareState> = {}): void {
    this.update({ ...NOTHING_LOADED, artifactRevision: this.state.artifactRevision + 1, ...more })
  }

  // ---- Operations

  async command(kind: FirmwareCommand, confirmed: boolean): Promise<void> {
    await this.#operate(commandOperation(this.#context(), kind, confirmed))
  }

  async flash(consent: FlashConsent): Promise<void> {
    await this.#operate(flashOperation(this.#context(), consent))
  }

  held(): Held {
    const { busy, writing } = this.state
    return {
      ...(busy && { restart: "请等待固件操作完成，再安装软件更新。" }),
      ...(writing && { closing: "固件操作正在进行。现在关闭，设备可能无法启动，需要重新刷写。" }),
    }
  }

  /** `writing`: see the state. */
  async run(label: string, step: () => Promise<void>, writing = false): Promise<void> {
    if (this.state.busy) throw new Error("已有固件操作正在进行。")
    this.update({ ...NOTHING_SAID, busy: label, writing })
    try {
      await step()
    } catch (failure) {
      this.update({ error: errorText(failure, String(failure)) })
      throw failure
    } finally {
      this.update({ busy: "", writing: false })
    }
  }

  readonly report = (label: string, ratio?: number): void => {
    if (!this.#isWorthReporting(label, ratio) && this.state.progress) return
    this.update({ progress: { label, ...(ratio !== undefined && { ratio }) } })
  }

  #operate({ label, step }: Operation): Promise<void> {
    return this.run(label, async () => this.update(await step()), true)
  }

  #context(): OperationContext {
    return {
      host: this.#host,
      state: this.state,
      connected: isConnected(this.vehicle),
      report: this.report,
      capture: () => this.capture(),
      release: async ({ port }) => {
        if (port === this.runtime) await this.#host.disconnect()
      },
    }
  }

  #requireIdle(): void {
    if (this.state.busy) throw new Error("请等待当前固件操作完成。")
  }
}

const isAnotherBoard = (before: CurrentBoard, now: CurrentBoard): boolean =>
  before.boardId !== now.boardId || (before.name !== "" && now.name !== "" && before.name !== now.name)

const isConnected = (vehicle: RuntimeSnapshot | undefined) => vehicle?.connection.kind === "connected"

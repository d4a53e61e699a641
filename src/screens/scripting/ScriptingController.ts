// Lua scripts: those on the vehicle, its script engine, and the user's library. Work on the vehicle runs as one
// labelled action at a time, which looks between its steps whether link, vehicle and directory are still the same.
import { errorText } from "../../basics/errorText"
import { hasLuaEnding } from "../../basics/luaSource"
import { Turns } from "../../basics/Turns"
import type { RemoteEntry } from "../../contracts/files"
import type { Held } from "../../contracts/pages"
import type { TableReference, WorkbookReference } from "../../contracts/reference"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import {
  type Guard,
  guardText,
  isDisarmed,
  isIdle,
  isLinkUp,
  isOtherVehicle,
  isTableComplete,
  isVehicleThere,
} from "../../editing/guards"
import { awaitsRestart } from "../../editing/sinceStart"
import { type FollowedRuntime, VehicleController } from "../../editing/VehicleController"
import type { RestartVehicle } from "../../editing/VehicleRestart"
import { parameterValue } from "../../editing/vehicleFacts"
import { type WritingRuntime, writeParameters } from "../../editing/writeRun"
import { lookupWorkbookReference } from "../../metadata/workbook"
import { workbookContextFromFirmware } from "../../metadata/workbookContext"
import { childRemotePath } from "../../parameters/mavftp/remotePathRules"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import {
  type LibraryState,
  type ScriptDraft,
  type ScriptingHost,
  ScriptLibrary,
  type ScriptLibraryEntry,
} from "./ScriptLibrary"
import { SAMPLE_SCRIPTS } from "./sampleScripts"
import { SCRIPT_DIRECTORIES, type ScriptDirectory, validateScriptUpload } from "./scriptRules"
import { findNamesakes, listDirectory, type ScriptCard, uploadScript } from "./vehicleScripts"

type ScriptingRuntime = FollowedRuntime &
  WritingRuntime &
  ScriptCard &
  Pick<ArduPilotRuntime, "restartScripting" | "stopScripting">

type State = {
  readonly dir: ScriptDirectory
  /** Nothing until the directory is read. */
  readonly installed: readonly RemoteEntry[] | undefined
  readonly loading: boolean
  /** The label of the action that runs. */
  readonly busy: string
  /**
   * Cleared when an action or a listing begins, whereas a notice survives a listing.
   */
  readonly error: string
  readonly notice: string
}

export type ScriptingSnapshot = State &
  LibraryState & {
    readonly connected: boolean
    /**
     * The reason GUARD gives at present against working on the vehicle.
     */
    readonly blocked: string
    /** Neither copter nor plane: its scripts are managed, but Lua is not switched on or off. */
    readonly otherVehicle: boolean
    /** SCR_ENABLE. */
    readonly enable: number | undefined
    /** The vehicle has started with another SCR_ENABLE. */
    readonly rebootRequired: boolean
    readonly enableMeta: WorkbookReference
    /** SCR_HEAP_SIZE. */
    readonly heap: number | undefined
    readonly context: TableReference | undefined
    /** Another number for each link, vehicle and directory. */
    readonly session: number
  }

/** `check` throws when the work must not go on. */
type Step = { readonly runtime: ScriptingRuntime; readonly check: () => void }

/**
 * The state at the start and after each ended turn, when everything but the directory is dropped.
 */
const AT_REST: State = {
  dir: SCRIPT_DIRECTORIES[0],
  installed: undefined,
  loading: false,
  busy: "",
  error: "",
  notice: "",
}

/**
 * One list for three uses: the reason shown on the screen, the checks before and between the steps
 * of an action, and the guard handed to the parameter write.
 */
const GUARD: Guard = [
  [isLinkUp, "请连接飞控并等待链路恢复。"],
  [isDisarmed, "飞控已解锁，请先上锁。"],
  [isTableComplete, "请等待参数读取完成。"],
  [isIdle, "请先结束电机测试或校准。"],
]

const OVERTAKEN = "连接或脚本目录已变化，请重新操作。"

export class ScriptingController extends VehicleController<State, ScriptingSnapshot, ScriptingRuntime> {
  readonly #library: ScriptLibrary
  readonly #restart: RestartVehicle
  /**
   * Tells apart listings within one turn, which `joinTurn` alone would all accept.
   */
  readonly #listings = new Turns()
  /** Whether the editor holds changes that were neither saved nor sent. Its dialog answers. */
  isEditing = () => false
  #active = false
  /** The directory is read by itself once in each turn. */
  #listedSession: number | undefined

  constructor(host: ScriptingHost, restart: RestartVehicle) {
    super(AT_REST)
    this.#restart = restart
    this.#library = new ScriptLibrary(host, SAMPLE_SCRIPTS, () => this.emit())
  }

  held(): Held {
    return this.isEditing()
      ? {
          closing: "脚本有未保存的修改。现在关闭，修改会丢失。",
          restart: "请先保存正在编辑的脚本，再安装软件更新。",
        }
      : {}
  }

  saveCopy(draft: ScriptDraft): Promise<ScriptLibraryEntry> {
    return this.#library.saveCopy(draft)
  }

  removeLocal(id: string): Promise<void> {
    return this.#library.removeLocal(id)
  }

  /**
   * Observes at once, because the page may be opened when the vehicle is already complete and no
   * further news would start the listing.
   */
  setActive(active: boolean): void {
    this.#active = active
    this.observe(this.vehicle)
  }

  setDirectory(path: string): void {
    // A running action reads the directory from the state, so it must not change underneath it.
    if (this.state.busy) throw new Error("请等待当前操作完成。")
    const dir = SCRIPT_DIRECTORIES.find(known => known === path)
    if (!dir) throw new Error("脚本目录无效。")
    if (dir === this.state.dir) return
    // Ending the turn first makes a listing that still runs for the old directory outdated, so its
    // result is dropped. The observation at the end then sees a new session and reads the new
    // directory.
    this.endTurn()
    this.update({ dir, installed: undefined, loading: false })
    this.observe(this.vehicle)
  }

  /** Never fails. Of two listings the newer one counts. */
  async refresh(): Promise<void> {
    const { runtime } = this
    if (!runtime || this.vehicle?.connection.kind !== "connected") return
    // The first test fails after a change of link, vehicle or directory, the second once a later
    // listing has begun. Both are taken before the wait, or they would describe the wrong moment.
    const [isCurrent, isNewest] = [this.joinTurn(), this.#listings.begin()]
    this.update({ loading: true, error: "" })
    // The second handler turns a failure into state, which is why the callers need no `catch`.
    const changes = await listDirectory(runtime, this.state.dir).then(
      entries => ({ installed: scriptsAmong(entries) }),
      failure => ({ installed: undefined, error: `脚本列表读取失败：${failure}` }),
    )
    // An overtaken listing changes nothing, not even `loading`: that belongs to the newer one or
    // was reset with the turn.
    if (isCurrent() && isNewest()) this.update({ ...changes, loading: false })
  }

  /** True when the upload would replace something. */
  async prepareUpload(name: string, text: string): Promise<boolean> {
    validateScriptUpload(name, text)
    // Only looks, so it runs outside `#action`: no label is shown, and a failure goes to the
    // caller alone.
    const { runtime, check } = this.#begin()
    const namesakes = await findNamesakes(runtime, this.state.dir, name)
    check()
    return namesakes.length > 0
  }

  async upload(name: string, text: string, overwrite = false): Promise<true> {
    // Done before the action starts, so an unusable script neither marks the screen busy nor
    // clears its last message.
    const bytes = validateScriptUpload(name, text)
    await this.#action(`上传 ${name}`, async ({ runtime, check }) => {
      // `check` is handed on so that the upload can stop between its own steps.
      await uploadScript(runtime, { dir: this.state.dir, name, bytes, overwrite }, check)
      await this.refresh()
      check()
    })
    return true
  }

  async remove(name: string, confirmed = false): Promise<void> {
    if (!confirmed) throw new Error("删除需要确认。")
    await this.#action(`删除 ${name}`, async ({ runtime, check }) => {
      const path = childRemotePath(this.state.dir, name)
      // Stands before the deletion, so that a wrong name reaches the vehicle with no request at
      // all.
      if (!hasLuaEnding(name)) throw new Error("只能删除 Lua 文件。")
      await runtime.deleteRemotePath(path, "file")
      check()
      // Set before the listing is read again, which leaves notices alone, so the message stays
      // even if that reading fails.
      this.update({ notice: `${name} 已删除；内存中已运行的脚本需停止或重启脚本系统。` })
      await this.refresh()
      check()
    })
  }

  setEnabled(on: boolean): Promise<void> {
    return this.#action("写入 SCR_ENABLE", async ({ runtime }) => {
      const { enable, enableMeta, context } = this.getSnapshot()
      if (enable === undefined || !context || !enableMeta.available)
        throw new Error("当前固件未提供可用的 SCR_ENABLE 参数。")
      const value = Number(on)
      // The reference for this firmware must list the value itself, 1 for on and 0 for off; a
      // known parameter isn't enough.
      if (!enableMeta.options.some(option => option.value === value))
        throw new Error("当前版本未定义该开关值。")
      // The write gets its own hold on the turn and the guard, so `check` isn't needed here.
      const outcome = await writeParameters(runtime, this.joinTurn(), {
        items: [{ id: "SCR_ENABLE", value }],
        guard: GUARD,
        options: () => ({ tableReference: context, tolerance: 1e-12 }),
        mismatchText: () => "SCR_ENABLE 回读不一致，未确认修改。",
      })
      // Three ends are told apart: done, failed with its reason, and any other, reported as
      // overtaken.
      if (outcome.end !== "done") throw new Error(outcome.end === "failed" ? outcome.reason : OVERTAKEN)
      this.update({ notice: "SCR_ENABLE 已写入并回读；需重启飞控使设置生效。" })
    })
  }

  command(command: "restart" | "stop"): Promise<void> {
    const verb = command === "restart" ? "重启" : "停止"
    return this.#action(`${verb}脚本系统`, async ({ runtime, check }) => {
      // Inside the action, so that the refusal also appears on the screen as its error.
      if (this.getSnapshot().enable !== 1) throw new Error("请先启用 Lua 并重启飞控。")
      await (command === "restart" ? runtime.restartScripting() : runtime.stopScripting())
      check()
      this.update({ notice: `飞控已接受${verb}脚本系统命令；运行结果请查看飞控消息。` })
    })
  }

  async reboot(): Promise<void> {
    const notice = "已发送重启飞控请求，请等待飞控重启后重新连接。"
    // The notice comes from the callback given to the restart. No check follows, since a vehicle
    // that restarts drops its link and would fail it.
    await this.#action("重启飞控", () => this.#restart(() => this.update({ notice })))
  }

  #begin(): Step {
    if (!this.runtime) throw new Error("请先连接飞控。")
    const { runtime } = this.pass(GUARD)
    const isCurrent = this.joinTurn()
    const check = () => {
      // The turn is asked before the guard, so a changed vehicle or directory is reported as that
      // and not as some unmet condition of the new one.
      if (!isCurrent()) throw new Error(OVERTAKEN)
      this.pass(GUARD)
    }
    return { runtime, check }
  }

  async #action(label: string, work: (step: Step) => Promise<void>): Promise<void> {
    if (this.state.busy) throw new Error("已有脚本操作正在进行。")
    // Refusals up to here are thrown without touching the state. Nothing is awaited between the
    // test of `busy` and its setting, so two actions can't both get through.
    const step = this.#begin()
    const isCurrent = this.joinTurn()
    this.update({ busy: label, error: "", notice: "" })
    try {
      await work(step)
    } catch (failure) {
      // Once the turn has ended, the state was reset and belongs to the next one; a late failure
      // or end must not write into it. The failure is still thrown, so that the caller, such as
      // the editor, learns of it.
      if (isCurrent()) this.update({ error: errorText(failure, "操作失败。") })
      throw failure
    } finally {
      if (isCurrent()) this.update({ busy: "" })
    }
  }

  protected override observe(vehicle: RuntimeSnapshot | undefined): void {
    if (!this.#active || this.#listedSession === this.session) return
    // Waits for the complete parameter table; until then the session stays unmarked and later news
    // tries again.
    if (!vehicle || !isVehicleThere(vehicle) || !isTableComplete(vehicle)) return
    // Marked before reading, so that further news during the listing doesn't start another. A
    // failed listing isn't repeated by itself either.
    this.#listedSession = this.session
    void this.refresh()
  }

  /**
   * The directory is the user's choice and outlives the link; listing, label and messages belong
   * to the ended turn.
   */
  protected override onTurnEnded(): State {
    return { ...AT_REST, dir: this.state.dir }
  }

  protected describe(vehicle: RuntimeSnapshot | undefined): ScriptingSnapshot {
    // Without a known vehicle type and firmware there may be no context, and `setEnabled` then
    // refuses to write.
    const context = workbookContextFromFirmware(
      vehicle?.vehicle?.vehicle,
      vehicle?.hardware.board?.firmwareVersion,
    )
    return {
      ...this.#library.getSnapshot(),
      ...this.state,
      connected: vehicle?.connection.kind === "connected",
      blocked: guardText(GUARD, vehicle),
      otherVehicle: isOtherVehicle(vehicle),
      enable: parameterValue(vehicle, "SCR_ENABLE"),
      rebootRequired: awaitsRestart(vehicle, ({ id }) => id === "SCR_ENABLE"),
      enableMeta: lookupWorkbookReference("SCR_ENABLE", context),
      heap: parameterValue(vehicle, "SCR_HEAP_SIZE"),
      context,
      session: this.session,
    }
  }
}

/**
 * A directory whose name ends like a script is left out. Filtering makes a new array, so sorting
 * it doesn't disturb the given entries.
 */
const scriptsAmong = (entries: readonly RemoteEntry[]): readonly RemoteEntry[] =>
  entries
    .filter(({ kind, name }) => kind === "file" && hasLuaEnding(name))
    .sort((a, b) => a.name.localeCompare(b.name))

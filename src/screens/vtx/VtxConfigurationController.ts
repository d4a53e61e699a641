// The video transmitter's settings and its band table. The table comes from the user band parameters where the
// firmware has them, else from its file, else the built-in one stands in. Settings become drafts, and a changed
// table a pending copy; only the switch and the option bits are written at once.
import { hasBit, withBit } from "../../basics/bits"
import { errorText } from "../../basics/errorText"
import { withoutUndefined } from "../../basics/records"
import type { IsCurrent } from "../../basics/Turns"
import type { Held } from "../../contracts/pages"
import type { ParameterEntry } from "../../contracts/parameters"
import type { ParameterOption } from "../../contracts/profiles"
import type { VtxReference } from "../../contracts/reference"
import type { VtxTable } from "../../contracts/services"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { type Drafts, heldChanges, NO_DRAFTS, withDraft, withoutDraft } from "../../editing/drafts"
import {
  AT_REST,
  EditingController,
  type EditingRuntime,
  type EditingSnapshot,
  type EditingState,
} from "../../editing/EditingController"
import {
  COPTER_OR_PLANE_ONLY,
  type Guard,
  guardText,
  hasReferenceRelease,
  isCopterOrPlane,
  isDisarmed,
  isIdle,
  isLinkUp,
  isTableComplete,
  isVehicleThere,
  refuse,
} from "../../editing/guards"
import { awaitsRestart } from "../../editing/sinceStart"
import {
  parametersById,
  parameterValue,
  type ReferenceRelease,
  referenceRelease,
} from "../../editing/vehicleFacts"
import type { WriteRun } from "../../editing/writeRun"
import { lookupVtxReference } from "../../metadata/features/vtx"
import { checkParameterValue } from "../../parameters/writes/checkValue"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import { createDefaultVtxTable, DEFAULT_VTX_BANDS, MAX_BANDS, sameVtxTable } from "../../runtime/vtx/bands"
import { decodeVtxTable, VTX_TABLE_PATH } from "../../runtime/vtx/tableBlob"
import { isMilliwatts, parseVtxTableImport, type VtxTableImport } from "../../runtime/vtx/tableImport"
import { validateVtxTable } from "../../runtime/vtx/validateVtxTable"
import { BANDS_WITH_USER_BANDS, isUnusedBand, parameterTable, VTX_USER_BAND_PARAMETERS } from "./userBands"
import {
  configurationAvailable,
  forcesPit,
  hasAll,
  hasUserBands,
  POWER_PARAMETERS,
  VTX_PARAMETERS,
  VTX_POWER_TABLE_PARAMETERS,
  withForcedPit,
} from "./vtxParameters"
import { inWriteOrder, planVtxWrites, type VtxPlan, type VtxTableSource, type VtxWrite } from "./vtxPlan"

/**
 * What the controller needs from the runtime. `refreshParameters` may be missing; then
 * `setEnabled` refuses before it writes.
 */
export type VtxConfigurationPort = EditingRuntime &
  Pick<ArduPilotRuntime, "downloadRemoteFile" | "writeVtxTable"> & {
    /** Reads the parameter table anew, and fails when that fails. */
    readonly refreshParameters?: () => Promise<void>
  }

/**
 * A parameter as the screen shows it. One that the vehicle doesn't list has no field at all.
 */
export type VtxField = {
  readonly id: string
  readonly current: number
  /** The draft, if there is one. */
  readonly value: number
  readonly meta: VtxReference | undefined
}

/**
 * What the last reading found. `detected` is undefined while the source is "pending", and also for
 * "parameters", where the table is derived on demand.
 */
type Reading = {
  readonly source: VtxTableSource
  readonly detected: VtxTable | undefined
  readonly readNote: string
}

/**
 * Holds just what can't be derived. The current table, the plan and the fields are worked out from
 * this and the vehicle for each snapshot.
 */
type State = EditingState &
  Reading & {
    readonly drafts: Drafts
    /** The pending table. */
    readonly imported: VtxTableImport | undefined
    /**
     * Whether the powers of the pending table are to be written with it. While they are, power
     * parameters can't be drafted.
     */
    readonly includePower: boolean
    /** What the parameters behind the pending table held when it was made. */
    readonly sourceValues: ReadonlyMap<string, number | undefined>
  }

export type VtxConfigurationSnapshot = Omit<State, "detected" | "drafts" | "sourceValues"> &
  EditingSnapshot & {
    readonly version: ReferenceRelease | undefined
    readonly optionDefinitions: readonly ParameterOption[]
    readonly blocked: string
    readonly current: VtxTable | undefined
    readonly preview: VtxTable | undefined
    readonly plan: readonly VtxWrite[]
    readonly planError: string
    readonly tableChanged: boolean
    readonly dirty: boolean
    readonly fields: readonly VtxField[]
    readonly configurationAvailable: boolean
    readonly userBands: boolean
    readonly powerSupported: boolean
    readonly connected: boolean
  }

const READ_GUARD: Guard = [
  [isVehicleThere, "请连接飞控后读取 VTX 配置。"],
  [isCopterOrPlane, COPTER_OR_PLANE_ONLY],
  [isTableComplete, "正在读取参数，完成后显示可用功能。"],
  [vehicle => parametersById(vehicle).has("VTX_ENABLE"), "当前固件未提供 VTX 控制参数。"],
]
/**
 * Includes the guard for reading, so whatever prevents reading prevents writing too. It is checked
 * when an action starts, again before a table is uploaded, and handed to the parameter writes.
 */
const WRITE_GUARD: Guard = [
  ...READ_GUARD,
  [isDisarmed, "飞控已解锁，配置暂不可修改。"],
  [hasReferenceRelease, "等待识别飞控固件版本，识别后可修改 VTX 配置。"],
  [isIdle, "请先结束校准或电机任务。"],
]

/**
 * "pending" is what makes `#maybeLoad` read, so going back to this state asks for a new reading.
 */
const NOT_READ: Reading = { source: "pending", detected: undefined, readNote: "" }
/**
 * These three are cleared together: `sourceValues` means nothing without its pending table. The
 * shared empty map is never altered, since updates put a new map in its place.
 */
const NO_CHANGES = { drafts: NO_DRAFTS, imported: undefined, sourceValues: new Map<string, number>() }
const UNKNOWN_OPTION = "未知的 VTX 选项。"

const changedText = (id: string) => `${id} 在草稿期间发生变化，请撤销后重新编辑。`
/**
 * The built-in table didn't come from the vehicle, so there is nothing there that an edited copy
 * could replace.
 */
export const isEditableSource = (source: VtxTableSource): boolean =>
  source === "ftp" || source === "parameters"

/**
 * Works in turns: a longer operation joins a turn, marks the state as busy, and after every wait
 * asks whether it is still current before it touches the state. Drafts and the pending table stay
 * until they are confirmed, discarded or replaced, and while there are any, no new reading starts,
 * because they were made against the old one.
 */
export class VtxConfigurationController extends EditingController<
  State,
  VtxConfigurationSnapshot,
  VtxConfigurationPort
> {
  #active = false

  constructor() {
    super({ ...AT_REST, ...NOT_READ, ...NO_CHANGES, includePower: true })
  }

  // ---- Reading the table

  /** The table is read by itself only while its screen is shown. */
  setActive(active: boolean): void {
    this.#active = active
    this.#maybeLoad(this.vehicle)
  }

  /**
   * Does nothing if reading isn't possible now, but throws over unsaved changes, which a new
   * reading would leave without their basis.
   */
  async reload(): Promise<void> {
    const { runtime, vehicle } = this
    if (!runtime || !this.#canRead(vehicle)) return
    if (this.#isDirty) throw new Error("请先撤销草稿，再重新读取。")
    const isCurrent = this.joinTurn()
    this.update({ busy: true, error: "", progress: "读取 VTX table…" })
    // Needs no try block, because `readTable` turns failures into the built-in table; otherwise
    // `busy` could stay set.
    const reading = await readTable(runtime, vehicle)
    if (isCurrent()) this.update({ ...reading, busy: false, progress: "" })
  }

  protected override observe(vehicle: RuntimeSnapshot): void {
    // Activation may come before the parameters are complete, so each new state of the vehicle
    // gives the reading another chance.
    this.#maybeLoad(vehicle)
  }

  #maybeLoad(vehicle: RuntimeSnapshot | undefined): void {
    // Ends by itself: a finished reading leaves a source other than "pending". Until then `busy`,
    // set before the first wait, keeps a second reading from starting.
    const isWanted = this.#active && this.state.source === "pending" && !this.#isDirty
    if (isWanted && this.#canRead(vehicle)) void this.reload()
  }

  #canRead(vehicle: RuntimeSnapshot | undefined): boolean {
    return !this.state.busy && guardText(READ_GUARD, vehicle) === "" && configurationAvailable(vehicle)
  }

  /** Made anew from the parameters, so that each confirmed write shows at once. */
  #currentTable(vehicle: RuntimeSnapshot | undefined): VtxTable | undefined {
    const { source, detected } = this.state
    return source === "parameters" ? parameterTable(id => parameterValue(vehicle, id)) : detected
  }

  // ---- Drafts

  stageParameter(id: string, value: number): void {
    const { vehicle } = this.#ready()
    if (!VTX_PARAMETERS.includes(id)) throw new Error("不属于 VTX 设置。")
    // Throws before the state is touched, so an invalid value leaves an earlier draft as it was.
    const entry = this.#validate(id, value, vehicle)
    const { drafts, imported, includePower } = this.state
    // Each power has one origin, the import or a draft, never both.
    if (POWER_PARAMETERS.includes(id) && imported && includePower)
      throw new Error("请先取消导入功率，或在导入区修改功率。")
    // A drafted switch counts before the vehicle's. With VTX_ENABLE drafted as 1 and still 0 in
    // the vehicle, the options are judged as if it were on.
    const enable = drafts.get("VTX_ENABLE")?.value ?? parameterValue(vehicle, "VTX_ENABLE")
    const entersPit = id === "VTX_OPTIONS" && forcesPit(value, enable)
    this.update({
      drafts: withDraft(drafts, entry, { value: entersPit ? withForcedPit(value, enable) : value }),
      note: entersPit ? "已启用上锁时进入 PIT；当前飞控上锁，立即 PIT 也将开启。" : "",
      error: "",
    })
  }

  toggleBit(id: string, bit: number): void {
    // Starts from the draft, so that toggles add up: apart from a forced pit bit, toggling bit 3
    // on a draft of 2 stages 10. `setOptionBit` starts from the vehicle's value instead.
    const { value } = this.#fieldWithBit(id, bit, this.vehicle)
    this.stageParameter(id, withBit(value, bit, !hasBit(value, bit)))
  }

  discard(): void {
    // A running `apply()` still works with the drafts and the pending table.
    if (this.state.busy) throw new Error("等待当前操作结束后再撤销。")
    this.update({ ...NO_CHANGES, error: "", note: "草稿已撤销。" })
  }

  held(): Held {
    if (!this.#isDirty) return {}
    // Having changes isn't enough: a pending table that equals the current one leaves nothing to
    // write, and the plan knows that.
    const { writes, table } = this.plan()
    return heldChanges("VTX 图传", writes.length > 0 || table !== undefined)
  }

  // ---- The pending table

  importText(text: string): void {
    const { vehicle } = this.#ready()
    // A text that can't be parsed throws here, and the earlier pending table stays.
    this.#setImport(parseVtxTableImport(text), vehicle)
  }

  editTable(): void {
    const { vehicle } = this.#ready()
    const table = this.#currentTable(vehicle)
    if (!table || !isEditableSource(this.state.source)) throw new Error("飞控未提供可编辑频段表。")
    // Drops unused bands past the standard ones, but only from a table that is longer than
    // MAX_BANDS. A shorter one keeps its empty bands, and with them every band's number.
    const bands = table.bands.filter(
      (band, at) => table.bands.length <= MAX_BANDS || at < DEFAULT_VTX_BANDS.length || !isUnusedBand(band),
    )
    this.#setImport({ table: { ...table, bands }, powers: [] }, vehicle)
  }

  loadDefaults(): void {
    // Unlike `editTable`, this needs no editable source, because it takes nothing from the
    // vehicle.
    this.#setImport({ table: createDefaultVtxTable(), powers: [] }, this.#ready().vehicle)
  }

  setFrequency(bandAt: number, channelAt: number, mhz: number): void {
    this.#ready()
    const { imported, source } = this.state
    if (!imported) throw new Error("请先导入或创建草稿。")
    const band = imported.table.bands[bandAt]
    // Compares with undefined because 0 is a valid entry, a disabled channel.
    if (band?.frequencies[channelAt] === undefined) throw new Error("频道不存在。")
    // `with` copies the array, so snapshots handed out earlier don't change.
    const changed = { ...band, frequencies: band.frequencies.with(channelAt, mhz) }
    const table = { ...imported.table, bands: imported.table.bands.with(bandAt, changed) }
    // Checks the whole table before storing it; a refused frequency leaves the pending table
    // alone. How many bands are allowed depends on where the table came from.
    validateVtxTable(table, source === "parameters" ? BANDS_WITH_USER_BANDS : MAX_BANDS)
    this.update({ imported: { ...imported, table }, error: "" })
  }

  setImportPower(at: number, milliwatts: number): void {
    this.#ready()
    const { imported } = this.state
    const power = imported?.powers[at]
    if (!imported || !power) throw new Error("功率级不存在。")
    if (!isMilliwatts(milliwatts)) throw new Error("请输入 0～32767 mW 的整数功率。")
    this.update({ imported: { ...imported, powers: imported.powers.with(at, { ...power, milliwatts }) } })
  }

  includeImportedPower(includePower: boolean): void {
    this.#ready()
    this.update({ includePower })
  }

  #setImport(imported: VtxTableImport, vehicle: RuntimeSnapshot): void {
    const ids = [...VTX_USER_BAND_PARAMETERS, ...POWER_PARAMETERS]
    const count = imported.powers.length
    // Replaces any earlier pending table with all that belongs to it. Powers are included at first
    // if there are some and they fit the vehicle's power table; with none or too many they are
    // left out.
    this.update({
      imported,
      includePower: count > 0 && count <= VTX_POWER_TABLE_PARAMETERS.length,
      sourceValues: new Map(ids.map(id => [id, parameterValue(vehicle, id)])),
      error: "",
      note: "",
    })
  }

  // ---- Writing at once

  /** The switch decides which parameters the vehicle lists, so they are read anew. */
  setEnabled(on: boolean): Promise<void> {
    return this.#writeImmediate("VTX_ENABLE", Number(on), true)
  }

  async setOptionBit(bit: number): Promise<void> {
    const { vehicle } = this.#ready()
    // Takes the vehicle's value and not the draft, since this is written at once and mustn't carry
    // a draft along.
    const { id, current } = this.#fieldWithBit("VTX_OPTIONS", bit, vehicle)
    const flipped = withBit(current, bit, !hasBit(current, bit))
    // If the forced pit bit undoes the change, the value equals the present one and nothing is
    // sent.
    await this.#writeImmediate(id, withForcedPit(flipped, parameterValue(vehicle, "VTX_ENABLE")), false)
  }

  async #writeImmediate(id: string, value: number, refresh: boolean): Promise<void> {
    const { runtime, vehicle } = this.#ready()
    const before = this.#validate(id, value, vehicle).value
    if (before === value) return
    // Asked before the write: a switch that was thrown without a reading afterwards would leave an
    // outdated list of parameters.
    if (refresh && !runtime.refreshParameters) throw new Error("参数重读接口不可用。")
    const outcome = await this.#write([{ id, value, before }], async () => {
      if (!refresh) return
      // The table read before may no longer be right once the switch has changed, so it is dropped
      // before the refresh starts.
      this.update({ ...NOT_READ, progress: "重新读取参数表…" })
      await runtime.refreshParameters?.()
    })
    // Another turn owns the state by now, so neither an error nor a new reading may come from
    // here.
    if (outcome.end === "overtaken") return
    if (outcome.end === "failed") this.update({ error: outcome.reason })
    // Reads the table if the switch has made that possible. With other drafts held it stays
    // "pending", until they are gone and the vehicle's state is next observed.
    this.#maybeLoad(this.vehicle)
  }

  // ---- Writing the plan

  plan(vehicle = this.vehicle): VtxPlan {
    // Sends nothing and changes no state, so it serves the snapshot, `held()` and `apply()` alike.
    return planVtxWrites({
      ...this.state,
      current: this.#currentTable(vehicle),
      live: id => parameterValue(vehicle, id),
      // Without a known release there is no reference to check against, and the check is skipped.
      // Writing is impossible then anyway, as the guard demands a release.
      validate: (id, value) => void (referenceRelease(vehicle) && this.#validate(id, value, vehicle)),
    })
  }

  /**
   * What is refused before the work starts is thrown to the caller. Once `busy` is set, failures
   * go into `error` instead, and the drafts that weren't confirmed stay for another try.
   */
  async apply(): Promise<void> {
    const { runtime, vehicle } = this.#ready()
    const { writes, table, error } = this.plan(vehicle)
    refuse(error)
    if (writes.length === 0 && !table) return
    for (const { id, before } of writes) {
      // A draft remembers the value it was made over, and the pending table keeps such values in
      // `sourceValues`. If the vehicle holds something else now, writing would silently overwrite
      // a change from elsewhere.
      const remembered = this.state.drafts.get(id)?.before ?? this.state.sourceValues.get(id)
      if (remembered !== undefined && remembered !== before) throw new Error(changedText(id))
    }

    const isCurrent = this.joinTurn()
    let confirmed = 0
    this.update({ busy: true, error: "", note: "" })
    try {
      if (table) {
        // The table comes first, and its failure throws, so that no setting is sent that may refer
        // to a band the vehicle doesn't have.
        await this.#writeTable(runtime, table, isCurrent)
        confirmed++
      }
      if (writes.length > 0 && isCurrent()) {
        const outcome = await this.#write(inWriteOrder(writes), ({ id, value }) => {
          confirmed++
          // The confirmed value becomes the new basis. Otherwise a second try after a partial
          // failure would take this write for a change from elsewhere and refuse.
          this.update({ sourceValues: new Map(this.state.sourceValues).set(id, value) })
        })
        if (outcome.end === "failed") throw new Error(outcome.reason)
      }
      // The table counts as one item: a table and two parameters give 3.
      if (isCurrent()) this.update({ ...NO_CHANGES, note: `已写入并回读确认 ${confirmed} 项。` })
    } catch (failure) {
      const count = confirmed > 0 ? `已确认 ${confirmed} 项；其余未完成。` : ""
      if (isCurrent()) this.update({ error: count + errorText(failure, "写入失败。") })
    }
    // If the turn is over, `busy` belongs to whatever came after it.
    if (isCurrent()) this.update({ busy: false, progress: "" })
  }

  async #writeTable(runtime: VtxConfigurationPort, table: VtxTable, isCurrent: IsCurrent): Promise<void> {
    // Stops the sequence at the first wait during which the turn was lost. The message isn't shown
    // then, since `apply()` reports only while it is current.
    const inTurn = async <Result>(step: Promise<Result>) => {
      const result = await step
      if (!isCurrent()) throw new Error("连接已变化，写入已停止。")
      return result
    }
    this.update({ progress: "核对飞控表并写入…" })
    const before = await inTurn(downloadTable(runtime))
    // The vehicle may have been armed during the download.
    this.pass(WRITE_GUARD)
    // The pending table was made from `detected`, so anything else in the vehicle means that
    // someone has changed it since.
    if (!sameVtxTable(before, this.state.detected)) throw new Error("飞控频段表已经变化，请撤销后重新读取。")
    await inTurn(runtime.writeVtxTable(table))
    const detected = await inTurn(downloadTable(runtime))
    // Stored before it is compared: on a mismatch the screen shows what the vehicle really holds,
    // and another try passes the comparison above.
    this.update({ detected })
    if (!sameVtxTable(detected, table)) throw new Error("频段表回读不一致，请重新读取确认。")
  }

  #write(items: readonly VtxWrite[], onConfirmed: NonNullable<WriteRun<VtxWrite>["onConfirmed"]>) {
    return this.writeRun({
      items,
      guard: WRITE_GUARD,
      // Worked out from the vehicle handed in for the item, not from the one at the start of the
      // run.
      options: (_, vehicle) => ({
        vtxReference: { version: referenceRelease(vehicle) ?? "", userBands: this.#hasMoreBands(vehicle) },
      }),
      whenHeld: "write",
      changedText,
      mismatchText: (id, confirmedValue) => `${id} 回读不一致（${confirmedValue}）。`,
      onSending: ({ id }) => this.update({ progress: `写入并回读 ${id}` }),
      onConfirmed: item => {
        // Dropped item by item, so that a run that stops halfway keeps just the drafts that are
        // still open.
        this.update({ drafts: withoutDraft(this.state.drafts, item.id) })
        return onConfirmed(item)
      },
    })
  }

  // ---- Checks and the snapshot

  get #isDirty(): boolean {
    // A pending table counts even if it is unchanged.
    return this.state.drafts.size > 0 || this.state.imported !== undefined
  }

  #ready() {
    // The guard speaks before `busy` does, so an armed vehicle is named as the reason even during
    // an operation.
    const passed = this.pass(WRITE_GUARD)
    if (this.state.busy) throw new Error("VTX 操作正在执行。")
    return passed
  }

  /** More than the factory's: in parameters, or as the twelfth of a table of its own. */
  #hasMoreBands(vehicle: RuntimeSnapshot | undefined): boolean {
    const { source, imported, detected } = this.state
    // The pending table counts before the one that was read, because `apply()` writes it before
    // the settings. With a twelfth band in it, VTX_BAND may already be drafted as 11.
    const table = source === "ftp" ? (imported?.table ?? detected) : undefined
    return hasUserBands(vehicle) || (table?.bands.length ?? 0) > DEFAULT_VTX_BANDS.length
  }

  /** Answers the parameter as the vehicle holds it. */
  #validate(id: string, value: number, vehicle: RuntimeSnapshot | undefined): ParameterEntry {
    const entry = parametersById(vehicle).get(id)
    if (!entry) throw new Error(`${id}：飞控未提供该参数。`)
    const { paramType, value: currentValue } = entry
    const vtx = {
      version: referenceRelease(vehicle) ?? "",
      currentValue,
      userBands: this.#hasMoreBands(vehicle),
    }
    const { allowOutOfRange } = this
    // `allowOutOfRange` can lift the documented range, but not the limits of the parameter's type.
    refuse(checkParameterValue(withoutUndefined({ id, value, paramType, vtx, allowOutOfRange })))
    return entry
  }

  #fields(vehicle: RuntimeSnapshot | undefined): VtxField[] {
    return VTX_PARAMETERS.flatMap(id => {
      const current = parameterValue(vehicle, id)
      if (current === undefined) return []
      // A draft of 0 counts as a draft, which `||` would lose.
      const value = this.state.drafts.get(id)?.value ?? current
      return [{ id, current, value, meta: lookupVtxReference(id, referenceRelease(vehicle)) }]
    })
  }

  #fieldWithBit(id: string, bit: number, vehicle: RuntimeSnapshot | undefined): VtxField {
    const field = this.#fields(vehicle).find(field => field.id === id)
    // The options of a bitmask are numbered by bit, not by mask: bit 2 is option 2, not 4. An
    // unknown release may bring no reference, and then every bit is refused.
    if (field?.meta?.bitmask && field.meta.options.some(option => option.value === bit)) return field
    throw new Error(UNKNOWN_OPTION)
  }

  protected describe(vehicle: RuntimeSnapshot | undefined): VtxConfigurationSnapshot {
    const { detected: _, drafts: __, sourceValues: ___, ...shown } = this.state
    const version = referenceRelease(vehicle)
    // Made anew for each snapshot, so the screen can show a conflict before the user tries to
    // write.
    const { writes, table, preview, error } = this.plan(vehicle)
    return {
      ...shown,
      rebootRequired: awaitsRestart(vehicle, ({ id }) => id === "VTX_ENABLE"),
      version,
      optionDefinitions: lookupVtxReference("VTX_OPTIONS", version)?.options ?? [],
      blocked: guardText(WRITE_GUARD, vehicle),
      current: this.#currentTable(vehicle),
      preview,
      plan: writes,
      planError: error,
      tableChanged: table !== undefined,
      dirty: this.#isDirty,
      fields: this.#fields(vehicle),
      configurationAvailable: configurationAvailable(vehicle),
      userBands: hasUserBands(vehicle),
      powerSupported: hasAll(vehicle, POWER_PARAMETERS),
      connected: isLinkUp(vehicle),
    }
  }
}

/**
 * Fails both when the file can't be fetched and when its content can't be decoded.
 */
const downloadTable = async (port: VtxConfigurationPort): Promise<VtxTable> =>
  decodeVtxTable(await port.downloadRemoteFile(VTX_TABLE_PATH))

/** Never fails: most firmware has no table of its own. */
async function readTable(port: VtxConfigurationPort, vehicle: RuntimeSnapshot | undefined): Promise<Reading> {
  // The parameters win even if the vehicle has a table file, which isn't read then.
  if (hasUserBands(vehicle))
    return {
      source: "parameters",
      detected: undefined,
      readNote: "从飞控自定义频段参数与固件标准表组合读取。",
    }
  try {
    return { source: "ftp", detected: await downloadTable(port), readNote: "已从飞控读取兼容频段表。" }
  } catch (failure) {
    const readNote = `未读到可编辑表，显示固件内置参考表。 ${errorText(failure, "")}`
    // Any failure ends here, a timeout as well as a missing file, with its reason in the note.
    // "builtin" also keeps `#maybeLoad` from asking again and again; `reload()` can still be
    // called.
    return { source: "builtin", detected: createDefaultVtxTable(), readNote }
  }
}

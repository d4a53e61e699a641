// The whole parameter table in the hands of an expert: typed values wait as drafts, a file is looked through
// before it joins them, and everything is written one by one, each proven by the vehicle's own answer.
//
// The revision rises with every change of what would be written. A review carries it as its token, and the
// writing goes on only while it is still the same.

import { errorText } from "../../basics/errorText"
import { withoutUndefined } from "../../basics/records"
import type { Held } from "../../contracts/pages"
import type { ParameterEntry } from "../../contracts/parameters"
import type { ParameterDefinition } from "../../contracts/profiles"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { heldChanges, NO_DRAFTS, withoutDraft } from "../../editing/drafts"
import { EditingController, type EditingRuntime } from "../../editing/EditingController"
import { type Guard, guardText, isLinkUp, isSilent, refuse } from "../../editing/guards"
import { awaitsRestart } from "../../editing/sinceStart"
import type { TurnEnd } from "../../editing/VehicleController"
import { oncePerTable, parametersById } from "../../editing/vehicleFacts"
import { workbookEntryToDefinition } from "../../metadata/workbook"
import { otherParameterName } from "../../parameters/aliases"
import { isForOtherVehicle } from "../../parameters/backup/isForOtherVehicle"
import { ParameterDraftStore } from "../../parameters/drafts/ParameterDraftStore"
import { isVehicleNumber, orderDrafts } from "../../parameters/drafts/writeOrder"
import { parameterReference, vehicleReference } from "../../parameters/tableReference"
import { parameterValuesEqual, shortestValueText } from "../../parameters/values"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import { type ImportedParameter, type ParameterImportFile, readImportFile } from "./importFile"
import { type ParameterImportPreview, previewImport } from "./importPreview"
import type { ParameterFileCodec, ParameterFileFormat } from "./ParameterFileCodec"
import { referenceKey, TableReferences } from "./TableReferences"
import { tableGuard } from "./tableGate"
import { countGroups, listRows, type ParameterTableRow, withDraft } from "./tableRows"
import { explainExclusion, judgeDraft } from "./tableRules"
import {
  FIRST_STATE,
  IDLE,
  type MissingParameters,
  type ParameterDraftOrigin,
  type ParameterTableReview,
  type ParameterTableSnapshot,
  type TableState,
} from "./tableState"

/**
 * The two extra calls serve `refresh`; the writing goes through `writeRun` of the base class.
 */
export type ParameterTableRuntime = EditingRuntime &
  Pick<ArduPilotRuntime, "requestParameterList" | "waitForParameterSync">

/**
 * A draft that has passed `#plan`. `before` is the value the vehicle had when the draft was begun,
 * not when it was reviewed.
 */
type PlannedDraft = {
  readonly id: string
  readonly value: number
  readonly before: number
  readonly definition?: ParameterDefinition
}

/**
 * Limits the time without progress, not the length of the whole download.
 */
const REFRESH_IDLE_TIMEOUT_MS = 30_000

/**
 * A draft lives in two places under one id: its text in `#drafts`, and the value and context it
 * began with in `state.originals`. Whoever adds or removes one has to do the same to the other, or
 * a row would be shown without its text or a text would wait without a row.
 */
export class ParameterTableModel extends EditingController<
  TableState,
  ParameterTableSnapshot,
  ParameterTableRuntime
> {
  readonly #files: ParameterFileCodec
  readonly #references = new TableReferences()
  readonly #drafts = new ParameterDraftStore()
  /**
   * Keyed by the origin, which stays the same object for as long as the draft lives, so the judged
   * row goes with the draft and needs no clearing.
   */
  readonly #draftRows = new WeakMap<ParameterDraftOrigin, Record<"madeFrom" | "row", ParameterTableRow>>()
  /**
   * The rows as they are without drafts. `#draftRow` compares them by identity, so they must not
   * be rebuilt for a table that hasn't changed.
   */
  readonly #plainRows = oncePerTable(vehicle =>
    vehicle ? listRows(vehicle.parameters, id => this.#references.lookup(id, vehicle)) : [],
  )
  /**
   * Raised by `cancel` and asked by the guard of the run; `apply` lowers it before it starts.
   */
  #stopRequested = false
  /** By the last write. */
  #confirmedCount = 0

  constructor(files: ParameterFileCodec) {
    super(FIRST_STATE)
    this.#files = files
  }

  get revision(): number {
    return this.state.revision
  }

  override setExpertMode(expert: boolean): void {
    // Setting the same mode again must not void a review.
    if (expert === this.expert) return
    super.setExpertMode(expert)
    // Nothing in the state changes but the revision: the guard depends on the mode, so an earlier
    // review no longer holds.
    this.#change({})
  }

  protected override onTurnEnded(why: TurnEnd): TableState {
    this.#references.clear()
    this.#drafts.clearAllDrafts()
    const { revision, skipPortable, pending, originals } = this.state
    // Confirmed drafts have left `originals` already, so its size counts what was not written.
    // With two drafts and one confirmed, the farewell speaks of one loss and one success.
    if (originals.size > 0) {
      const cause = why === "vehicle-changed" ? "飞控已重启或更换" : "连接已断开"
      const written = this.#confirmedCount > 0 ? `此前已写入并确认 ${this.#confirmedCount} 项。` : ""
      this.bidFarewell(`${cause}，未写入的预修改已清除。${written}`)
    }
    // The revision goes on rising instead of starting over, or a token from the last connection
    // could match again. `pending` stays because the restart it waits for is just such an end; a
    // loaded file is dropped.
    return { ...FIRST_STATE, revision: revision + 1, skipPortable, pending }
  }

  // ---- Drafts

  stage(id: string, text: string): void {
    // The text is not judged here. A wrong one is kept as a draft, shows up as an invalid row and
    // holds back the review until it is corrected or discarded.
    const snapshot = this.#ready()
    const entry = parametersById(snapshot).get(id)
    if (!entry) throw new Error(`飞控未提供 ${id}。`)
    const { readOnly, volatile } = this.#references.lookup(id, snapshot)
    if (readOnly || volatile) throw new Error(`${id} 由固件管理，不能修改。`)
    const originals = new Map(this.state.originals).set(id, this.#origin(entry, snapshot))
    // The text goes in before the state changes: a draft described without its text would be
    // judged as an empty one.
    this.#drafts.setDraft(id, text)
    this.#change({ originals, error: "", note: "" })
  }

  /** One draft, or all. */
  discard(id?: string): void {
    // The run under way clears its drafts one by one and must find them as it left them.
    if (this.state.busy) throw new Error("请等待当前写入结束。")
    if (id === undefined) this.#drafts.clearAllDrafts()
    else this.#drafts.clearDraft(id)
    const originals = id === undefined ? NO_DRAFTS : withoutDraft(this.state.originals, id)
    this.#change({ originals, error: "", note: "" })
  }

  held(): Held {
    // Drafts equal to the vehicle's value don't count, since nothing is lost with them.
    const { stagedCount, invalidCount } = this.getSnapshot()
    return heldChanges("参数表", stagedCount + invalidCount > 0)
  }

  setSkipPortable(skipPortable: boolean): void {
    if (this.state.busy) throw new Error("请等待操作结束。")
    this.#change({ skipPortable })
  }

  // ---- Files

  /** Reads a file and shows what it would change. */
  loadImport(name: string, text: string): void {
    // Reading comes before the change, so a file that is refused leaves the state and an earlier
    // import as they were.
    this.#change({ imported: readImportFile(this.#files, name, text, this.#ready()), error: "" })
  }

  clearImport(): void {
    // Leaves the revision alone, so a review made before stays valid.
    if (!this.state.busy) this.update({ imported: undefined })
  }

  /** Turns the loaded file's changes into drafts. */
  stageImport(): void {
    const snapshot = this.#ready()
    const { imported } = this.state
    if (!imported) throw new Error("请先选择参数文件。")
    // Looked through once more against the present table, which may have changed since the preview
    // was shown.
    const { rows } = this.#preview(imported, snapshot)
    const originals = new Map(this.state.originals)
    const texts: Record<string, string> = {}
    for (const { id, value, status } of rows) {
      // Invalid values become drafts as well, so that the user can correct them in the table.
      // Unchanged, excluded and missing rows are passed over.
      const entry =
        status === "changed" || status === "invalid" ? parametersById(snapshot).get(id) : undefined
      if (!entry) continue
      // A parameter that already has a draft keeps its origin and gets the file's value as its new
      // text.
      originals.set(id, this.#origin(entry, snapshot))
      texts[id] = shortestValueText(value)
    }
    this.#drafts.mergeDrafts(texts)
    const missing: readonly ImportedParameter[] = rows.filter(row => row.status === "missing")
    const note =
      missing.length > 0
        ? `存在 ${missing.length} 个当前未提供的参数。完成本轮写入后，请给飞控断电重启，再重新检查并写入这些参数。`
        : "导入内容已加入预修改，尚未写入飞控。"
    const { hardware, vehicle } = snapshot
    // Remembered for later: `#missingOn` compares the board, `retryMissing` the kind of vehicle.
    const owner = { uid: hardware.board?.uid, vehicle: vehicle?.vehicle }
    const left = { name: imported.name, parameters: missing, isCutOff: false, ...owner }
    // An earlier list of missing parameters is replaced even when this file lacks nothing.
    this.#change({ originals, imported: undefined, pending: missing.length > 0 ? left : undefined, note })
  }

  /** Looks through the parameters again that the vehicle lacked before its restart. */
  retryMissing(): void {
    const snapshot = this.#ready()
    const pending = this.#missingOn(snapshot)
    if (isForOtherVehicle(pending?.vehicle, snapshot)) throw new Error("待补写文件与当前机型不一致。")
    // From here the list goes the way of any loaded file: preview, then `stageImport`, which also
    // settles what is still missing.
    this.#change({ imported: pending })
  }

  dismissMissing(): void {
    this.update({ pending: undefined })
  }

  export(format: ParameterFileFormat): {
    readonly name: string
    readonly text: string
    readonly count: number
  } {
    const snapshot = this.vehicle
    // A table read halfway would make a file that passes for a whole one.
    if (!isLinkUp(snapshot) || snapshot.parameterStats.status !== "complete")
      throw new Error("请先完整读取当前飞控参数。")
    // The same exclusion as for an import, so `skipPortable` decides here too what is left out.
    const ids = new Set([...parametersById(snapshot).keys()].filter(id => !this.#exclusion(id, snapshot)))
    const vehicle = vehicleReference(snapshot)?.vehicle ?? snapshot.vehicle?.vehicle ?? "Unknown"
    const text = this.#files.export(snapshot, ids, format)
    return { name: `parameters-${vehicle}.${format}`, text, count: ids.size }
  }

  // ---- Reading and writing

  async refresh(): Promise<void> {
    const { runtime } = this
    // Taken before the first wait. A download can outlast the connection it was asked on, and its
    // outcome must not be written into the state of the next one.
    const isCurrent = this.joinTurn()
    if (!runtime || this.state.busy) throw new Error("请连接飞控或等待当前操作结束。")
    this.update({ busy: true, progress: "重新读取参数表…", error: "" })
    try {
      await runtime.requestParameterList({ fresh: true })
      await runtime.waitForParameterSync({ timeoutMs: REFRESH_IDLE_TIMEOUT_MS })
      if (isCurrent()) this.update(IDLE)
    } catch (error) {
      // A failed download is told in the snapshot. The promise rejects just when the refresh can't
      // begin.
      if (isCurrent()) this.update({ ...IDLE, error: errorText(error, "参数读取失败。") })
    }
  }

  review(): ParameterTableReview {
    const { blocked, busy, invalidCount, rows, revision: token } = this.getSnapshot()
    if (blocked) throw new Error(blocked)
    if (busy) throw new Error("等待当前操作结束。")
    if (invalidCount > 0) throw new Error("请先修正无效的预修改值。")
    // A draft that equals the vehicle's value is no part of the review and will not be written.
    const staged = rows.filter(row => row.status === "staged")
    if (staged.length === 0) throw new Error("没有需要写入的预修改。")
    // `before` is what the vehicle holds now, for showing; `#plan` goes by the value the draft
    // began with. The typed text becomes a number here, "1.4e-1" to 0.14.
    const reviewed = staged.map(({ id, current: before, raw, meta: { rebootRequired } }) => ({
      id,
      before,
      value: Number(raw),
      rebootRequired,
    }))
    return { token, rows: reviewed, rebootRequired: reviewed.some(row => row.rebootRequired) }
  }

  /** The write under way ends first. */
  cancel(): void {
    // Just a flag: the guard of the run sees it before the next parameter, so no write is broken
    // off halfway.
    this.#stopRequested = true
    this.update({ note: "将在当前参数回读结束后停止。" })
  }

  async apply(token: number): Promise<void> {
    const snapshot = this.#ready()
    if (token !== this.state.revision) throw new Error("预修改、模式或连接已变化，请重新确认。")
    // Every draft is planned before the first is sent, so a single outdated one ends the whole run
    // with nothing written.
    const plan = this.review().rows.map(({ id, value }) => this.#plan(id, value, snapshot))
    this.#stopRequested = false
    this.#confirmedCount = 0
    const outcome = await this.writeRun({
      items: orderDrafts(plan),
      guard: [
        [() => token === this.state.revision && !this.#stopRequested, "写入已停止。"],
        ...this.#guard(),
      ],
      // Judged again right before its turn, because the writes before it may have changed what the
      // vehicle accepts. An empty text means no objection.
      check: ({ id, value }, vehicle) => {
        const entry = parametersById(vehicle).get(id)
        refuse(entry ? this.#judge(entry, String(value), vehicle) : `${id} 已不在飞控参数表中。`)
      },
      options: ({ id }, vehicle) => withoutUndefined({ tableReference: parameterReference(vehicle, id) }),
      whenHeld: "write",
      changedText: id => `${id} 在写入前发生变化。`,
      mismatchText: id => `${id} 回读不一致，未确认写入。`,
      onSending: ({ id }, done) => this.update({ progress: `写入并回读 ${id} · ${done} / ${plan.length}` }),
      // These are plain updates, not `#change`: a new revision would make the guard stop the run
      // after its first confirmed parameter.
      onConfirmed: ({ id }) => {
        this.#drafts.clearDraft(id)
        this.#confirmedCount++
        this.update({ originals: withoutDraft(this.state.originals, id) })
      },
    })
    const confirmed = outcome.confirmed.length
    if (outcome.end === "done") {
      const isRenumbered = outcome.confirmed.some(({ id }) => isVehicleNumber(id))
      const reconnect = isRenumbered ? "飞控换用新编号后，请断开并重新连接。" : ""
      this.update({ note: `${this.#tellSuccess(confirmed)}${reconnect}` })
    }
    // Ends other than "done" and "failed" add no message here; when the connection is gone, the
    // farewell tells what was written.
    if (outcome.end !== "failed") return
    const { item, wasSent, reason } = outcome
    // A new number may well have been taken over although no answer came, so this is not shown as
    // an error.
    if (wasSent && isVehicleNumber(item.id)) this.#awaitNewNumber(item.id, confirmed)
    else this.update({ error: `已确认 ${confirmed} 项，其余预修改保留。${reason}` })
  }

  /** The vehicle's answer comes under its new number, which this connection doesn't hear. */
  #awaitNewNumber(id: string, confirmed: number): void {
    // Nobody can tell over this connection whether the value has arrived, so the draft doesn't
    // wait for another try.
    this.#drafts.clearDraft(id)
    const note = `已写入并回读确认 ${confirmed} 项。${id} 已发送，飞控可能已换用新编号：请断开并重新连接，再核对。`
    this.update({ originals: withoutDraft(this.state.originals, id), note })
  }

  #tellSuccess(confirmed: number): string {
    // Asks the vehicle as it is after the writing, not the snapshot from which the run began.
    const reboot = this.#awaitsRestart(this.vehicle) ? "部分参数需断电重启后生效。" : ""
    const missing = this.#missingOn(this.vehicle) ? "请给飞控断电重启后，重新检查未找到的参数。" : ""
    return `已写入并回读确认 ${confirmed} 项。${reboot}${missing}`
  }

  /** Fails when the ground on which a draft was made has changed since. */
  #plan(id: string, value: number, snapshot: RuntimeSnapshot): PlannedDraft {
    const origin = this.state.originals.get(id)
    const entry = parametersById(snapshot).get(id)
    // The reference decides what a value means and which limits hold. If its key has changed, the
    // draft was judged by other rules.
    if (!origin || origin.context !== referenceKey(parameterReference(snapshot, id)))
      throw new Error(`${id} 的固件或驱动上下文已变化，请重新编辑。`)
    // Compared with the value at the first edit: a draft begun at 0.135 is refused once somebody
    // else has set 0.2, rather than writing over it.
    if (!entry || !parameterValuesEqual(entry.value, origin.before, entry.paramType))
      throw new Error(`${id} 已被其他操作更改，请撤销该项后重新编辑。`)
    const definition = this.#define(entry, snapshot)
    // `#define` prefers the workbook's definition, so the gate mark of the vehicle's own
    // definition has to be carried over.
    const gate = entry.definition?.enableGate && { enableGate: true as const }
    return { id, value, before: origin.before, ...(definition && { definition: { ...definition, ...gate } }) }
  }

  // ---- Rules

  /** For whatever edits: fails while editing is not possible. */
  #ready(): RuntimeSnapshot {
    // Throws with the guard's reason, and hands back the snapshot that passed, so that callers
    // work on the one that was checked.
    const { vehicle } = this.pass(this.#guard())
    if (this.state.busy) throw new Error("参数操作正在进行。")
    return vehicle
  }

  /** Another vehicle is not offered what this one lacked. Until its board is known, it may be the same. */
  #missingOn(vehicle: RuntimeSnapshot | undefined): MissingParameters | undefined {
    const { pending } = this.state
    const board = vehicle?.hardware.board
    return board && board.uid !== pending?.uid ? undefined : pending
  }

  #guard(): Guard {
    return tableGuard(this.expert)
  }

  #origin(entry: ParameterEntry, snapshot: RuntimeSnapshot): ParameterDraftOrigin {
    // Further edits keep the first origin. Going from 0.135 to 0.14 and on to 0.15 still leaves
    // 0.135 as `before`; only discarding or confirming the draft starts afresh.
    const begun = this.state.originals.get(entry.id)
    const context = referenceKey(parameterReference(snapshot, entry.id))
    return begun ?? { before: entry.value, context }
  }

  #judge(entry: ParameterEntry, text: string, snapshot: RuntimeSnapshot): string {
    return judgeDraft(entry, text, snapshot, this.allowOutOfRange)
  }

  #judgeId(id: string, text: string, snapshot: RuntimeSnapshot): string {
    const entry = parametersById(snapshot).get(id)
    return entry ? this.#judge(entry, text, snapshot) : `飞控未提供 ${id}。`
  }

  #define(entry: ParameterEntry, snapshot: RuntimeSnapshot): ParameterDefinition | undefined {
    // The workbook comes first; the entry's own definition fills in where it has none.
    return workbookEntryToDefinition(this.#references.lookup(entry.id, snapshot)) ?? entry.definition
  }

  #awaitsRestart(vehicle: RuntimeSnapshot | undefined): boolean {
    return awaitsRestart(vehicle, ({ id }) => {
      const entry = parametersById(vehicle).get(id)
      return (
        vehicle !== undefined && entry !== undefined && this.#define(entry, vehicle)?.rebootRequired === true
      )
    })
  }

  #exclusion(id: string, snapshot: RuntimeSnapshot): string {
    const reference = this.#references.lookup(id, snapshot)
    return explainExclusion(reference, this.state.skipPortable, this.#files.exclusion)
  }

  #preview(file: ParameterImportFile, snapshot: RuntimeSnapshot): ParameterImportPreview {
    const present = parametersById(snapshot)
    return previewImport(file, {
      // Firmware versions name some parameters differently. The file's own name wins if the
      // vehicle has it, then the other one; with neither, the id stays and the row counts as
      // missing.
      nameOf: id => [id, otherParameterName(id)].find(name => name !== undefined && present.has(name)) ?? id,
      entry: id => present.get(id),
      exclusion: id => this.#exclusion(id, snapshot),
      validate: (entry, text) => this.#judge(entry, text, snapshot),
      draft: id => this.#drafts.textOf(id),
    })
  }

  // ---- Publishing

  protected describe(vehicle: RuntimeSnapshot | undefined): ParameterTableSnapshot {
    // `pending` is taken out unseen, so that the unfiltered list doesn't slip into the snapshot
    // with the rest; the next line puts it through the check for the board.
    const { originals, imported, pending: _, ...state } = this.state
    const pending = this.#missingOn(vehicle)
    const rows = vehicle ? this.#listRows(vehicle) : []
    const counts = { staged: 0, invalid: 0, unchanged: 0, current: 0 }
    // The keys of `counts` have to cover each status a row can have, or the sum would become NaN.
    for (const { status } of rows) counts[status]++
    return {
      ...state,
      note: state.note || this.farewell,
      rebootRequired: this.#awaitsRestart(vehicle),
      expert: this.expert,
      rows,
      groups: countGroups(rows),
      ...withoutUndefined({ context: vehicle && vehicleReference(vehicle) }),
      connected: isLinkUp(vehicle),
      silent: isSilent(vehicle),
      complete: vehicle?.parameterStats.status === "complete",
      blocked: guardText(this.#guard(), vehicle),
      dirtyCount: originals.size,
      stagedCount: counts.staged,
      invalidCount: counts.invalid,
      ...(imported && vehicle && { importPreview: this.#preview(imported, vehicle) }),
      ...(pending && { pendingMissing: { name: pending.name, ids: pending.parameters.map(({ id }) => id) } }),
    }
  }

  /** Typing changes one row; the others stay the very same records. */
  #listRows(vehicle: RuntimeSnapshot): readonly ParameterTableRow[] {
    const rows = this.#plainRows(vehicle)
    const { originals } = this.state
    if (originals.size === 0) return rows
    return rows.map(row => {
      const origin = originals.get(row.id)
      return origin ? this.#draftRow(row, origin, vehicle) : row
    })
  }

  /** Judged once: an import has hundreds of drafts, and each typed letter asks for them all. */
  #draftRow(
    row: ParameterTableRow,
    origin: ParameterDraftOrigin,
    vehicle: RuntimeSnapshot,
  ): ParameterTableRow {
    const text = this.#drafts.textOf(row.id) ?? ""
    const known = this.#draftRows.get(origin)
    // Both must match: a new plain row means that the vehicle's side has changed, a new text that
    // the user has typed.
    if (known?.madeFrom === row && known.row.raw === text) return known.row
    const judged = withDraft(row, text, this.#judgeId(row.id, text, vehicle))
    this.#draftRows.set(origin, { madeFrom: row, row: judged })
    return judged
  }

  /** A change of what would be written: reviews from before are void. */
  #change(changes: Partial<TableState>): void {
    // Counts for the farewell begin anew, so that a link lost after a later edit doesn't report
    // writes from an earlier round.
    this.#confirmedCount = 0
    this.update({ ...changes, revision: this.state.revision + 1 })
  }
}

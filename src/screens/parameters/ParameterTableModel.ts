// The whole parameter table in the hands of an expert: typed values wait as drafts, a file is looked through
// before it joins them, and everything is written one by one, each proven by the vehicle's own answer.
//
// The revision rises with every change of what would be written. A review carries it as its token, and the
// writing goes on only while it is still the same.

import { errorText } from "../../basics/errorText"
import { ListenerSet } from "../../basics/ListenerSet"
import { sameItems, withoutUndefined } from "../../basics/records"
import type { ExpertSwitch, PageController } from "../../contracts/pages"
import type { ParameterEntry } from "../../contracts/parameters"
import type { TableReference } from "../../contracts/reference"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { workbookEntryToDefinition } from "../../metadata/workbook"
import { watchWorkbook, workbookState } from "../../metadata/workbookData"
import { isLinkUp, isVehicleBusy } from "../../parameters/drafts/toolGate"
import { parameterReference, vehicleReference } from "../../parameters/tableReference"
import { parameterValuesEqual, shortestValueText } from "../../parameters/values"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import { type ImportedParameter, type ParameterImportFile, readImportFile } from "./importFile"
import { type ParameterImportPreview, previewImport } from "./importPreview"
import type { ParameterFileCodec, ParameterFileFormat } from "./ParameterFileCodec"
import { referenceKey, TableReferences } from "./TableReferences"
import { tableGateText } from "./tableGate"
import { countGroups, listRows, type ParameterTableRow, withDraft } from "./tableRows"
import { explainExclusion, judgeDraft, ownEntry } from "./tableRules"
import {
  type Draft,
  FIRST_STATE,
  IDLE,
  NO_DRAFTS,
  type ParameterTableReview,
  type ParameterTableSnapshot,
  type TableState,
} from "./tableState"
import { type PlannedDraft, writeDrafts } from "./writeDrafts"

export type ParameterTableRuntime = Pick<
  ArduPilotRuntime,
  | "getSnapshot"
  | "subscribe"
  | "requestParameterList"
  | "waitForParameterSync"
  | "setParameter"
  | "parameterRangeConfirmationAvailable"
>

const REFRESH_IDLE_TIMEOUT_MS = 30_000

export class ParameterTableModel
  implements PageController<ParameterTableSnapshot, ParameterTableRuntime>, ExpertSwitch
{
  readonly #files: ParameterFileCodec
  readonly #references = new TableReferences()
  readonly #listeners = new ListenerSet<void>()
  #runtime: ParameterTableRuntime | undefined
  #unfollow = () => {}
  #vehicle: RuntimeSnapshot | undefined
  #stopRequested = false
  #shown: ParameterTableSnapshot | undefined
  #rows: { readonly madeFrom: readonly unknown[]; readonly list: readonly ParameterTableRow[] } | undefined
  readonly #draftRows = new WeakMap<Draft, Record<"madeFrom" | "row", ParameterTableRow>>()
  #state = FIRST_STATE

  constructor(files: ParameterFileCodec) {
    this.#files = files
    watchWorkbook(() => this.#publish())
  }

  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener)

  readonly getSnapshot = (): ParameterTableSnapshot => {
    this.#shown ??= this.#describe()
    return this.#shown
  }

  // ---- The link

  attach(runtime: ParameterTableRuntime): void {
    if (this.#runtime === runtime) return
    this.detach()
    this.#runtime = runtime
    this.#unfollow = runtime.subscribe(snapshot => {
      const before = this.#vehicle
      this.#vehicle = snapshot
      if (!before || hasTableChanged(before, snapshot)) this.#publish()
    })
  }

  detach(): void {
    this.#unfollow()
    this.#unfollow = () => {}
    this.#runtime = undefined
    this.#vehicle = undefined
    this.#stopRequested = true
    this.#references.clear()
    this.#change({ drafts: NO_DRAFTS, imported: undefined, rebootRequired: false, ...IDLE, note: "" })
  }

  setExpertMode(expert: boolean): void {
    if (expert === this.#state.expert) return
    if (!expert) this.#stopRequested = true
    this.#change({ expert })
  }

  // ---- Drafts

  stage(id: string, text: string): void {
    const { snapshot } = this.#ready()
    const entry = ownEntry(snapshot, id)
    if (!entry) throw new Error(`飞控未提供 ${id}。`)
    const { readOnly, volatile } = this.#references.lookup(id, snapshot)
    if (readOnly || volatile) throw new Error(`${id} 由固件管理，不能修改。`)
    const drafts = new Map(this.#state.drafts).set(id, this.#draft(entry, text, snapshot))
    this.#change({ drafts, error: "", note: "" })
  }

  /** One draft, or all. */
  discard(id?: string): void {
    if (this.#state.busy) throw new Error("请等待当前写入结束。")
    const drafts = new Map(id === undefined ? [] : this.#state.drafts)
    if (id !== undefined) drafts.delete(id)
    this.#change({ drafts, error: "", note: "" })
  }

  setSkipPortable(skipPortable: boolean): void {
    if (this.#state.busy) throw new Error("请等待操作结束。")
    this.#change({ skipPortable })
  }

  // ---- Files

  /** Reads a file and shows what it would change. */
  loadImport(name: string, text: string): void {
    const { context } = this.#ready()
    this.#change({ imported: readImportFile(this.#files, name, text, context.vehicle), error: "" })
  }

  clearImport(): void {
    if (!this.#state.busy) this.#update({ imported: undefined })
  }

  /** Turns the loaded file's changes into drafts. */
  stageImport(): void {
    const { snapshot, context } = this.#ready()
    const { imported } = this.#state
    if (!imported) throw new Error("请先选择参数文件。")
    const { rows } = this.#preview(imported, snapshot)
    const drafts = new Map(this.#state.drafts)
    for (const { id, value, status } of rows) {
      const entry = status === "changed" || status === "invalid" ? ownEntry(snapshot, id) : undefined
      if (entry) drafts.set(id, this.#draft(entry, shortestValueText(value), snapshot))
    }
    const missing: readonly ImportedParameter[] = rows.filter(row => row.status === "missing")
    const note =
      missing.length > 0
        ? `存在 ${missing.length} 个当前未提供的参数。完成本轮写入后，请给飞控断电重启，再重新检查并写入这些参数。`
        : "导入内容已加入预修改，尚未写入飞控。"
    const { name } = imported
    const { vehicle } = context
    const pending = missing.length > 0 ? { name, parameters: missing, vehicle } : undefined
    this.#change({ drafts, imported: undefined, pending, note })
  }

  /** Looks through the parameters again that the vehicle lacked before its restart. */
  retryMissing(): void {
    const { context } = this.#ready()
    const { pending } = this.#state
    if (pending && pending.vehicle !== context.vehicle) throw new Error("待补写文件与当前机型不一致。")
    this.#change({ imported: pending })
  }

  dismissMissing(): void {
    this.#update({ pending: undefined })
  }

  export(format: ParameterFileFormat): {
    readonly name: string
    readonly text: string
    readonly count: number
  } {
    const snapshot = this.#runtime?.getSnapshot()
    if (!isLinkUp(snapshot) || snapshot.parameterStats.status !== "complete")
      throw new Error("请先完整读取当前飞控参数。")
    const own = snapshot.parameters.filter(entry => entry.aliasedFrom === undefined)
    const ids = new Set(own.map(({ id }) => id).filter(id => !this.#exclusion(id, snapshot)))
    const vehicle = vehicleReference(snapshot)?.vehicle ?? snapshot.vehicle?.vehicle ?? "Unknown"
    const text = this.#files.export(snapshot, ids, format)
    return { name: `parameters-${vehicle}.${format}`, text, count: ids.size }
  }

  // ---- Reading and writing

  async refresh(): Promise<void> {
    const runtime = this.#runtime
    if (!runtime || this.#state.busy) throw new Error("请连接飞控或等待当前操作结束。")
    this.#update({ busy: true, progress: "重新读取参数表…", error: "" })
    try {
      await runtime.requestParameterList({ fresh: true })
      await runtime.waitForParameterSync({ timeoutMs: REFRESH_IDLE_TIMEOUT_MS })
      if (runtime === this.#runtime) this.#update(IDLE)
    } catch (error) {
      if (runtime === this.#runtime) this.#update({ ...IDLE, error: errorText(error, "参数读取失败。") })
    }
  }

  review(): ParameterTableReview {
    const { blocked, busy, invalidCount, rows, revision: token } = this.getSnapshot()
    if (blocked) throw new Error(blocked)
    if (busy) throw new Error("等待当前操作结束。")
    if (invalidCount > 0) throw new Error("请先修正无效的预修改值。")
    const staged = rows.filter(row => row.status === "staged")
    if (staged.length === 0) throw new Error("没有需要写入的预修改。")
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
    this.#stopRequested = true
    this.#update({ note: "将在当前参数回读结束后停止。" })
  }

  async apply(token: number): Promise<void> {
    const { runtime, snapshot } = this.#ready()
    if (token !== this.#state.revision) throw new Error("预修改、模式或连接已变化，请重新确认。")
    const plan = this.review().rows.map(({ id, value }) => this.#plan(id, value, snapshot))
    this.#stopRequested = false
    this.#update({ ...IDLE, busy: true, note: "" })
    let confirmed = 0
    const isHere = () => runtime === this.#runtime
    try {
      await writeDrafts(
        {
          getSnapshot: () => runtime.getSnapshot(),
          gateText: vehicle => this.#gateText(vehicle),
          mayGoOn: () => isHere() && token === this.#state.revision && !this.#stopRequested,
          validate: (id, value, vehicle) => this.#judgeId(id, String(value), vehicle),
          reference: (id, vehicle) => parameterReference(vehicle, id),
          write: (id, value, tableReference) =>
            runtime.setParameter(id, value, withoutUndefined({ tableReference })),
          onProgress: progress => this.#update({ progress }),
          onConfirmed: ({ id, definition }) => {
            if (!isHere()) return
            confirmed++
            const drafts = new Map(this.#state.drafts)
            drafts.delete(id)
            const rebootRequired = this.#state.rebootRequired || definition?.rebootRequired === true
            this.#update({ drafts, rebootRequired })
          },
        },
        plan,
      )
      if (isHere()) this.#update({ ...IDLE, note: this.#tellSuccess(confirmed) })
    } catch (error) {
      const reason = errorText(error, "写入失败。")
      if (isHere()) this.#update({ ...IDLE, error: `已确认 ${confirmed} 项，其余预修改保留。${reason}` })
    }
  }

  #tellSuccess(confirmed: number): string {
    const { rebootRequired, pending } = this.#state
    const reboot = rebootRequired ? "部分参数需断电重启后生效。" : ""
    const missing = pending ? "请给飞控断电重启后，重新检查未找到的参数。" : ""
    return `已写入并回读确认 ${confirmed} 项。${reboot}${missing}`
  }

  /** Fails when the ground on which a draft was made has changed since. */
  #plan(id: string, value: number, snapshot: RuntimeSnapshot): PlannedDraft {
    const draft = this.#state.drafts.get(id)
    const entry = ownEntry(snapshot, id)
    if (!draft || draft.context !== referenceKey(parameterReference(snapshot, id)))
      throw new Error(`${id} 的固件或驱动上下文已变化，请重新编辑。`)
    if (!entry || !parameterValuesEqual(entry.value, draft.before, entry.paramType))
      throw new Error(`${id} 已被其他操作更改，请撤销该项后重新编辑。`)
    const documented = workbookEntryToDefinition(this.#references.lookup(id, snapshot))
    const definition = documented ?? entry.definition
    const gate = entry.definition?.enableGate && { enableGate: true as const }
    return { id, value, before: draft.before, ...(definition && { definition: { ...definition, ...gate } }) }
  }

  // ---- Rules

  /** For whatever edits: fails while editing is not possible. */
  #ready(): {
    readonly runtime: ParameterTableRuntime
    readonly snapshot: RuntimeSnapshot
    readonly context: TableReference
  } {
    const runtime = this.#runtime
    const snapshot = runtime?.getSnapshot()
    const context = snapshot && vehicleReference(snapshot)
    const blocked = this.#gateText(snapshot)
    if (blocked || !runtime || !snapshot || !context) throw new Error(blocked)
    if (this.#state.busy) throw new Error("参数操作正在进行。")
    return { runtime, snapshot, context }
  }

  #gateText(snapshot: RuntimeSnapshot | undefined): string {
    const context = snapshot && vehicleReference(snapshot)
    return tableGateText({ expert: this.#state.expert, snapshot, context, workbook: workbookState() })
  }

  #draft(entry: ParameterEntry, text: string, snapshot: RuntimeSnapshot): Draft {
    const begun = this.#state.drafts.get(entry.id)
    const context = referenceKey(parameterReference(snapshot, entry.id))
    return begun ? { ...begun, text } : { text, before: entry.value, context }
  }

  #judge(entry: ParameterEntry, text: string, snapshot: RuntimeSnapshot): string {
    // A value outside of its range is no error here: the user is asked when it is written.
    const canAsk = this.#runtime?.parameterRangeConfirmationAvailable ?? false
    return judgeDraft(entry, text, snapshot, canAsk)
  }

  #judgeId(id: string, text: string, snapshot: RuntimeSnapshot): string {
    const entry = ownEntry(snapshot, id)
    return entry ? this.#judge(entry, text, snapshot) : `飞控未提供 ${id}。`
  }

  #exclusion(id: string, snapshot: RuntimeSnapshot): string {
    const reference = this.#references.lookup(id, snapshot)
    return explainExclusion(reference, this.#state.skipPortable, this.#files.exclusion)
  }

  #preview(file: ParameterImportFile, snapshot: RuntimeSnapshot): ParameterImportPreview {
    const entries = new Map(
      snapshot.parameters.flatMap(entry => (entry.aliasedFrom === undefined ? [[entry.id, entry]] : [])),
    )
    return previewImport(file, {
      entry: id => entries.get(id),
      exclusion: id => this.#exclusion(id, snapshot),
      validate: (entry, text) => this.#judge(entry, text, snapshot),
      draft: id => this.#state.drafts.get(id)?.text,
    })
  }

  // ---- Publishing

  #describe(): ParameterTableSnapshot {
    const vehicle = this.#vehicle
    const { drafts, imported, pending, ...state } = this.#state
    const rows = vehicle ? this.#listRows(vehicle) : []
    const counts = { staged: 0, invalid: 0, unchanged: 0, current: 0 }
    for (const { status } of rows) counts[status]++
    return {
      ...state,
      rows,
      groups: countGroups(rows),
      ...withoutUndefined({ context: vehicle && vehicleReference(vehicle) }),
      connected: isLinkUp(vehicle),
      complete: vehicle?.parameterStats.status === "complete",
      blocked: this.#gateText(vehicle),
      dirtyCount: drafts.size,
      stagedCount: counts.staged,
      invalidCount: counts.invalid,
      ...(imported && vehicle && { importPreview: this.#preview(imported, vehicle) }),
      ...(pending && { pendingMissing: { name: pending.name, ids: pending.parameters.map(({ id }) => id) } }),
    }
  }

  /** Typing changes one row; the others stay the very same records. */
  #listRows(vehicle: RuntimeSnapshot): readonly ParameterTableRow[] {
    const context = referenceKey(vehicleReference(vehicle))
    const madeFrom = [vehicle.parameters, context, workbookState()]
    if (!this.#rows || !sameItems(this.#rows.madeFrom, madeFrom)) {
      const lookup = (id: string) => this.#references.lookup(id, vehicle)
      this.#rows = { madeFrom, list: listRows(vehicle.parameters, lookup) }
    }
    const { drafts } = this.#state
    if (drafts.size === 0) return this.#rows.list
    return this.#rows.list.map(row => {
      const draft = drafts.get(row.id)
      return draft ? this.#draftRow(row, draft, vehicle) : row
    })
  }

  /** Judged once: an import has hundreds of drafts, and each typed letter asks for them all. */
  #draftRow(row: ParameterTableRow, draft: Draft, vehicle: RuntimeSnapshot): ParameterTableRow {
    const known = this.#draftRows.get(draft)
    if (known?.madeFrom === row) return known.row
    const judged = withDraft(row, draft.text, this.#judgeId(row.id, draft.text, vehicle))
    this.#draftRows.set(draft, { madeFrom: row, row: judged })
    return judged
  }

  /** A change of what would be written: reviews from before are void. */
  #change(changes: Partial<TableState>): void {
    this.#update({ ...changes, revision: this.#state.revision + 1 })
  }

  #update(changes: Partial<TableState>): void {
    this.#state = { ...this.#state, ...changes }
    this.#publish()
  }

  #publish(): void {
    this.#shown = undefined
    this.#listeners.tell()
  }
}

/** Telemetry arrives forty times a second; the table shows little of it. */
function hasTableChanged(before: RuntimeSnapshot, now: RuntimeSnapshot): boolean {
  const shown = (snapshot: RuntimeSnapshot) => [
    snapshot.parameters,
    isLinkUp(snapshot),
    snapshot.parameterStats.status,
    snapshot.vehicle?.vehicle,
    snapshot.vehicle?.armed,
    snapshot.hardware.board?.firmwareVersion,
    isVehicleBusy(snapshot),
  ]
  return !sameItems(shown(before), shown(now))
}

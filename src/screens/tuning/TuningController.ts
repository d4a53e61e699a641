// Collects changes to gains, filters and flight feel as drafts, and writes them one by one. The tuning screen and
// the log review have one each, so that neither ever writes what the other has prepared.
import { withoutUndefined } from "../../basics/records"
import type { Held } from "../../contracts/pages"
import type { WorkbookReference } from "../../contracts/reference"
import type { TuningDraft, TuningSnapshot, TuningValue } from "../../contracts/tuning"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { heldChanges, NO_DRAFTS, withoutDraft } from "../../editing/drafts"
import {
  AT_REST,
  EditingController,
  type EditingRuntime,
  type EditingState,
} from "../../editing/EditingController"
import { guardText, parameterToolGuard, refuse, STILL_WRITING } from "../../editing/guards"
import { fieldsAwaitRestart } from "../../editing/sinceStart"
import type { WriteOutcome, WriteRun } from "../../editing/writeRun"
import { NUMERIC_TEXT_PATTERN } from "../../parameters/values"
import { BATTERY_CHEMISTRIES } from "./airframe"
import { type InitialTuneInput, type InitialTuneRow, initialTuneValues } from "./initialTune"
import { type AcroRateFit, fitAcroRateExpo, type RateCurveInput } from "./rateCurve"
import { isQuickTuneId, TUNING_GROUPS } from "./tuningGroups"
import { holdsValue, judgeTuningValue, type TuningTable, tuningContext, tuningTable } from "./tuningTable"

/**
 * A row whose parameter the vehicle lacks stays in the list, with `available` false and neither
 * `current` nor `meta`.
 */
export type InitialTuneProposal = InitialTuneRow & {
  readonly current?: number
  /** The vehicle has the parameter, and it may be changed. */
  readonly available: boolean
  readonly meta?: WorkbookReference
}

export type RatePreview = {
  /** Roll and pitch share their rate and expo. */
  readonly rp: AcroRateFit
  readonly y: AcroRateFit
  /**
   * The fitted rates and expos once more, in the form that `stageValues` takes.
   */
  readonly values: readonly TuningValue[]
}

/**
 * Keyed by parameter id. The order of insertion is the order of writing, and setting an existing
 * key keeps its place.
 */
type TuningState = EditingState & { readonly drafts: ReadonlyMap<string, TuningDraft> }
type Outcome = WriteOutcome<TuningDraft>
type Edit = { readonly id: string; readonly text: string; readonly reason: string }

const FRESH: TuningState = { ...AT_REST, drafts: NO_DRAFTS }
const CHEMISTRIES = Object.keys(BATTERY_CHEMISTRIES)
/**
 * One guard serves staging, the start of a run, the steps within it and the `blocked` text, so
 * what the screen announces is also what gets refused.
 */
const GUARD = parameterToolGuard(
  vehicle => tuningContext(vehicle) !== undefined,
  "飞控已解锁，请先上锁再修改调试参数。",
)

/**
 * A draft starts as pending and becomes confirmed or failed through a run. Confirmed drafts stay
 * in the list until they are removed, discarded or lost with the vehicle, but no later run writes
 * them again.
 */
export class TuningController extends EditingController<TuningState, TuningSnapshot> {
  readonly #page: string | undefined
  /**
   * Tells which vehicle the drafts belong to; empty while nothing is attached.
   */
  #identity = ""
  /**
   * Read by the guard of a run, and reset only when the next run starts.
   */
  #cancelled = false

  /** `page`: where drafts wait for the user. The log review keeps none: it writes them at once or drops them. */
  constructor(page?: string) {
    super(FRESH)
    this.#page = page
  }

  stage(id: string, text: string, reason = "手动修改"): void {
    this.#stageAll([{ id, text, reason }])
  }

  /**
   * Numbers are turned into text and pass the same checks as typed input. An empty list returns
   * early, so it neither meets the guard nor clears an old error.
   */
  stageValues(values: readonly TuningValue[]): void {
    if (values.length === 0) return
    this.#stageAll(
      values.map(({ id, value, reason }) => ({ id, text: String(value), reason: reason || "助手计算" })),
    )
  }

  remove(id: string): void {
    // A run puts its drafts back under their ids when it reports on them, so one removed meanwhile
    // could reappear.
    if (this.state.busy) throw new Error("写入期间不能移除。")
    this.update({ drafts: withoutDraft(this.state.drafts, id) })
  }

  discard(): void {
    if (this.state.busy) throw new Error("写入期间不能清空。")
    this.update({ drafts: NO_DRAFTS, error: "", note: "" })
  }

  held(): Held {
    const areWaiting = [...this.state.drafts.values()].some(({ status }) => status !== "confirmed")
    return this.#page ? heldChanges(this.#page, areWaiting) : {}
  }

  /**
   * Stages nothing. The ids of the vehicle's fields also decide which of two names, and with it
   * which unit, the acceleration rows get.
   */
  previewInitial(input: InitialTuneInput): InitialTuneProposal[] {
    const { hovers, quad, fieldsById } = tuningTable(this.vehicle)
    if (!hovers) throw new Error("此初始配置用于多旋翼及启用的 QuadPlane。")
    return initialTuneValues(input, new Set(fieldsById.keys()), quad).map(row => {
      const field = fieldsById.get(row.id)
      return field
        ? { ...row, current: field.current, available: field.editable, meta: field.meta }
        : { ...row, available: false }
    })
  }

  previewRates(roll: RateCurveInput, pitch: RateCurveInput, yaw: RateCurveInput): RatePreview {
    const table = tuningTable(this.vehicle)
    if (table.context?.vehicle !== "Copter") throw new Error("Betaflight 曲线迁移适用于 Copter Acro。")
    // Roll and pitch are fitted together, because one rate and one expo have to serve both.
    const rp = fitWithin(table, "ACRO_RP_RATE", "ACRO_RP_EXPO", [roll, pitch])
    const y = fitWithin(table, "ACRO_Y_RATE", "ACRO_Y_EXPO", [yaw])
    const values = [
      { id: "ACRO_RP_RATE", value: rp.rate },
      { id: "ACRO_RP_EXPO", value: rp.expo },
      { id: "ACRO_Y_RATE", value: y.rate },
      { id: "ACRO_Y_EXPO", value: y.expo },
    ]
    return { rp, y, values }
  }

  async apply(): Promise<void> {
    if (this.state.busy) throw new Error("正在写入。")
    const table = tuningTable(this.pass(GUARD).vehicle)
    // Failed drafts are taken up again along with the pending ones.
    const items = [...this.state.drafts.values()].filter(({ status }) => status !== "confirmed")
    // Checked for all items before the first is sent, so a known conflict leaves the vehicle
    // untouched.
    if (items.some(draft => isInConflict(table, draft))) throw new Error("飞控参数已变化，请重新编辑冲突项。")
    if (items.length === 0) return

    // Without this, a stop from an earlier run would end this one at its first guard.
    this.#cancelled = false
    // Kept for comparison after the wait, when the user may have detached.
    const { runtime } = this
    const outcome = await this.writeRun(this.#runOf(items, table))
    if (outcome.end === "done") return this.update({ note: `${items.length} 项已写入并回读确认。` })
    // An item stopped before it was tried stays pending. The difference counts in `isInConflict`,
    // which lets a failed draft pass if the vehicle turns out to hold its new value.
    if (outcome.end === "failed" && outcome.wasTried)
      this.#replaceDraft({ ...outcome.item, status: "failed", error: outcome.reason })
    const error = brokenOffText(outcome, items.length)
    // When the connection changed, starting over has already cleared the state, so the report is
    // left as a farewell, which the snapshot shows while there is no other error.
    if (outcome.end === "failed") this.update({ error })
    // Whoever has disconnected wants no report.
    else if (runtime === this.runtime) this.bidFarewell(error)
    // Thrown in every unfinished case, so the caller learns of the result even if the snapshot no
    // longer shows it.
    throw new Error(error)
  }

  /**
   * Interrupts nothing by itself: the guard of the run sees the flag before a further value. While
   * busy the text goes to `progress`, which takes precedence over `note` in the snapshot.
   */
  cancel(): void {
    this.#cancelled = true
    const text = "将在当前参数回读结束后停止后续写入。"
    this.update(this.state.busy ? { progress: text } : { note: text })
  }

  protected describe(vehicle: RuntimeSnapshot | undefined): TuningSnapshot {
    const table = tuningTable(vehicle)
    const { drafts, busy, error, note, progress } = this.state
    return withoutUndefined({
      identity: this.#identity,
      context: table.context,
      quad: table.quad,
      fields: table.fields,
      groups: TUNING_GROUPS,
      chemistries: CHEMISTRIES,
      drafts: [...drafts.values()].map(draft => ({ ...draft, conflict: isInConflict(table, draft) })),
      busy,
      error: error || this.farewell,
      notice: progress || note,
      blocked: guardText(GUARD, vehicle),
      rebootRequired: fieldsAwaitRestart(vehicle, table.fields),
      quickLoaded: table.parameters.has("QUIK_ENABLE"),
      initialAvailable: table.hovers,
    })
  }

  protected override whileAttached(runtime: EditingRuntime): readonly (() => void)[] {
    // Needed before anything is observed: compared with the empty string, any vehicle would count
    // as changed and start everything over.
    this.#identity = identityOf(runtime.getSnapshot())
    return [() => (this.#identity = "")]
  }

  protected override observe(vehicle: RuntimeSnapshot): void {
    // The kind of connection is part of the identity, so a lost link ends up here as well as an
    // exchanged vehicle.
    const identity = identityOf(vehicle)
    if (identity === this.#identity) return
    // Stored before starting over, so that a further snapshot of the same vehicle does not do it
    // again.
    this.#identity = identity
    this.startOver(vehicle.connection.kind === "connected" ? "vehicle-changed" : "link-lost")
  }

  /** Nothing changes unless all of them pass. */
  #stageAll(edits: readonly Edit[]): void {
    if (this.state.busy) throw new Error(STILL_WRITING)
    const table = tuningTable(this.pass(GUARD).vehicle)
    // The edits go into a copy, and a refusal throws before `update`. If an id occurs twice in one
    // call, the later edit wins.
    const drafts = new Map(this.state.drafts)
    for (const { id, text, reason } of edits) {
      const field = table.fieldsById.get(id)
      if (!field?.editable) throw new Error(`${id}：缺少当前版本的可编辑定义。`)
      if (text.trim() === "") throw new Error("请输入有效数值。")
      // `Number` alone would read "0x1" as 1. Text that does not fit the pattern becomes NaN,
      // which the judgement below refuses.
      const value = NUMERIC_TEXT_PATTERN.test(text.trim()) ? Number(text) : Number.NaN
      refuse(judgeTuningValue(table, field, value, this.allowOutOfRange))
      // A draft that is edited again starts from what the vehicle holds now: that is how a conflict is settled.
      if (holdsValue(table, id, value)) drafts.delete(id)
      else drafts.set(id, { id, before: field.current, value, reason, status: "pending" })
    }
    this.update({ drafts, error: "", note: "修改已加入待确认列表。" })
  }

  /**
   * The context is that of the table at the start, while `check` builds a new table from the
   * vehicle as it is when an item's turn comes.
   */
  #runOf(items: readonly TuningDraft[], { context }: TuningTable): WriteRun<TuningDraft> {
    const changedText = (id: string) => `${id} 当前值已变化，请重新编辑。`
    return {
      items,
      guard: [[() => !this.#cancelled, "已停止后续写入。"], ...GUARD],
      check: ({ id }, vehicle) =>
        refuse(tuningTable(vehicle).fieldsById.get(id)?.editable ? "" : changedText(id)),
      options: ({ id }) => (context && !isQuickTuneId(id) ? { tableReference: context } : {}),
      changedText,
      whenHeld: "write",
      mismatchText: () => "回读不一致。",
      // `done` counts finished items from 0, so the first of three shows as 1/3.
      onSending: ({ id }, done) => this.update({ progress: `正在写入 ${id}（${done + 1}/${items.length}）` }),
      // Leaves out the error of an earlier attempt, which would otherwise stay with the confirmed
      // draft.
      onConfirmed: ({ error: _, ...draft }) => this.#replaceDraft({ ...draft, status: "confirmed" }),
    }
  }

  #replaceDraft(draft: TuningDraft): void {
    this.update({ drafts: new Map(this.state.drafts).set(draft.id, draft) })
  }
}

/**
 * With P confirmed out of three the text begins "已确认 1/3 项（ATC_RAT_RLL_P）。"; with none confirmed
 * the brackets are left out.
 */
function brokenOffText(outcome: Exclude<Outcome, { end: "done" }>, total: number): string {
  const { confirmed } = outcome
  const names = confirmed.length > 0 ? `（${confirmed.map(({ id }) => id).join("、")}）` : ""
  // A value that was already sent may have arrived, so the text then says only that its result is
  // unknown.
  const overtaken = outcome.wasSent ? "连接已变化，未确认结果。" : "连接已变化，已终止后续写入。"
  const reason = outcome.end === "failed" ? outcome.reason : overtaken
  return `已确认 ${confirmed.length}/${total} 项${names}。${reason} 已写入项保留，不自动回滚。`
}

/**
 * Unknown fields become null in the string. One that is reported only later therefore changes the
 * identity too.
 */
const identityOf = ({ connection, vehicle, hardware: { board } }: RuntimeSnapshot): string =>
  JSON.stringify([
    connection.kind,
    vehicle?.systemId,
    vehicle?.componentId,
    vehicle?.vehicle,
    board?.firmwareVersion,
    board?.uid,
  ])

/** A write whose echo was lost may have arrived all the same. That is nobody else's change. */
const isInConflict = (table: TuningTable, { id, before, value, status }: TuningDraft): boolean =>
  status !== "confirmed" &&
  !holdsValue(table, id, before) &&
  !(status === "failed" && holdsValue(table, id, value))

function fitWithin(
  table: TuningTable,
  rateId: string,
  expoId: string,
  curves: readonly RateCurveInput[],
): AcroRateFit {
  // The bounds come from this vehicle's own fields and limit the fit itself, so that it is not cut
  // off afterwards.
  const [minimumRate, maximumRate] = editableRange(table, rateId)
  const [minimumExpo, maximumExpo] = editableRange(table, expoId)
  return fitAcroRateExpo(curves, { minimumRate, maximumRate, minimumExpo, maximumExpo })
}

function editableRange(table: TuningTable, id: string): readonly [minimum: number, maximum: number] {
  const field = table.fieldsById.get(id)
  const { minimum, maximum } = field?.meta ?? {}
  // Compared with undefined, since 0 is a valid bound. One missing bound is enough to refuse.
  if (!field?.editable || minimum === undefined || maximum === undefined)
    throw new Error("缺少对应版本的 Acro 参数。")
  return [minimum, maximum]
}

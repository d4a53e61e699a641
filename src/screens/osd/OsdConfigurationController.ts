// The on-screen display's settings and the layout of its screens. Every change is a draft first; the drafts are
// checked as a whole, and written together.
import type { Held, ParameterDraft } from "../../contracts/pages"
import type { ParameterEntry } from "../../contracts/parameters"
import type { Scheduler } from "../../contracts/Scheduler"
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
  isCopterOrPlane,
  isDisarmed,
  isIdle,
  isTableComplete,
  isVehicleThere,
  refuse,
} from "../../editing/guards"
import { type NameReader, readByName } from "../../editing/readByName"
import { awaitsRestart } from "../../editing/sinceStart"
import {
  oncePerTable,
  type ParameterMap,
  parametersById,
  type ReferenceRelease,
  referenceRelease,
} from "../../editing/vehicleFacts"
import { lookupOsdReference, osdScreenParameterIds } from "../../metadata/features/osd"
import { NEWEST_LINE, REFERENCE_RELEASES } from "../../metadata/releases"
import {
  isOsdParameterId,
  LAYOUT_SCREENS,
  listLiveFields,
  listScreens,
  type OsdField,
  type OsdParameterFile,
  type OsdScreenLayout,
  osdParameterFile,
  withDrafts,
} from "./osdFields"
import {
  holds,
  inWriteOrder,
  type OsdCheckContext,
  planError,
  valueRefusal,
  withBitFlipped,
} from "./osdRules"

type State = EditingState & {
  readonly drafts: Drafts
  /** Asked for by name. Their answers are not in the vehicle's list. */
  readonly requestedIds: ReadonlySet<string>
}

export type OsdConfigurationSnapshot = Omit<EditingSnapshot, "note"> & {
  readonly fields: readonly OsdField[]
  readonly screens: readonly OsdScreenLayout[]
  readonly version: ReferenceRelease
  readonly blocked: string
  readonly readBlocked: string
  readonly dirty: boolean
  readonly plan: readonly ParameterDraft[]
  readonly planError: string
}

const READ_GUARD: Guard = [
  [isVehicleThere, "请连接飞控后读取 OSD 配置。"],
  [isCopterOrPlane, COPTER_OR_PLANE_ONLY],
  [isTableComplete, "正在读取参数，完成后显示可用功能。"],
  [({ parameters }) => parameters.some(({ id }) => isOsdParameterId(id)), "当前固件未提供 OSD 参数。"],
]
const WRITE_GUARD: Guard = [
  ...READ_GUARD,
  [isDisarmed, "飞控已解锁，配置暂不可修改。"],
  [isIdle, "请先结束校准或电机任务。"],
]

const FRESH: State = { ...AT_REST, drafts: NO_DRAFTS, requestedIds: new Set() }

const referenceVersion = (vehicle: RuntimeSnapshot | undefined) =>
  referenceRelease(vehicle) ?? REFERENCE_RELEASES[NEWEST_LINE]

export class OsdConfigurationController extends EditingController<
  State,
  OsdConfigurationSnapshot,
  EditingRuntime & NameReader
> {
  readonly #scheduler: Pick<Scheduler, "schedule">
  readonly #requestedScreens = new Set<number>()
  #readQueue: Promise<unknown> = Promise.resolve()
  #reads = new AbortController()

  constructor(scheduler: Pick<Scheduler, "schedule">) {
    super(FRESH)
    this.#scheduler = scheduler
  }

  // ---- Drafts

  stageParameter(id: string, value: number): void {
    this.stageMany([{ id, value }])
  }

  /** All or none. */
  stageMany(items: readonly { readonly id: string; readonly value: number }[]): void {
    const context = this.#context(this.#ready())
    let { drafts } = this.state
    for (const { id, value } of items) {
      refuse(valueRefusal(id, value, context))
      drafts = withDraft(drafts, context.table.get(id) as ParameterEntry, { value })
    }
    this.update({ drafts, error: "" })
  }

  moveElement(screen: number, elementId: string, x: number, y: number): void {
    if (!LAYOUT_SCREENS.includes(screen) || !/^[A-Z0-9_]+$/.test(elementId))
      throw new Error("无效 OSD 元素。")
    const stem = `OSD${screen}_${elementId}`
    this.stageMany([
      { id: `${stem}_X`, value: x },
      { id: `${stem}_Y`, value: y },
    ])
  }

  toggleBit(id: string, bit: number): void {
    const { vehicle } = this
    const mask = this.#effectiveValue(id, vehicle)
    const meta = lookupOsdReference(id, referenceVersion(vehicle))
    if (mask === undefined || !meta?.bitmask || !meta.options.some(option => option.value === bit))
      throw new Error("未定义的 OSD 选项。")
    this.stageParameter(id, withBitFlipped(id, mask, bit))
  }

  discard(): void {
    if (this.state.busy) throw new Error("请等待写入结束。")
    this.update({ drafts: NO_DRAFTS, error: "" })
  }

  held(): Held {
    return heldChanges("OSD 布局", this.state.drafts.size > 0)
  }

  // ---- Writing

  async apply(): Promise<void> {
    const context = this.#context(this.#ready())
    const { table, version } = context
    refuse(planError(this.state.drafts, context))
    const open = [...this.state.drafts].filter(([id, { value }]) => !holds(table, id, value))
    this.update({ drafts: new Map(open) })
    const items = inWriteOrder([...this.state.drafts.values()])
    if (items.length === 0) return

    let confirmed = 0
    const settle = ({ id }: ParameterDraft) => {
      confirmed++
      this.update({ drafts: withoutDraft(this.state.drafts, id) })
    }
    const outcome = await this.writeRun({
      items,
      guard: WRITE_GUARD,
      check: ({ id, value }, vehicle) => refuse(valueRefusal(id, value, this.#context(vehicle))),
      options: () => ({ osdReferenceVersion: version }),
      whenHeld: "skip",
      changedText: id => `${id} 已改变，停止剩余写入。`,
      mismatchText: id => `${id} 回读不一致。`,
      onSending: ({ id }, done) =>
        this.update({ progress: `写入并回读 ${id} · ${done + 1}/${items.length}` }),
      onConfirmed: settle,
      onSkipped: settle,
    })
    if (outcome.end === "failed")
      this.update({ error: `已确认 ${confirmed} 项，剩余修改保留。${outcome.reason}` })
  }

  // ---- Reading

  /** Asks for what the list lacks of an enabled screen: once, unless it is forced. Screens wait for one another. */
  async loadScreen(screen: number, force = false): Promise<void> {
    if (!LAYOUT_SCREENS.includes(screen) || (this.#requestedScreens.has(screen) && !force)) return
    const { runtime, vehicle } = this
    const isWanted = (now = this.vehicle) =>
      guardText(READ_GUARD, now) === "" && this.#effectiveValue(`OSD${screen}_ENABLE`, now) === 1
    const ids =
      runtime && !this.state.busy && isWanted(vehicle)
        ? osdScreenParameterIds(screen, referenceVersion(vehicle))
        : []
    if (!runtime || ids.length === 0) return

    this.#requestedScreens.add(screen)
    this.update({ requestedIds: new Set([...this.state.requestedIds, ...ids]) })
    const { signal } = this.#reads
    const task = this.#readQueue.then(() =>
      readByName(ids, { runtime, scheduler: this.#scheduler, isWanted, signal }),
    )
    this.#readQueue = task.catch(() => {})
    const isComplete = await task
    if (signal.aborted) return
    if (!isComplete) this.#requestedScreens.delete(screen)
    this.emit()
  }

  exportCurrent(): OsdParameterFile {
    return osdParameterFile(this.#table(this.pass(READ_GUARD).vehicle))
  }

  /** A new reading of the list drops what was answered by name, so the screens must be asked for again. */
  protected override observe(vehicle: RuntimeSnapshot): void {
    if (this.#requestedScreens.size > 0 && !isTableComplete(vehicle)) this.#forgetReads()
  }

  protected override onTurnEnded(): State {
    this.#forgetReads()
    return FRESH
  }

  #forgetReads(): void {
    this.#reads.abort()
    this.#reads = new AbortController()
    this.#readQueue = Promise.resolve()
    this.#requestedScreens.clear()
  }

  // ---- What is known

  readonly #mergedTable = oncePerTable((vehicle, requestedIds: ReadonlySet<string>): ParameterMap => {
    const table = new Map(parametersById(vehicle))
    for (const id of requestedIds) {
      const entry = table.get(id) ?? this.runtime?.getParameter(id)
      if (entry && entry.aliasedFrom === undefined) table.set(id, entry)
    }
    return table
  })

  readonly #liveFields = oncePerTable((vehicle, table: ParameterMap) =>
    listLiveFields(table, referenceVersion(vehicle)),
  )

  readonly #layout = oncePerTable((vehicle, table: ParameterMap, drafts: Drafts) => {
    const fields = withDrafts(this.#liveFields(vehicle, table), drafts)
    return {
      fields,
      screens: listScreens(fields),
      plan: [...drafts.values()],
      planError: planError(drafts, this.#context(vehicle)),
    }
  })

  #table(vehicle: RuntimeSnapshot | undefined): ParameterMap {
    return this.#mergedTable(vehicle, this.state.requestedIds)
  }

  #effectiveValue(id: string, vehicle: RuntimeSnapshot | undefined): number | undefined {
    return this.state.drafts.get(id)?.value ?? this.#table(vehicle).get(id)?.value
  }

  #context(vehicle: RuntimeSnapshot | undefined): OsdCheckContext {
    return {
      table: this.#table(vehicle),
      version: referenceVersion(vehicle),
      allowOutOfRange: this.allowOutOfRange,
    }
  }

  #ready(): RuntimeSnapshot {
    const { vehicle } = this.pass(WRITE_GUARD)
    if (this.state.busy) throw new Error("OSD 正在写入。")
    return vehicle
  }

  protected describe(vehicle: RuntimeSnapshot | undefined): OsdConfigurationSnapshot {
    const { busy, error, progress, drafts } = this.state
    const version = referenceVersion(vehicle)
    return {
      ...this.#layout(vehicle, this.#table(vehicle), drafts),
      version,
      blocked: guardText(WRITE_GUARD, vehicle),
      readBlocked: guardText(READ_GUARD, vehicle),
      dirty: drafts.size > 0,
      busy,
      error,
      progress,
      rebootRequired: awaitsRestart(vehicle, ({ id }) =>
        /reboot/i.test(lookupOsdReference(id, version)?.notes ?? ""),
      ),
    }
  }
}

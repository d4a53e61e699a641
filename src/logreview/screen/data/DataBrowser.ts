// What the data browser shows, and the questions to the worker that fetch it. Of several questions under way,
// only the answer to the last one counts.
import { Turns } from "../../../basics/Turns"
import type { Evidence } from "../../../contracts/logChecks"
import type { FieldReference, LogSeries, LogTablePage, MessageGroup } from "../../../contracts/logReview"
import { paletteColor } from "../../../ui/charts/palette"
import { ROWS_PER_PAGE } from "../frameMarkup"
import type { ReviewFrame } from "../ReviewTab"
import { seriesId } from "./fieldChoice"

export type DataState = {
  readonly selectedSeries: readonly FieldReference[]
  /** By series id, like the colours. */
  readonly seriesData: ReadonlyMap<string, LogSeries>
  /** A field keeps its colour when it is removed and chosen again. */
  readonly seriesColors: ReadonlyMap<string, string>
  readonly seriesBusy: boolean
  readonly fieldSearch: string
  readonly openGroups: ReadonlySet<string>
  /** Closed by hand although the search has opened them. */
  readonly foldedGroups: ReadonlySet<string>
  /** The key of the group whose records are listed. */
  readonly tableType: string
  readonly tablePage: number
  /** The last answer, with what was asked for. */
  readonly table: (LogTablePage & { readonly key: string; readonly page: number }) | undefined
  readonly scientific: boolean
  readonly zeroAtStart: boolean
}

const NOTHING_CHOSEN = {
  selectedSeries: [],
  seriesData: new Map(),
  seriesColors: new Map(),
  seriesBusy: false,
  fieldSearch: "",
  openGroups: new Set(),
  foldedGroups: new Set(),
  tableType: "",
  tablePage: 0,
  table: undefined,
} satisfies Partial<DataState>

export function isGroupOpen({ fieldSearch, openGroups, foldedGroups }: DataState, key: string): boolean {
  return fieldSearch ? !foldedGroups.has(key) : openGroups.has(key)
}

export class DataBrowser {
  readonly #frame: ReviewFrame
  readonly #seriesTurns = new Turns()
  readonly #tableTurns = new Turns()
  #state: DataState = { ...NOTHING_CHOSEN, scientific: true, zeroAtStart: false }

  constructor(frame: ReviewFrame) {
    this.#frame = frame
  }

  get state(): DataState {
    return this.#state
  }

  get groups(): readonly MessageGroup[] {
    return this.#frame.review.getSnapshot().summary?.groups ?? []
  }

  change(changed: Partial<DataState>): void {
    this.#state = { ...this.#state, ...changed }
    this.#frame.redraw()
  }

  reset(): void {
    this.abandon()
    const first = this.groups.find(({ name }) => name === "ATT") ?? this.groups[0]
    this.change({ ...NOTHING_CHOSEN, tableType: first?.key ?? "" })
  }

  /** The old points go at once: the chart would fit its axes to them, and keep those for the new ones. */
  forgetRange(): void {
    this.abandon()
    this.change({ seriesData: new Map(), tablePage: 0 })
  }

  abandon(): void {
    this.#seriesTurns.begin()
    this.#tableTurns.begin()
  }

  /** Fetches nothing: the tab does that when it is shown. */
  pointAt({ groupKey, field }: Evidence): void {
    const group = this.groups.find(({ key }) => key === groupKey)
    const plotted = group?.fields.find(({ name, numeric }) => name === field && numeric)
    this.#select(group && plotted ? [{ key: group.key, field: plotted.name }] : [])
    if (group) this.change({ tableType: group.key, table: undefined })
  }

  toggleGroup(key: string): void {
    const [openGroups, foldedGroups] = [new Set(this.#state.openGroups), new Set(this.#state.foldedGroups)]
    const [from, to] = isGroupOpen(this.#state, key) ? [openGroups, foldedGroups] : [foldedGroups, openGroups]
    from.delete(key)
    to.add(key)
    this.change({ openGroups, foldedGroups })
  }

  async loadSelectedSeries(fields = this.#state.selectedSeries): Promise<void> {
    const isCurrent = this.#seriesTurns.begin()
    this.#select(fields)
    this.change({ seriesBusy: true })
    try {
      const answer = await this.#frame.review.series(fields, this.#frame.timeRange())
      const ids = fields.map(seriesId)
      if (isCurrent())
        this.change({ seriesData: new Map(answer.map((series, index) => [ids[index] ?? "", series])) })
    } catch (error) {
      if (isCurrent()) this.#frame.showPageError(error)
    }
    if (isCurrent()) this.change({ seriesBusy: false })
  }

  async loadRawTablePage(key = this.#state.tableType, page = this.#state.tablePage): Promise<void> {
    const isCurrent = this.#tableTurns.begin()
    this.change({ tableType: key, tablePage: page })
    try {
      const answer = await this.#frame.review.table(key, page * ROWS_PER_PAGE, this.#frame.timeRange())
      if (isCurrent()) this.change({ table: { ...answer, key, page } })
    } catch (error) {
      if (isCurrent()) this.#frame.showPageError(error)
    }
  }

  #select(selectedSeries: readonly FieldReference[]): void {
    const seriesColors = new Map(this.#state.seriesColors)
    for (const id of selectedSeries.map(seriesId))
      if (!seriesColors.has(id)) seriesColors.set(id, paletteColor(seriesColors.size))
    this.change({ selectedSeries, seriesColors })
  }
}

// What the user looks at in the parameter table: a group, a search, a page of cards. It outlives the screen, so
// that the table reopens as it was left.
import type { WorkbookReference } from "../../contracts/reference"
import type { ParameterTableRow } from "./tableRows"
import type { ParameterTableSnapshot } from "./tableState"

export const CARDS_PER_PAGE = 25
export const ALL_GROUPS = "all"

export type ParametersPageState = {
  /** The name of a group, or "all". */
  readonly group: string
  readonly search: string
  /** From 0. */
  readonly page: number
  readonly onlyDrafts: boolean
  /** The parameter that was chosen in the directory. */
  readonly chosenId: string
  readonly expanded: ReadonlySet<string>
  readonly isDirectoryOpen: boolean
  readonly exportFormat: "parm" | "json"
}

export const firstView: ParametersPageState = {
  group: ALL_GROUPS,
  search: "",
  page: 0,
  onlyDrafts: false,
  chosenId: "",
  expanded: new Set(),
  isDirectoryOpen: true,
  exportFormat: "parm",
}

/** The rows that the view asks for, of the whole table. */
export function filterRows(
  { rows }: Pick<ParameterTableSnapshot, "rows">,
  { group, search, onlyDrafts }: ParametersPageState,
): readonly ParameterTableRow[] {
  const wanted = search.trim().toLowerCase()
  return rows.filter(
    row =>
      (group === ALL_GROUPS || row.group === group) &&
      (!onlyDrafts || row.raw !== undefined) &&
      (wanted === "" || row.id.toLowerCase().includes(wanted) || searchText(row.meta).includes(wanted)),
  )
}

const searchTexts = new WeakMap<WorkbookReference, string>()

/** Everything in which a word is looked for. Made once for each parameter, as every keystroke looks at all. */
function searchText(meta: WorkbookReference): string {
  const known = searchTexts.get(meta)
  if (known !== undefined) return known
  const { title, description, translation } = meta
  const text = [title, description, translation.title, translation.description].join("\n").toLowerCase()
  searchTexts.set(meta, text)
  return text
}

/** Chooses a parameter in the directory: shows its group, at the page on which it stands. */
export function chooseParameter(
  view: ParametersPageState,
  { rows }: Pick<ParameterTableSnapshot, "rows">,
  id: string,
): ParametersPageState {
  const group = rows.find(row => row.id === id)?.group ?? ALL_GROUPS
  const position = rows.filter(row => row.group === group).findIndex(row => row.id === id)
  const page = Math.max(0, Math.floor(position / CARDS_PER_PAGE))
  return { ...view, group, page, chosenId: id, search: "", onlyDrafts: false }
}

/** Chooses a whole group, and opens or closes its list of names. */
export function chooseGroup(view: ParametersPageState, group: string): ParametersPageState {
  const expanded = new Set(view.expanded)
  if (group !== ALL_GROUPS && !expanded.delete(group)) expanded.add(group)
  return { ...view, group, expanded, page: 0, chosenId: "" }
}

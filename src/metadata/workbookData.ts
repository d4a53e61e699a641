// The parameter workbook: what is documented about every Copter and Plane parameter, in English and Chinese.
// It is too large to wait for, so it is loaded beside the start, once for the page and once for each worker.
// Until it is there, every lookup answers "not documented", which accepts all values: so nobody may write a
// parameter or keep a lookup before workbookState() says "ready".
//
// workbook.json is made by tools/buildWorkbook.mjs. Change data/parameters or data/texts, never the file.
import { callSafely, ListenerSet } from "../basics/ListenerSet"
import type { ReleaseLine } from "../contracts/reference"

/** The columns of an entry that a lookup reads, in the order of the file. */
const CELLS = [
  "title",
  "description",
  "notes",
  "increment",
  "range",
  "units",
  "values",
  "bitmask",
  "calibration",
  "readOnly",
  "volatile",
  "chineseTitle",
  "chineseDescription",
  "chineseNotes",
  "chineseUnits",
  "chineseValues",
  "chineseBitmask",
] as const

/** A cell may hold several texts, each after the vehicles and releases that it is for. */
export type WorkbookCells = Readonly<Record<(typeof CELLS)[number], string>>

/** "shared" is every release line, "—" none. Otherwise those that have it, as in "4.7 + 4.8". */
type Availability = string

export type WorkbookEntry = {
  readonly key: string
  readonly row: number
  /** Only what Copter has is numbered on the Copter sheet. */
  readonly copterRow?: number
  readonly versions: { readonly Copter: Availability; readonly Plane: Availability }
  readonly cells: WorkbookCells
}

export type WorkbookState =
  | { readonly phase: "loading" }
  | { readonly phase: "ready" }
  | { readonly phase: "failed"; readonly reason: string }

type FileEntry = readonly [
  rows: readonly [row: number, copterRow?: number],
  versions: readonly [copter: Availability, plane: Availability],
  ...cells: readonly (string | 0)[],
]

let state: WorkbookState = { phase: "loading" }
let file: ReadonlyMap<string, FileEntry> = new Map()
/** Unpacked when first asked for: a vehicle has only a part of them, and the start should not wait for any. */
const entries = new Map<string, WorkbookEntry>()
let keysById: ReadonlyMap<string, readonly string[]> = new Map()
let loading: Promise<void> | undefined
const listeners = new ListenerSet<WorkbookState>()

/** Never rejects: a failure is told by the state, and the next call tries again. */
export function loadWorkbook(read: () => Promise<string> = readShippedFile): Promise<void> {
  if (state.phase === "ready") return Promise.resolve()
  loading ??= load(read).finally(() => {
    loading = undefined
  })
  return loading
}

export function workbookState(): WorkbookState {
  return state
}

/** Tells the state now and after every change. */
export function watchWorkbook(listener: (state: WorkbookState) => void): () => void {
  const remove = listeners.add(listener)
  callSafely(listener, state)
  return remove
}

export function workbookEntry(key: string): WorkbookEntry | undefined {
  const written = file.get(key)
  if (written && !entries.has(key)) entries.set(key, unpackEntry(key, written))
  return entries.get(key)
}

export const isAvailableIn = (availability: Availability, line: ReleaseLine): boolean =>
  availability === "shared" || availability.split(" + ").includes(line)

/** The entries of a parameter: several where drivers document it differently. */
export function workbookKeys(id: string): readonly string[] {
  return keysById.get(id) ?? []
}

/** Every key, in table order. */
export function allWorkbookKeys(): Iterable<string> {
  return file.keys()
}

async function load(read: () => Promise<string>): Promise<void> {
  enter({ phase: "loading" })
  try {
    file = new Map(Object.entries<FileEntry>(JSON.parse(await read())))
    keysById = indexById(file.keys())
    enter({ phase: "ready" })
  } catch (error) {
    enter({ phase: "failed", reason: error instanceof Error ? error.message : String(error) })
  }
}

function indexById(keys: Iterable<string>): Map<string, string[]> {
  const index = new Map<string, string[]>()
  for (const key of keys) {
    const id = key.split(" (", 1)[0] ?? key
    index.set(id, [...(index.get(id) ?? []), key])
  }
  return index
}

function enter(next: WorkbookState): void {
  if (state.phase === next.phase && next.phase !== "failed") return
  state = next
  listeners.tell(state)
}

async function readShippedFile(): Promise<string> {
  const response = await fetch(new URL("../../data/workbook.json", import.meta.url))
  if (!response.ok) throw new Error(`workbook.json: ${response.status} ${response.statusText}`)
  return response.text()
}

function unpackEntry(key: string, [[row, copterRow], [copter, plane], ...written]: FileEntry): WorkbookEntry {
  const cells = {} as Record<keyof WorkbookCells, string>
  CELLS.forEach((column, index) => {
    const cell = written[index] || ""
    // "=SERVO1_FUNCTION" stands for the same column of that earlier entry.
    cells[column] = cell.startsWith("=") ? (workbookEntry(cell.slice(1))?.cells[column] ?? "") : cell
  })
  const versions = { Copter: copter, Plane: plane }
  return copterRow === undefined ? { key, row, versions, cells } : { key, row, copterRow, versions, cells }
}

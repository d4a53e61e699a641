// Reads data/parameters: what is documented about each parameter, one entry a line.
import { readFileSync } from "node:fs"

const FOLDER = new URL("../../data/parameters/", import.meta.url)

/** The columns of an entry that hold names, and how the names of a cell are told apart. */
const NAME_COLUMNS = { title: whole, units: whole, values: labels, bitmask: labels }

/** @returns {{ contexts: string[], parameters: Record<string, Record<string, unknown>> }} */
export function readFacts(file) {
  const { contexts, parameters } = JSON.parse(readFileSync(new URL(`${file}.json`, FOLDER), "utf8"))
  for (const entry of Object.values(parameters)) {
    for (const [column, cell] of Object.entries(entry)) {
      // "=BATT_CURR_PIN" stands for the same column of that entry, as written there.
      if (typeof cell === "string" && cell.startsWith("=")) entry[column] = parameters[cell.slice(1)][column]
    }
  }
  return { contexts, parameters }
}

/** Every name in an entry: its title, its unit, the labels of its settings and bits. */
export function namesOf(entry) {
  const names = []
  for (const [column, split] of Object.entries(NAME_COLUMNS)) {
    const cell = entry[column]
    if (cell === undefined) continue
    for (const text of typeof cell === "string" ? [cell] : Object.values(cell)) {
      if (text) names.push(...split(text))
    }
  }
  return names.filter(name => /\p{L}/u.test(name))
}

/**
 * The number or letter that tells a parameter from its sisters: "12" for SERVO12_MIN, "" for BATT_MONITOR. The
 * key that the sisters share says where it stands.
 */
export function instanceOf(id, sharedKey) {
  if (!sharedKey.includes("{n}")) return /^[A-Z]+(\d+)_/.exec(id)?.[1] ?? ""
  return instancePattern(sharedKey).exec(id)?.[1] ?? ""
}

/** Fits every id that differs from the key in nothing but its instance. */
export function instancePattern(key) {
  return new RegExp(`^${key.replace(/ \(.+/, "").replaceAll("{n}", "(\\d+|[A-H])?")}(?= |$)`)
}

function whole(text) {
  return [text]
}

function labels(text) {
  return text.split("; ").map(item => item.slice(item.indexOf(" = ") + 3))
}

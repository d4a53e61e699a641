// Puts the facts and the texts of every Copter and Plane parameter together, one entry a line.
import { instanceOf, readFacts } from "../texts/facts.mjs"
import { readTexts } from "../texts/written.mjs"
import { writeCell } from "./cell.mjs"

const FIRST_ROW = 8
const ADVANCED = "Note: This parameter is for advanced users"
const REBOOT = "Note: Reboot required after change"
/** A cell that is longer than this and stands in an earlier entry too is written as "=" and that entry's key. */
const SHORT_CELL = 24

const englishDescription = entry => entry.description.english
const chineseTitle = entry => entry.chinese(entry.title)
const chineseDescription = entry => entry.description.chinese

/** The columns of an entry, in the order in which the program reads them. */
const COLUMNS = [
  entry => entry.title,
  englishDescription,
  entry => entry.notes,
  entry => entry.increment,
  entry => entry.range,
  entry => entry.units,
  entry => entry.values,
  entry => entry.bitmask,
  entry => flag(entry.calibration),
  entry => flag(entry.readOnly),
  entry => flag(entry.volatile),
  chineseTitle,
  chineseDescription,
  entry => entry.chinese(entry.notes),
  entry => entry.chinese(entry.units),
  entry => entry.chineseItems(entry.values),
  entry => entry.chineseItems(entry.bitmask),
]

export function buildWorkbook() {
  const { contexts, parameters } = readFacts("copter-plane")
  const texts = readTexts(contexts)
  const earlier = COLUMNS.map(() => new Map())
  const lines = []
  let row = FIRST_ROW
  let copterRow = FIRST_ROW
  let described = 0
  let translated = 0
  for (const [key, facts] of Object.entries(parameters)) {
    const present = facts.in?.split(" + ") ?? contexts
    const inEachContext = present.map(context => factsIn(key, facts, context, texts))
    const cells = COLUMNS.map(column => {
      const values = inEachContext.map(column)
      // A reader leaves out a Chinese description that lacks the tags of the English one.
      const groupedBy = column === chineseDescription ? inEachContext.map(englishDescription) : values
      return writeCell(present, values, groupedBy)
    })
    if (inEachContext.some(englishDescription)) described++
    if (inEachContext.some(chineseTitle)) translated++
    const versions = ["Copter", "Plane"].map(vehicle => availability(vehicle, present, contexts))
    const rows = versions[0] === "—" ? [row] : [row, copterRow]
    lines.push(`${JSON.stringify(key)}:${JSON.stringify([rows, versions, ...shared(key, cells, earlier)])}`)
    row++
    if (versions[0] !== "—") copterRow++
  }
  return { text: `{\n${lines.join(",\n")}\n}\n`, entries: lines.length, described, translated }
}

/** What one vehicle and release documents about a parameter. A column without a value is undefined. */
function factsIn(key, facts, context, texts) {
  const at = column => {
    const value = facts[column]
    if (value === null || typeof value !== "object") return value ?? undefined
    return (
      Object.entries(value).find(([contexts]) => contexts.split(" + ").includes(context))?.[1] ?? undefined
    )
  }
  const notes = [at("level") === "Advanced" && ADVANCED, at("rebootRequired") && REBOOT].filter(Boolean)
  return {
    title: at("title"),
    notes: notes.length > 0 ? notes.join(" ") : undefined,
    increment: at("increment"),
    range: at("range"),
    units: at("units"),
    values: at("values"),
    bitmask: at("bitmask"),
    calibration: at("calibration"),
    readOnly: at("readOnly"),
    volatile: at("volatile"),
    description: texts.description(key, facts.text ?? key, instanceOf(key, facts.text ?? key), context),
    chinese: name => name && texts.name(name, context),
    chineseItems: cell => cell && texts.items(cell, context),
  }
}

/** "shared" by all release lines, "4.7 + 4.8" for some, or "—" where the vehicle lacks the parameter. */
function availability(vehicle, present, contexts) {
  const linesOf = list =>
    list.filter(context => context.startsWith(vehicle)).map(context => context.split(" ")[1])
  const lines = linesOf(present)
  if (lines.length === 0) return "—"
  return lines.length === linesOf(contexts).length ? "shared" : lines.join(" + ")
}

/** Long cells that an earlier entry has too point to it, and empty cells at the end are left out. */
function shared(key, cells, earlier) {
  const written = cells.map((cell, column) => {
    if (cell === null || cell.length <= SHORT_CELL) return cell ?? 0
    const first = earlier[column].get(cell)
    if (first !== undefined) return `=${first}`
    earlier[column].set(cell, key)
    return cell
  })
  while (written.at(-1) === 0) written.pop()
  return written
}

function flag(value) {
  return value ? "True" : undefined
}

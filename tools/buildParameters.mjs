// Writes data/parameters out of a clone of ArduPilot's ParameterRepository, and lists what is left to do:
//   node tools/buildParameters.mjs <clone>        for the release lines that are there
//   node tools/buildParameters.mjs <clone> 4.8    and for a new one
// data/parameters/README.md tells all that a new line needs.
import { readFileSync, writeFileSync } from "node:fs"
import { documentedContexts, readContext, stateOf } from "./parameters/documentation.mjs"
import { compileTable, familyOf, shareTexts, writeTable } from "./parameters/table.mjs"
import { checkShare } from "./texts/check.mjs"
import { writingWork } from "./texts/work.mjs"

const FOLDER = new URL("../data/parameters/", import.meta.url)
const README = new URL("README.md", FOLDER)
/** The most important one last. */
const FILES = ["sub", "rover", "copter-plane"]

const [clone, newLine] = process.argv.slice(2)
if (clone === undefined) throw new Error("Name the folder of a clone of ArduPilot's ParameterRepository.")

const available = documentedContexts(clone)
const tables = FILES.map(readTable)
const contexts = tables.flatMap(table => table.contexts)
if (newLine && !contexts.some(context => context.endsWith(` ${newLine}`)))
  throw new Error(`${clone} documents no release line ${newLine}.`)

const documentation = new Map(contexts.map(context => [context, readContext(clone, context)]))
const before = tables.map(({ parameters }) => parameters)
const keys = new Set([...documentation.values()].flatMap(parameters => [...parameters.keys()]))
const added = [...keys].filter(key => !before.some(table => key in table))
const textOf = shareTexts(before, added)
for (const { file, contexts, parameters } of tables) {
  const table = compileTable(documentation, contexts, parameters, textOf)
  writeFileSync(new URL(`${file}.json`, FOLDER), writeTable(contexts, table))
}
const readme = readFileSync(README, "utf8")
writeFileSync(README, readme.replace(/commit [0-9a-f]{40} of [\d-]+/, `commit ${stateOf(clone)}`))

if (newLine) {
  const [gone, reworded, redefined] = changesOf(newLine)
  list(`Gone with ${newLine}. What has only changed its name belongs in src/parameters/aliases.ts`, gone)
  list(`With another unit, or values that mean something else. See who writes or reads them`, redefined)
  list(`Described in other words since ${newLine}. See whether our texts still hold`, reworded)
}
const work = writingWork()
for (const share of work) {
  const { missing, untranslated } = checkShare(share, work, () => "")
  list(`Texts to write in ${share.share.file}`, [...missing, ...untranslated.map(name => `"${name}"`)])
}

function readTable(file) {
  const { contexts, parameters } = JSON.parse(readFileSync(new URL(`${file}.json`, FOLDER), "utf8"))
  const vehicles = new Set(contexts.map(context => context.split(" ")[0]))
  const withNewLine = [...vehicles].flatMap(vehicle => {
    const own = contexts.filter(context => context.startsWith(vehicle))
    const added = `${vehicle} ${newLine}`
    return own.includes(added) || !available.includes(added) ? own : [...own, added]
  })
  return { file, contexts: withNewLine, parameters }
}

/** Against the line before it, over all vehicles. One parameter stands for all that differ in their instance alone. */
function changesOf(line) {
  const gone = new Map()
  const reworded = new Map()
  const redefined = new Map()
  for (const [index, context] of contexts.entries()) {
    if (!context.endsWith(` ${line}`)) continue
    const now = documentation.get(context)
    for (const [key, old] of documentation.get(contexts[index - 1])) {
      const family = familyOf(key)
      const parameter = now.get(key)
      if (!parameter) gone.set(family, key)
      else if (parameter.paragraph !== old.paragraph) reworded.set(family, key)
      if (parameter && meansSomethingElse(old, parameter)) redefined.set(family, key)
    }
  }
  return [gone, reworded, redefined].map(families => [...families.values()])
}

/** Another unit, or other words for a value or a bit that was listed before. */
function meansSomethingElse(old, now) {
  const wordsIn = ({ values, bitmask }) =>
    new Map((values ?? bitmask ?? "").split("; ").map(item => item.split(" = ")))
  const words = wordsIn(now)
  return (
    old.units !== now.units || [...wordsIn(old)].some(([n, label]) => words.has(n) && words.get(n) !== label)
  )
}

function list(title, items) {
  if (items.length > 0) console.log(`${title}:\n  ${items.join("  ")}\n`)
}

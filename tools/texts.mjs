// For those who write data/texts.
//   node tools/texts.mjs                     how far each share is
//   node tools/texts.mjs show 3 [page]       what share 3 has to write, with the facts
//   node tools/texts.mjs missing 3 [page]    the same, but only what nobody has written yet
//   node tools/texts.mjs check 3             what is missing, unknown, copied or badly formed in share 3
// Add --documentation <clone of ArduPilot's ParameterRepository> to see the published paragraphs, and to have texts compared
// with them.
import { parseArgs } from "node:util"
import { checkShare } from "./texts/check.mjs"
import { readDocumentation } from "./texts/documentation.mjs"
import { instancePattern } from "./texts/facts.mjs"
import { writingWork } from "./texts/work.mjs"

/** What fits into one reading. */
const PAGE_CHARACTERS = 24_000
const MOST_OTHERS = 12

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { documentation: { type: "string" } },
})
const [command = "status", share, page = "1"] = positionals
const documentation = readDocumentation(values.documentation)
const all = writingWork()
const work = all.find(({ share: { number } }) => number === Number(share))

if (command === "status") {
  for (const each of all) {
    const { written, names } = checkShare(each, all, documentation)
    const descriptions = `${written} of ${each.descriptions.size} descriptions`
    console.log(`${each.share.file.padEnd(34)}${descriptions.padEnd(28)}${names} of ${each.names.size} names`)
  }
} else if (!work) {
  fail(`Name a share from 1 to ${all.length}.`)
} else if (command === "show" || command === "missing") {
  const { missing, untranslated } = checkShare(work, all, documentation)
  const isAsked = command === "show" ? () => true : key => missing.includes(key) || names.has(key)
  const names = namesByKey(command === "show" ? [...work.names.keys()] : untranslated)
  const asked = [...work.descriptions].filter(([key]) => isAsked(key))
  printPage(asked.map(([key, description]) => describe(key, description, names.get(key))))
} else if (command === "check") {
  const { problems } = checkShare(work, all, documentation)
  for (const problem of problems) console.log(problem)
  console.log(problems.length === 0 ? "Nothing to complain about." : `${problems.length} problems`)
  process.exitCode = problems.length === 0 ? 0 : 1
} else {
  fail(`There is no command "${command}".`)
}

function describe(key, { ids, entry, roverOrSub }, names) {
  const facts = ["units", "range", "increment", "values", "bitmask"]
    .filter(column => entry[column] !== undefined)
    .map(column => `${column} ${shorten(cellText(entry[column]))}`)
  if (entry.rebootRequired) facts.push("reboot")
  const others = distinct(ids.filter(id => !instancePattern(key).test(id)))
  const lines = [key, `  ${cellText(entry.title)}${facts.length > 0 ? ` | ${facts.join(" | ")}` : ""}`]
  if (others.length > 0) {
    const more = others.length > MOST_OTHERS ? ` and ${others.length - MOST_OTHERS} more` : ""
    lines.push(`  also for ${others.slice(0, MOST_OTHERS).join(" ")}${more}`)
  }
  const paragraph = documentation(ids[0], roverOrSub)
  if (paragraph) lines.push(`    ${paragraph}`)
  if (names) lines.push(`  names: ${names.join("  ·  ")}`)
  return lines.join("\n")
}

/** Each name beside the description where it is first met. */
function namesByKey(names) {
  const byKey = new Map()
  for (const name of names) {
    const key = work.names.get(name)
    byKey.set(key, [...(byKey.get(key) ?? []), name])
  }
  return byKey
}

/** One of all ids that differ in numbers alone. */
function distinct(ids) {
  return [...new Map(ids.map(id => [id.replace(/\d+/g, ""), id])).values()]
}

function cellText(cell) {
  if (typeof cell === "string") return cell
  return Object.entries(cell)
    .map(([contexts, text]) => `[${contexts}] ${text ?? "-"}`)
    .join(" ")
}

function shorten(text) {
  return text.length > 260 ? `${text.slice(0, 260)}…` : text
}

function printPage(items) {
  const pages = [[]]
  let length = 0
  for (const item of items) {
    if (length + item.length > PAGE_CHARACTERS) {
      pages.push([])
      length = 0
    }
    pages[pages.length - 1].push(item)
    length += item.length + 1
  }
  const shown = pages[Number(page) - 1]
  if (!shown) fail(`Share ${share} has ${pages.length} pages.`)
  else console.log(`${shown.join("\n")}\n\npage ${page} of ${pages.length}`)
}

function fail(message) {
  console.error(message)
  process.exitCode = 1
}

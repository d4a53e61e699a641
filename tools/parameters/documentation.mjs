// Reads ArduPilot's published parameter documentation out of a clone of its ParameterRepository, which has a folder for
// each vehicle and release line. Facts and names go into the project. The paragraphs about a parameter are ArduPilot's
// own: whoever writes our texts reads them, and they are stored nowhere.
import { execFileSync } from "node:child_process"

const HEADING = /^((?:[A-Za-z0-9]|\\_)+)(?: \\\((.+?)\\\))?: ?(.*)$/
const FLAGS = { Calibration: "calibration", ReadOnly: "readOnly", Volatile: "volatile" }
const LARGEST_FILE = 2 ** 26

/** @returns {Map<string, Record<string, unknown>>} what a context such as "Copter 4.7" documents, by key */
export function readContext(clone, context) {
  const read = file => git(clone, "show", `HEAD:${context.replace(" ", "-")}/${file}`)
  const parameters = parseContext(read("Parameters.rst"), read("apm.pdef.xml"))
  if (parameters.size === 0) throw new Error(`${clone} documents no parameter of ${context}.`)
  return parameters
}

/** @returns {string[]} every context that the clone has, as in "Copter 4.7" */
export function documentedContexts(clone) {
  const folders = git(clone, "ls-tree", "--name-only", "HEAD").split("\n")
  return folders.filter(folder => /^\w+-\d+\.\d+$/.test(folder)).map(folder => folder.replace("-", " "))
}

/** As in "48513edd… of 2026-08-21". */
export const stateOf = clone => git(clone, "log", "-1", "--format=%H of %cs").trim()

export function parseContext(text, xml) {
  const levels = readLevels(xml)
  const parameters = new Map()
  for (const { id, ...facts } of parseParameters(text)) {
    // Only the XML file tells an ordinary parameter from one without a level.
    const isStandard = facts.level === undefined && levels.get(id) === "Standard"
    const parameter = isStandard ? { ...facts, level: "Standard" } : facts
    const known = parameters.get(facts.key)
    if (known && JSON.stringify(known) !== JSON.stringify(parameter))
      throw new Error(`${facts.key} is documented in two ways`)
    parameters.set(facts.key, parameter)
  }
  return parameters
}

function git(clone, ...command) {
  return execFileSync("git", ["-C", clone, ...command], { encoding: "utf8", maxBuffer: LARGEST_FILE })
}

/** Each parameter has an anchor, an underlined heading, paragraphs, and a table of one row with its facts. */
function* parseParameters(text) {
  let group
  for (const section of text.split(/^(?=\.\. _)/m).slice(1)) {
    const [, , heading = "", underline = "", ...body] = section.split("\n")
    if (isRule(underline, "-")) group = unescaped(heading).trim()
    if (isRule(underline, "~")) yield parseParameter(heading, group, body)
  }
}

function parseParameter(heading, group, lines) {
  const [, name, driver, title] = HEADING.exec(heading)
  const id = unescaped(name)
  const parameter = {
    id,
    key: driver === undefined ? id : `${id} (${unescaped(driver)})`,
    // A note of two sentences may stand in the title's place.
    title: title.includes("not used by this vehicle") ? "Not used" : asShown(unescaped(title)),
    group,
  }
  if (lines.some(line => line.startsWith("| *Note: This parameter is for advanced users")))
    parameter.level = "Advanced"
  if (lines.some(line => line.startsWith("| *Note: Reboot required"))) parameter.rebootRequired = true
  const table = lines.filter(line => /^(?:\+|\|(?! \*Note:))/.test(line))
  const words = lines.filter(line => line.trim() !== "" && !/^[+|]/.test(line))
  parameter.paragraph = words.map(line => unescaped(line).trim()).join(" ")
  return Object.assign(parameter, readFacts(table, parameter.key))
}

function readFacts(table, key) {
  const facts = {}
  for (const [name, cell] of readCells(table)) {
    const text = cell
      .map(line => line.trim())
      .join(" ")
      .trim()
    if (name === "Values" || name === "Bitmask") facts[name.toLowerCase()] = readItems(cell)
    else if (name === "Increment" || name === "Range" || name === "Units") facts[name.toLowerCase()] = text
    else if (name in FLAGS && (text === "True" || text === "1")) facts[FLAGS[name]] = true
    else throw new Error(`${key} has an unknown fact: ${name} is ${text}`)
  }
  return facts
}

/** A row of headings over a row of cells. The cells may hold tables of their own. */
function readCells([top = "", ...lines]) {
  const borders = [...top.matchAll(/\+/g)].map(({ index }) => index)
  const rows = [[]]
  for (const line of lines) {
    if (isRule(line, "+-=")) rows.push([])
    else rows.at(-1).push(line)
  }
  return borders.slice(1).map((right, index) => {
    const cut = (row, margin) => row.map(line => line.slice(borders[index] + 1 + margin, right - margin))
    const heading = cut(rows[0], 0).map(line => line.trim())
    return [heading.join(" ").trim(), cut(rows[1], 1)]
  })
}

/** "0 = Off; 1 = On", out of a table within the cell, or out of "0:Off, 1:On" where ArduPilot has made none. */
function readItems(cell) {
  const isTable = isRule(cell[0].trim(), "+-")
  const rows = cell.slice(3).filter(line => line.startsWith("|"))
  const items = isTable
    ? rows.map(line => splitAt(line.trimEnd().slice(1, -1), "|"))
    : cell
        .join(" ")
        .split(",")
        .map(item => splitAt(item, ":"))
  return items.map(([number, label]) => `${number.trim()} = ${asShown(label)}`).join("; ")
}

/** The level of each id on which all its entries agree. */
function readLevels(xml) {
  const levels = new Map()
  for (const [, attributes] of xml.matchAll(/<param\s([^>]*)>/g)) {
    const id = /\bname="(?:[^":]*:)?([^"]*)"/.exec(attributes)?.[1]
    const level = /\buser="([^"]*)"/.exec(attributes)?.[1].trim() ?? ""
    if (level !== "Advanced") levels.set(id, levels.has(id) && levels.get(id) !== level ? "" : level)
  }
  return levels
}

/** Single blanks and typographic apostrophes, as on the published pages. */
function asShown(text) {
  return text
    .trim()
    .replace(/\s+/g, " ")
    .replace(/(?<=[\p{L}\d_])'(?=[\p{L}\d_])/gu, "’")
}

function unescaped(text) {
  return text.replace(/\\(.)/g, "$1")
}

function splitAt(text, sign) {
  const at = text.indexOf(sign)
  return [text.slice(0, at), text.slice(at + 1)]
}

function isRule(line, characters) {
  return line !== "" && [...line].every(character => characters.includes(character))
}

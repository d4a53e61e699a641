// Reads the files of data/texts. Descriptions and names have a form of their own each, explained in the
// README there. A line tells by itself what it is, so a missing line never moves its neighbours.
import { readdirSync, readFileSync } from "node:fs"

const FOLDER = new URL("../../data/texts/", import.meta.url)
const KEY = /^[A-Z][A-Z0-9_]*(?:\{n\}[A-Z0-9_]*)*(?: \(\w+\))?$/
const HAN = /\p{Script=Han}/u

/** The names of the files that hold "descriptions" or "names", in order. */
export function textFiles(kind) {
  return readdirSync(FOLDER)
    .filter(file => file.endsWith(`.${kind}.txt`))
    .sort()
}

export function readTextFile(file) {
  return readFileSync(new URL(file, FOLDER), "utf8")
}

/**
 * A key on a line of its own, then its English and its Chinese text, a line each. A text may begin with the
 * vehicle or release that it is for, as in "[Plane 4.7] ".
 * @returns {{ entries: Map<string, { context: string, english?: string, chinese?: string }[]>, problems: string[] }}
 */
export function parseDescriptions(text, file) {
  const entries = new Map()
  const problems = []
  let key
  for (const [index, raw] of text.split("\n").entries()) {
    const line = raw.trim()
    if (line === "" || line.startsWith("#")) continue
    const place = `${file}:${index + 1}`
    if (KEY.test(line)) {
      if (entries.has(line)) problems.push(`${place} ${line} stands here a second time`)
      key = line
      entries.set(key, [])
      continue
    }
    if (key === undefined) {
      problems.push(`${place} a text without a key`)
      continue
    }
    const { context, rest } = splitContext(line)
    const texts = entries.get(key)
    let pair = texts.find(text => text.context === context)
    if (!pair) {
      pair = { context }
      texts.push(pair)
    }
    const language = HAN.test(rest) ? "chinese" : "english"
    if (pair[language]) problems.push(`${place} ${key} has two ${language} texts`)
    pair[language] = rest
  }
  return { entries, problems }
}

/**
 * "English = 中文" on each line. Nothing after the sign leaves the name as it is.
 * @returns {{ names: Map<string, { context: string, chinese: string }[]>, problems: string[] }}
 */
export function parseNames(text, file) {
  const names = new Map()
  const problems = []
  for (const [index, raw] of text.split("\n").entries()) {
    const line = raw.trim()
    if (line === "" || line.startsWith("#")) continue
    const { context, rest } = splitContext(line)
    const match = /^(.+?) =(?: (.+))?$/.exec(rest)
    if (!match) {
      problems.push(`${file}:${index + 1} is no "English = 中文": ${line}`)
      continue
    }
    const [, english, chinese = english] = match
    const known = names.get(english) ?? []
    if (known.some(name => name.context === context)) {
      problems.push(`${file}:${index + 1} "${english}" stands here a second time`)
    }
    names.set(english, [...known, { context, chinese }])
  }
  return { names, problems }
}

/** The words of the glossary that must not be used, each with the one that stands in its place. */
export function wordsToAvoid() {
  const avoid = new Map()
  for (const line of readTextFile("glossary.txt").split("\n")) {
    const match = /^.+? = (\S.*?) \(not (.+)\)$/.exec(line)
    for (const word of match?.[2].split(", ") ?? []) avoid.set(word, match[1])
  }
  return avoid
}

/** Names that differ in numbers alone share one line, with {n} for each number. */
export function numberless(name) {
  return name.replace(/\d+(?:\.\d+)?/g, "{n}")
}

function splitContext(line) {
  const match = /^\[([^\]]+)\] (.+)$/.exec(line)
  return match ? { context: match[1], rest: match[2] } : { context: "", rest: line }
}

// Judges what was written for a share. Each problem names the key or the line that it is about.

import { closeness } from "./documentation.mjs"
import { readFacts } from "./facts.mjs"
import { parseDescriptions, parseNames, readTextFile, textFiles, wordsToAvoid } from "./files.mjs"

const HAN = /\p{Script=Han}/u
const LONGEST = { english: 420, chinese: 200 }
/** More words in a row than this, or a larger part of the text, and it counts as copied. */
const COPIED = { run: 6, share: 0.34 }
/**
 * Takes only words in capitals that hold an underscore: SERVO{n}_MIN and the family ATC_ match, a
 * plain GPS does not. With the g flag, match returns the whole names and no groups.
 */
const PARAMETER = /\b[A-Z][A-Z0-9]*(?:\{n\})?_[A-Z0-9_]*(?:\{n\}[A-Z0-9_]*)*/g

/**
 * Collects problems as sentences and never stops at the first. The result's names is a count,
 * while missing and untranslated hold the keys and names themselves, from which texts.mjs picks
 * what to print.
 */
export function checkShare({ share, descriptions, names }, all, documentation) {
  const problems = []
  const described = readAll("descriptions", parseDescriptions, "entries", problems, share)
  const named = readAll("names", parseNames, "names", problems, share)

  // A text may stand under the key that sisters share or under the id of a single parameter, so
  // both count as known, whichever share they belong to.
  const everyKey = new Set(
    all.flatMap(work => [...work.descriptions].flatMap(([key, { ids }]) => [key, ...ids])),
  )
  // writingWork leaves the common names out of every share, so without them here a share that
  // repeats one would be told that no parameter has it.
  const common = parseNames(readTextFile("00-common.names.txt"), "").names
  const everyName = new Set([...common.keys(), ...all.flatMap(work => [...work.names.keys()])])
  const isKnown = parameterNames()
  const missing = []
  let written = 0
  for (const [key, { ids, entry, roverOrSub }] of descriptions) {
    const texts = described.everywhere.get(key)
    if (!texts) {
      missing.push(key)
      continue
    }
    written++
    const paragraph = documentation(ids[0], roverOrSub)
    for (const text of texts) problems.push(...checkTexts(key, entry, text, paragraph, isKnown))
  }
  for (const key of described.here.keys()) {
    if (!everyKey.has(key)) problems.push(`${key} is no parameter`)
  }

  const untranslated = []
  let translated = 0
  for (const name of names.keys()) {
    if (named.everywhere.has(name)) translated++
    else untranslated.push(name)
  }
  if (missing.length > 0) problems.push(`${missing.length} descriptions are missing: ${missing.join(" ")}`)
  if (untranslated.length > 0) {
    problems.push(`${untranslated.length} names are missing: ${untranslated.join("  ·  ")}`)
  }
  for (const [name, translations] of named.here) {
    if (!everyName.has(name)) problems.push(`"${name}" is no name that any parameter has`)
    for (const { chinese } of translations) problems.push(...avoidedWords(name, chinese))
  }
  return { problems, written, names: translated, missing, untranslated }
}

function checkTexts(key, entry, { context, english, chinese }, paragraph, isKnown) {
  const problems = []
  const say = text => problems.push(`${key}${context ? ` [${context}]` : ""} ${text}`)
  if (!english) say("has no English text")
  if (!chinese) say("has no Chinese text")
  // The checks below read both texts, and an undefined one would throw at its length.
  if (!english || !chinese) return problems
  if (!/[.)]$/.test(english)) say("English does not end with a full stop")
  if (!/[。）]$/.test(chinese)) say("Chinese does not end with 。")
  if (english.length > LONGEST.english)
    say(`English has ${english.length} characters, more than ${LONGEST.english}`)
  if (chinese.length > LONGEST.chinese)
    say(`Chinese has ${chinese.length} characters, more than ${LONGEST.chinese}`)
  if (/\p{Script=Han}[,;:?!]/u.test(chinese))
    say("Chinese has half-width punctuation after a Chinese character")
  // The workbook marks its releases like this, so the text would be cut in two.
  if (/4\.\d+\s*[:：]/.test(english + chinese)) say("has a colon after a release number")
  // A title is a string or an object with a text for each context; as JSON both can be searched
  // alike.
  if (/stream rate/i.test(JSON.stringify(entry.title)) && !english.includes("MAVLink")) {
    say('is a stream rate: its English text must say "MAVLink"')
  }
  // The Set reports a repeated name once. Where nothing matches, match returns null, which makes
  // an empty Set.
  for (const name of new Set(`${english} ${chinese}`.match(PARAMETER))) {
    if (!isKnown(name) && !paragraph.includes(name)) say(`names ${name}, which is no parameter`)
  }
  problems.push(...avoidedWords(key, chinese))
  if (paragraph) {
    // Seven words in a row are too many, six are not. A text of 12 words has 10 groups of three: 4
    // shared give 0.4 and a complaint, 3 give 0.3 and pass.
    const { run, share } = closeness(english, paragraph)
    if (run > COPIED.run) say(`has ${run} words in a row from the documentation`)
    else if (share > COPIED.share) say(`is too close to the documentation (${Math.round(share * 100)} %)`)
  }
  return problems
}

const AVOID = wordsToAvoid()

function avoidedWords(where, chinese) {
  // parseNames hands back the English name where nothing follows the sign, and the glossary has no
  // say about that.
  if (!HAN.test(chinese)) return []
  return [...AVOID]
    .filter(([word]) => chinese.includes(word))
    .map(([word, better]) => `${where} says ${word}, not ${better}`)
}

/** The texts of all shares, since one share may use what another wrote, and those of this share alone. */
function readAll(kind, parse, field, problems, share) {
  const everywhere = new Map()
  const files = new Map()
  // Stays empty when the share has no file of this kind yet.
  let here = new Map()
  for (const file of textFiles(kind)) {
    const parsed = parse(readTextFile(file), file)
    const mine = file === `${share.file}.${kind}.txt`
    if (mine) {
      here = parsed[field]
      problems.push(...parsed.problems)
    }
    for (const [key, value] of parsed[field]) {
      // Must come before the two set calls, so that files still names the earlier file. Of two
      // files with the same key, only the one that sorts later gets the complaint.
      if (mine && everywhere.has(key)) problems.push(`"${key}" was written in ${files.get(key)} too`)
      files.set(key, file)
      everywhere.set(key, value)
    }
  }
  return { everywhere, here }
}

/** Whether a text may name this parameter. {n} stands for the instance, which may have no number. */
function parameterNames() {
  const ids = new Set(
    ["copter-plane", "rover", "sub"].flatMap(file =>
      Object.keys(readFacts(file).parameters).map(key => key.replace(/ \(.+/, "")),
    ),
  )
  // Every beginning of an id that ends at an underscore: ATC_RAT_RLL_P gives ATC_, ATC_RAT_ and
  // ATC_RAT_RLL_. A text can so name a whole group, but only with the underscore at its end.
  const families = new Set(
    [...ids].flatMap(id =>
      id
        .split("_")
        .slice(0, -1)
        .map((_, at, parts) => `${parts.slice(0, at + 1).join("_")}_`),
    ),
  )
  // SERVO{n}_MIN is tried as SERVO_MIN, SERVO1_MIN and SERVO2_MIN, and one hit is enough. Where
  // {n} occurs twice, both places get the same number.
  return name =>
    ["", "1", "2"].some(n => ids.has(name.replaceAll("{n}", n)) || families.has(name.replaceAll("{n}", n)))
}

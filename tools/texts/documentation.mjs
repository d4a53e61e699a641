// The published documentation, which writers read for the facts. It stays outside the project, so a clone of it is named on
// the command line; without it a share is printed and checked without these paragraphs.
import { readContext } from "../parameters/documentation.mjs"
import { readFacts } from "./facts.mjs"

/** @returns {(key: string, roverOrSub: boolean) => string} the paragraph about a parameter, or an empty text */
export function readDocumentation(clone) {
  if (clone === undefined) return () => ""
  const read = files =>
    files
      .flatMap(file => readFacts(file).contexts)
      .map(context => ({ context, parameters: readContext(clone, context) }))
  const aboutCopterAndPlane = read(["copter-plane"])
  const aboutRoverAndSub = read(["rover", "sub"])
  return (key, roverOrSub) => versions(key, roverOrSub ? aboutRoverAndSub : aboutCopterAndPlane)
}

/**
 * How close a text is to the paragraph it was written from: the longest run of words that both have, and the
 * part of the text's three-word groups that the paragraph has too.
 */
export function closeness(text, paragraph) {
  const words = wordsOf(text)
  const source = ` ${wordsOf(paragraph).join(" ")} `
  const found = (from, count) => source.includes(` ${words.slice(from, from + count).join(" ")} `)
  let run = 0
  let shared = 0
  const groups = Math.max(words.length - 2, 1)
  for (let at = 0; at < words.length; at++) {
    if (at + 3 <= words.length && found(at, 3)) shared++
    while (at + run < words.length && found(at, run + 1)) run++
  }
  return { run, share: shared / groups }
}

/** One paragraph, or each with the vehicles and releases that it is about. */
function versions(key, documentation) {
  const contexts = new Map()
  for (const { context, parameters } of documentation) {
    const paragraph = parameters.get(key)?.paragraph
    if (paragraph) contexts.set(paragraph, [...(contexts.get(paragraph) ?? []), context])
  }
  if (contexts.size < 2) return [...contexts.keys()].join()
  return [...contexts].map(([paragraph, names]) => `[${names.join(" + ")}] ${paragraph}`).join("\n    ")
}

function wordsOf(text) {
  return text.toLowerCase().match(/[\p{L}\d_]+/gu) ?? []
}

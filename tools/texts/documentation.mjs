// The published documentation, which writers read for the facts. It stays outside the project, so its folder
// is named on the command line; without it a share is printed and checked without these paragraphs.
import { readFileSync } from "node:fs"
import { join } from "node:path"

/** @returns {(id: string, roverOrSub: boolean) => string} the paragraph about a parameter, or an empty text */
export function readDocumentation(folder) {
  if (folder === undefined) return () => ""
  const read = file => JSON.parse(readFileSync(join(folder, file), "utf8"))
  const needed = read("texts-needed.json")
  const paragraphs = read("documentation-to-read.json")
  const aboutCopterAndPlane = new Map()
  const aboutRoverAndSub = new Map()
  for (const [vehicles, byId] of [
    ["copter-plane", aboutCopterAndPlane],
    ["rover-sub", aboutRoverAndSub],
  ]) {
    for (const description of needed[vehicles].descriptions) {
      const paragraph = paragraphs[vehicles][description.for]
      const text = typeof paragraph === "string" ? paragraph : versions(paragraph)
      for (const id of description.ids) byId.set(id, text)
    }
  }
  return (id, roverOrSub) => (roverOrSub ? aboutRoverAndSub : aboutCopterAndPlane).get(id) ?? ""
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

function versions(paragraph) {
  return Object.entries(paragraph)
    .map(([contexts, text]) => `[${contexts}] ${text}`)
    .join("\n    ")
}

function wordsOf(text) {
  return text.toLowerCase().match(/[\p{L}\d_]+/gu) ?? []
}

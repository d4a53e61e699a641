// Everything that is written in data/texts, as the workbook needs it: for one parameter, vehicle and release.
import { numberless, parseDescriptions, parseNames, readTextFile, textFiles } from "./files.mjs"

/** @param {string[]} contexts such as "Copter 4.7", the release lines of each vehicle from the oldest on */
export function readTexts(contexts) {
  const descriptions = readAll("descriptions", parseDescriptions, "entries")
  const names = readAll("names", parseNames, "names")

  /**
   * Of several texts, the one that names this vehicle or release most exactly. One for 4.7 holds for all later releases
   * too, until there is a newer one.
   */
  const fitting = (texts, context) => {
    const [vehicle] = context.split(" ")
    const own = contexts.filter(each => each.startsWith(vehicle))
    const upToIt = own.slice(0, own.indexOf(context) + 1).reverse()
    const order = [...upToIt, vehicle, ...upToIt.map(each => each.split(" ")[1]), ""]
    return texts
      ?.filter(text => order.includes(text.context))
      .sort((one, other) => order.indexOf(one.context) - order.indexOf(other.context))[0]
  }

  const name = (english, context) => {
    const exact = fitting(names.get(english), context)
    if (exact) return exact.chinese
    const form = fitting(names.get(numberless(english)), context)
    if (!form) return undefined
    const numbers = english.match(/\d+(?:\.\d+)?/g) ?? []
    return form.chinese.replaceAll("{n}", () => numbers.shift() ?? "")
  }

  return {
    name,
    /** The items of a settings or bits column. One that has no Chinese name yet keeps its English one. */
    items(cell, context) {
      const items = cell.split("; ").map(item => {
        const [number, label] = splitItem(item)
        return { number, label, chinese: /\p{L}/u.test(label) ? name(label, context) : label }
      })
      if (!items.some(({ chinese, label }) => chinese !== undefined && /\p{L}/u.test(label))) return undefined
      return items.map(({ number, label, chinese }) => `${number} = ${chinese ?? label}`).join("；")
    },
    /** A parameter's own words, or else those that it shares with others. */
    description(key, sharedKey, instance, context) {
      const text = fitting(descriptions.get(key) ?? descriptions.get(sharedKey), context)
      const fill = words => words?.replaceAll("{n}", instance)
      return { english: fill(text?.english), chinese: fill(text?.chinese) }
    },
  }
}

function readAll(kind, parse, field) {
  const all = new Map()
  for (const file of textFiles(kind)) {
    for (const [key, value] of parse(readTextFile(file), file)[field]) if (!all.has(key)) all.set(key, value)
  }
  return all
}

function splitItem(item) {
  const at = item.indexOf(" = ")
  return [item.slice(0, at), item.slice(at + 3)]
}

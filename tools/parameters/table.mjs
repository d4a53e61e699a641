// Puts what several vehicles and release lines document about each parameter into one table: a file of data/parameters.

const COLUMNS = [
  "title",
  "group",
  "increment",
  "range",
  "units",
  "values",
  "bitmask",
  "level",
  "rebootRequired",
  "calibration",
  "readOnly",
  "volatile",
]
/** A longer list that an earlier parameter has too is written as "=" and that parameter's key. */
const LONGEST_REPEATED_LIST = 60
/** What tells one of several batteries, sensors and the like from the others. After the ninth come letters. */
const INSTANCE = /(?<!^EK)\d+|(?<=^(?:BATT|RNGFND))[A-G](?=_)/g

/**
 * A parameter that was in the table before keeps its place, and with it its row in the workbook, and its text.
 * @param {Map<string, Map<string, object>>} documentation by context, then by key
 * @param {string[]} contexts those that the table covers
 * @param {Record<string, { text?: string }>} before
 * @param {(key: string) => string} textOf for the others
 */
export function compileTable(documentation, contexts, before, textOf) {
  const documented = new Set(contexts.flatMap(context => [...documentation.get(context).keys()]))
  const added = [...documented].filter(key => !(key in before)).sort(byTableOrder)
  const keys = [...Object.keys(before).filter(key => documented.has(key)), ...added]
  const firstWithList = new Map()
  return Object.fromEntries(
    keys.map(key => {
      const present = contexts.filter(context => documentation.get(context).has(key))
      const entry = present.length === contexts.length ? {} : { in: present.join(" + ") }
      for (const column of COLUMNS) {
        const cell = mergeCells(present, context => documentation.get(context).get(key)[column])
        if (cell !== undefined) entry[column] = cell
      }
      for (const column of ["values", "bitmask"]) {
        const list = JSON.stringify(entry[column]) ?? ""
        if (list.length <= LONGEST_REPEATED_LIST) continue
        const first = firstWithList.get(column + list)
        if (first === undefined) firstWithList.set(column + list, key)
        else entry[column] = `=${first}`
      }
      const text = key in before ? before[key].text : textOf(key)
      return [key, text === undefined || text === key ? entry : { ...entry, text }]
    }),
  )
}

/**
 * Which text a parameter shows that is new to its table: the same as in another table, or as the last one that differs from
 * it in its instance alone. The first ones of their kind share a new text, whose key has {n} for the instance.
 * @param {Record<string, { text?: string }>[]} tables the most important one last
 * @param {Iterable<string>} added what no table has yet
 * @returns {(key: string) => string}
 */
export function shareTexts(tables, added) {
  const texts = new Map()
  for (const [key, { text = key }] of tables.flatMap(Object.entries)) texts.set(familyOf(key), text)
  const families = new Map()
  for (const key of added) families.set(familyOf(key), [...(families.get(familyOf(key)) ?? []), key])
  for (const [family, keys] of families) {
    const shared = keys.map(key => key.replace(INSTANCE, "{n}")).find(key => key.includes("{n}"))
    if (!texts.has(family)) texts.set(family, keys.length > 1 ? shared : keys[0])
  }
  return key => {
    const table = tables.findLast(each => key in each)
    return table ? (table[key].text ?? key) : texts.get(familyOf(key))
  }
}

/** One parameter a line, so that a change shows as a few lines. */
export function writeTable(contexts, parameters) {
  const lines = Object.entries(parameters).map(
    ([key, entry]) => `${JSON.stringify(key)}:${JSON.stringify(entry)}`,
  )
  return `{\n"contexts":${JSON.stringify(contexts)},\n"parameters":{\n${lines.join(",\n")}\n}\n}\n`
}

/** The value that all contexts share, or each value with the contexts that have it. */
function mergeCells(contexts, read) {
  const groups = new Map()
  for (const context of contexts) groups.set(read(context), [...(groups.get(read(context)) ?? []), context])
  if (groups.size === 1) return read(contexts[0])
  return Object.fromEntries([...groups].map(([value, names]) => [names.join(" + "), value ?? null]))
}

/** "_" before the digits, the digits before the letters, and a key before every longer key that begins with it. */
function byTableOrder(one, other) {
  const [a, b] = [one, other].map(key => key.replaceAll(" ", "\0").replaceAll("_", "\x01"))
  return a < b ? -1 : a > b ? 1 : 0
}

/** The same for all that differ in their instance alone. */
export function familyOf(key) {
  return key.replace(INSTANCE, "")
}

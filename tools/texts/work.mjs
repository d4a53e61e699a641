// What is to be written: every description with the parameters it stands for, and every name, by share.
import { namesOf, readFacts } from "./facts.mjs"
import { numberless, parseNames, readTextFile } from "./files.mjs"
import { SHARES, shareOf } from "./shares.mjs"

/**
 * @returns {{ share: typeof SHARES[number], descriptions: Map<string, { ids: string[], entry: object, roverOrSub: boolean }>,
 *   names: Map<string, string> }[]} a name comes with the description key beside which it is first met
 */
export function writingWork() {
  const work = SHARES.map(share => ({ share, descriptions: new Map(), names: new Map() }))
  const namesByKey = new Map()
  for (const file of ["copter-plane", "rover", "sub"]) {
    for (const [id, entry] of Object.entries(readFacts(file).parameters)) {
      const key = entry.text ?? id
      const known = work.find(({ descriptions }) => descriptions.has(key))
      const { descriptions } = known ?? work[shareOf(key, file !== "copter-plane").number - 1]
      const description = descriptions.get(key) ?? { ids: [], entry, roverOrSub: file !== "copter-plane" }
      if (!description.ids.includes(id)) description.ids.push(id)
      // Its facts are shown to the writer, so they are best taken from the parameter that gave the key.
      if (id === key) description.entry = entry
      descriptions.set(key, description)
      namesByKey.set(key, [...(namesByKey.get(key) ?? []), ...namesOf(entry)])
    }
  }
  shareOutNames(work, namesByKey)
  return work
}

function shareOutNames(work, namesByKey) {
  const all = new Set([...namesByKey.values()].flat())
  const alike = new Map()
  for (const name of all) alike.set(numberless(name), (alike.get(numberless(name)) ?? 0) + 1)
  const common = parseNames(readTextFile("00-common.names.txt"), "").names
  const taken = new Set()
  for (const { descriptions, names } of work) {
    for (const key of descriptions.keys()) {
      for (const name of namesByKey.get(key)) {
        const form = alike.get(numberless(name)) > 1 ? numberless(name) : name
        if (taken.has(form) || common.has(form) || common.has(name)) continue
        taken.add(form)
        names.set(form, key)
      }
    }
  }
}

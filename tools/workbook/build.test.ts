/*
 * Checks the workbook text against the facts and texts it is built from, in both directions. One
 * test rebuilds it and compares it with the stored file, another looks parameters up and compares
 * the answers with the facts read directly. The remaining tests pin down how a text carries over
 * to later releases and how one cell groups its contexts.
 */
import { readFileSync } from "node:fs"
import { expect, test } from "vitest"
import { RELEASE_LINES } from "../../src/metadata/releases"
import { lookupWorkbookReference } from "../../src/metadata/workbook"
import { loadWorkbookFromDisk } from "../../test/support/workbook"
import { readFacts } from "../texts/facts.mjs"
import { readTexts } from "../texts/written.mjs"
import { buildWorkbook } from "./build.mjs"
import { writeCell } from "./cell.mjs"

test("the shipped workbook is the one that data/parameters and data/texts make", () => {
  const shipped = readFileSync(new URL("../../data/workbook.json", import.meta.url), "utf8")
  // Comparing 6,500 lines in a message helps nobody.
  expect(shipped === buildWorkbook().text, "run: node tools/buildWorkbook.mjs").toBe(true)
})

test("a lookup gives back what is documented for each vehicle and release", async () => {
  await loadWorkbookFromDisk()
  const { contexts, parameters } = readFacts("copter-plane")
  // Copter and Plane contexts repeat the same release, so both sides are compared as sets.
  expect(new Set(contexts.map((context: string) => context.split(" ")[1]))).toEqual(new Set(RELEASE_LINES))
  const wrong: string[] = []
  for (const [id, facts] of Object.entries(parameters)) {
    // Where several drivers document a parameter, the lookup has to choose; its own tests show how.
    if (id.includes(" ")) continue
    // A parameter without "in" is present in every context, as in the build.
    for (const context of (facts.in as string)?.split(" + ") ?? contexts) {
      const [vehicle, version] = context.split(" ") as ["Copter", "4.6"]
      const found = lookupWorkbookReference(id, { vehicle, version })
      if (found.ambiguous) continue
      for (const [column, text] of Object.entries({
        title: found.title,
        range: found.range,
        units: found.unit,
      })) {
        if (text !== documented(facts[column], context)) wrong.push(`${id} ${context} ${column}: ${text}`)
      }
      // The bitmask wins where both exist. An empty string counts as missing here, hence || and
      // not ??.
      const items = documented(facts.bitmask, context) || documented(facts.values, context)
      if (found.options.map(({ value, label }) => `${value} = ${label}`).join() !== normalised(items)) {
        wrong.push(`${id} ${context} options`)
      }
    }
  }
  // Mismatches are collected first, so that one failure lists them all.
  expect(wrong).toEqual([])
})

test("a text for 4.7 holds for the releases after it", () => {
  const texts = readTexts(["Copter 4.6", "Copter 4.7", "Copter 4.8"])
  const [old, next, later] = ["Copter 4.6", "Copter 4.7", "Copter 4.8"].map(context =>
    texts.description("SERIAL_PASSTIMO", "SERIAL_PASSTIMO", "", context),
  )
  expect(later).toEqual(next)
  // Without this, one text shared by all three releases would pass too.
  expect(later).not.toEqual(old)
})

test.each([
  ["one value for all", ["a", "a", "a", "a"], "a"],
  ["none anywhere", [undefined, undefined, undefined, undefined], null],
  ["groups in the order of their first context", ["b", undefined, "b", "a"], "K1 + K3: b\nK2: （无）\nK4: a"],
])("writes %s", (_name, values, cell) => {
  expect(writeCell(["K1", "K2", "K3", "K4"], values)).toBe(cell)
})

/**
 * Null and absent values become "", so a lookup has to answer "" where nothing is documented.
 */
function documented(cell: unknown, context: string): string {
  if (cell === null || typeof cell !== "object") return (cell as string | undefined) ?? ""
  // A key can name several contexts: "Copter 4.6 + Plane 4.6" matches either one, but only by its
  // whole name.
  const entry = Object.entries(cell).find(([contexts]) => contexts.split(" + ").includes(context))
  return (entry?.[1] as string | null | undefined) ?? ""
}

/** "0.0 = Low; .1 = High" as numbers write themselves. */
function normalised(items: string): string {
  // The example becomes "0 = Low,0.1 = High", joined by commas like the options above.
  return items === ""
    ? ""
    : items
        .split("; ")
        .map(item => item.replace(/^[^ ]+/, Number).toString())
        .join()
}

// npm run bench: measures how fast things are, and ends with a table of figures and aims. A busy machine misses aims,
// so nothing here is a test. `npm run bench -- planner` runs one file of bench/.
import { existsSync, readFileSync, rmSync } from "node:fs"
import { buildIfChanged } from "./build.mjs"
import { prepare } from "./prepare.mjs"
import { endWithFailure, run } from "./run.mjs"

/** Written by bench/figures.ts. */
const FIGURES_FILE = ".cache/figures.jsonl"
const VITEST = [
  "node_modules/vitest/vitest.mjs",
  "bench",
  "--run",
  "--project",
  "unit",
  "--no-file-parallelism",
]

try {
  await prepare()
  await buildIfChanged()
  rmSync(FIGURES_FILE, { force: true })
  await run("measure", "node", [...VITEST, ...process.argv.slice(2)]).finally(printFigures)
} catch (failure) {
  endWithFailure(failure)
}

function printFigures() {
  if (!existsSync(FIGURES_FILE)) return
  const lines = readFileSync(FIGURES_FILE, "utf8").trim().split("\n")
  // A benchmark may be run once for a trial: the last figure of a name counts.
  const figures = new Map(lines.map(line => JSON.parse(line)).map(figure => [figure.name, figure]))
  const names = [...figures.keys()].sort()
  const width = Math.max(...names.map(name => name.length))
  console.log(`\n${"".padEnd(width)} ${"figure".padStart(8)} ${"".padEnd(11)} aim`)
  for (const name of names) console.log(`${name.padEnd(width)} ${describe(figures.get(name))}`.trimEnd())
}

function describe({ value, unit, under, atLeast }) {
  const aim = under !== undefined ? `< ${under}` : atLeast !== undefined ? `≥ ${atLeast}` : ""
  const isMissed = value === null || value >= under || value < atLeast
  const figure = value?.toFixed(value < 100 ? 1 : 0) ?? "none"
  return `${figure.padStart(8)} ${unit.padEnd(11)} ${aim.padEnd(7)} ${isMissed ? "MISSED" : ""}`
}

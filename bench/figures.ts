// What a benchmark has found goes into one table, which `npm run bench` prints at its end.
import { appendFileSync, mkdirSync } from "node:fs"
import { dirname } from "node:path"
import { bench } from "vitest"

const FIGURES_FILE = ".cache/figures.jsonl"

export type Aim = { readonly under: number } | { readonly atLeast: number }

/** For a benchmark that measures by itself. */
export const ONCE = { iterations: 1, time: 0, warmupIterations: 0, warmupTime: 0 }

export function record(name: string, value: number, unit: string, aim?: Aim): void {
  mkdirSync(dirname(FIGURES_FILE), { recursive: true })
  appendFileSync(FIGURES_FILE, `${JSON.stringify({ name, value, unit, ...aim })}\n`)
}

/** The fastest of some rounds: the others also measure what else the machine does. */
export async function fastestMs(work: () => unknown, rounds = 6): Promise<number> {
  let fastest = Number.POSITIVE_INFINITY
  for (let round = 0; round < rounds; round++) {
    const startMs = performance.now()
    await work()
    fastest = Math.min(fastest, performance.now() - startMs)
  }
  return fastest
}

export function benchTime(name: string, work: () => unknown, aim?: Aim, rounds?: number): void {
  bench(name, async () => record(name, await fastestMs(work, rounds), "ms", aim), ONCE)
}

/** For work that goes through so many bytes. */
export function benchSpeed(name: string, bytes: number, work: () => unknown, aim?: Aim): void {
  bench(name, async () => record(name, bytes / 1000 / (await fastestMs(work)), "MB/s", aim), ONCE)
}

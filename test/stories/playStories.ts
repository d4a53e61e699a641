// Random stories: a seed decides what happens, and one question must hold at the end. They find what two right mends
// do to each other, which no single example shows.
//
//   playStories("whoever chose last has the vehicle", 40, async story => {
//     const { clock, vehicle, runtime } = await meetVehicle({ latencyMs: story.pick([5, 300]) }, {}, story.clock)
//     if (story.chance(0.3)) {
//       story.tell("restarts")
//       vehicle.reboot()
//     }
//     await clock.passAsync(10_000)
//     expect(runtime.getSnapshot()…).toBe(…)
//   })
//
// A failure names the seed and the steps of the first stories that failed. Then:
//   STORY=17 npx vitest run --project unit test/stories/modes.test.ts       plays that one alone
//   STORIES=2000 npx vitest run --project unit test/stories                 plays many: after each change
import { test } from "vitest"
import { FakeScheduler } from "../support/FakeScheduler"

export type Story = {
  /** Give it to the vehicle: each step is told with its time. */
  readonly clock: FakeScheduler
  /** From 0 up to, but not including, 1. */
  readonly random: () => number
  /** True in so many cases of one. */
  readonly chance: (probability: number) => boolean
  readonly pick: <T>(choices: readonly [T, ...T[]]) => T
  /** What happens, for whoever reads a failure. */
  readonly tell: (step: string) => void
}

const MOST_TOLD = 3

export function playStories(name: string, count: number, play: (story: Story) => Promise<void>): void {
  const seeds = seedsToPlay(count)
  // A story hangs only where a test of one would hang, too.
  test(name, { timeout: 60_000 + seeds.length * 5000 }, async () => {
    const failures: string[] = []
    for (const seed of seeds) {
      const steps: string[] = []
      await play(storyOf(seed, steps)).catch((failure: unknown) => {
        const reason = failure instanceof Error ? failure.message : String(failure)
        failures.push(`STORY=${seed}: ${steps.join(", ")}\n${reason}`)
      })
    }
    if (failures.length === 0) return
    const first = failures.slice(0, MOST_TOLD).join("\n\n")
    throw new Error(`${failures.length} of ${seeds.length} stories failed.\n\n${first}`)
  })
}

export function seedsToPlay(count: number): readonly number[] {
  const { STORY, STORIES } = process.env
  return STORY ? [Number(STORY)] : Array.from({ length: Number(STORIES) || count }, (_, at) => at + 1)
}

export function storyOf(seed: number, steps: string[]): Story {
  const clock = new FakeScheduler()
  const beganMs = clock.nowMs()
  const random = randomFrom(seed)
  return {
    clock,
    random,
    chance: probability => random() < probability,
    pick: choices => choices[Math.floor(random() * choices.length)] ?? choices[0],
    tell: step => void steps.push(`${((clock.nowMs() - beganMs) / 1000).toFixed(2)} s ${step}`),
  }
}

/** The same numbers for the same seed on every machine, and neighbouring seeds have nothing in common (mulberry32). */
function randomFrom(seed: number): () => number {
  let state = Math.imul(seed, 0x9e3779b9)
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296
  }
}

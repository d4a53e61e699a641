// The steps that a target really made: from rest, in one jump, and held afterwards. What follows them is measured,
// not estimated, so only they are trusted with advice.
import { extent } from "../../../basics/numbers"
import { addTo } from "../addTo"
import type { AlignedSamples } from "./signals"
import { RESPONSE_S } from "./stepResponse"

export type IsolatedSteps = {
  /** The mean over all steps, as a share of the jump. */
  readonly response: Float64Array
  /** One for each step. */
  readonly peakResponses: readonly number[]
}

export const NO_STEPS: IsolatedSteps = { response: new Float64Array(0), peakResponses: [] }

const LONGEST_RESPONSE = 1000
const SPAN_SAMPLES = 10_000
const REST_S = 0.15
const SHORTEST_REST = 5

/** The samples must be evenly spaced. */
export function findIsolatedSteps({ x: target, y: actual }: AlignedSamples, rate: number): IsolatedSteps {
  const length = Math.min(Math.round(RESPONSE_S * rate), LONGEST_RESPONSE)
  if (target.length <= 20 || !length) return NO_STEPS
  const [lowest, highest] = extent(target.subarray(0, SPAN_SAMPLES))
  const smallestJump = Math.max(1e-6, 0.15 * (highest - lowest))
  const rest = Math.max(SHORTEST_REST, Math.round(REST_S * rate))
  const sum = new Float64Array(length)
  const peakResponses: number[] = []
  for (let index = SHORTEST_REST; index + length < target.length; index++) {
    const from = target[index - 1] as number
    const to = target[index] as number
    const size = Math.abs(to - from)
    if (size < smallestJump) continue
    const restStart = Math.max(0, index - rest)
    const rested = target
      .subarray(restStart, index)
      .every(
        (value, place) =>
          Math.max(Math.abs(value - from), Math.abs((actual[restStart + place] as number) - value)) <=
          0.1 * size,
      )
    const held =
      rested && target.subarray(index, index + length).every(value => Math.abs(value - to) <= 0.2 * size)
    if (!held) continue
    const start = actual[index - 1] as number
    const response = actual.slice(index, index + length).map(value => (value - start) / (to - from))
    addTo(sum, response)
    peakResponses.push(extent(response)[1])
    index += length - 1
  }
  return peakResponses.length
    ? { response: sum.map(value => value / peakResponses.length), peakResponses }
    : NO_STEPS
}

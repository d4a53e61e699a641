// Fast samples that were logged one by one. Runs of even spacing are cut out of them; a missing sample ends a
// run, and the next one begins behind it.
import { median } from "../../basics/numbers"
import type { AxisValues } from "../../contracts/spectrum"
import { addTo } from "./addTo"
import type { RecordList } from "./RecordList"
import type { StoredSegment } from "./sensorStreams"

const FEWEST_SAMPLES = 32
/** How many steps show the usual one. */
const PROBED_STEPS = 10_000
const PIECE = 4096
/** As a share of the usual step. */
const ALLOWED_JITTER = 0.25

/**
 * By instance, in order of first appearance. An instance may have samples but no even run of them.
 * `prefix`: what the fields of the three axes begin with.
 */
export function readRawSamples(
  all: RecordList,
  prefix: string,
  origin: number,
): ReadonlyMap<number, readonly StoredSegment[]> {
  const fields = [`${prefix}X`, `${prefix}Y`, `${prefix}Z`] as const
  const { instances, partOf } = numberSamples(all, fields)
  const parts = all.split(instances.size, partOf)
  const runs = new Map<number, readonly StoredSegment[]>()
  for (const [instance, part] of instances) {
    const own = parts[part] ?? all
    const times = own.column("SampleUS")
    const step = usualStep(times)
    if (own.count >= FEWEST_SAMPLES && step > 0) runs.set(instance, cutRuns(own, times, step, fields, origin))
  }
  return runs
}

/** Gives every record the number of its instance, and -1 where one of its values is missing. */
function numberSamples(
  all: RecordList,
  fields: readonly string[],
): { readonly instances: ReadonlyMap<number, number>; readonly partOf: Int32Array } {
  const partOf = new Int32Array(all.count).fill(-1)
  const instances = new Map<number, number>()
  // In pieces that stay in the processor's cache: the fields of a record lie close together.
  for (let start = 0; start < all.count; start += PIECE) {
    const piece = all.slice(start, start + PIECE)
    const logged = piece.column("I")
    // One missing value makes the sum of all of them missing.
    const sums = piece.column("SampleUS")
    for (const field of fields) addTo(sums, piece.column(field))
    let latest = Number.NaN
    let part = -1
    for (let index = 0; index < piece.count; index++) {
      if (Number.isNaN(sums[index])) continue
      const instance = logged[index] || 0
      if (instance !== latest) {
        latest = instance
        part = instances.get(instance) ?? instances.size
        instances.set(instance, part)
      }
      partOf[start + index] = part
    }
  }
  return { instances, partOf }
}

function cutRuns(
  samples: RecordList,
  times: Float64Array,
  step: number,
  fields: readonly [x: string, y: string, z: string],
  origin: number,
): readonly StoredSegment[] {
  const segments: StoredSegment[] = []
  for (let start = 0, end = 0; start < times.length; start = end) {
    do end++
    while (end < times.length && isEven((times[end] as number) - (times[end - 1] as number), step))
    if (end - start < FEWEST_SAMPLES) continue
    const run = samples.slice(start, end)
    const [first, last] = [times[start] as number, times[end - 1] as number]
    segments.push({
      time: first / 1e6 - origin,
      rate: (1e6 * (run.count - 1)) / (last - first),
      samples: run.count,
      read: (): AxisValues => ({
        x: run.column(fields[0]),
        y: run.column(fields[1]),
        z: run.column(fields[2]),
      }),
    })
  }
  return segments
}

function isEven(step: number, usual: number): boolean {
  return step > 0 && Math.abs(step - usual) <= ALLOWED_JITTER * usual
}

/** 0 when time never advances. */
function usualStep(times: Float64Array): number {
  const probed = times.subarray(0, PROBED_STEPS + 1)
  const steps = probed.subarray(1).map((time, index) => time - (probed[index] as number))
  return median(steps.filter(step => step > 0))
}

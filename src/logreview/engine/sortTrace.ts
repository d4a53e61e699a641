// Brings a trace into the order of time. Logs are nearly in order already, but for a few damaged or late records:
// so stretches that rise are merged, which takes a fraction of the time of sorting millions of points.
import type { Trace } from "./traces"

/** Points of one time keep their order. */
export function sortTrace(trace: Trace): Trace {
  let sorted = trace
  for (let starts = findRuns(sorted.time); starts.length > 1; starts = findRuns(sorted.time))
    sorted = mergePairs(sorted, starts)
  return sorted
}

function findRuns(time: Float64Array): readonly number[] {
  const starts = [0]
  for (let index = 1; index < time.length; index++)
    if ((time[index] as number) < (time[index - 1] as number)) starts.push(index)
  return starts
}

/** Every second run goes into the one before it. */
function mergePairs({ time, value }: Trace, starts: readonly number[]): Trace {
  const merged = { time: new Float64Array(time.length), value: new Float64Array(time.length) }
  for (let run = 0; run < starts.length; run += 2) {
    let left = starts[run] ?? 0
    const middle = starts[run + 1] ?? time.length
    const end = starts[run + 2] ?? time.length
    let right = middle
    for (let target = left; target < end; target++) {
      const takesLeft = left < middle && (right >= end || (time[left] as number) <= (time[right] as number))
      const source = takesLeft ? left++ : right++
      merged.time[target] = time[source] as number
      merged.value[target] = value[source] as number
    }
  }
  return merged
}

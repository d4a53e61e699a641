// Batches of fast samples: one header record, followed by data records of 32 samples each. A batch counts only
// when it is complete and in order.
import type { AxisValues, SensorKind } from "../../contracts/spectrum"
import { type ParsedLog, recordsOf } from "./ParsedLog"
import type { RecordList } from "./RecordList"
import type { StoredSegment } from "./sensorStreams"

const SAMPLES_PER_RECORD = 32
const MOST_SAMPLES = 65536
const SENSOR_KINDS = new Map<number, SensorKind>([
  [0, "accel"],
  [1, "gyro"],
])

export type Batch = {
  readonly sensor: SensorKind
  readonly instance: number
  /** Missing when the batch is incomplete or makes no sense. */
  readonly segment?: StoredSegment
}

/** Data records that lie together and carry one batch number. */
type Run = { readonly start: number; readonly end: number }

/**
 * Headers go in file order, because each match uses up a run of data records. `origin` is in
 * seconds and becomes time 0 of the segments.
 */
export function readBatches(log: ParsedLog, origin: number): readonly Batch[] {
  const headers = recordsOf(log, "ISBH")
  const data = new BatchData(recordsOf(log, "ISBD"))
  // Matched by position: the names on the left must keep the order of the field list.
  const [numbers, types, instances, counts, rates, scales, sampleTimes, times] = [
    "N",
    "type",
    "instance",
    "smp_cnt",
    "smp_rate",
    "mul",
    "SampleUS",
    "TimeUS",
  ].map(name => headers.column(name))
  const batches: Batch[] = []
  for (let index = 0; index < headers.count; index++) {
    const at = (column: Float64Array | undefined): number => column?.[index] ?? Number.NaN
    const sensor = SENSOR_KINDS.get(at(types))
    if (Number.isNaN(at(numbers)) || !sensor) continue
    // Taken before the other fields are checked, so that a bad header still uses up its own data
    // and does not leave it to the next header of that number.
    const run = data.takeRun(at(numbers), at(times))
    const [count, rate, scale] = [at(counts), at(rates), at(scales)]
    const time = at(sampleTimes) / 1e6 - origin
    // A missing field is NaN here and fails its check.
    const valid = run && isBatchSize(count) && rate > 0 && scale > 0 && Number.isFinite(time)
    // Samples are converted when `read` is called, not now. `run` may still be undefined, but then
    // `valid` is falsy and the segment is not handed out.
    const segment = { time, rate, samples: count, read: () => data.read(run as Run, scale) }
    const instance = at(instances) || 0
    batches.push(valid && data.isComplete(run, count) ? { sensor, instance, segment } : { sensor, instance })
  }
  return batches
}

/**
 * 1024 passes as 32 full records; 1000 leaves a remainder of 8 and fails.
 */
function isBatchSize(count: number): boolean {
  return count >= SAMPLES_PER_RECORD && count <= MOST_SAMPLES && count % SAMPLES_PER_RECORD === 0
}

class BatchData {
  readonly #records: RecordList
  readonly #order: Float64Array
  readonly #times: Float64Array
  /** By batch number, which starts again at 0 now and then. */
  readonly #runs = new Map<number, Run[]>()

  constructor(all: RecordList) {
    const numbered = all.column("N")
    const records = all.where(index => !Number.isNaN(numbered[index]))
    const numbers = records.column("N")
    this.#records = records
    this.#order = records.column("seqno")
    this.#times = records.column("TimeUS")
    // A run ends where the number changes or the sequence restarts at 0. Numbers 5, 5, 5 with
    // sequence 0, 1, 0 give two runs, of two records and of one. The first record is taken
    // untested, or its own 0 would end the run at once and the loop would stand still.
    for (let start = 0, end = 0; start < records.count; start = end) {
      const number = numbers[start] as number
      do end++
      while (end < records.count && numbers[end] === number && this.#order[end] !== 0)
      const runs = this.#runs.get(number)
      if (runs) runs.push({ start, end })
      else this.#runs.set(number, [{ start, end }])
    }
    // Reversed so that `pop` hands out the earliest run first.
    for (const runs of this.#runs.values()) runs.reverse()
  }

  /** The next run of the number. Runs from before the header belong to an earlier one, and are dropped. */
  takeRun(number: number, headerTime: number): Run | undefined {
    const runs = this.#runs.get(number)
    let run = runs?.pop()
    while (run && (this.#times[run.start] as number) < headerTime) run = runs?.pop()
    return run
  }

  isComplete({ start, end }: Run, samples: number): boolean {
    if ((end - start) * SAMPLES_PER_RECORD !== samples) return false
    const checks = (["x", "y", "z"] as const).map(axis => this.#records.hasList(axis, SAMPLES_PER_RECORD))
    // The sequence must count 0, 1, 2 from the run's start, so a lost or swapped record spoils the
    // batch.
    for (let index = start; index < end; index++)
      if (this.#order[index] !== index - start || !checks.every(check => check(index))) return false
    return true
  }

  /**
   * Relies on `isComplete` having found 32 numbers per axis in each record: record 3 of a run then
   * fills samples 96 to 127.
   */
  read({ start, end }: Run, scale: number): AxisValues {
    const readAxis = (axis: string): Float64Array => {
      const samples = new Float64Array((end - start) * SAMPLES_PER_RECORD)
      const read = this.#records.values(axis)
      for (let index = start; index < end; index++)
        samples.set(read(index) as readonly number[], (index - start) * SAMPLES_PER_RECORD)
      return samples.map(sample => sample / scale)
    }
    return { x: readAxis("x"), y: readAxis("y"), z: readAxis("z") }
  }
}

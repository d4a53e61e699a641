// The value of every logged parameter at every moment.
import type { LogDocument } from "../engine/LogDocument"
import { recordsOf } from "../engine/ParsedLog"
import { recordTimes } from "../engine/times"

export type ParameterSample = {
  /** Seconds since the log's start. */
  readonly t: number
  readonly v: number
}

export class ParameterTimeline {
  /** Sorted by time; of samples at one moment, the later one in the file comes last. */
  readonly #samples = new Map<string, ParameterSample[]>()

  constructor(document: LogDocument) {
    const records = recordsOf(document.log, "PARM")
    const names = records.texts("Name")
    const values = records.column("Value")
    recordTimes(records).forEach((time, index) => {
      const name = names(index)
      const v = values[index] ?? Number.NaN
      if (name === undefined || Number.isNaN(v) || Number.isNaN(time)) return
      const samples = this.#samples.get(name) ?? []
      this.#samples.set(name, samples)
      samples.push({ t: time - document.start, v })
    })
    for (const samples of this.#samples.values()) samples.sort((one, other) => one.t - other.t)
  }

  /** In the order in which they were first logged. */
  get names(): readonly string[] {
    return [...this.#samples.keys()]
  }

  samples(name: string): readonly ParameterSample[] {
    return this.#samples.get(name) ?? []
  }

  at(name: string, time: number): number | undefined {
    return this.samples(name).findLast(sample => sample.t <= time)?.v
  }

  /** A board writes its list little by little: what it has not got to yet had the value that it then writes. */
  atOrFirst(name: string, time: number): number | undefined {
    return this.at(name, time) ?? this.samples(name)[0]?.v
  }

  /** Later than `from`, not later than `to`. */
  changes(name: string, from: number, to: number): readonly ParameterSample[] {
    const samples = this.samples(name)
    return samples.filter(
      ({ t, v }, index) => index > 0 && v !== samples[index - 1]?.v && t > from && t <= to,
    )
  }
}

// What a check shows for its finding: a value, where it comes from, and when.

import { extent, mean } from "../../basics/numbers"
import type { Evidence } from "../../contracts/logChecks"
import { plainNumber, plainSeconds } from "../engine/plainValues"
import { formatCheckNumber } from "./checkDefinition"
import type { CheckSignal } from "./checkSignals"
import type { Episode } from "./episodes"

/** So many items of a check reach the report. */
export const MOST_EVIDENCE = 150

/** For checks that may find something in every record: counts all, and writes down what the report will keep. */
export class EvidenceTally {
  readonly evidence: Evidence[] = []
  total = 0

  add(describe: () => Evidence): void {
    if (this.total++ < MOST_EVIDENCE) this.evidence.push(describe())
  }
}

/** A stretch of time that belongs to no field. Its value is its length. */
export function spanEvidence(label: string, start: number, end: number, detail: string): Evidence {
  return { signal: label, start, end, value: plainSeconds(end - start), unit: "s", detail }
}

export function signalEvidence(
  signal: CheckSignal,
  value: number | string,
  detail: string,
  start: number | null = null,
  end = start,
): Evidence {
  const { stream, field, unit } = signal
  const source = `${stream.label}.${field}`
  return { signal: source, start, end, value, unit, detail, groupKey: stream.group.key, field }
}

/** Nothing for a signal without points. */
export function rangeEvidence(signal: CheckSignal, detail = "样本范围"): readonly Evidence[] {
  const { t, v } = signal.points
  const [start, end] = [t[0], t.at(-1)]
  if (start === undefined || end === undefined) return []
  const [low, high, average] = [...extent(v), mean(v)].map(formatCheckNumber)
  return [signalEvidence(signal, `最小 ${low} · 平均 ${average} · 最大 ${high}`, detail, start, end)]
}

export function plainEvidence(
  label: string,
  time: number | undefined,
  value: number | string,
  detail: string,
): Evidence {
  return { signal: label, start: time ?? null, end: time ?? null, value, unit: "", detail }
}

export function episodeEvidence(
  signal: CheckSignal,
  episodes: readonly Episode[],
  prefix: string,
): readonly Evidence[] {
  return episodes.map(({ start, end, samples, peak }) => {
    const lasted = formatCheckNumber(end - start)
    return signalEvidence(
      signal,
      plainNumber(peak),
      `${prefix}；${samples} 样本，已观察持续 ${lasted} s`,
      start,
      end,
    )
  })
}

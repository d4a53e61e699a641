// Telling how far a board is without flooding whoever listens.

const REPORT_PERIOD_MS = 100

/** Says of each report whether it is worth passing on: the first and last of a phase are, and a few in between. */
export function progressFilter(now: () => number): (phase: string, ratio: number | undefined) => boolean {
  let last: { readonly phase: string; readonly atMs: number } | undefined
  return (phase, ratio) => {
    if (last?.phase === phase && ratio !== 1 && now() - last.atMs < REPORT_PERIOD_MS) return false
    last = { phase, atMs: now() }
    return true
  }
}

// What to do when the stream of parameters falls silent: ask for the missing ones by their index, or for the whole table
// again. While nothing comes back, the two alternate: either request may be the one that gets lost. Single ones are also
// asked for where the whole table brought little: where a vehicle sends all at once, and the link drops the most of it,
// the same ones come each time.

const PARAMETER_STALL_RETRY_MS = 1500
const RETRIES_BEFORE_BACKOFF = 3
const MAX_BACKOFF_MS = 8000
/** The most parameters that are asked for one by one. */
export const PARAMETER_GAP_FILL_BATCH = 256
/** From this many on, and this share of the table, the whole table is quicker. */
const FULL_REREQUEST_MISSING = 64
const FULL_REREQUEST_FRACTION = 0.2

/** The silence that is allowed after so many retries without progress. */
export function parameterSyncStallRetryDelayMs(
  retryCount: number,
  baseMs = PARAMETER_STALL_RETRY_MS,
): number {
  const doublings = Math.min(retryCount - RETRIES_BEFORE_BACKOFF, 8)
  if (doublings <= 0) return baseMs
  return Math.max(baseMs, Math.min(baseMs * 2 ** doublings, MAX_BACKOFF_MS))
}

export type StalledDownload = {
  readonly total: number
  readonly downloaded: number
  readonly missing: number
  readonly hasGrown: boolean
  /** At the last retry; 0 before the first. */
  readonly downloadedBefore: number
  /** The last retry asked for single parameters. */
  readonly wasFillingGaps: boolean
}

export function shouldFillGaps(stalled: StalledDownload): boolean {
  const { total, downloaded, missing, hasGrown, downloadedBefore, wasFillingGaps } = stalled
  if (total === 0 || downloaded === 0 || missing === 0 || hasGrown) return false
  const gained = downloaded - downloadedBefore
  if (wasFillingGaps) return gained > 0
  if (downloadedBefore > 0 && gained < PARAMETER_GAP_FILL_BATCH) return true
  if (missing > PARAMETER_GAP_FILL_BATCH) return false
  return missing < FULL_REREQUEST_MISSING || missing / total <= FULL_REREQUEST_FRACTION
}

/** A long stall would fill the status lines, so only some of its retries are told. */
export const isToldRetry = (attempt: number): boolean => attempt <= 3 || attempt % 5 === 0

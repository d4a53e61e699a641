// Packet loss, from the number that each sender gives its frames. A skipped number may still come late, so it
// counts as lost only once the stream has moved well past it. The numbers wrap at 256.

export type SequenceTracker = {
  /** Nothing before the first frame. */
  expected: number | undefined
  received: number
  dropped: number
  /** Skipped, and still awaited. */
  readonly pending: Set<number>
}

const AWAITED_FOR = 64
/** A number further ahead than this is one from behind: a late frame, or a repeated one. */
const LONGEST_GAP = 127

export const createSequenceTracker = (): SequenceTracker => ({
  expected: undefined,
  received: 0,
  dropped: 0,
  pending: new Set(),
})

export function trackSequence(tracker: SequenceTracker, sequence: number): void {
  const { expected = sequence, pending } = tracker
  tracker.received++
  const gap = (sequence - expected) & 0xff
  if (gap > LONGEST_GAP) {
    pending.delete(sequence)
    return
  }
  for (let skipped = 0; skipped < gap; skipped++) pending.add((expected + skipped) & 0xff)
  tracker.expected = (sequence + 1) & 0xff
  for (const awaited of pending) {
    // The oldest come first.
    if (((tracker.expected - awaited) & 0xff) <= AWAITED_FOR) break
    pending.delete(awaited)
    tracker.dropped++
  }
}

export const lossPercent = ({ received, dropped }: SequenceTracker): number =>
  dropped === 0 ? 0 : (dropped / (received + dropped)) * 100

// Time, as every controller and service sees it. The page's own clock stands in runtime/browserScheduler.ts;
// tests bring one that they can move (test/support/FakeScheduler.ts).

export type Cancellable = { readonly cancel: () => void }

export type Scheduler = {
  /** Tells how long ago something was: this clock never jumps, but may stand still while the computer sleeps. */
  readonly nowMs: () => number
  /** The wall clock, in milliseconds since 1970. It only names dates, as it jumps whenever it is set right. */
  readonly nowUnixMs: () => number
  /** Calls once, after the given time. */
  readonly schedule: (fn: () => void, ms: number) => Cancellable
  /** Calls again and again, once per period, until it is cancelled. */
  readonly repeat: (fn: () => void, ms: number) => Cancellable
}

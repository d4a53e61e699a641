// Waiting with a limit, on a clock that tests can move.

type Timers = { readonly schedule: (fn: () => void, ms: number) => { readonly cancel: () => void } }

/** Fails with this text when the work takes longer. The work itself goes on. */
export function withDeadline<Result>(
  work: Promise<Result>,
  timers: Timers,
  ms: number,
  text: string,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timer = timers.schedule(() => reject(new Error(text)), ms)
    work.finally(() => timer.cancel()).then(resolve, reject)
  })
}

// Waiting: for a while, or with a limit.

type Timers = { readonly schedule: (fn: () => void, ms: number) => { readonly cancel: () => void } }

export const sleep = (ms: number): Promise<void> => new Promise(resolve => setTimeout(resolve, ms))

/** On a clock that tests can move. */
export const sleepOn = (timers: Timers, ms: number): Promise<void> =>
  new Promise(resolve => timers.schedule(resolve, ms))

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

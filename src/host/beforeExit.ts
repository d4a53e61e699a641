// What must not be cut off when the process ends, such as a file that is half written. Every service enters its work
// here, and whoever ends the process waits for all of it.
const underWay = new Set<Promise<unknown>>()

export function finishBeforeExit<Result>(work: Promise<Result>): Promise<Result> {
  const settled: Promise<unknown> = work.then(
    () => underWay.delete(settled),
    () => underWay.delete(settled),
  )
  underWay.add(settled)
  return work
}

/** Waits also for what begins meanwhile. */
export async function allFinished(): Promise<void> {
  while (underWay.size > 0) await Promise.all(underWay)
}

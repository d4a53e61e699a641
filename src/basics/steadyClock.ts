// The steady clock tells how long ago something was. The computer's own clock can jump: it is set right when the
// computer finds a network, and by hand. That one only names dates.

const START_MS = performance.timeOrigin

/** Milliseconds since 1970 as the program began, and from then on evenly. It may stand still while the computer sleeps. */
export const steadyNowMs = (): number => START_MS + performance.now()

/** What gives the date of any moment on the steady clock, for a file that others read. */
export function datesBy(clock: { readonly nowMs: () => number; readonly nowUnixMs: () => number }) {
  const correctionMs = clock.nowUnixMs() - clock.nowMs()
  return (steadyMs: number): number => Math.round(steadyMs + correctionMs)
}

/** The date of a moment on the steady clock, by the computer's clock as it stands now. */
export function dateOfSteadyMs(steadyMs: number): number {
  // The two drift apart by a few milliseconds, which must not tip a moment into the second before.
  const correctionS = Math.round((Date.now() - steadyNowMs()) / 1000)
  return steadyMs + correctionS * 1000
}

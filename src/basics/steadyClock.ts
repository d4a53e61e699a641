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

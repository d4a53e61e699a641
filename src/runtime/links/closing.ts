// How links of the page end: no step that hangs or fails keeps the others from being taken.

/** The longest that a disconnect waits for an open or a read that doesn't end. */
export const DISCONNECT_WAIT_MS = 1000

/** For closing steps: what is already broken needs no report. */
export async function ignoreFailure(step: () => unknown): Promise<void> {
  try {
    await step()
  } catch {}
}

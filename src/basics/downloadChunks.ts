// The body of an outside server's answer may be endless, or may stop halfway.

export type DownloadLimits = {
  readonly maxBytes: number
  /** The failure's message when more arrives. */
  readonly tooLarge: string
  /** The one of the request. `fetch` holds it only weakly, and may forget it while the body is still coming. */
  readonly signal: AbortSignal
}

/** The body as it arrives. However the reading ends, the rest is not fetched. */
export async function* downloadChunks(
  response: Response,
  { maxBytes, tooLarge, signal }: DownloadLimits,
): AsyncGenerator<Uint8Array> {
  const reader: ReadableStreamDefaultReader<Uint8Array> | undefined = response.body?.getReader()
  if (!reader) return
  const stop = () => void reader.cancel().catch(() => undefined)
  signal.addEventListener("abort", stop)
  try {
    let total = 0
    for (;;) {
      signal.throwIfAborted()
      const { done, value } = await reader.read()
      signal.throwIfAborted()
      if (done) return
      total += value.length
      if (total > maxBytes) throw new Error(tooLarge)
      yield value
    }
  } finally {
    signal.removeEventListener("abort", stop)
    stop()
  }
}

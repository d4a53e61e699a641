// Reads the body of an outside server's answer, which may be endless or may stop halfway:
//
//   const signal = AbortSignal.timeout(20_000)
//   const response = await fetch(address, { signal })
//   const bytes = await readDownload(response, { maxBytes, tooLarge: "…", signal })

export type DownloadLimits = {
  readonly maxBytes: number
  /** The failure's message when more arrives. */
  readonly tooLarge: string
  /** The one of the request. `fetch` holds it only weakly, and may forget it while the body is still coming. */
  readonly signal: AbortSignal
}

export async function readDownload(response: Response, limits: DownloadLimits): Promise<Buffer> {
  const chunks: Uint8Array[] = []
  for await (const chunk of downloadChunks(response, limits)) chunks.push(chunk)
  return Buffer.concat(chunks)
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

/** An answer that nobody reads would keep its connection. */
export async function discardDownload(response: Response): Promise<void> {
  await response.body?.cancel().catch(() => undefined)
}

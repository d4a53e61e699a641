// Reads the body of an outside server's answer, which may be endless or may stop halfway:
//
//   const signal = AbortSignal.timeout(20_000)
//   const response = await fetch(address, { signal })
//   const bytes = await readDownload(response, { maxBytes, tooLarge: "…", signal })

import { type DownloadLimits, downloadChunks } from "../../basics/downloadChunks"
import { errorText } from "../../basics/errorText"

export { type DownloadLimits, downloadChunks }

export async function readDownload(response: Response, limits: DownloadLimits): Promise<Buffer> {
  const chunks: Uint8Array[] = []
  for await (const chunk of downloadChunks(response, limits)) chunks.push(chunk)
  return Buffer.concat(chunks)
}

/** By itself the network says no more than "fetch failed" or "terminated". Any other failure keeps its own words. */
export function explainDownloadFailure(
  failure: unknown,
  signal: AbortSignal,
  { late, broken }: { readonly late: string; readonly broken: string },
): unknown {
  if (signal.aborted) return new Error(late, { cause: failure })
  if (!(failure instanceof TypeError) || !failure.cause) return failure
  return new Error(`${broken}（${errorText(failure.cause, failure.message)}）`, { cause: failure })
}

/** An answer that nobody reads would keep its connection. */
export async function discardDownload(response: Response): Promise<void> {
  await response.body?.cancel().catch(() => undefined)
}

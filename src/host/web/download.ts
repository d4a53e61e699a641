// Reads the body of an outside server's answer, which may be endless or may stop halfway:
//
//   const signal = AbortSignal.timeout(20_000)
//   const response = await fetch(address, { signal })
//   const bytes = await readDownload(response, { maxBytes, tooLarge: "…", signal })

import { type DownloadLimits, downloadChunks } from "../../basics/downloadChunks"

export { type DownloadLimits, downloadChunks }

export async function readDownload(response: Response, limits: DownloadLimits): Promise<Buffer> {
  const chunks: Uint8Array[] = []
  for await (const chunk of downloadChunks(response, limits)) chunks.push(chunk)
  return Buffer.concat(chunks)
}

/** An answer that nobody reads would keep its connection. */
export async function discardDownload(response: Response): Promise<void> {
  await response.body?.cancel().catch(() => undefined)
}

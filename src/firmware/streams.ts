// Reading and unpacking in the page, always up to a limit: a few kilobytes may unpack to gigabytes.
import { joinBytes } from "../basics/bytes"
import { MAX_FIRMWARE_IMAGE_BYTES } from "./images/limits"

/**
 * The limit applies to the unpacked bytes, while they arrive, so the size of the packed input
 * doesn't matter.
 */
export async function inflateZlib(bytes: Uint8Array): Promise<Uint8Array> {
  if (typeof DecompressionStream === "undefined") {
    throw new Error("This browser lacks DecompressionStream; firmware decode unavailable")
  }
  const tooLarge = `Firmware image exceeds the ${MAX_FIRMWARE_IMAGE_BYTES}-byte safety cap during decompression`
  return readUpTo(decompress(bytes, "deflate"), MAX_FIRMWARE_IMAGE_BYTES, tooLarge)
}

export async function readBoundedBody(response: Response, cap: number): Promise<Uint8Array> {
  if (!response.ok) throw new Error(`HTTP ${response.status}`)
  if (!response.body) throw new Error("下载响应为空。")
  return readUpTo(response.body, cap, "下载内容超过允许大小。")
}

/** Browsers unpack each piece whole before anything can be counted, so the pieces are small. */
const PIECE_BYTES = 4096

/**
 * The input is handed over as the decompressor asks for it, not all at once. Reading can then stop
 * at the limit with the rest still packed.
 */
export function decompress(bytes: Uint8Array, format: "deflate" | "gzip"): ReadableStream<Uint8Array> {
  let at = 0
  const pieces = new ReadableStream<BufferSource>({
    pull(stream) {
      if (at >= bytes.length) return stream.close()
      // The last piece is whatever is left: 10000 bytes go out as 4096, 4096 and 1808.
      stream.enqueue(bytes.slice(at, at + PIECE_BYTES))
      at += PIECE_BYTES
    },
  })
  return pieces.pipeThrough(new DecompressionStream(format))
}

async function readUpTo(
  stream: ReadableStream<Uint8Array>,
  cap: number,
  tooLarge: string,
): Promise<Uint8Array> {
  const reader = stream.getReader()
  const chunks: Uint8Array[] = []
  let total = 0
  try {
    for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
      total += chunk.value.length
      // Checked before the chunk is kept, so the stored chunks never exceed `cap`. Exactly `cap`
      // bytes are still accepted.
      if (total > cap) throw new Error(tooLarge)
      chunks.push(chunk.value)
    }
    return joinBytes(chunks)
  } finally {
    // After an early stop this ends the download or the unpacking; after a full reading it changes
    // nothing. It isn't awaited, so the caller gets the result or the error at once, and a
    // rejection of the cancelling itself is swallowed so that it doesn't surface as unhandled.
    void reader.cancel().catch(() => {})
  }
}

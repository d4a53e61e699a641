// The manifest unpacks to over a hundred megabytes, and reading those takes seconds, in which the host could not
// carry a vehicle's link. So a thread of its own reads it, and hands back one block of bytes for each board:
// bytes change threads without being copied, which a hundred thousand records don't.
import { Worker } from "node:worker_threads"
import { gunzipSync } from "node:zlib"
import type { FirmwareManifestEntry } from "../../contracts/desktop"
import { parseFirmwareManifest } from "../../firmware/builds/manifest"
import { MAX_MANIFEST_BYTES } from "../../firmware/images/limits"

/** A board's entries as JSON, by its id. */
export type ManifestByBoard = ReadonlyMap<number, Uint8Array<ArrayBuffer>>

export function entriesOf(manifest: ManifestByBoard, boardId: number): { entries: FirmwareManifestEntry[] } {
  const json = manifest.get(boardId)
  return { entries: json ? JSON.parse(new TextDecoder().decode(json)) : [] }
}

export function readManifest(packed: Uint8Array, maxBytes = MAX_MANIFEST_BYTES): ManifestByBoard {
  const text = unpack(packed, maxBytes)
  const boards = new Map<number, FirmwareManifestEntry[]>()
  for (const entry of parseFirmwareManifest(text).entries) {
    // No list ever shows another format.
    if (entry.format !== "apj") continue
    const entries = boards.get(entry.boardId) ?? []
    entries.push(entry)
    boards.set(entry.boardId, entries)
  }
  return new Map(
    [...boards].map(([boardId, entries]) => [boardId, new TextEncoder().encode(JSON.stringify(entries))]),
  )
}

function unpack(packed: Uint8Array, maxBytes: number): string {
  try {
    return gunzipSync(packed, { maxOutputLength: maxBytes }).toString()
  } catch (cause) {
    if ((cause as NodeJS.ErrnoException).code !== "ERR_BUFFER_TOO_LARGE") throw cause
    throw new Error("固件清单过大，无法读取。请更新本软件，或改用本地固件文件。", { cause })
  }
}

/** `script` is the built manifestWorker.ts. The thread ends with its answer, and its memory is free again. */
export function readManifestInWorker(script: URL, packed: Uint8Array): Promise<ManifestByBoard> {
  return new Promise((resolve, reject) => {
    new Worker(script, { workerData: packed }).once("message", resolve).once("error", reject)
  })
}

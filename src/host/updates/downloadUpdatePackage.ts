// Brings a package onto the disk as it arrives. It gets its own name only when size and digest are the announced ones.
import { createHash } from "node:crypto"
import { type FileHandle, open, rm } from "node:fs/promises"
import { moveFile, OWNER_ONLY } from "../files/replaceFile"
import { discardDownload, downloadChunks } from "../web/download"
import { UPDATES_PATH, type UpdateArtifact } from "./updateManifest"

export type PackageDownload = {
  readonly artifact: UpdateArtifact
  readonly target: string
  readonly onProgress: (ratio: number) => void
  readonly cancel: AbortSignal
}

/**
 * Half an hour for the whole download, however steadily data arrives.
 */
const TIMEOUT_MS = 30 * 60_000
const OWNER_MAY_RUN = 0o700

export async function downloadUpdatePackage(
  serviceOrigin: string,
  download: PackageDownload,
  http = fetch,
): Promise<string> {
  const { artifact, target, cancel } = download
  const late = new AbortController()
  const timer = setTimeout(() => late.abort(new Error("更新包下载超时。")), TIMEOUT_MS)
  // Whichever aborts first, the caller or the timer, ends the request and the reading of its body.
  const signal = AbortSignal.any([cancel, late.signal])
  const part = `${target}.part`
  let response: Response | undefined
  let file: FileHandle | undefined
  try {
    // Packed for the way, its declared length would not be its size.
    const headers = { "accept-encoding": "identity" }
    const address = serviceOrigin + UPDATES_PATH + artifact.file
    response = await http(address, { headers, credentials: "omit", redirect: "error", signal })
    checkAnswer(response, artifact)
    // "wx" fails if the part file already exists. Then `file` stays undefined, and the cleanup
    // below leaves that file alone.
    file = await open(part, "wx", OWNER_ONLY)
    await writeVerified(file, response, download, signal)
    // The mode is set while the file still has its temporary name, so the package is executable
    // once it appears under its own.
    if (artifact.kind === "AppImage") await file.chmod(OWNER_MAY_RUN)
    await file.close()
    await moveFile(part, target)
    return target
  } catch (failure) {
    // Errors of closing and removing are swallowed, so that the caller gets the failure that led
    // here.
    if (response) await discardDownload(response)
    await file?.close().catch(() => undefined)
    if (file) await rm(part).catch(() => undefined)
    throw failure
  } finally {
    clearTimeout(timer)
  }
}

function checkAnswer(response: Response, { size }: UpdateArtifact): void {
  if (!response.ok || !response.body) throw new Error("更新包下载失败。")
  // A missing length is accepted, since the bytes are counted on arrival anyway.
  const declared = response.headers.get("content-length")
  if (declared !== null && Number(declared) !== size) throw new Error("更新包大小不符。")
}

/**
 * Hashes and counts the same chunks that it writes, so the file needn't be read again. With a size
 * of 200, a total of 50 reports 0.25.
 */
async function writeVerified(
  file: FileHandle,
  response: Response,
  { artifact: { size, sha256 }, onProgress }: PackageDownload,
  signal: AbortSignal,
): Promise<void> {
  const digest = createHash("sha256")
  let total = 0
  for await (const chunk of downloadChunks(response, {
    maxBytes: size,
    tooLarge: "更新包超过声明大小。",
    signal,
  })) {
    digest.update(chunk)
    // Unlike write(), this never stops after a part of the chunk.
    await file.appendFile(chunk)
    total += chunk.length
    onProgress(total / size)
  }
  // Flushed to the disk before the check, and so before the caller renames the file.
  await file.sync()
  if (total !== size || digest.digest("hex") !== sha256) throw new Error("更新包校验失败，原版本未改动。")
}

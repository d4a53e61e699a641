// Files that are only ever replaced whole. The new text goes into a file beside the old one and is then moved over
// it, so a write that fails leaves the old one as it was. Writes to one path wait for each other, since they all
// pass through the same temporary name.
import { mkdir, open, readFile, rename, rm } from "node:fs/promises"
import { dirname, resolve } from "node:path"
import { setTimeout as pause } from "node:timers/promises"
import { finishBeforeExit } from "../beforeExit"

export const OWNER_ONLY = 0o600
/** A virus scanner or a cloud folder that looks at a new file needs a moment, for a large log some seconds. */
const IN_USE_MS = 10_000
const RETRY_MS = 50

/** By path, the last write that is under way. It never rejects: a failure doesn't hold up the next. */
const lastWrites = new Map<string, Promise<void>>()

export function replaceFile(path: string, text: string): Promise<void> {
  const file = resolve(path)
  const written = (lastWrites.get(file) ?? Promise.resolve()).then(() => writeWhole(file, text))
  const settled = written
    .catch(() => undefined)
    .then(() => {
      if (lastWrites.get(file) === settled) lastWrites.delete(file)
    })
  lastWrites.set(file, settled)
  return finishBeforeExit(written)
}

/** Sees what every earlier `replaceFile` has written. Nothing when there is no such file. */
export async function readReplacedFile(path: string): Promise<string | undefined> {
  await lastWrites.get(resolve(path))
  try {
    return await readFile(path, "utf8")
  } catch (failure) {
    if (hasCode(failure, "ENOENT")) return undefined
    throw failure
  }
}

export const hasCode = (failure: unknown, code: string): boolean =>
  failure instanceof Error && "code" in failure && failure.code === code

async function writeWhole(file: string, text: string): Promise<void> {
  const temporary = `${file}.tmp`
  await mkdir(dirname(file), { recursive: true })
  // One that is left over would keep its own permissions, and a link would lead elsewhere.
  await rm(temporary, { force: true })
  try {
    await writeNewFile(temporary, text, OWNER_ONLY)
    await moveFile(temporary, file)
  } finally {
    await rm(temporary, { force: true }).catch(() => undefined)
  }
}

/** Takes the place of a file that is there. Windows refuses that while another program has one of the two open. */
export async function moveFile(from: string, to: string): Promise<void> {
  const deadline = performance.now() + IN_USE_MS
  for (;;) {
    try {
      return await rename(from, to)
    } catch (failure) {
      const isInUse = hasCode(failure, "EPERM") || hasCode(failure, "EBUSY")
      if (!isInUse || performance.now() > deadline) throw failure
      await pause(RETRY_MS)
    }
  }
}

/** Resolves when the contents are on the disk. */
export async function writeNewFile(
  path: string,
  contents: string | Uint8Array,
  mode?: number,
): Promise<void> {
  const file = await open(path, "wx", mode)
  try {
    await file.writeFile(contents)
    await file.sync()
  } finally {
    await file.close()
  }
}

// The scripts on the vehicle's card. Each step that waits is followed by `check`, which throws when the work must
// not go on.
import type { RemoteEntry } from "../../contracts/files"
import { isMavftpNotFound } from "../../parameters/mavftp/errors"
import { childRemotePath } from "../../parameters/mavftp/remotePathRules"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import type { ScriptDirectory } from "./scriptRules"

export type ScriptCard = Pick<
  ArduPilotRuntime,
  "listRemoteDirectory" | "createRemoteDirectory" | "uploadRemoteFile" | "deleteRemotePath"
>

export type ScriptUpload = {
  readonly dir: ScriptDirectory
  readonly name: string
  readonly bytes: Uint8Array
  readonly overwrite: boolean
}

/** Nothing when the directory isn't there. */
async function listIfThere(card: ScriptCard, path: string): Promise<readonly RemoteEntry[] | undefined> {
  try {
    return await card.listRemoteDirectory(path)
  } catch (error) {
    if (!isMavftpNotFound(error)) throw error
    return undefined
  }
}

export const listDirectory = async (card: ScriptCard, dir: string): Promise<readonly RemoteEntry[]> =>
  (await listIfThere(card, dir)) ?? []

/** All that bear this name, in whatever letter case. */
export async function findNamesakes(
  card: ScriptCard,
  dir: string,
  name: string,
): Promise<readonly RemoteEntry[]> {
  return (await listDirectory(card, dir)).filter(entry => entry.name.toLowerCase() === name.toLowerCase())
}

export async function uploadScript(
  card: ScriptCard,
  { dir, name, bytes, overwrite }: ScriptUpload,
  check: () => void,
): Promise<void> {
  const path = childRemotePath(dir, name)
  const namesakes = await findNamesakes(card, dir, name)
  check()
  if (namesakes.length > 0 && !overwrite) throw new Error("飞控已存在同名文件，请确认覆盖。")
  for (const level of dir === "/scripts" ? [dir] : ["/APM", dir]) await ensureDirectory(card, level, check)
  await card.uploadRemoteFile(path, bytes, { overwrite })
  check()
  if (namesakes.some(entry => entry.name !== name)) await removeOtherSpellings(card, dir, name, check)
}

async function ensureDirectory(card: ScriptCard, path: string, check: () => void): Promise<void> {
  const isThere = await listIfThere(card, path)
  check()
  if (isThere) return
  await card.createRemoteDirectory(path).catch(async (refusal: unknown) => {
    check()
    // It may have been made meanwhile.
    await card.listRemoteDirectory(path).catch(() => Promise.reject(refusal))
  })
  check()
}

/**
 * Some vehicles tell "Test.lua" from "test.lua" and would run both. To the others they are one file, and removing
 * the old name would remove the new script. So only what a fresh listing shows beside the new name goes.
 */
async function removeOtherSpellings(
  card: ScriptCard,
  dir: string,
  name: string,
  check: () => void,
): Promise<void> {
  const files = (await findNamesakes(card, dir, name)).filter(entry => entry.kind === "file")
  if (!files.some(file => file.name === name)) return
  for (const { path } of files.filter(file => file.name !== name)) {
    check()
    await card.deleteRemotePath(path, "file")
  }
}

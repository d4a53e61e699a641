// Makes a whole path on the storage card, as far as it is missing.
import { childRemotePath } from "../../parameters/mavftp/remotePathRules"
import type { FileManagerRuntime } from "./FileManagerModel"

/** Returns the path as the card writes it; nothing when the link has changed meanwhile. */
export async function makeDirectories(
  runtime: Pick<FileManagerRuntime, "listRemoteDirectory" | "createRemoteDirectory">,
  path: string,
  isCurrent: () => boolean,
  /** Called before each change. Throws when it must not be made. */
  check: () => void,
): Promise<string | undefined> {
  let directory = "/"
  for (const part of path.split("/").filter(name => name !== "")) {
    const entries = await runtime.listRemoteDirectory(directory)
    if (!isCurrent()) return undefined
    check()
    // A card keeps the letters of a name, but takes "apm" and "APM" for the same one.
    const there = entries.find(entry => entry.name.toLowerCase() === part.toLowerCase())
    const child = childRemotePath(directory, there?.name ?? part)
    if (there?.kind === "file") throw new Error(`${child} 已存在同名文件。`)
    if (!there) await runtime.createRemoteDirectory(child)
    if (!isCurrent()) return undefined
    directory = child
  }
  return directory
}

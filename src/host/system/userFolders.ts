// The folders that the system gives its user.
import { readFileSync } from "node:fs"
import { homedir } from "node:os"
import { join } from "node:path"

export const documentsFolder = (): string => userFolder("DOCUMENTS", "Documents")
export const downloadsFolder = (): string => userFolder("DOWNLOAD", "Downloads")

function userFolder(key: string, usualName: string): string {
  return (process.platform === "linux" && namedByDesktop(key)) || join(homedir(), usualName)
}

/** On Linux the folders have names in the user's language: XDG_DOWNLOAD_DIR="$HOME/下载". */
function namedByDesktop(key: string): string | undefined {
  try {
    const settings = process.env.XDG_CONFIG_HOME || join(homedir(), ".config")
    const lines = readFileSync(join(settings, "user-dirs.dirs"), "utf8")
    const [, home, path] = new RegExp(`^XDG_${key}_DIR="(\\$HOME)?(/[^"]+)"`, "m").exec(lines) ?? []
    return path && (home ? join(homedir(), path) : path)
  } catch {
    return undefined
  }
}

// The PowerShell that every Windows has. It is named by its full path, so that no program of the same name in
// another folder is started in its place.
import { join } from "node:path"

export const powerShellFolder = (): string =>
  join(process.env.SystemRoot || "C:\\Windows", "System32", "WindowsPowerShell", "v1.0")

export const powerShellPath = (): string => join(powerShellFolder(), "powershell.exe")

export const POWERSHELL_SWITCHES = ["-NoLogo", "-NoProfile", "-NonInteractive"] as const

// What the command line and the environment decide about a start.
import { existsSync } from "node:fs"
import { homedir } from "node:os"
import { join, resolve } from "node:path"
import { parseArgs } from "node:util"

export type StartOptions = {
  readonly userDataFolder: string
  readonly contentRoot: string
  /** Shows the interface from there instead of serving the built one. */
  readonly developmentServer?: string
  /** Opens a debugging port, for developers and tests. */
  readonly developerTools: boolean
  /** Opens the window where nobody sees it, for tests on machines without a display. */
  readonly headless: boolean
}

type Environment = Readonly<Record<string, string | undefined>>

/** `applicationFolder` is the one that holds the interface and the host. */
export function readStartOptions(
  args: readonly string[],
  environment: Environment,
  applicationFolder: string,
): StartOptions {
  const { values } = parseArgs({
    args: [...args],
    options: { "user-data-dir": { type: "string" } },
    strict: false,
  })
  const chosen = values["user-data-dir"]
  const userDataFolder =
    typeof chosen === "string" && chosen !== ""
      ? resolve(chosen)
      : join(applicationDataFolder(environment), "Nimbrel")

  // A packaged build brings its interface in web/dist, and ignores the developer's settings.
  const packagedRoot = join(applicationFolder, "web", "dist")
  if (existsSync(packagedRoot)) {
    return { userDataFolder, contentRoot: packagedRoot, developerTools: false, headless: false }
  }
  const developmentServer = environment.NIMBREL_DESKTOP_DEV_SERVER_URL
  return {
    userDataFolder,
    contentRoot: join(applicationFolder, "web", "dist-corvane"),
    ...(developmentServer && { developmentServer }),
    developerTools: environment.NIMBREL_DESKTOP_DEVTOOLS === "1",
    headless: environment.NIMBREL_DESKTOP_HEADLESS === "1",
  }
}

function applicationDataFolder(environment: Environment): string {
  if (process.platform === "win32") return environment.APPDATA ?? join(homedir(), "AppData", "Roaming")
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support")
  return environment.XDG_CONFIG_HOME || join(homedir(), ".config")
}

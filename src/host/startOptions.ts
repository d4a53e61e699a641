// What the command line and the environment decide about a start.
import { existsSync } from "node:fs"
import { homedir } from "node:os"
import { join, resolve } from "node:path"
import { parseArgs } from "node:util"
import { SERVICE_ORIGIN } from "../basics/outsideAddresses"

export type StartOptions = {
  readonly userDataFolder: string
  readonly contentRoot: string
  /** Of the service that has updates and maps. Empty where there is none. */
  readonly serviceOrigin: string
  /** Missing in a run from the sources. */
  readonly packaged?: PackagedBuild
  /** Shows the interface from there instead of serving the built one. */
  readonly developmentServer?: string
  /** Opens a debugging port, for developers and tests. */
  readonly developerTools: boolean
  /** Opens the window where nobody sees it, for tests on machines without a display. */
  readonly headless: boolean
}

export type PackagedBuild = {
  /** With `arch`, says which package replaces this one. */
  readonly platform: string
  readonly arch: string
  /** Holds the programs that come with the application. */
  readonly resourcesFolder: string
  /** The file that the user started, where the build is a portable one. */
  readonly portableExecutable: string | undefined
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
  const serviceOrigin = httpsOrigin(environment.NIMBREL_SERVICE_ORIGIN || SERVICE_ORIGIN)

  // A packaged build brings its interface in web/dist, and ignores the developer's settings.
  const packagedRoot = join(applicationFolder, "web", "dist")
  if (existsSync(packagedRoot)) {
    const packaged = {
      platform: process.platform,
      arch: process.arch,
      resourcesFolder: join(applicationFolder, "resources"),
      portableExecutable: environment.PORTABLE_EXECUTABLE_FILE,
    }
    return {
      userDataFolder,
      serviceOrigin,
      packaged,
      contentRoot: packagedRoot,
      developerTools: false,
      headless: false,
    }
  }
  const developmentServer = environment.NIMBREL_DESKTOP_DEV_SERVER_URL
  return {
    userDataFolder,
    serviceOrigin,
    contentRoot: join(applicationFolder, "web", "dist-corvane"),
    ...(developmentServer && { developmentServer }),
    developerTools: environment.NIMBREL_DESKTOP_DEVTOOLS === "1",
    headless: environment.NIMBREL_DESKTOP_HEADLESS === "1",
  }
}

/** Programs come from there, so any other kind of address counts as none. */
function httpsOrigin(address: string): string {
  return URL.canParse(address) && new URL(address).protocol === "https:" ? new URL(address).origin : ""
}

function applicationDataFolder(environment: Environment): string {
  if (process.platform === "win32") return environment.APPDATA ?? join(homedir(), "AppData", "Roaming")
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support")
  return environment.XDG_CONFIG_HOME || join(homedir(), ".config")
}

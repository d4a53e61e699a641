// What the browser must know before it starts, and has no switch for.
import { mkdirSync, readFileSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"

type Settings = { readonly [key: string]: unknown }

const ALLOW = 1

const WANTED: Settings = {
  // A file from the vehicle is ready long after the click that asked for it. The browser takes that for a page that
  // downloads by itself: from the second file on it would ask the user, and save nothing until it has an answer.
  profile: { default_content_setting_values: { automatic_downloads: ALLOW } },
  // The page says itself what became of a file.
  download_bubble: { partial_view_enabled: false },
  // A signing key's pass phrase is no web site's password, and is kept by nobody.
  credentials_enable_service: false,
  // Its offer to translate the page would lie over the connection's buttons.
  translate: { enabled: false },
}

/** To be called while no browser uses the profile. */
export function prepareProfile(profileFolder: string): void {
  const file = join(profileFolder, "Default/Preferences")
  try {
    const before = readPreferences(file)
    const after = withSettings(before, WANTED)
    if (JSON.stringify(after) === JSON.stringify(before)) return
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, JSON.stringify(after))
  } catch (failure) {
    // The browser then asks, as it would have done anyway.
    console.warn("The browser's settings could not be written:", failure)
  }
}

function readPreferences(file: string): Settings {
  try {
    return JSON.parse(readFileSync(file, "utf8"))
  } catch (failure) {
    if (failure instanceof Error && "code" in failure && failure.code === "ENOENT") return {}
    throw failure
  }
}

function withSettings(settings: Settings, wanted: Settings): Settings {
  const changes = Object.entries(wanted).map(([name, value]) => {
    const there = settings[name]
    return [name, isSettings(value) ? withSettings(isSettings(there) ? there : {}, value) : value]
  })
  return { ...settings, ...Object.fromEntries(changes) }
}

const isSettings = (value: unknown): value is Settings => typeof value === "object" && value !== null

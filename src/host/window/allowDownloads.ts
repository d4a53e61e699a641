// A file from the vehicle is ready long after the click that asked for it. The browser takes that for a page that
// downloads by itself: from the second file on it would ask the user, and save nothing until it has an answer.
import { mkdirSync, readFileSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"

type Settings = { readonly [key: string]: unknown }

const ALLOW = 1

/** To be called while no browser uses the profile. */
export function allowDownloads(profileFolder: string): void {
  const file = join(profileFolder, "Default/Preferences")
  try {
    const preferences = readPreferences(file)
    const profile = part(preferences, "profile")
    const defaults = part(profile, "default_content_setting_values")
    if (defaults.automatic_downloads === ALLOW) return
    const default_content_setting_values = { ...defaults, automatic_downloads: ALLOW }
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(
      file,
      JSON.stringify({ ...preferences, profile: { ...profile, default_content_setting_values } }),
    )
  } catch (failure) {
    // The browser then asks, as it would have done anyway.
    console.warn("The browser's download setting could not be written:", failure)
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

function part(settings: Settings, name: string): Settings {
  const value = settings[name]
  return typeof value === "object" && value !== null ? { ...value } : {}
}

/*
 * Runs allowDownloads on a temporary profile folder, with and without an existing preferences
 * file, and compares the JSON left on disk.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { allowDownloads } from "./allowDownloads"

test.each([
  ["a new profile", undefined, { automatic_downloads: 1 }],
  ["a used profile, whose other settings stay", { popups: 2 }, { popups: 2, automatic_downloads: 1 }],
])("downloads are allowed in %s", (_name, before, after) => {
  const folder = mkdtempSync(join(tmpdir(), "corvane-profile-"))
  const file = join(folder, "Default/Preferences")
  const inProfile = (values: object) => ({
    session: { startup: 5 },
    profile: { name: "P", default_content_setting_values: values },
  })
  // Without `before` not even the Default folder exists, so that case also covers its creation.
  if (before) {
    mkdirSync(join(folder, "Default"))
    writeFileSync(file, JSON.stringify(inProfile(before)))
  }
  allowDownloads(folder)
  const written = JSON.parse(readFileSync(file, "utf8"))
  // A new profile gets nothing but the permission; a used one also keeps `startup`, `name` and
  // `popups`.
  expect(written).toEqual(before ? inProfile(after) : { profile: { default_content_setting_values: after } })
  rmSync(folder, { recursive: true })
})

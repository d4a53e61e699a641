/*
 * Runs prepareProfile on a temporary profile folder and compares the whole preferences file
 * afterwards, for a new profile and a used one.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { prepareProfile } from "./prepareProfile"

/**
 * Expected in both cases, as neither profile has these settings beforehand.
 */
const OFF = {
  download_bubble: { partial_view_enabled: false },
  translate: { enabled: false },
  credentials_enable_service: false,
}

test.each([
  [
    "a new profile",
    undefined,
    { profile: { default_content_setting_values: { automatic_downloads: 1 } }, ...OFF },
  ],
  [
    "a used profile, whose other settings stay",
    { session: { startup: 5 }, profile: { name: "P", default_content_setting_values: { popups: 2 } } },
    {
      session: { startup: 5 },
      profile: { name: "P", default_content_setting_values: { popups: 2, automatic_downloads: 1 } },
      ...OFF,
    },
  ],
])("downloads are allowed, and no offers are made, in %s", (_name, before, after) => {
  const folder = mkdtempSync(join(tmpdir(), "corvane-profile-"))
  const file = join(folder, "Default/Preferences")
  // With no file, reading fails with ENOENT, which counts as empty settings.
  if (before) {
    mkdirSync(join(folder, "Default"))
    writeFileSync(file, JSON.stringify(before))
  }
  prepareProfile(folder)
  // Compared as parsed objects: the order of keys is free, but a lost or additional setting fails.
  expect(JSON.parse(readFileSync(file, "utf8"))).toEqual(after)
  rmSync(folder, { recursive: true })
})

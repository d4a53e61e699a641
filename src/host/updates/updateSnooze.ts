// The user's wish to hear nothing of updates for a week.
import { join } from "node:path"
import { readReplacedFile, replaceFile } from "../files/replaceFile"

const SNOOZE_MS = 7 * 24 * 60 * 60_000
const FILE = "update-preferences.json"

/** A time further ahead stems from a clock that was wrong, and must not silence updates for good. */
export function isUpdateSnoozed(remindAfter: unknown, now: number): boolean {
  return typeof remindAfter === "number" && remindAfter > now && remindAfter <= now + SNOOZE_MS
}

export async function readRemindAfter(userDataFolder: string): Promise<unknown> {
  try {
    return JSON.parse((await readReplacedFile(join(userDataFolder, FILE))) ?? "{}").remindAfter
  } catch {
    return undefined
  }
}

export function snoozeUpdates(userDataFolder: string, now: number): Promise<void> {
  return replaceFile(join(userDataFolder, FILE), JSON.stringify({ remindAfter: now + SNOOZE_MS }))
}

import { expect, test } from "vitest"
import { type AssistantSettings, loadAssistantSettings, saveAssistantSettings } from "./assistantSettings"

const SETTINGS: AssistantSettings = { providerId: "mock", model: "m", rememberKey: false }

test("comes back as it was stored", () => {
  const stored = new Map<string, string>()
  saveAssistantSettings({ setItem: (key, text) => void stored.set(key, text) }, SETTINGS)
  expect([...stored.keys()]).toEqual(["nimbrel:ai-assistant:config"])
  expect(loadAssistantSettings({ getItem: key => stored.get(key) ?? null })).toEqual(SETTINGS)
})

test.each([
  ["nothing", null],
  ["no JSON", "{"],
  ["another version", JSON.stringify({ version: 2, config: SETTINGS })],
  ["an unknown provider", JSON.stringify({ version: 1, config: { ...SETTINGS, providerId: "else" } })],
])("ignores %s", (_name, text) => {
  // The unfinished JSON throws inside the loader and is caught there. The other texts parse, or
  // stand for null, and fail one of its checks.
  expect(loadAssistantSettings({ getItem: () => text })).toBeUndefined()
})

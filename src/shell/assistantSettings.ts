// Which assistant the user chose. The key to it is no part of this record and is never stored with it.
import { isRecord } from "../basics/records"

export const ASSISTANT_PROVIDERS = ["anthropic", "openai", "ollama", "mock"] as const

export type AssistantSettings = {
  readonly providerId: (typeof ASSISTANT_PROVIDERS)[number]
  readonly model: string
  readonly baseUrl?: string
  readonly rememberKey: boolean
  readonly allowProposals?: boolean
}

const STORAGE_KEY = "nimbrel:ai-assistant:config"
const VERSION = 1

/** Nothing when none is stored, or what is stored can't be read. */
export function loadAssistantSettings(storage: Pick<Storage, "getItem">): AssistantSettings | undefined {
  try {
    const stored: unknown = JSON.parse(storage.getItem(STORAGE_KEY) ?? "null")
    if (!isRecord(stored) || stored.version !== VERSION || !isAssistantSettings(stored.config))
      return undefined
    return stored.config
  } catch {
    return undefined
  }
}

/** A storage that refuses is no reason to stop. */
export function saveAssistantSettings(storage: Pick<Storage, "setItem">, config: AssistantSettings): void {
  try {
    storage.setItem(STORAGE_KEY, JSON.stringify({ version: VERSION, config }))
  } catch {}
}

export function isAssistantSettings(value: unknown): value is AssistantSettings {
  return (
    isRecord(value) &&
    ASSISTANT_PROVIDERS.some(provider => provider === value.providerId) &&
    typeof value.model === "string" &&
    (value.baseUrl === undefined || typeof value.baseUrl === "string") &&
    typeof value.rememberKey === "boolean" &&
    (value.allowProposals === undefined || typeof value.allowProposals === "boolean")
  )
}

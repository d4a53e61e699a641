// The words for the overview's fields stand in a file beside the page. Without them, the original names serve.
import type { DesignPreviewData } from "../contracts/pages"

const ADDRESS = "./overview-labels.json"

let labels: Promise<DesignPreviewData> | undefined

/** Reads the file once, for all who ask. Never fails. */
export function loadMetadata(): Promise<DesignPreviewData> {
  labels ??= readLabels()
  return labels
}

async function readLabels(): Promise<DesignPreviewData> {
  try {
    const reply = await fetch(ADDRESS)
    const labels: unknown = reply.ok ? await reply.json() : undefined
    if (hasLabels(labels)) return { ...labels, translationStatus: "ready" }
  } catch {
    // Missing and broken files come to the same.
  }
  return { fields: [], checks: [], identityLabels: {}, translationStatus: "error" }
}

function hasLabels(value: unknown): value is DesignPreviewData {
  if (typeof value !== "object" || value === null) return false
  const labels: Partial<DesignPreviewData> = value
  return (
    Array.isArray(labels.fields) && Array.isArray(labels.checks) && typeof labels.identityLabels === "object"
  )
}

// The preview's words and sample vehicles come from the development server. Nothing stands in for them.
import type { OverviewLabels, OverviewSnapshot } from "../../contracts/pages"

export type SampleName = "copter" | "plane" | "armed" | "rtk" | "ready" | "unknown"

export type DesignData = OverviewLabels & {
  readonly sessions: Readonly<Record<SampleName, OverviewSnapshot>>
}

/** Nothing when the server doesn't answer with them. */
export async function loadDesignData(): Promise<DesignData | undefined> {
  try {
    const reply = await fetch("./api/design-data")
    return reply.ok ? await reply.json() : undefined
  } catch {
    return undefined
  }
}

// What the summary of a log tells of its vehicle, in the forms that other parts ask for.
import type { LogSummary } from "../../contracts/logReview"
import type { TableReference } from "../../contracts/reference"
import type { NoiseContext } from "../../contracts/spectrum"
import { nearestWorkbookContext } from "../../metadata/workbookContext"

export type LogFacts = Pick<LogSummary, "parameters" | "firmware">

export function logWorkbookContext({ firmware }: LogFacts): TableReference | undefined {
  return nearestWorkbookContext(firmware.join(" "), firmware.join(" "))
}

export function logNoiseContext({ parameters, firmware }: LogFacts): NoiseContext {
  const stable = parameters.filter(({ changes }) => changes === 0)
  return { parameters: new Map(stable.map(({ name, value }) => [name, value])), firmware }
}

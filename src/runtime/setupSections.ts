// Judges the guided setup steps of the vehicle's profile against what is really known about the vehicle.
import type { ParameterEntry } from "../contracts/parameters"
import type { SetupSection, VehicleMetadata } from "../contracts/profiles"
import type { LiveVerification, SetupSectionState, StatusTextEntry } from "../contracts/vehicle"

export type SetupSectionSources = {
  readonly metadata: Pick<VehicleMetadata, "setupSections">
  readonly parameters: ReadonlyMap<string, ParameterEntry>
  readonly statusTexts: readonly StatusTextEntry[]
  readonly liveVerification: Pick<LiveVerification, "satisfiedSignals">
}

export class SetupSectionDomain {
  readonly #read: () => SetupSectionSources
  #judged:
    | { readonly sources: SetupSectionSources; readonly states: readonly SetupSectionState[] }
    | undefined

  constructor(read: () => SetupSectionSources) {
    this.#read = read
  }

  /** The same list as before while nothing that counts has changed. */
  buildSetupSections(): readonly SetupSectionState[] {
    const sources = this.#read()
    if (!this.#judged || !sameSources(this.#judged.sources, sources)) {
      const states = sources.metadata.setupSections.map(section => judgeSetupSection(section, sources))
      this.#judged = { sources, states }
    }
    return this.#judged.states
  }
}

export function judgeSetupSection(section: SetupSection, sources: SetupSectionSources): SetupSectionState {
  const { parameters, statusTexts, liveVerification } = sources
  const {
    requiredNonZeroParameters = [],
    requiredAnyNonZeroParameters = [],
    requiredLiveSignals = [],
    completionStatusTexts = [],
    completionEvidenceNonZeroParameters = [],
  } = section
  const isSet = (id: string) => {
    const value = parameters.get(id)?.value
    return value !== undefined && Number.isFinite(value) && value !== 0
  }
  const wasSaid = (text: string) => statusTexts.some(entry => entry.text.includes(text))
  const isLive = (signal: (typeof requiredLiveSignals)[number]) =>
    liveVerification.satisfiedSignals.includes(signal)

  const present = section.requiredParameters.flatMap(id => parameters.get(id) ?? [])
  const isAssigned = requiredAnyNonZeroParameters.length === 0 || requiredAnyNonZeroParameters.some(isSet)
  const isProven = completionEvidenceNonZeroParameters.some(isSet)
  const notes = [
    ...section.requiredParameters.filter(id => !parameters.has(id)).map(id => `Missing parameter: ${id}`),
    ...requiredNonZeroParameters.filter(id => !isSet(id)).map(id => `Parameter unset (value 0): ${id}`),
    ...(isAssigned ? [] : [`At least one of ${requiredAnyNonZeroParameters.join(" / ")} must be assigned`]),
    ...(isProven ? [] : completionStatusTexts.filter(text => !wasSaid(text))).map(
      text => `Pending confirmation: ${text}`,
    ),
    ...requiredLiveSignals
      .filter(signal => !isLive(signal))
      .map(
        signal => `Pending live verification: ${signal === "rc-input" ? "RC input" : "battery"} telemetry`,
      ),
  ]
  const isStarted =
    present.length > 0 || requiredLiveSignals.some(isLive) || completionStatusTexts.some(wasSaid)
  return {
    id: section.id,
    title: section.title,
    description: section.description,
    status: notes.length === 0 ? "complete" : isStarted ? "in-progress" : "attention",
    notes,
    actions: section.actions ?? [],
    definition: section,
    parameters: present,
  }
}

function sameSources(a: SetupSectionSources, b: SetupSectionSources): boolean {
  return (
    a.metadata === b.metadata &&
    a.parameters === b.parameters &&
    a.statusTexts === b.statusTexts &&
    a.liveVerification.satisfiedSignals === b.liveVerification.satisfiedSignals
  )
}

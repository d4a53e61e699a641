// Five sliders that scale all rate gains and filters at once, starting from the user's drafts where there are any.
import {
  deriveParameterDraftEntries,
  type ParameterDraftEntry,
} from "../../../parameters/drafts/draftEntries"
import { selectParameterById } from "../../../parameters/snapshotReaders"
import type { WithParameters } from "./finiteParameterValue"
import { TUNING_FILTER_PARAM_IDS } from "./tuningParamIds"
import { normalizeTuningNumericValue } from "./tuningValues"

/** 1 leaves a value as it is. */
export type MasterTuningInput = {
  readonly snapshot: WithParameters
  readonly tuningMasterPiGain: number
  readonly tuningMasterDGain: number
  readonly tuningMasterFeedforwardGain: number
  readonly tuningMasterPitchRatio: number
  readonly tuningMasterFilterStrength: number
  readonly parameterDraftEntries: readonly ParameterDraftEntry[]
}

export type MasterTuningPreview = {
  /**
   * Holds each scaled parameter as text, even where the value did not change; the entries below
   * keep only those that are staged.
   */
  readonly tuningMasterPreviewDraftValues: Readonly<Record<string, string>>
  readonly tuningMasterPreviewEntries: readonly ParameterDraftEntry[]
  readonly tuningMasterDefaultsActive: boolean
}

/** A notch's switches, masks and ratios mean something else when they are multiplied. */
const FREQUENCY_IDS = TUNING_FILTER_PARAM_IDS.filter(id => !/_(ENABLE|MODE|REF|HMNCS|OPTS|FM_RAT)$/.test(id))

/**
 * Fills one record of new values slider by slider, then has deriveParameterDraftEntries compare it
 * with the vehicle, as is done for drafts typed by hand. The snapshot and the user's drafts are
 * only read.
 */
export function deriveMasterTuningPreview(input: MasterTuningInput): MasterTuningPreview {
  const {
    snapshot,
    tuningMasterPiGain: piGain,
    tuningMasterDGain: dGain,
    tuningMasterFeedforwardGain: feedforwardGain,
    tuningMasterPitchRatio: pitchRatio,
    tuningMasterFilterStrength: filterStrength,
  } = input
  // A draft wins over the vehicle's value, so a draft of 0.2 with a factor of 1.2 becomes 0.24
  // even if the vehicle still holds 0.1.
  const drafted = new Map(input.parameterDraftEntries.map(({ id, nextValue }) => [id, nextValue]))
  const values: Record<string, string> = {}
  // A parameter that the vehicle lacks is skipped, so lists may name both old and new parameters.
  // The product is brought to the parameter's bounds and step before it is stored.
  const scale = (id: string, factor: number) => {
    const entry = selectParameterById(snapshot, id)
    if (entry)
      values[id] = String(normalizeTuningNumericValue(entry, (drafted.get(id) ?? entry.value) * factor))
  }
  // The pitch ratio comes on top of the gain and touches pitch alone: a gain of 1.1 with a ratio
  // of 1.2 scales pitch by 1.32, roll and yaw by 1.1.
  const scaleTerms = (terms: readonly string[], gain: number) => {
    for (const axis of ["RLL", "PIT", "YAW"])
      for (const term of terms) scale(`ATC_RAT_${axis}_${term}`, axis === "PIT" ? gain * pitchRatio : gain)
  }
  scaleTerms(["P", "I"], piGain)
  scaleTerms(["D"], dGain)
  scaleTerms(["FF"], feedforwardGain)
  for (const id of FREQUENCY_IDS) scale(id, filterStrength)

  const entries = deriveParameterDraftEntries(snapshot.parameters, values)
  // All five must lie within 0.001 of 1, which leaves room for the rounding of a slider's steps.
  const sliders = [piGain, dGain, feedforwardGain, pitchRatio, filterStrength]
  return {
    tuningMasterPreviewDraftValues: values,
    tuningMasterPreviewEntries: entries.filter(({ status }) => status === "staged"),
    tuningMasterDefaultsActive: sliders.every(factor => Math.abs(factor - 1) < 0.001),
  }
}

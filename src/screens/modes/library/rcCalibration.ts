// The fixed ends of a CRSF link, and whether a transmitter reaches them.
import { wholeNumbers } from "../../../basics/numbers"
import { deepFreeze } from "../../../basics/snapshotStore"
import type { ParameterEntry } from "../../../contracts/parameters"
import type { DraftValues } from "./draftValues"

export type RcLinkEvidence = {
  readonly rcProtocolsMask?: number | undefined
  readonly statusTexts: readonly { readonly text: string }[]
}

export type TransmitterSweep = {
  readonly channelNumber: number
  readonly observedMin?: number
  readonly observedMax?: number
  readonly centerPwm?: number
  readonly complete: boolean
}

export const CRSF_RC_MIN_US = 987
export const CRSF_RC_CENTER_US = 1500
export const CRSF_RC_MAX_US = 2011
export const RC_CALIBRATION_SWEEP_MIN_US = 400
export const RC_CALIBRATION_TOLERANCE_US = 20
export const RC_CHANNEL_COUNT = 16
export const RC_PROTOCOLS_CRSF_MASK = 512
export const RC_CHANNEL_OPTIONS = deepFreeze(
  wholeNumbers(1, RC_CHANNEL_COUNT).map(value => ({ value, label: `CH${value}` })),
)

export function withRcChannelOptions(entry: ParameterEntry): ParameterEntry {
  const defaults = { id: entry.id, label: entry.id, description: "", category: "radio" }
  return { ...entry, definition: { ...defaults, ...entry.definition, options: RC_CHANNEL_OPTIONS } }
}

export function detectRcLinkProtocol({
  rcProtocolsMask = 0,
  statusTexts,
}: RcLinkEvidence): "crsf" | "unknown" {
  const isAnnounced = statusTexts.some(({ text }) => /RCInput:\s*decoding\s+CRSF/i.test(text))
  return isAnnounced || Math.round(rcProtocolsMask) === RC_PROTOCOLS_CRSF_MASK ? "crsf" : "unknown"
}

export function buildCrsfEndpointDrafts(hasParameter: (id: string) => boolean): DraftValues {
  const ends = Object.entries({ MIN: CRSF_RC_MIN_US, MAX: CRSF_RC_MAX_US, TRIM: CRSF_RC_CENTER_US })
  const all = RC_CHANNEL_OPTIONS.flatMap(({ value }) =>
    ends.map(([field, us]) => [`RC${value}_${field}`, String(us)] as const),
  )
  return Object.fromEntries(all.filter(([id]) => hasParameter(id)))
}

/** Nothing while the sweep says too little, or when all is well. */
export function assessTransmitterCalibration(sweep: TransmitterSweep): string | undefined {
  const { channelNumber, observedMin: min, observedMax: max, centerPwm, complete } = sweep
  if (min === undefined || max === undefined) return undefined
  if (!complete && max - min < RC_CALIBRATION_SWEEP_MIN_US) return undefined
  const missesUs = [
    min - CRSF_RC_MIN_US,
    CRSF_RC_MAX_US - max,
    Math.abs((centerPwm ?? CRSF_RC_CENTER_US) - CRSF_RC_CENTER_US),
  ]
  if (Math.max(...missesUs) <= RC_CALIBRATION_TOLERANCE_US) return undefined
  const centre = centerPwm === undefined ? "" : `, centre ${Math.round(centerPwm)}`
  return `CH${channelNumber}: ${Math.round(min)}..${Math.round(max)}${centre}. Calibrate the radio.`
}

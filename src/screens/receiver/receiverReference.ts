// What is documented about the receiver's parameters, for the two releases.
import { wholeNumbers } from "../../basics/numbers"
import { deepFreeze } from "../../basics/snapshotStore"
import type { ParameterOption } from "../../contracts/profiles"
import type { WorkbookReference } from "../../contracts/reference"
import { RCMAP_AXES } from "../../editing/receiverInput"
import { referenceTables } from "../../editing/referenceTables"

export type ReceiverReferenceEntry = {
  readonly description: string
  readonly chineseDescription: string
  readonly notes: string
  readonly step: number | undefined
  readonly range: readonly [minimum: number, maximum: number] | undefined
  readonly unit: string
  readonly choices: readonly ParameterOption[]
  readonly bits: readonly ParameterOption[]
  /** Values beside the choices are as good. */
  readonly allowCustom: boolean
}

export const RECEIVER_STICK_ROLES = RCMAP_AXES
export const RCMAP_PARAMS = deepFreeze(RECEIVER_STICK_ROLES.map(role => `RCMAP_${role}`))
export const RECEIVER_MAPPING_PROMPTS = deepFreeze([
  "横滚摇杆向右",
  "俯仰摇杆向前",
  "油门推到最高",
  "偏航摇杆向右",
])

export const CHANNEL_FIELDS = deepFreeze(["REVERSED", "MIN", "TRIM", "MAX", "DZ"] as const)
export type ChannelField = (typeof CHANNEL_FIELDS)[number]
/** Channels beyond have no parameters. */
export const CONFIGURABLE_CHANNELS = deepFreeze(wholeNumbers(1, 16))

/** Which values of RSSI_TYPE use each field. A vehicle hides all of them while it is 0. */
export const RSSI_FIELD_TYPES: Readonly<Record<string, readonly number[]>> = deepFreeze({
  RSSI_ANA_PIN: [1, 4],
  RSSI_PIN_LOW: [1],
  RSSI_PIN_HIGH: [1],
  RSSI_CHANNEL: [2],
  RSSI_CHAN_LOW: [2, 4],
  RSSI_CHAN_HIGH: [2, 4],
})
export const RSSI_FIELDS = deepFreeze(Object.keys(RSSI_FIELD_TYPES))

/** In the order of the screen. */
export const RECEIVER_CONFIGURATION_PARAMS = deepFreeze([
  "RC_PROTOCOLS",
  "RC_OPTIONS",
  "RSSI_TYPE",
  ...RSSI_FIELDS,
])

export const RC_CHANNEL_PARAMS = deepFreeze([
  ...CONFIGURABLE_CHANNELS.flatMap(channel => CHANNEL_FIELDS.map(field => `RC${channel}_${field}`)),
  ...RCMAP_PARAMS,
  "THR_DZ",
  "PILOT_THR_BHV",
])

export const RECEIVER_REFERENCE = referenceTables(RECEIVER_CONFIGURATION_PARAMS, toEntry)
export const RC_CHANNEL_REFERENCE = referenceTables(RC_CHANNEL_PARAMS, toEntry)

/** PPM, IBUS, SBUS, SBUS_NI, DSM, SUMD, SRXL and FastSBUS: their signal strength comes by a pin or a channel. */
export const PIN_CHANNEL_PROTOCOL_MASK = 0x20fe

export const usesPinChannelProtocols = (protocols: number | undefined): boolean =>
  protocols !== undefined && protocols > 0 && (protocols & ~PIN_CHANNEL_PROTOCOL_MASK) === 0

/** Of PILOT_THR_BHV: the throttle stick springs back to its middle. */
export const isThrottleCentred = (behaviour: number | undefined): boolean => ((behaviour ?? 0) & 1) === 1

function toEntry(documented: WorkbookReference): ReceiverReferenceEntry {
  const { id, description, notes, step, minimum, maximum, unit, options, bitmask } = documented
  return {
    description,
    chineseDescription: documented.translation.description,
    notes,
    step,
    range: minimum === undefined || maximum === undefined ? undefined : [minimum, maximum],
    unit,
    choices: bitmask ? [] : options,
    bits: bitmask ? options : [],
    allowCustom: id === "RSSI_ANA_PIN",
  }
}

// The model of an editor that lays the ranges of functions on a track of pulse widths.
import { clamp, wholeNumbers } from "../../../basics/numbers"
import { deepFreeze } from "../../../basics/snapshotStore"
import { RC_FUNCTION_MAX_CHANNEL } from "./rcFunctions"

export type RcMixerAssignment = {
  readonly id: string
  readonly channel: number
  readonly functionId: number
  readonly lowPwm: number
  readonly highPwm: number
  readonly inverted: boolean
}

export type RcMixerFunction = {
  readonly id: number
  readonly label: string
  readonly description: string
  /** It acts when the range is entered, not while it is held. */
  readonly momentary?: true
  /** All when absent. */
  readonly vehicles?: readonly string[]
}

type Catalog = readonly RcMixerFunction[]

export const RC_MIXER_TRACK_MIN_PWM = 800
export const RC_MIXER_TRACK_MAX_PWM = 2200
export const RC_MIXER_TRACK_RANGE = RC_MIXER_TRACK_MAX_PWM - RC_MIXER_TRACK_MIN_PWM
export const RC_MIXER_PRIORITY_FUNCTIONS = deepFreeze([0, 153, 154, 4, 18, 16, 94, 11, 9, 31, 7, 46])
export const DEFAULT_RANGE = deepFreeze({ lowPwm: 1700, highPwm: 2100 })

const AIRCRAFT = ["ArduCopter", "ArduPlane"]

// biome-ignore format: one function a line
export const RC_MIXER_FUNCTION_CATALOG: Catalog = deepFreeze([
  { id: 0, label: "Do nothing", description: "No assigned function — the channel is reserved or used by another mapping." },
  { id: 18, label: "Land", description: "Switches the vehicle into LAND immediately when this range is active.", vehicles: AIRCRAFT },
  { id: 22, label: "Parachute release", description: "Fires the chute servo when the channel enters the active range.", momentary: true, vehicles: AIRCRAFT },
  { id: 31, label: "Motor emergency stop", description: "Cuts power to the motors immediately. Wire to a guarded switch.", momentary: true },
  { id: 46, label: "RC override enable", description: "Lets a companion computer pilot via MAVLink while this range is held." },
  { id: 55, label: "Guided", description: "Switches the vehicle into GUIDED mode for the duration of the active range." },
  { id: 300, label: "Scripting 1", description: "Triggers Lua script flag 1 (vehicle must run a script that reads it)." },
  { id: 301, label: "Scripting 2", description: "Triggers Lua script flag 2." },
  { id: 302, label: "Scripting 3", description: "Triggers Lua script flag 3." },
  { id: 303, label: "Scripting 4", description: "Triggers Lua script flag 4." },
])

export const createIdleRcMixerState = (): { readonly assignments: readonly RcMixerAssignment[] } => ({
  assignments: [],
})

export const createAssignment = (channel: number, functionId: number, id: string): RcMixerAssignment => ({
  id,
  channel,
  functionId,
  ...DEFAULT_RANGE,
  inverted: false,
})

export const buildRcMixerFunctionLookup = (catalog = RC_MIXER_FUNCTION_CATALOG) => ({
  byId: new Map(catalog.map(entry => [entry.id, entry])),
})

export const filterRcMixerFunctionCatalogForVehicle = (
  catalog: Catalog,
  vehicle: string | undefined,
): Catalog =>
  !vehicle || vehicle === "Unknown"
    ? catalog
    : catalog.filter(({ vehicles }) => vehicles?.includes(vehicle) ?? true)

export function orderRcMixerFunctionCatalog(catalog: Catalog): Catalog {
  const rank = ({ id }: RcMixerFunction) =>
    RC_MIXER_PRIORITY_FUNCTIONS.includes(id)
      ? RC_MIXER_PRIORITY_FUNCTIONS.indexOf(id)
      : RC_MIXER_PRIORITY_FUNCTIONS.length
  return catalog.toSorted((a, b) => rank(a) - rank(b) || a.label.localeCompare(b.label))
}

/** A hidden channel appears only when it holds an assignment. */
export function groupAssignmentsByChannel<Assignment extends { readonly channel: number }>(
  assignments: readonly Assignment[],
  channelCount = RC_FUNCTION_MAX_CHANNEL,
  hiddenChannels?: ReadonlySet<number>,
): { readonly channel: number; readonly assignments: readonly Assignment[] }[] {
  const shown = wholeNumbers(1, channelCount).filter(channel => !hiddenChannels?.has(channel))
  return [...new Set([...shown, ...assignments.map(({ channel }) => channel)])]
    .sort((a, b) => a - b)
    .map(channel => ({ channel, assignments: assignments.filter(each => each.channel === channel) }))
}

export function computeBandGeometry(lowPwm: number, highPwm: number) {
  const low = clamp(lowPwm, RC_MIXER_TRACK_MIN_PWM, RC_MIXER_TRACK_MAX_PWM)
  const high = clamp(highPwm, low, RC_MIXER_TRACK_MAX_PWM)
  return {
    leftPercent: percentOfTrack(low - RC_MIXER_TRACK_MIN_PWM),
    widthPercent: percentOfTrack(high - low),
  }
}

export const computeCursorPercent = (pwm: number | undefined): number | undefined =>
  pwm !== undefined && isOnTrack(pwm) ? percentOfTrack(pwm - RC_MIXER_TRACK_MIN_PWM) : undefined

export function validateAssignmentRange({
  lowPwm,
  highPwm,
}: Pick<RcMixerAssignment, "lowPwm" | "highPwm">): string | undefined {
  if (!isOnTrack(lowPwm)) return "Low PWM must be between 800 and 2200."
  if (!isOnTrack(highPwm)) return "High PWM must be between 800 and 2200."
  return lowPwm > highPwm ? "Low PWM cannot exceed High PWM." : undefined
}

const isOnTrack = (pwm: number): boolean => pwm >= RC_MIXER_TRACK_MIN_PWM && pwm <= RC_MIXER_TRACK_MAX_PWM
const percentOfTrack = (us: number): number => (us / RC_MIXER_TRACK_RANGE) * 100

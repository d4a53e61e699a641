// The control surfaces of a plane, found among its outputs. Some come in pairs: half a pair is a mistake.
import type { OutputAssignment } from "./outputMapping"

type Side = "Left" | "Right"

/**
 * `side` and `paired` are independent: a member may name its side although the group does not need
 * both.
 */
type SurfaceGroup = {
  readonly key: string
  readonly label: string
  readonly members: readonly { readonly functionValue: number; readonly side?: Side }[]
  readonly paired: boolean
}

export type PlaneControlSurface = {
  readonly key: string
  readonly label: string
  /** Ascending by output. */
  readonly channels: readonly {
    readonly channelNumber: number
    readonly reversed: boolean
    readonly side?: Side
  }[]
  /**
   * Incomplete arises only in paired groups, and `note` then names the side that is absent.
   */
  readonly status: "mapped" | "incomplete"
  readonly note?: string
}

/**
 * The two counts add up to the number of surfaces. A group without any output is in neither.
 */
export type PlaneControlSurfaceSummary = {
  readonly surfaces: readonly PlaneControlSurface[]
  readonly mappedCount: number
  readonly incompleteCount: number
}

/**
 * The order here is the order of the result. Each function value belongs to one group only, so no
 * output is listed twice. Throttle names sides for 73 and 74 but is not paired, so either of them,
 * or 70 alone, is complete. The differential spoiler has two functions for each side, and one of
 * each side is enough.
 */
export const PLANE_CONTROL_SURFACE_GROUPS: readonly SurfaceGroup[] = Object.freeze([
  single("aileron", "Aileron", 4),
  single("elevator", "Elevator", 19),
  single("rudder", "Rudder", 21),
  {
    key: "throttle",
    label: "Throttle",
    members: [{ functionValue: 70 }, ...sides([73], [74])],
    paired: false,
  },
  pair("elevon", "Elevon", [77], [78]),
  pair("vtail", "V-Tail", [79], [80]),
  pair("flaperon", "Flaperon", [24], [25]),
  single("flap", "Flap", 2, 3),
  pair("dspoiler", "Differential Spoiler", [16, 86], [17, 87]),
  single("airbrake", "Airbrake", 110),
])

export function buildPlaneControlSurfaces(
  outputs: readonly OutputAssignment[],
  isReversed: (channelNumber: number) => boolean,
): PlaneControlSurfaceSummary {
  // A group yields one surface or none, and `flatMap` drops the empty ones.
  const surfaces = PLANE_CONTROL_SURFACE_GROUPS.flatMap(group => buildSurface(group, outputs, isReversed))
  const mappedCount = surfaces.filter(({ status }) => status === "mapped").length
  return { surfaces, mappedCount, incompleteCount: surfaces.length - mappedCount }
}

function buildSurface(
  { key, label, members, paired }: SurfaceGroup,
  outputs: readonly OutputAssignment[],
  isReversed: (channelNumber: number) => boolean,
): readonly PlaneControlSurface[] {
  const channels = outputs
    .flatMap(({ channelNumber, functionValue }) => {
      // Outputs with a function outside this group are dropped, whatever their kind.
      const member = members.find(each => each.functionValue === functionValue)
      if (!member) return []
      return {
        channelNumber,
        reversed: isReversed(channelNumber),
        ...(member.side && { side: member.side }),
      }
    })
    .sort((a, b) => a.channelNumber - b.channelNumber)
  // A plane need not have each surface, so one without outputs is left out and not called
  // incomplete.
  if (channels.length === 0) return []
  // At least one channel exists and each member of a pair has a side, so at most one side can be
  // missing. With only 77 mapped, Left is found and the result is "Right".
  const missing = paired
    ? (["Left", "Right"] as const).find(side => !channels.some(channel => channel.side === side))
    : undefined
  if (!missing) return [{ key, label, channels, status: "mapped" }]
  return [{ key, label, channels, status: "incomplete", note: `${missing} side not mapped` }]
}

/**
 * Several functions are alternatives or additions without sides: flaps on 2, on 3 or on both are
 * complete. These helpers must remain function declarations, since the table above calls them
 * while the module loads.
 */
function single(key: string, label: string, ...functions: readonly number[]): SurfaceGroup {
  return { key, label, members: functions.map(functionValue => ({ functionValue })), paired: false }
}

function pair(key: string, label: string, left: readonly number[], right: readonly number[]): SurfaceGroup {
  return { key, label, members: sides(left, right), paired: true }
}

/**
 * Also used without `pair`, by the throttle, to name sides without demanding both.
 */
function sides(left: readonly number[], right: readonly number[]): SurfaceGroup["members"] {
  return [
    ...left.map(functionValue => ({ functionValue, side: "Left" as const })),
    ...right.map(functionValue => ({ functionValue, side: "Right" as const })),
  ]
}

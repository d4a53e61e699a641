// Which channels the vehicle takes its sticks from. A copter asks RCMAP_* only when it starts, a plane all the time:
// after a change, the channels of before and the new ones both count until the next start.

import type { VehicleStart } from "../../contracts/vehicle"

/** The channels of roll, pitch, throttle and yaw, from 1. */
export type StickMap = readonly [roll: number, pitch: number, throttle: number, yaw: number]

export type StickFacts = {
  /** The stored value of a parameter, if the vehicle has it. */
  readonly value: (id: string) => number | undefined
  readonly start: () => VehicleStart | undefined
  /** A rover arms by its steering, all others by yaw. */
  readonly isRover: () => boolean
}

/** The smallest boards have no such parameters, and use the usual channels. */
export const readStickMap = (value: StickFacts["value"]): StickMap => [
  value("RCMAP_ROLL") ?? 1,
  value("RCMAP_PITCH") ?? 2,
  value("RCMAP_THROTTLE") ?? 3,
  value("RCMAP_YAW") ?? 4,
]

/** The channels that the vehicle has started with, as far as that is known. */
export const sticksAtStart = (start: VehicleStart | undefined): StickMap | undefined =>
  start && start.values.size > 0 ? readStickMap(id => start.values.get(id)) : undefined

/** Held right, one of these may arm. */
export const armingChannels = (facts: StickFacts): readonly number[] =>
  channelsOf(facts, ([roll, , , yaw]) => (facts.isRover() ? roll : yaw))

export const throttleChannels = (facts: StickFacts): readonly number[] =>
  channelsOf(facts, ([, , throttle]) => throttle)

function channelsOf({ value, start }: StickFacts, pick: (map: StickMap) => number): readonly number[] {
  const maps = [readStickMap(value), sticksAtStart(start())].filter(map => map !== undefined)
  return [...new Set(maps.map(pick))]
}

// The few things that the planner needs to know of a vehicle, and how its messages change them.
import type { MavlinkMessage, MavlinkMessageType, MessageOf } from "../../../contracts/messages"
import { MAV_MODE_FLAG, MAV_STATE } from "../../../protocol/enumerations"
import type { Spot } from "../plan/edits"
import { isSomewhere } from "../plan/missionItems"

/** `alt` is above mean sea level and `relative` above Home. An unknown heading is beyond 360. */
export type VehiclePosition = Spot & { readonly relative: number; readonly heading: number }

/** As a heartbeat tells it. */
export type VehicleState = {
  readonly mode: number | null
  readonly armed: boolean | null
  readonly isFlying: boolean
}

export type FlightFacts = VehicleState & {
  /** Any message of the vehicle shows that it is there: a weak link may lose all heartbeats for seconds. */
  readonly heardAtMs: number
  readonly home: Spot | null
  readonly position: VehiclePosition | null
  readonly positionAtMs: number
  /** The mission item that is being flown, and the last one that was reached. */
  readonly current: number | null
  readonly reached: number | null
}

export const NO_FACTS: FlightFacts = {
  heardAtMs: 0,
  mode: null,
  armed: null,
  isFlying: false,
  home: null,
  position: null,
  positionAtMs: 0,
  current: null,
  reached: null,
}

/** All that the planner listens to. A log download brings thousands of other messages a second. */
export const PLANNER_HEARS: ReadonlySet<MavlinkMessageType> = new Set([
  "HEARTBEAT",
  "HOME_POSITION",
  "GLOBAL_POSITION_INT",
  "MISSION_CURRENT",
  "MISSION_ITEM_REACHED",
  "MISSION_ACK",
  "MISSION_COUNT",
  "MISSION_REQUEST",
  "MISSION_REQUEST_INT",
  "MISSION_ITEM",
  "MISSION_ITEM_INT",
])

/** Before its first fix, a plane drifts some metres around latitude and longitude 0. */
const NOWHERE_DEG = 0.01
const isOnEarth = ({ lat, lon }: VehiclePosition): boolean => Math.hypot(lat, lon) > NOWHERE_DEG

export const stateIn = ({ customMode, baseMode, systemStatus }: MessageOf<"HEARTBEAT">): VehicleState => ({
  mode: customMode,
  armed: (baseMode & MAV_MODE_FLAG.SAFETY_ARMED) !== 0,
  isFlying: systemStatus === MAV_STATE.ACTIVE,
})

export function factsIn(message: MavlinkMessage, nowMs: number): Partial<FlightFacts> {
  switch (message.type) {
    case "HEARTBEAT":
      return stateIn(message)
    case "HOME_POSITION": {
      const home = { lat: message.latitude / 1e7, lon: message.longitude / 1e7, alt: message.altitude / 1000 }
      return { home: isSomewhere(home) ? home : null }
    }
    case "GLOBAL_POSITION_INT": {
      const position = {
        lat: message.latitudeE7 / 1e7,
        lon: message.longitudeE7 / 1e7,
        alt: message.altitudeMm / 1000,
        relative: message.relativeAltitudeMm / 1000,
        heading: message.headingCdeg / 100,
      }
      return { position: isOnEarth(position) ? position : null, positionAtMs: nowMs }
    }
    case "MISSION_CURRENT":
      return { current: message.seq }
    case "MISSION_ITEM_REACHED":
      return { reached: message.seq }
    default:
      return {}
  }
}

const STATION = { systemId: 255, componentId: 190 }

/** Another ground station may be talking to the same vehicle. Target 0 means everybody. */
export function isForThisStation(message: MavlinkMessage): boolean {
  const isUs = (system: number, component: number) =>
    [0, STATION.systemId].includes(system) && [0, STATION.componentId].includes(component)
  return !("target_system" in message) || isUs(message.target_system, message.target_component)
}

// What the vehicle says about itself: its sensors, its GPS, and whether it is ready to arm.
import type { OverviewSensor, OverviewSnapshot } from "../../contracts/pages"
import type {
  GpsReceiver,
  LiveVerification,
  OpticalFlowTelemetry,
  RuntimeSnapshot,
  SensorHealth,
} from "../../contracts/vehicle"
import { isCurrent } from "./readings"

/**
 * The position in this list is the fix type that the receiver reports, so the order must not
 * change. A type beyond the end is shown by its number, such as "Fix 9".
 */
const GPS_FIXES = [
  "无 GPS",
  "未定位",
  "2D Fix",
  "3D Fix",
  "DGPS",
  "RTK Float",
  "RTK Fixed",
  "Static",
  "PPP",
] as const

const FIX_3D = GPS_FIXES.indexOf("3D Fix")

export function gpsFix(gps: GpsReceiver | undefined, nowMs: number) {
  const type = gps?.lastSeenAtMs !== undefined && isCurrent(gps.lastSeenAtMs, nowMs) ? gps.fixType : undefined
  // An unknown or outdated fix is not reported as a lack of one. With a current type 2 the result
  // is "2D Fix" and lacksFix is true, because 2 is below the 3 of "3D Fix".
  if (type === undefined) return { lacksFix: false }
  return { fix: GPS_FIXES[type] ?? `Fix ${type}`, lacksFix: type < FIX_3D }
}

/** Without a vehicle (`live` is missing), nothing is known about any sensor. */
export function sensorStates(live: LiveVerification | undefined, nowMs: number): readonly OverviewSensor[] {
  const sensor = (id: OverviewSensor["id"], health: SensorHealth | undefined): OverviewSensor => ({
    id,
    state: stateOf(health?.present, health?.healthy, health?.lastSeenAtMs, nowMs),
  })
  return [
    sensor("gyro", live?.gyroSensor),
    sensor("accel", live?.accelSensor),
    sensor("compass", live?.magSensor),
    sensor("baro", live?.baroSensor),
    sensor("gps", live?.gpsSensor),
    { id: "flow", state: flowState(live?.opticalFlow, nowMs) },
  ]
}

/**
 * Optical flow has no flags for presence and health here, so having been seen at all counts as
 * present, and a quality above 0 as healthy.
 */
function flowState(flow: OpticalFlowTelemetry | undefined, nowMs: number): OverviewSensor["state"] {
  return stateOf(flow?.lastSeenAtMs !== undefined, (flow?.quality ?? 0) > 0, flow?.lastSeenAtMs, nowMs)
}

function stateOf(
  present: boolean | undefined,
  healthy: boolean | undefined,
  lastSeenAtMs: number | undefined,
  nowMs: number,
): OverviewSensor["state"] {
  // Presence goes before age, so a sensor that isn't there is unknown and never stale. Health
  // counts last, because an old "healthy" says nothing about now.
  if (!present) return "unknown"
  if (lastSeenAtMs === undefined || !isCurrent(lastSeenAtMs, nowMs)) return "stale"
  return healthy ? "healthy" : "unhealthy"
}

export function preArmState(
  { vehicle, preArmStatus }: RuntimeSnapshot,
  silent: boolean,
  nowMs: number,
): OverviewSnapshot["prearm"] {
  // The issues go along with every state, even an outdated one. Their age is in whole seconds,
  // rounded down, so 2900 ms gives 2; a time slightly in the future gives 0 and not a negative
  // age.
  const issues = preArmStatus.issues.map(({ text, lastSeenAtMs }) => ({
    text,
    ageSeconds: Math.max(0, Math.floor((nowMs - lastSeenAtMs) / 1000)),
  }))
  const check = preArmStatus.liveCheck
  // What a silent vehicle said last must not pass for its state now.
  if (silent) return { state: "stale", issues }
  if (vehicle?.armed) return { state: "armed", issues }
  // A check that is absent or switched off has no result, so its `passing` must not be read; this
  // is why it comes before the age.
  if (!check?.present || !check.enabled) return { state: "unknown", issues }
  if (!isCurrent(check.lastSeenAtMs, nowMs)) return { state: "stale", issues }
  // "blocked" can come with an empty list, when the check fails before any reason has arrived.
  return { state: check.passing ? "passing" : "blocked", issues }
}

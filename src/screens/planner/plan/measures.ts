// Lengths and areas on the earth, taken as a sphere.
import { isDrawn, MISSION, type Place, type Plan, type PlanKind } from "./missionItems"

const EARTH_RADIUS_M = 6_371_008.8
const DEGREE = Math.PI / 180

/** Metres along the great circle. */
export function mapDistance(a: Place, b: Place): number {
  const haversine = (degrees: number) => Math.sin((degrees * DEGREE) / 2) ** 2
  const h =
    haversine(b.lat - a.lat) + Math.cos(a.lat * DEGREE) * Math.cos(b.lat * DEGREE) * haversine(b.lon - a.lon)
  return EARTH_RADIUS_M * 2 * Math.asin(Math.sqrt(Math.min(1, h)))
}

/** Metres from the first point through all others. */
export const pathLength = (points: readonly Place[]): number =>
  points.reduce((sum, point, index) => sum + mapDistance(points[index - 1] ?? point, point), 0)

const FAR_M = 10_000
/** So far apart, two places have nothing to do with each other. */
export const isFar = (a: Place, b: Place): boolean => mapDistance(a, b) > FAR_M

/** For a question: a plan that was drawn for another place looks like any other, and the vehicle sets off for it. */
export function noteOnDistance(plan: Plan, kind: PlanKind, vehicle: Place | null): string {
  // Item 0 of a mission is its Home.
  const first = plan.slice(kind === MISSION ? 1 : 0).find(item => isDrawn(item, kind))
  if (!vehicle || !first || !isFar(vehicle, first)) return ""
  return `注意：规划的第一个点距飞控 ${Math.round(mapDistance(vehicle, first) / 1000)} km。`
}

/** Square metres of the polygon that the points close. */
export function mapArea(points: readonly Place[]): number {
  if (points.length < 3) return 0
  const sum = points.reduce((sum, from, index) => {
    const to = points[(index + 1) % points.length] ?? from
    // The short way round, also across the date line.
    const eastward = ((to.lon - from.lon + 540) % 360) - 180
    return sum + eastward * DEGREE * (2 + Math.sin(from.lat * DEGREE) + Math.sin(to.lat * DEGREE))
  }, 0)
  return (Math.abs(sum) * EARTH_RADIUS_M ** 2) / 2
}

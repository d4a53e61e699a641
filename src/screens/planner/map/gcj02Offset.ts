// Maps of China are drawn in GCJ-02, some hundred metres beside WGS-84. Plans and files never leave WGS-84: only
// the way from a place to the screen, and back, passes through this offset.
import type { Place } from "../plan/missionItems"

const { PI, sin, cos, sqrt, abs } = Math
const SEMI_MAJOR_AXIS_M = 6_378_245
const ECCENTRICITY_SQUARED = 0.006693421622965943

const isOutsideChina = ({ lat, lon }: Place) =>
  lon < 72.004 || lon > 137.8347 || lat < 0.8293 || lat > 55.8271

function forward(place: Place): Place {
  if (isOutsideChina(place)) return place
  const x = place.lon - 105
  const y = place.lat - 35
  const ripple = 20 * sin(6 * PI * x) + 20 * sin(2 * PI * x)
  const northWaves =
    20 * sin(PI * y) + 40 * sin((PI * y) / 3) + 160 * sin((PI * y) / 12) + 320 * sin((PI * y) / 30)
  const eastWaves =
    20 * sin(PI * x) + 40 * sin((PI * x) / 3) + 150 * sin((PI * x) / 12) + 300 * sin((PI * x) / 30)
  const north =
    -100 + 2 * x + 3 * y + 0.2 * y * y + 0.1 * x * y + 0.2 * sqrt(abs(x)) + ((ripple + northWaves) * 2) / 3
  const east =
    300 + x + 2 * y + 0.1 * x * x + 0.1 * x * y + 0.1 * sqrt(abs(x)) + ((ripple + eastWaves) * 2) / 3

  const latitude = (place.lat * PI) / 180
  const m = 1 - ECCENTRICITY_SQUARED * sin(latitude) ** 2
  const meridianRadius = (SEMI_MAJOR_AXIS_M * (1 - ECCENTRICITY_SQUARED)) / (m * sqrt(m))
  const parallelRadius = (SEMI_MAJOR_AXIS_M / sqrt(m)) * cos(latitude)
  return {
    lat: place.lat + (north * 180) / (PI * meridianRadius),
    lon: place.lon + (east * 180) / (PI * parallelRadius),
  }
}

/** There is no formula for the way back: a guess is corrected until its offset lands on the place. */
function inverse(shifted: Place): Place {
  if (isOutsideChina(shifted)) return shifted
  let guess = shifted
  for (let round = 0; round < 8; round++) {
    const landed = forward(guess)
    const miss = { lat: landed.lat - shifted.lat, lon: landed.lon - shifted.lon }
    guess = { lat: guess.lat - miss.lat, lon: guess.lon - miss.lon }
    if (abs(miss.lat) < 1e-10 && abs(miss.lon) < 1e-10) break
  }
  return guess
}

export const Gcj02Offset = { forward, inverse } as const

// Where the vehicle is and how it lies.

import { rounded, toDegrees } from "../../basics/numbers"
import type { MessageOf } from "../../contracts/messages"
import type { LiveVerification } from "../../contracts/vehicle"

/**
 * Turns thousandths of g into m/s².
 */
export const STANDARD_GRAVITY_MSS = 9.80665
/**
 * Lies far above 35999, the highest heading in hundredths of a degree.
 */
const HEADING_UNKNOWN = 65535

export function withGpsReceiver(
  live: LiveVerification,
  { fixType, satellitesVisible }: MessageOf<"GPS_RAW_INT">,
  nowMs: number,
): LiveVerification {
  // Detected means that the receiver reports, even without a fix; fixType tells about that.
  return { ...live, gpsReceiver: { detected: true, fixType, satellitesVisible, lastSeenAtMs: nowMs } }
}

export function withAttitude(
  live: LiveVerification,
  { rollRad, pitchRad, yawRad }: MessageOf<"ATTITUDE">,
  nowMs: number,
): LiveVerification {
  // The former attitude is spread first, so a quaternion that came in its own message outlives
  // this one. The angles then replace the old ones.
  return {
    ...live,
    attitudeTelemetry: {
      ...live.attitudeTelemetry,
      verified: true,
      rollDeg: rounded(toDegrees(rollRad), 1),
      pitchDeg: rounded(toDegrees(pitchRad), 1),
      yawDeg: rounded(toDegrees(yawRad), 1),
      lastSeenAtMs: nowMs,
    },
  }
}

/** Leaves the time of the angles alone: when their own message stops, they must grow old. */
export function withAttitudeQuaternion(
  live: LiveVerification,
  { qw, qx, qy, qz }: MessageOf<"ATTITUDE_QUATERNION">,
): LiveVerification {
  const quaternion = { w: qw, x: qx, y: qy, z: qz }
  // The angles stay beside the quaternion, though they may be from an earlier moment.
  return { ...live, attitudeTelemetry: { ...live.attitudeTelemetry, verified: true, quaternion } }
}

export function withImu(
  live: LiveVerification,
  { accelMg, temperatureCdeg }: MessageOf<"SCALED_IMU">,
): LiveVerification {
  // A vehicle at rest with -1000 on z gives -9.80665.
  const mss = (mg: number) => (mg / 1000) * STANDARD_GRAVITY_MSS
  // A temperature of 0 means that none was measured. Nothing is then spread, and the last one
  // stays: 4120 followed by 0 remains 41.2 degrees.
  return {
    ...live,
    ...(temperatureCdeg !== 0 && { imuTemperatureC: temperatureCdeg / 100 }),
    accelMss: { x: mss(accelMg.x), y: mss(accelMg.y), z: mss(accelMg.z) },
  }
}

export function withGlobalPosition(
  live: LiveVerification,
  position: MessageOf<"GLOBAL_POSITION_INT">,
  nowMs: number,
): LiveVerification {
  const latitude = position.latitudeE7 / 1e7
  const longitude = position.longitudeE7 / 1e7
  // A 0 in either coordinate is taken for "no position yet", as is a value beyond the globe.
  const known = latitude !== 0 && longitude !== 0 && Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180
  // The old coordinates go, so no screen shows a place that no longer holds. The time still tells
  // that the message comes.
  if (!known) return { ...live, globalPosition: { verified: false, lastSeenAtMs: nowMs } }
  // An unknown heading leaves its field out, which sets it apart from 0, due north.
  return {
    ...live,
    globalPosition: {
      verified: true,
      latitudeDeg: rounded(latitude, 7),
      longitudeDeg: rounded(longitude, 7),
      altitudeM: rounded(position.altitudeMm / 1000, 1),
      relativeAltitudeM: rounded(position.relativeAltitudeMm / 1000, 1),
      groundSpeedMs: rounded(Math.hypot(position.velocityXcms, position.velocityYcms) / 100, 1),
      ...(position.headingCdeg !== HEADING_UNKNOWN && { headingDeg: rounded(position.headingCdeg / 100, 1) }),
      lastSeenAtMs: nowMs,
    },
  }
}

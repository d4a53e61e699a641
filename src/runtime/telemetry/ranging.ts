// Sensors that look at the ground: rangefinder and optical flow.
import type { MessageOf } from "../../contracts/messages"
import type { LiveVerification } from "../../contracts/vehicle"

/** Higher ids are the sectors of an obstacle sensor. */
const FIRST_PROXIMITY_ID = 10

export function withOpticalFlow(
  live: LiveVerification,
  { sensorId, quality, flowRateX, flowRateY, groundDistance }: MessageOf<"OPTICAL_FLOW">,
  nowMs: number,
): LiveVerification {
  return {
    ...live,
    opticalFlow: {
      verified: true,
      lastSeenAtMs: nowMs,
      sensorId,
      quality,
      flowRateX,
      flowRateY,
      ...(groundDistance > 0 && { groundDistanceM: groundDistance }),
    },
  }
}

/** Of several rangefinders the first one is shown. */
export function withRangefinder(
  live: LiveVerification,
  message: MessageOf<"DISTANCE_SENSOR">,
  nowMs: number,
): LiveVerification {
  const shown = live.rangefinder.sensorId
  if (message.id >= FIRST_PROXIMITY_ID || (shown !== undefined && message.id > shown)) return live
  return {
    ...live,
    rangefinder: {
      verified: true,
      lastSeenAtMs: nowMs,
      sensorId: message.id,
      distanceM: message.currentDistanceCm / 100,
      minDistanceM: message.minDistanceCm / 100,
      maxDistanceM: message.maxDistanceCm / 100,
      orientation: message.orientation,
      sensorType: message.sensorType,
      signalQuality: message.signalQuality,
    },
  }
}

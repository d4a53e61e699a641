// What the vehicle has reported live, as one value. A message makes a new one (channels.ts, motion.ts, power.ts,
// sensorHealth.ts, ranging.ts); a new link starts from the empty one.
import type { LiveSignal } from "../../contracts/profiles"
import type { LiveVerification } from "../../contracts/vehicle"

const UNKNOWN_SENSOR = { verified: false, present: false, healthy: false }

export const EMPTY_LIVE_VERIFICATION: LiveVerification = {
  satisfiedSignals: [],
  rcInput: { verified: false, channelCount: 0, channels: [] },
  batteryMonitors: [],
  batteryTelemetry: { verified: false, currentVerified: false },
  attitudeTelemetry: { verified: false },
  globalPosition: { verified: false },
  servoOutputs: { detected: false, pwm: [] },
  gpsReceiver: { detected: false },
  baroSensor: UNKNOWN_SENSOR,
  gyroSensor: UNKNOWN_SENSOR,
  accelSensor: UNKNOWN_SENSOR,
  magSensor: UNKNOWN_SENSOR,
  gpsSensor: UNKNOWN_SENSOR,
  receiverSensor: UNKNOWN_SENSOR,
  fakeGpsActive: false,
  opticalFlow: { verified: false },
  rangefinder: { verified: false },
  escTelemetry: { everReported: false, escs: [] },
}

/** The list stays the same object while the same signals are there. */
export function withSatisfiedSignals(live: LiveVerification): LiveVerification {
  const signals: LiveSignal[] = []
  if (live.rcInput.verified) signals.push("rc-input")
  if (live.batteryTelemetry.verified) signals.push("battery-telemetry")
  if (signals.join() === live.satisfiedSignals.join()) return live
  return { ...live, satisfiedSignals: signals }
}

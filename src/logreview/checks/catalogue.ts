// All automatic checks, in the order in which they run and are listed. The order is fixed, and reports are
// compared by it. To add one, write its definition with defineCheck() in definitions/, put it into one of the
// lists there, and give its id a place below.
import type { CheckDefinition } from "./checkDefinition"
import { ADVANCED_CHECKS } from "./definitions/advancedChecks"
import { BASE_CHECKS } from "./definitions/baseChecks"
import { EXTENDED_CHECKS } from "./definitions/extendedChecks"

export const AUTOMATIC_CHECK_IDS = [
  "log.identity",
  "log.integrity",
  "log.time",
  "flight.armed",
  "flight.log-end",
  "params.changes",
  "params.metadata",
  "events.errors",
  "events.watchdog",
  "events.messages",
  "flight.modes",
  "system.internal",
  "system.scheduler",
  "system.memory",
  "system.log-drops",
  "power.rail",
  "power.overcurrent",
  "battery.health",
  "battery.voltage",
  "vibration.level",
  "vibration.clipping",
  "imu.health",
  "imu.errors",
  "gps.fix",
  "gps.quality",
  "gps.satellites",
  "ekf.innovations",
  "ekf.faults",
  "compass.health",
  "compass.field",
  "control.attitude",
  "control.motor-headroom",
  "control.esc",
  "plane.airspeed",
  "battery.load",
  "system.temperature",
  "gps.accuracy",
  "barometer.health",
  "radio.quality",
  "control.channels",
  "control.limits",
  "compass.fit",
  "flight.mode-time",
  "spectrum.coverage",
  "spectrum.peaks",
  "filter.prediction",
  "filter.model-delay",
  "filter.measured-delay",
  "pid.tracking",
  "pid.response",
  "pid.spectrum",
  "pid.tune-review",
] as const

const DEFINITIONS: readonly CheckDefinition[] = [...BASE_CHECKS, ...EXTENDED_CHECKS, ...ADVANCED_CHECKS]

export const AUTOMATIC_CHECKS: readonly CheckDefinition[] = AUTOMATIC_CHECK_IDS.flatMap(id =>
  DEFINITIONS.filter(definition => definition.id === id),
)

// The checks that every report begins with, a file for each subject.
import type { CheckDefinition } from "../checkDefinition"
import { CONTROL_CHECKS } from "./controlChecks"
import { EVENT_CHECKS } from "./eventChecks"
import { LOG_CHECKS } from "./logChecks"
import { POSITION_CHECKS } from "./positionChecks"
import { POWER_CHECKS } from "./powerChecks"
import { SYSTEM_CHECKS } from "./systemChecks"
import { VIBRATION_CHECKS } from "./vibrationChecks"

export const BASE_CHECKS: readonly CheckDefinition[] = [
  ...LOG_CHECKS,
  ...EVENT_CHECKS,
  ...SYSTEM_CHECKS,
  ...POWER_CHECKS,
  ...VIBRATION_CHECKS,
  ...POSITION_CHECKS,
  ...CONTROL_CHECKS,
]

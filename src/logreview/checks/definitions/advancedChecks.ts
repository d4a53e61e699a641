// The checks of spectra, filters and controllers: they take longest, and can be switched off together.
import type { CheckDefinition } from "../checkDefinition"
import { FILTER_CHECKS } from "./filterChecks"
import { PID_CHECKS } from "./pidChecks"

export const ADVANCED_CHECKS: readonly CheckDefinition[] = [...FILTER_CHECKS, ...PID_CHECKS]

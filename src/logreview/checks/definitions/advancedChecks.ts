// The checks of spectra, filters and controllers: they take longest, and can be switched off together.
import type { CheckDefinition } from "../checkDefinition"

export const ADVANCED_CHECKS: readonly CheckDefinition[] = []

// The checks that every report begins with.
import type { CheckDefinition } from "../checkDefinition"

export const BASE_CHECKS: readonly CheckDefinition[] = []

// Checks that describe a flight more than they judge it.
import type { CheckDefinition } from "../checkDefinition"

export const EXTENDED_CHECKS: readonly CheckDefinition[] = []

// The verdicts of a check. Apart from the runner, so that the page can list them without loading every check.
import type { CheckStatus } from "../../contracts/logChecks"

/** The worst first. */
export const CHECK_STATUS_ORDER: readonly CheckStatus[] = [
  "FAIL",
  "WARN",
  "INFO",
  "PASS",
  "SKIP",
  "NOT_APPLICABLE",
]

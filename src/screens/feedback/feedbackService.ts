// Where the feedback form is sent.
import { FEEDBACK_PATH, FEEDBACK_SERVICE_ORIGIN } from "../../basics/outsideAddresses"

/** The desktop program serves the page itself, and has no such service. Any other server of the page has. */
export function feedbackAddress(hostname: string, origin = FEEDBACK_SERVICE_ORIGIN): string | undefined {
  if (!isServedHere(hostname)) return FEEDBACK_PATH
  return origin ? origin + FEEDBACK_PATH : undefined
}

export function isServedHere(hostname: string): boolean {
  return hostname === "127.0.0.1" || hostname === "localhost"
}

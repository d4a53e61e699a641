// Where the feedback form is sent.

/**
 * The service of whoever publishes the product, as an HTTPS origin: "https://service.example.org". A product built
 * from this source sets its own. Without one, the form says that it can't be sent.
 */
export const FEEDBACK_SERVICE_ORIGIN: string = ""

export const FEEDBACK_PATH = "/Configurator/api/feedback"

/** The desktop program serves the page itself, and has no such service. Any other server of the page has. */
export function feedbackAddress(hostname: string, origin = FEEDBACK_SERVICE_ORIGIN): string | undefined {
  if (!isServedHere(hostname)) return FEEDBACK_PATH
  return origin ? origin + FEEDBACK_PATH : undefined
}

export function isServedHere(hostname: string): boolean {
  return hostname === "127.0.0.1" || hostname === "localhost"
}

type Setting = "MIN" | "MAX" | "TRIM" | "REVERSED"

/**
 * How far the vehicle reads a stick as held to the right: 0 is its centre, 1 its end. Beyond the half it arms. Nothing
 * while a limit is unknown.
 */
export function heldRight(pwm: number, setting: (name: Setting) => number | undefined): number | undefined {
  const [trim, end] = [setting("TRIM"), setting(setting("REVERSED") ? "MIN" : "MAX")]
  return trim === undefined || end === undefined ? undefined : (pwm - trim) / (end - trim)
}

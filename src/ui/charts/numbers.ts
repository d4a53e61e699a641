// Numbers as the log charts write them.

/** For values of all sizes: exact, unless `compact`. */
export function formatLogNumber(value: number, scientific = true, compact = false): string {
  if (!Number.isFinite(value)) return String(value)
  if (scientific && Math.abs(value) > 100_000) return value.toExponential(compact ? 3 : undefined)
  return withoutExponent(compact ? Number(value.toPrecision(7)) : value)
}

/** For the scale of an axis. */
export function formatTickNumber(value: number): string {
  const size = Math.abs(value)
  if (size >= 10_000 || (size > 0 && size < 0.001)) return value.toExponential(1)
  return String(Number(value.toFixed(3)))
}

/** At most 3 decimals; "—" for what is no number. */
export function formatDecimal3(value: number): string {
  return Number.isFinite(value) ? String(Number(value.toFixed(3))) : "—"
}

function withoutExponent(value: number): string {
  const text = String(value)
  const [mantissa = "", exponent] = text.split("e")
  if (exponent === undefined) return text
  const [whole = "", fraction = ""] = mantissa.replace("-", "").split(".")
  const shift = Number(exponent)
  const digits = whole + fraction
  const written =
    shift < 0 ? `0.${"0".repeat(-shift - 1)}${digits}` : digits + "0".repeat(shift - fraction.length)
  return value < 0 ? `-${written}` : written
}

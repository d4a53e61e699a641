// Single bits of a mask, up to bit 31. A vehicle may hold a mask as a negative number (-1 is "all bits"), and
// `1 << 31` is negative too, so masks are read as, and come back as, numbers without a sign.

export function hasBit(mask: number, bit: number): boolean {
  return ((mask >>> bit) & 1) === 1
}

export function countBits(mask: number): number {
  return (mask >>> 0).toString(2).replaceAll("0", "").length
}

/** Sets or clears one bit, and leaves all others as they are. */
export function withBit(mask: number, bit: number, on: boolean): number {
  return (on ? mask | (1 << bit) : mask & ~(1 << bit)) >>> 0
}

/** What is left of a mask without the bits that have a name. Each `value` is a bit's number. */
export function unlistedBits(mask: number, listed: readonly { readonly value: number }[]): number {
  return listed.reduce((rest, { value }) => withBit(rest, value, false), mask >>> 0)
}

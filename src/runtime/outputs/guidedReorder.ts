// While the user points out one motor after the other, a mapping grows from motors to positions on the frame.

export type ReorderMapping = Readonly<Record<string, number>>

/** From each position to the motor that was picked for it. */
export function invertGuidedReorderMapping(mapping: ReorderMapping): Readonly<Record<string, string>> {
  return Object.fromEntries(Object.entries(mapping).map(([key, value]) => [String(value), key]))
}

export function isGuidedReorderComplete(mapping: ReorderMapping, expectedCount: number): boolean {
  const values = Object.values(mapping)
  return values.length === expectedCount && new Set(values).size === expectedCount
}

export function pickedReorderPositions(mapping: ReorderMapping): ReadonlySet<number> {
  return new Set(Object.values(mapping))
}

// The content of a column in every vehicle and release that has the parameter, as one text.

/**
 * One value for all is the cell itself. Otherwise each value stands on a line of its own, after the contexts
 * that have it: "Copter 4.6 + Plane 4.6: （无）". "（无）" says that the column is empty there. A translation is
 * grouped like the values that it translates.
 */
export function writeCell(contexts, values, groupedBy = values) {
  const groups = new Map()
  for (const [index, context] of contexts.entries()) {
    const group = groups.get(groupedBy[index]) ?? { value: values[index], where: [] }
    group.where.push(context)
    groups.set(groupedBy[index], group)
  }
  if (groups.size === 1 || values.every(value => value === undefined)) return values[0] ?? null
  return [...groups.values()]
    .map(({ value, where }) => `${where.join(" + ")}: ${value ?? "（无）"}`)
    .join("\n")
}

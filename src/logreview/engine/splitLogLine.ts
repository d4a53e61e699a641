// Parts a line of a text log at its commas. A list in brackets is one field, whatever stands in it.

export function splitLogLine(line: string): string[] {
  if (!line.includes("]")) return line.split(/,\s*/)
  const fields: string[] = []
  let end = line.length
  let insideList = false
  // From the end: a comma belongs to a list when the next bracket after it closes one.
  for (let at = line.length - 1; at >= 0; at--) {
    const character = line[at]
    if (character === "]") insideList = true
    if (character === "[") insideList = false
    if (character !== "," || insideList) continue
    fields.push(line.slice(at + 1, end).trimStart())
    end = at
  }
  fields.push(line.slice(0, end))
  return fields.reverse()
}

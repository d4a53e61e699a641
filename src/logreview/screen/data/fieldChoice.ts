// Which fields of a log can be plotted, and which are chosen.
import type { FieldInfo, FieldReference, MessageGroup } from "../../../contracts/logReview"

/** Each has an axis and a colour of its own. */
export const MOST_SERIES = 8

export const PRESETS = [
  { label: "姿态", messages: ["ATT"] },
  { label: "振动", messages: ["VIBE"] },
  { label: "电池", messages: ["BAT", "BAT2"] },
] as const

const CLOCKS = ["TimeUS", "TimeMS", "SampleUS"]
const NOT_IN_PRESETS = ["TimeUS", "TimeMS", "I", "Instance", "Inst", "IMU"]

export const seriesId = ({ key, field }: FieldReference): string => JSON.stringify({ key, field })

export const groupTitle = ({ name, instance }: MessageGroup): string =>
  instance ? `${name} [${instance}]` : name

export function matchingFields(group: MessageGroup, search: string): readonly FieldInfo[] {
  const wanted = search.toLowerCase()
  return group.fields.filter(
    ({ name, numeric }) =>
      numeric &&
      !CLOCKS.includes(name) &&
      `${group.name} ${group.instance} ${name}`.toLowerCase().includes(wanted),
  )
}

export function presetFields(
  groups: readonly MessageGroup[],
  messages: readonly string[],
): readonly FieldReference[] {
  return groups
    .filter(({ name }) => messages.includes(name))
    .flatMap(({ key, fields }) =>
      fields
        .filter(({ name, numeric }) => numeric && !NOT_IN_PRESETS.includes(name))
        .map(({ name }) => ({ key, field: name })),
    )
    .slice(0, MOST_SERIES)
}

/** A field that is ticked goes to the end, if there is room. */
export function withField(
  chosen: readonly FieldReference[],
  field: FieldReference,
  ticked: boolean,
): readonly FieldReference[] {
  const others = chosen.filter(each => seriesId(each) !== seriesId(field))
  return ticked && others.length < MOST_SERIES ? [...others, field] : others
}

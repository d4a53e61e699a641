// Latitude, longitude and altitude as the three fields of a form.
import { html, type Markup, textField } from "../../../ui/kit"
import { labelled } from "../PanelHost"
import { type Spot, typedSpot } from "../plan/edits"
import { isOnEarth } from "../plan/missionItems"

type SpotField = keyof Spot

export function spotFields(
  values: Readonly<Record<SpotField, string | number>>,
  altitudeLabel: string,
  spokenNames: Partial<Record<SpotField, string>> = {},
): Markup {
  const field = (label: string, name: SpotField) =>
    labelled(label, textField({ name, value: values[name], "aria-label": spokenNames[name] }))
  return html`${field("纬度 °", "lat")}${field("经度 °", "lon")}${field(altitudeLabel, "alt")}`
}

/** Throws the refusal unless the form holds a place on earth and an altitude. */
export function readSpot(form: FormData, refusal: string): Spot {
  const text = (name: SpotField) => String(form.get(name) ?? "")
  const spot = typedSpot({ lat: text("lat"), lon: text("lon"), alt: text("alt") })
  if (!spot || !isOnEarth(spot)) throw new Error(refusal)
  return spot
}

// The values that the user has chosen to see, as tiles.
import type { OverviewLabels, OverviewSnapshot } from "../../contracts/pages"
import { button, card, html, icon, type Markup, reading } from "../../ui/kit"
import { live } from "./liveTexts"
import { MAX_SELECTED_FIELDS } from "./quickFields"

/** From so many tiles on, they are drawn lower. */
const ROOMY_TILES = 8
/**
 * Fewer tiles get fewer columns: 3 tiles ask for 3, while 6 ask for 4. The ninth tile is the first
 * to make them dense.
 */
const MAX_COLUMNS = 4

/**
 * OverviewScreen hooks the opening of the picker to this id.
 */
export const PICK_BUTTON_ID = "pick-fields"

/**
 * A label given for the id wins; raw fields without one keep their own, such as ATTITUDE.rollRad.
 * The picker uses this too, so a field has the same name in both places.
 */
export function fieldLabel(
  labels: OverviewLabels["fields"],
  field: { readonly id: string; readonly label: string },
) {
  return labels.find(({ id }) => id === field.id)?.label ?? field.label
}

/**
 * Puts units, states and sources into the markup, but leaves each value to fillLiveTexts under
 * field. and its id. Without a connection the button is disabled, and the simulated flag changes
 * nothing but the hint at the foot.
 */
export function dataCard(
  { connected, selectedFields }: OverviewSnapshot,
  labels: OverviewLabels["fields"],
  simulated: boolean,
): Markup {
  const count = selectedFields.length
  return card(
    {
      title: "自选数据",
      icon: "chart",
      className: "chosen flush",
      aside: html`
        <span>${count} / ${MAX_SELECTED_FIELDS}</span>
        ${button("选择数据", { id: PICK_BUTTON_ID, icon: "sliders", disabled: !connected })}`,
      foot: html`<p class="overview-hint">${icon("info")}<span>${simulated ? "模拟数据" : "实时数据"} · 未上报或已过期数值显示 —</span></p>`,
    },
    html`
      <div class="tiles" style="--columns:${Math.min(count, MAX_COLUMNS)}"${count > ROOMY_TILES && html` data-dense`}>
        ${selectedFields.map(field =>
          reading(fieldLabel(labels, field), live(`field.${field.id}`), {
            unit: field.unit,
            state: field.state,
            source: field.source,
            attributes: { "data-field": field.id, title: `${fieldLabel(labels, field)} · ${field.source}` },
          }),
        )}
      </div>`,
  )
}

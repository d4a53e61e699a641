import { attributes, html, type Markup } from "../../ui/html"
import { icon } from "../../ui/icons"
import type { NavigationEntry, PageId } from "./table"

/** With a vehicle the list is long: a line sets apart what concerns the program itself. */
export function renderNavigation(
  entries: readonly NavigationEntry[],
  current: PageId,
  linkUp: boolean,
): Markup {
  return html`${entries.map(
    ({ id, label, icon: drawing }) => html`
      ${linkUp && id === "docs" && html`<hr>`}
      <button type="button" data-row="${id}" data-page="${id}"${attributes({ "aria-current": id === current && "page" })}>${icon(drawing)}<span>${label}</span></button>`,
  )}`
}

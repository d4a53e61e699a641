// Shows one page at a time. A page that stays is mounted again, and all others are unmounted again: both cost
// a page nothing when nothing has changed.
import type { PageView } from "../../contracts/pages"
import type { PageId } from "./table"

export class PageRouter {
  readonly #container: HTMLElement
  readonly #views: ReadonlyMap<PageId, PageView>
  #page: PageId

  constructor(container: HTMLElement, views: ReadonlyMap<PageId, PageView>, page: PageId) {
    this.#container = container
    this.#views = views
    this.#page = page
  }

  get page(): PageId {
    return this.#page
  }

  has(page: PageId): boolean {
    return this.#views.has(page)
  }

  isLocked(page: PageId): boolean {
    return this.#views.get(page)?.locked?.() ?? false
  }

  outlivesLink(page: PageId): boolean {
    return this.#views.get(page)?.outlivesLink?.() ?? false
  }

  /**
   * Work on the firmware or a calibration may hold the user back. The firmware holds only who is on its page: nothing in
   * the navigation leads back there.
   */
  mayLeaveFor(page: PageId): boolean {
    const holding = this.#page === "firmware" ? "firmware" : "calibration"
    return page === holding || !this.isLocked(holding)
  }

  show(page: PageId): void {
    const view = this.#views.get(page)
    if (!view) return
    this.#page = page
    // RTK and RID are two pages of one screen.
    for (const other of new Set(this.#views.values())) if (other !== view) other.unmount()
    view.mount(this.#container, page === "rtk" || page === "rid" ? page : undefined)
  }
}

// Shows one page at a time. A page that stays is mounted again, and all others are unmounted again: both cost
// a page nothing when nothing has changed.
import type { PageView } from "../../contracts/pages"
import type { PageId } from "./table"

/** Work in these may hold the user back. */
const LOCKING_PAGES: readonly PageId[] = ["firmware", "calibration"]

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

  mayLeaveFor(page: PageId): boolean {
    return LOCKING_PAGES.every(locking => locking === page || !this.isLocked(locking))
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

// Keeps the keyboard's place. The browser takes the focus from a control that is disabled, as a button often is while
// it works, and never gives it back. Here such a control waits for it.
//
// A control marked data-takes-focus comes first: it gets the focus of whatever is disabled or removed on its screen.
// That is for the button that stops what the lost one has started. Otherwise the focus of a removed control goes to the
// region around it (tabindex="-1"), so that Tab goes on with the region's new contents and not behind them.

/** Held weakly: its page may be left before it is enabled again. */
let waiting: WeakRef<HTMLElement> | undefined

const nothingHasFocus = (): boolean =>
  document.activeElement === null || document.activeElement === document.body

/** What has the focus, or waits for it. */
export function focusOwner(): HTMLElement | undefined {
  if (nothingHasFocus()) return waiting?.deref()
  // A control that was just disabled has the focus for another moment, and goes on waiting.
  if (document.activeElement !== waiting?.deref()) waiting = undefined
  return document.activeElement instanceof HTMLElement ? document.activeElement : undefined
}

/** Now, or after the drawing that enables it. */
export function returnFocus(before: HTMLElement): void {
  // A menu may have closed meanwhile.
  const owner = before.closest("details:not([open])")?.querySelector("summary") ?? before
  // Also while it has the focus: the browser takes it from a disabled element a little later.
  waiting = owner.matches(":disabled") ? new WeakRef(owner) : undefined
  owner.focus({ preventScroll: true })
}

/** Runs a drawing into `root`, after which the focus is where it was. */
export function keepFocus(root: Element, draw: () => void): void {
  const owner = focusOwner()
  const isInside = owner !== undefined && owner !== root && root.contains(owner)
  const region = isInside ? owner.parentElement?.closest<HTMLElement>('[tabindex="-1"]') : undefined
  draw()
  if (!isInside || !(nothingHasFocus() || document.activeElement === owner)) return
  const isLost = !owner.isConnected || owner.matches(":disabled")
  const heir = isLost ? root.querySelector<HTMLElement>("[data-takes-focus]:enabled") : null
  const goesToRegion = !owner.isConnected && region && root.contains(region)
  returnFocus(heir ?? (goesToRegion ? region : owner))
}

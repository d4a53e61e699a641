// Values that change many times a second, on a page that is too large to be drawn that often. The page leaves a named
// place for each, and only these places are drawn anew:
//
//   createScreen({
//     follow: [whenChanged(receiver, ({ fields, busy }) => [fields, busy])],
//     draw: () => html`${manyFields} ${livePart("throttle")}`,
//     live: () => ({ throttle: channelBar(receiver.getSnapshot().throttle, { label: "油门" }) }),
//   })
import { sameItems } from "../basics/records"
import type { SnapshotSource } from "../contracts/pages"
import { attributes, type Content, html, type Markup } from "./html"
import { drawInIslands, morphChildren } from "./patch"

export type LiveContents = Readonly<Record<string, Content>>

export const LIVE_PERIOD_MS = 100
/** For figures that are read, and not watched as they move. */
export const CALM_PERIOD_MS = 250

const drawn = new WeakMap<Element, string>()

export const livePart = (name: string, className?: string): Markup =>
  html`<div data-island${attributes({ "data-row": `live-${name}`, "data-live-part": name, class: className })}></div>`

export function drawLiveParts(root: HTMLElement, contents: LiveContents): void {
  const changed = [...root.querySelectorAll<HTMLElement>("[data-live-part]")]
    .map(part => ({ part, text: String(html`${contents[part.dataset.livePart ?? ""]}`) }))
    .filter(({ part, text }) => drawn.get(part) !== text)
  if (changed.length === 0) return
  // All in one go: starting the parser costs more than a small part does.
  const template = document.createElement("template")
  template.innerHTML = changed.map(({ text }) => `<div>${text}</div>`).join("")
  drawInIslands(root, () => {
    for (const [index, { part, text }] of changed.entries()) {
      const next = template.content.children[index]
      if (next) morphChildren(part, next)
      drawn.set(part, text)
    }
  })
}

/** What a screen follows. */
export type Followed = Pick<SnapshotSource<unknown>, "subscribe"> & {
  /** Called before each drawing, whatever it is for. */
  readonly drawing?: () => void
  /** The vehicle is gone or silent: what waits was meant for it. */
  readonly onVehicleLost?: (listener: () => void) => () => void
}

/** For a source that has live values in its snapshot. `facts` names all else that the page shows, compared by identity. */
export function whenChanged<Snapshot>(
  source: SnapshotSource<Snapshot> & Pick<Followed, "onVehicleLost">,
  facts: (snapshot: Snapshot) => readonly unknown[],
): Followed {
  /** Of the page as it was drawn. A click draws, too, and may meet a fact that grows old of which nobody was told. */
  let shown: readonly unknown[] | undefined
  return {
    ...(source.onVehicleLost && { onVehicleLost: source.onVehicleLost }),
    subscribe: listener =>
      source.subscribe(() => {
        if (!sameItems(shown, facts(source.getSnapshot()))) listener()
      }),
    drawing: () => {
      shown = facts(source.getSnapshot())
    },
  }
}

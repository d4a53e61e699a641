// A large form with a few readings that change twenty times a second. The form is drawn only when it has changed;
// the readings stand in areas of their own, which are drawn for every snapshot.
//
//   createLiveScreen({
//     source: receiver,
//     formFacts: ({ fields, busy }) => [fields, busy],
//     draw: () => html`${manyFields} ${liveArea("throttle")}`,
//     live: ({ throttle }) => ({ throttle: channelBar(throttle, { label: "油门" }) }),
//   })
import { sameItems } from "../basics/records"
import type { SnapshotSource } from "../contracts/pages"
import { type Content, html, type Markup } from "./html"
import { chip } from "./parts/layout"
import { corvanePatchHTML } from "./patch"
import { createScreen, type Screen, type ScreenOptions } from "./screen"

export type LiveScreenOptions<Snapshot> = Omit<ScreenOptions, "follow"> & {
  readonly source: SnapshotSource<Snapshot>
  /** All that `draw` reads of a snapshot. Compared by identity. */
  readonly formFacts: (snapshot: Snapshot) => readonly unknown[]
  /** The contents of each area, by its name. Also the place to feed a canvas. */
  readonly live: (snapshot: Snapshot) => Readonly<Record<string, Content>>
}

export const liveArea = (name: string): Markup => html`<div id="live-${name}" data-island></div>`

export function createLiveScreen<Snapshot>(options: LiveScreenOptions<Snapshot>): Screen {
  const { source, formFacts, live } = options
  let drawnFacts: readonly unknown[] | undefined
  let isDue = false
  const drawAreas = (root: HTMLElement) => {
    for (const [name, content] of Object.entries(live(source.getSnapshot()))) {
      const area = document.getElementById(`live-${name}`)
      if (area && root.contains(area)) corvanePatchHTML(area, html`${content}`)
    }
  }
  const follow = (root: HTMLElement) => {
    if (!sameItems(drawnFacts, formFacts(source.getSnapshot()))) return screen.redraw()
    if (isDue) return
    isDue = true
    requestAnimationFrame(() => {
      isDue = false
      if (root.isConnected) drawAreas(root)
    })
  }
  const screen = createScreen({
    ...options,
    follow: [],
    drawn: root => {
      drawnFacts = formFacts(source.getSnapshot())
      options.drawn?.(root)
      drawAreas(root)
    },
    shown: root => {
      const stopFollowing = source.subscribe(() => follow(root))
      const leave = options.shown?.(root)
      return () => {
        stopFollowing()
        leave?.()
      }
    },
  })
  return screen
}

/** Whether what the transmitter does is seen on the screen. */
export const receiverInputChip = (isLive: boolean): Markup =>
  isLive ? chip("遥控输入实时更新", "accent") : chip("等待遥控输入 / 数据过期")

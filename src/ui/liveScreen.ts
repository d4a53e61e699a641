// A large form with a few readings that change twenty times a second. The form is drawn only when it has changed;
// the readings stand in live parts, which are drawn for every snapshot.
//
//   createLiveScreen({
//     source: receiver,
//     formFacts: ({ fields, busy }) => [fields, busy],
//     draw: () => html`${manyFields} ${livePart("throttle")}`,
//     live: ({ throttle }) => ({ throttle: channelBar(throttle, { label: "油门" }) }),
//   })
import { sameItems } from "../basics/records"
import type { SnapshotSource } from "../contracts/pages"
import type { Markup } from "./html"
import { drawLiveParts, type LiveContents } from "./liveParts"
import { chip } from "./parts/layout"
import { createScreen, type Screen, type ScreenOptions } from "./screen"

export type LiveScreenOptions<Snapshot> = Omit<ScreenOptions, "follow"> & {
  readonly source: SnapshotSource<Snapshot>
  /** All that `draw` reads of a snapshot. Compared by identity. */
  readonly formFacts: (snapshot: Snapshot) => readonly unknown[]
  /** The contents of each live part, by its name. Also the place to feed a canvas. */
  readonly live: (snapshot: Snapshot) => LiveContents
}

export function createLiveScreen<Snapshot>(options: LiveScreenOptions<Snapshot>): Screen {
  const { source, formFacts, live } = options
  let drawnFacts: readonly unknown[] | undefined
  let isDue = false
  const drawParts = (root: HTMLElement) => drawLiveParts(root, live(source.getSnapshot()))
  const follow = (root: HTMLElement) => {
    if (!sameItems(drawnFacts, formFacts(source.getSnapshot()))) return screen.redraw()
    if (isDue) return
    isDue = true
    requestAnimationFrame(() => {
      isDue = false
      if (root.isConnected) drawParts(root)
    })
  }
  const screen = createScreen({
    ...options,
    follow: [],
    drawn: root => {
      drawnFacts = formFacts(source.getSnapshot())
      options.drawn?.(root)
      drawParts(root)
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

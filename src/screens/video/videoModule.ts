// The camera streams of this page: one list, at most one screen, and the overlays that the shell hands to the map.
import { videoBridge } from "./relayAccess"
import { VideoScreen, type VideoScreenOptions } from "./VideoScreen"
import { VideoStreamStore } from "./VideoStreamStore"
import { showVideoOverlays } from "./videoOverlays"

const store = new VideoStreamStore(videoBridge())
let mounted: { readonly root: HTMLElement; readonly close: () => void } | undefined

export const { videoReady } = store

/** Returns what closes it. */
export function mountVideoModule(root: HTMLElement, options: VideoScreenOptions = {}): () => void {
  if (mounted?.root === root) return mounted.close
  unmountVideoModule()
  const screen = new VideoScreen(root, store, options)
  const close = () => {
    screen.close()
    if (mounted?.close === close) mounted = undefined
  }
  mounted = { root, close }
  return close
}

export function unmountVideoModule(): void {
  mounted?.close()
}

export const mountVideoOverlays = (area: HTMLElement): (() => void) => showVideoOverlays(area, store)

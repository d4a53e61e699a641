// The streams that the user has marked for the flight overview, floating over its map. Each can be dragged aside by
// its title, and stays where it was put.
import "./video.css"
import { VIDEO_HEIGHTS, VIDEO_WIDTHS, type VideoStreamConfig, within } from "../../basics/videoStreamConfig"
import { corvanePatchHTML, html, icon, type Markup } from "../../ui/kit"
import { playerPlace, VideoPlayers } from "./VideoPlayers"
import type { VideoStreamStore } from "./VideoStreamStore"

type Size = { readonly width: number; readonly height: number }
type Rectangle = Size & { readonly x: number; readonly y: number }

/** Makes it fit, and keeps all of it in view. */
export function placeVideoOverlay(rectangle: Rectangle, viewport: Size): Rectangle {
  const width = Math.min(Math.max(1, viewport.width), within(rectangle.width, VIDEO_WIDTHS))
  const height = Math.min(Math.max(1, viewport.height), within(rectangle.height, VIDEO_HEIGHTS))
  const x = within(rectangle.x, { min: 0, max: Math.max(0, viewport.width - width) })
  const y = within(rectangle.y, { min: 0, max: Math.max(0, viewport.height - height) })
  return { x, y, width, height }
}

/** `layer` is an empty, positioned element that covers the map. Returns what ends the overlays. */
export function showVideoOverlays(layer: HTMLElement, store: VideoStreamStore): () => void {
  const players = new VideoPlayers(store)
  const draw = () => {
    const marked = store.listVideoStreams().filter(stream => stream.overview)
    corvanePatchHTML(layer, html`${marked.map(stream => overlay(stream, placeIn(layer, stream)))}`)
    players.fill(layer)
  }
  layer.onpointerdown = event => beginDrag(layer, store, event)
  const unsubscribe = store.subscribeVideoStreams(draw)
  // Also tells the first size.
  const sizes = new ResizeObserver(draw)
  sizes.observe(layer)
  return () => {
    sizes.disconnect()
    unsubscribe()
    players.close()
    layer.onpointerdown = null
    layer.replaceChildren()
  }
}

function placeIn(layer: HTMLElement, { x, y, overlayWidth, overlayHeight }: VideoStreamConfig): Rectangle {
  const viewport = { width: layer.clientWidth, height: layer.clientHeight }
  return placeVideoOverlay({ x, y, width: overlayWidth, height: overlayHeight }, viewport)
}

const styleOf = ({ x, y, width, height }: Rectangle): string =>
  `left:${x}px;top:${y}px;width:${width}px;height:${height}px`

function overlay(stream: VideoStreamConfig, place: Rectangle): Markup {
  return html`
    <section class="video-overlay" data-row="${stream.id}" aria-label="${stream.name}" style="${styleOf(place)}">
      <header>${icon("video")}<span class="video-overlay-name">${stream.name}</span></header>
      <div class="video-picture">${playerPlace(stream)}</div>
    </section>`
}

function beginDrag(layer: HTMLElement, store: VideoStreamStore, down: PointerEvent): void {
  const title = down.target instanceof Element ? down.target.closest("header") : null
  const box = title?.parentElement
  const stream = store.findVideoStream(box?.dataset.row)
  if (!title || !box || !stream || down.button !== 0) return
  const from = placeIn(layer, stream)
  let place = from
  title.setPointerCapture(down.pointerId)
  title.onpointermove = ({ clientX, clientY }) => {
    place = placeIn(layer, {
      ...stream,
      x: from.x + clientX - down.clientX,
      y: from.y + clientY - down.clientY,
    })
    box.style.cssText = styleOf(place)
  }
  title.addEventListener(
    "lostpointercapture",
    () => {
      title.onpointermove = null
      if (place !== from) store.updateVideoStream(stream.id, { x: place.x, y: place.y })
    },
    { once: true },
  )
}

// The streams that the user has marked for the flight overview, floating over its map. Each can be dragged aside by
// its title, or moved by the arrow keys, and stays where it was put.
import "./video.css"
import {
  cascadeOffset,
  VIDEO_HEIGHTS,
  VIDEO_WIDTHS,
  type VideoStreamConfig,
  within,
} from "../../basics/videoStreamConfig"
import { ARROW_STEPS } from "../../ui/keyboard"
import { corvanePatchHTML, html, icon, type Markup } from "../../ui/kit"
import { playerPlace, VideoPlayers } from "./VideoPlayers"
import type { VideoStreamStore } from "./VideoStreamStore"

type Size = { readonly width: number; readonly height: number }
type Rectangle = Size & { readonly x: number; readonly y: number }

/** Where an overlay is shown until the user moves it: its stored place would hide the HUD's altitude. */
const BELOW_HUD = { x: 8, y: 258 }
const KEY_STEP_PX = 16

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
  layer.onkeydown = event => moveByKey(layer, store, event)
  const unsubscribe = store.subscribeVideoStreams(draw)
  // Also tells the first size.
  const sizes = new ResizeObserver(draw)
  sizes.observe(layer)
  return () => {
    sizes.disconnect()
    unsubscribe()
    players.close()
    layer.onpointerdown = null
    layer.onkeydown = null
    layer.replaceChildren()
  }
}

function placeIn(layer: HTMLElement, stream: VideoStreamConfig): Rectangle {
  const offset = cascadeOffset(stream)
  const { x, y } = offset === undefined ? stream : { x: BELOW_HUD.x + offset, y: BELOW_HUD.y + offset }
  return fitInto(layer, { x, y, width: stream.overlayWidth, height: stream.overlayHeight })
}

const fitInto = (layer: HTMLElement, rectangle: Rectangle): Rectangle =>
  placeVideoOverlay(rectangle, { width: layer.clientWidth, height: layer.clientHeight })

const styleOf = ({ x, y, width, height }: Rectangle): string =>
  `left:${x}px;top:${y}px;width:${width}px;height:${height}px`

function overlay(stream: VideoStreamConfig, place: Rectangle): Markup {
  return html`
    <section class="video-overlay" data-row="${stream.id}" aria-label="${stream.name}" style="${styleOf(place)}">
      <header tabindex="0">${icon("video")}<span class="video-overlay-name">${stream.name}</span></header>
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
    place = fitInto(layer, {
      ...from,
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

function moveByKey(layer: HTMLElement, store: VideoStreamStore, event: KeyboardEvent): void {
  const title = event.target instanceof Element ? event.target.closest("header") : null
  const stream = store.findVideoStream(title?.parentElement?.dataset.row)
  const step = ARROW_STEPS[event.key]
  // Steering the vehicle by keys comes first.
  if (!stream || !step || event.defaultPrevented) return
  event.preventDefault()
  const from = placeIn(layer, stream)
  const { x, y } = fitInto(layer, {
    ...from,
    x: from.x + step[0] * KEY_STEP_PX,
    y: from.y + step[1] * KEY_STEP_PX,
  })
  store.updateVideoStream(stream.id, { x, y })
}

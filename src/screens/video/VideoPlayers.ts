// The players of one screen. Its markup holds a `playerPlace` for each stream, and after every drawing `fill` puts a
// player into each new place.
import type { VideoStreamConfig } from "../../basics/videoStreamConfig"
import { attributes, html, type Markup } from "../../ui/kit"
import { createVideoPlayer, type VideoPlayer } from "./VideoPlayer"
import type { VideoStreamStore } from "./VideoStreamStore"

export const playerPlace = ({ id }: VideoStreamConfig): Markup =>
  html`<div class="video-player" data-island${attributes({ "data-player": id })}></div>`

export class VideoPlayers {
  readonly #store: VideoStreamStore
  readonly #players = new Map<HTMLElement, VideoPlayer>()
  #unsubscribe: (() => void) | undefined

  constructor(store: VideoStreamStore) {
    this.#store = store
  }

  fill(root: HTMLElement): void {
    // A minimised window isn't drawn, but a stream that is stopped elsewhere must stop here too.
    this.#unsubscribe ??= this.#store.subscribeVideoStreams(() => this.#update())
    this.#update()
    for (const place of root.querySelectorAll<HTMLElement>("[data-player]")) {
      const stream = !this.#players.has(place) && this.#store.findVideoStream(place.dataset.player)
      if (stream) this.#players.set(place, createVideoPlayer(place, stream))
    }
  }

  close(): void {
    this.#unsubscribe?.()
    this.#unsubscribe = undefined
    for (const player of this.#players.values()) player.close()
    this.#players.clear()
  }

  #update(): void {
    for (const [place, player] of this.#players) {
      const stream = place.isConnected && this.#store.findVideoStream(place.dataset.player)
      if (stream) {
        player.update(stream)
      } else {
        player.close()
        this.#players.delete(place)
      }
    }
  }
}

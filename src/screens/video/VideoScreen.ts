// The screen of the camera streams: a card with a player for each. It stands in the main window, alone in the video
// window, or in a plain browser. Its players live only while it is shown.
import "./video.css"
import type { VideoStreamConfig } from "../../basics/videoStreamConfig"
import {
  button,
  type Content,
  checkBox,
  createScreen,
  dock,
  emptyState,
  html,
  type Markup,
  pageHead,
  type Screen,
} from "../../ui/kit"
import type { EventElement, ScreenActions } from "../../ui/screen"
import { browserRelayPanel, desktopRelayPanel, type RelayPanel } from "./RelayPanel"
import { videoBridge } from "./relayAccess"
import { appliedDraft, streamCard } from "./streamCard"
import { VideoPlayers } from "./VideoPlayers"
import { VIDEO_ERROR_EVENT, type VideoStreamStore } from "./VideoStreamStore"

export type VideoScreenOptions = {
  readonly standalone?: boolean
  /** This document stays above other windows. A document never changes that: another one takes its place. */
  readonly onTop?: boolean
}

export class VideoScreen {
  readonly #store: VideoStreamStore
  readonly #options: VideoScreenOptions
  readonly #bridge = videoBridge()
  readonly #players: VideoPlayers
  readonly #relay: RelayPanel
  readonly #screen: Screen
  /** The stream whose address field gets the focus after the next drawing. */
  #wantsAddress: string | undefined

  constructor(root: HTMLElement, store: VideoStreamStore, options: VideoScreenOptions) {
    this.#store = store
    this.#options = options
    this.#players = new VideoPlayers(store)
    this.#relay = this.#bridge
      ? desktopRelayPanel(this.#bridge)
      : browserRelayPanel(() => this.#screen.redraw())
    this.#screen = createScreen({
      follow: [{ subscribe: listener => store.subscribeVideoStreams(listener as () => void) }],
      draw: () => this.#markup(),
      drawn: page => this.#drawn(page),
      on: { ...this.#relay.on, "input .video-card [data-field]": field => this.#edit(field) },
      actions: { ...this.#relay.actions, ...this.#actions() },
    })
    this.#screen.mount(root)
    addEventListener(VIDEO_ERROR_EVENT, this.#showError)
  }

  readonly close = (): void => {
    // An address may hold a password: it is hidden again for whoever looks next.
    for (const [id, draft] of this.#store.drafts)
      this.#store.drafts.set(id, { ...draft, showsAddress: false })
    removeEventListener(VIDEO_ERROR_EVENT, this.#showError)
    this.#players.close()
    this.#screen.unmount()
  }

  readonly #showError = (event: Event): void => {
    if (event instanceof CustomEvent) void this.#screen.act(() => Promise.reject(new Error(event.detail)))
  }

  #actions(): ScreenActions {
    const store = this.#store
    const forStream =
      (action: (stream: VideoStreamConfig) => void) => (element: EventElement, event: Event) => {
        event.preventDefault()
        const stream = store.findVideoStream(streamIdOf(element))
        if (stream) action(stream)
      }
    return {
      "click #video-add": () => {
        this.#wantsAddress = store.addVideoStream()
      },
      "click #video-play-all": () => {
        for (const { id, url } of store.listVideoStreams())
          if (url) store.updateVideoStream(id, { enabled: true })
      },
      "click #video-stop-all": () => {
        for (const { id } of store.listVideoStreams()) store.updateVideoStream(id, { enabled: false })
      },
      "click #video-open-window": () => this.#bridge?.openWindow(),
      "change #video-on-top": box => this.#bridge?.setAlwaysOnTop(box.checked === true),
      "click [data-action=play]": forStream(stream => this.#togglePlaying(stream)),
      "click [data-action=remove]": forStream(({ id }) => store.updateVideoStream(id, null)),
      "submit [data-form=stream]": forStream(stream => this.#apply(stream)),
    }
  }

  #edit(field: EventElement): void {
    const id = streamIdOf(field)
    const value = field.matches("[type=checkbox]") ? field.checked : field.value
    this.#store.drafts.set(id, { ...this.#store.drafts.get(id), [field.dataset.field ?? ""]: value })
  }

  #togglePlaying({ id, url, enabled }: VideoStreamConfig): void {
    if (url) this.#store.updateVideoStream(id, { enabled: !enabled })
    else this.#wantsAddress = id
  }

  #apply(stream: VideoStreamConfig): void {
    const draft = this.#store.drafts.get(stream.id) ?? {}
    this.#store.updateVideoStream(stream.id, appliedDraft(stream, draft))
    this.#store.drafts.set(stream.id, { showsAddress: draft.showsAddress ?? false })
  }

  #drawn(page: HTMLElement): void {
    this.#players.fill(page)
    const settings = this.#wantsAddress && page.querySelector(`[data-row="${this.#wantsAddress}"] details`)
    this.#wantsAddress = undefined
    if (!settings) return
    settings.setAttribute("open", "")
    settings.querySelector<HTMLElement>("[data-field=url]")?.focus()
  }

  #markup(): Markup {
    const streams = this.#store.listVideoStreams()
    return html`
      ${pageHead("视频流", "RTSP VIDEO", "", this.#toolbar())}
      ${this.#relay.markup()}
      <p class="hint">按视频源原始分辨率与帧率播放；窗口尺寸仅影响显示大小。</p>
      ${streams.length === 0 && emptyState("尚未配置视频流。点击“添加视频流”开始。", { icon: "video" })}
      <div class="video-cards">${streams.map(stream => streamCard(stream, this.#store.drafts.get(stream.id) ?? {}))}</div>
      ${dock({ error: this.#screen.failure() })}`
  }

  #toolbar(): Markup {
    return html`
      <div class="actions video-toolbar">
        ${button("添加视频流", { id: "video-add", look: "primary", icon: "plus" })}
        ${button("全部播放", { id: "video-play-all", icon: "play" })}
        ${button("全部停止", { id: "video-stop-all", icon: "stop" })}
        ${this.#windowControl()}
      </div>`
  }

  #windowControl(): Content {
    const { standalone, onTop } = this.#options
    if (!this.#bridge) return undefined
    if (standalone) return checkBox("窗口置顶", { id: "video-on-top", checked: onTop })
    return button("独立窗口", { id: "video-open-window", icon: "video" })
  }
}

const streamIdOf = (element: HTMLElement): string =>
  element.closest<HTMLElement>(".video-card")?.dataset.row ?? ""

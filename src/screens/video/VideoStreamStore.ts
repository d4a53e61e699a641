// The user's list of camera streams. It lives in the local storage, through which the windows see each other's
// changes. On the desktop the host's file gets every change, and wins at every start.
import { errorText } from "../../basics/errorText"
import { ListenerSet } from "../../basics/ListenerSet"
import { normalizeVideoStreamConfig, type VideoStreamConfig } from "../../basics/videoStreamConfig"
import type { VideoBridge } from "../../contracts/desktop"
import { readStored, readStoredJson } from "../../ui/pageStorage"
import type { StreamDraft } from "./streamCard"

/** Its detail is a text for the user. */
export const VIDEO_ERROR_EVENT = "corvane-video-error"
const STORAGE_KEY = "corvane.video.streams.v1"

type Streams = readonly VideoStreamConfig[]

export class VideoStreamStore {
  /** Never fails. */
  readonly videoReady: Promise<void>
  /** By the stream's id. They outlast the screen, as the list does. */
  readonly drafts = new Map<string, StreamDraft>()
  readonly #host: Pick<VideoBridge, "load" | "save"> | undefined
  readonly #listeners = new ListenerSet<void>()
  /** Kept while the text stays: a record without an id would get another one at every reading. */
  #read: { readonly text: string | undefined; readonly streams: Streams } = { text: undefined, streams: [] }

  constructor(host: Pick<VideoBridge, "load" | "save"> | undefined) {
    this.#host = host
    this.videoReady = this.#takeFromHost().catch(announceFailure)
    addEventListener("storage", ({ key }) => {
      if (key === STORAGE_KEY || key === null) this.#listeners.tell()
    })
  }

  listVideoStreams(): Streams {
    const text = readStored(STORAGE_KEY)
    if (text !== this.#read.text) this.#read = { text, streams: validStreams(readStoredJson(STORAGE_KEY)) }
    return this.#read.streams
  }

  findVideoStream(id: string | undefined): VideoStreamConfig | undefined {
    return this.listVideoStreams().find(stream => stream.id === id)
  }

  /** Answers its id. */
  addVideoStream(): string {
    const streams = this.listVideoStreams()
    const added = normalizeVideoStreamConfig({}, streams.length)
    this.#write([...streams, added])
    return added.id
  }

  /** Null removes it. */
  updateVideoStream(id: string, patch: Partial<VideoStreamConfig> | null): void {
    const streams = this.listVideoStreams()
    const index = streams.findIndex(stream => stream.id === id)
    if (index < 0) return
    const changed = patch ? [normalizeVideoStreamConfig({ ...streams[index], ...patch }, index)] : []
    this.#write(streams.toSpliced(index, 1, ...changed))
  }

  subscribeVideoStreams(listener: () => void): () => void {
    return this.#listeners.add(listener)
  }

  async #takeFromHost(): Promise<void> {
    if (!this.#host) return
    const saved = await this.#host.load()
    if (saved) localStorage.setItem(STORAGE_KEY, JSON.stringify(saved))
    else await this.#host.save(this.listVideoStreams())
    this.#listeners.tell()
  }

  #write(streams: Streams): void {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(streams))
    this.#host?.save(streams).catch(announceFailure)
    this.#listeners.tell()
  }
}

function validStreams(stored: unknown): Streams {
  const byId = new Map<string, VideoStreamConfig>()
  for (const stream of Array.isArray(stored) ? stored.map(normalizeVideoStreamConfig) : []) {
    if (!byId.has(stream.id)) byId.set(stream.id, stream)
  }
  return [...byId.values()]
}

function announceFailure(failure: unknown): void {
  dispatchEvent(new CustomEvent(VIDEO_ERROR_EVENT, { detail: errorText(failure, "无法保存视频配置。") }))
}

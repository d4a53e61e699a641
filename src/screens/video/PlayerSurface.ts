// What a player shows: the picture, a line that says how it stands, and why it failed last. The container tells the
// style sheet the state, and counts the pictures in `data-frames`.
import type { VideoRelayStatus } from "../../contracts/desktop"

type PlayerState = VideoRelayStatus["state"] | "stopped" | "waiting" | "playing"

export class PlayerSurface {
  readonly #container: HTMLElement
  readonly #canvas = document.createElement("canvas")
  readonly #context = this.#canvas.getContext("2d", { alpha: false })
  readonly #status = document.createElement("span")
  readonly #failure = document.createElement("strong")
  #lastFailure = ""
  #frames = 0

  constructor(container: HTMLElement) {
    this.#container = container
    this.#canvas.role = "img"
    this.#canvas.ariaLabel = "视频画面"
    const line = document.createElement("p")
    line.role = "status"
    line.append(this.#failure, this.#status)
    container.replaceChildren(this.#canvas, line)
  }

  show(state: PlayerState, text: string): void {
    if (this.#container.dataset.state !== state) this.#container.dataset.state = state
    write(this.#status, text)
    write(this.#failure, text === this.#lastFailure ? "" : this.#lastFailure)
  }

  /** Stays beside whatever is shown next, or nobody could read it before the countdown takes its place. */
  showFailure(text: string): void {
    this.#lastFailure = text
    this.show("error", text)
  }

  forgetFailure(): void {
    this.#lastFailure = ""
  }

  draw(picture: ImageBitmap): void {
    const { width, height } = picture
    if (this.#canvas.width !== width || this.#canvas.height !== height)
      Object.assign(this.#canvas, { width, height })
    this.#context?.drawImage(picture, 0, 0)
    this.#count(this.#frames + 1)
    this.forgetFailure()
    this.show("playing", `直播 · ${width} × ${height}`)
  }

  blank(): void {
    Object.assign(this.#canvas, { width: 1, height: 1 })
    this.#count(0)
  }

  remove(): void {
    this.#container.replaceChildren()
  }

  #count(frames: number): void {
    this.#frames = frames
    this.#container.dataset.frames = String(frames)
  }
}

/** A screen reader repeats whatever is written, also the same text. */
function write(element: HTMLElement, text: string): void {
  if (element.textContent !== text) element.textContent = text
}

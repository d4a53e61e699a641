// The small quadcopter that follows the sticks. Its library is loaded when the screen is first shown.
import { sameItems } from "../../basics/records"
import { Turns } from "../../basics/Turns"
import type { Angles } from "../../ui/quadModel/pose"
import type { QuadModelView } from "../../ui/quadModel/QuadModelView"

export class StickPreview {
  readonly #loads = new Turns()
  readonly #onFailure: () => void
  #view: QuadModelView | undefined
  #sticks: Angles = [0, 0, 0]
  #hasFailed = false

  constructor(onFailure: () => void) {
    this.#onFailure = onFailure
  }

  get hasFailed(): boolean {
    return this.#hasFailed
  }

  async open(area: HTMLElement | null): Promise<void> {
    const isCurrent = this.#loads.begin()
    try {
      const { createQuadModelView } = await import("../../ui/quadModel/QuadModelView")
      // The screen is shown first: setting up the 3D view takes longer than all the rest of it.
      await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
      if (!isCurrent() || !area) return
      this.#view = createQuadModelView(area)
      this.#view.update(this.#sticks)
    } catch {
      if (!isCurrent()) return
      this.#hasFailed = true
      this.#onFailure()
    }
  }

  update(sticks: Angles): void {
    if (sameItems(this.#sticks, sticks)) return
    this.#sticks = sticks
    this.#view?.update(sticks)
  }

  close(): void {
    this.#loads.begin()
    this.#view?.dispose()
    this.#view = undefined
    this.#hasFailed = false
  }
}

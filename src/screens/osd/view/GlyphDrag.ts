// Moving an element on the picture, by pointer or by arrow keys. During a drag only its button moves; the draft
// is made when it is let go.
import { clamp } from "../../../basics/numbers"
import type { OsdField } from "../osdFields"
import type { ShownScreen } from "./shownScreen"

export type Move = { readonly screen: number; readonly id: string; readonly x: number; readonly y: number }

/** Stops at the grid's edge and the parameter's limits. Nothing when the element stays where it is. */
export function moveBy(shown: ShownScreen, id: string, columns: number, rows: number): Move | undefined {
  const { x, y } = shown.elements.find(element => element.id === id) ?? {}
  if (!x || !y) return undefined
  const step = ({ value, meta }: OsdField, by: number, cells: number) =>
    clamp(Math.round(value + by), meta?.minimum ?? 0, Math.min(cells - 1, meta?.maximum ?? cells))
  const move = {
    screen: shown.number,
    id,
    x: step(x, columns, shown.grid.cols),
    y: step(y, rows, shown.grid.rows),
  }
  return move.x === x.value && move.y === y.value ? undefined : move
}

export class GlyphDrag {
  readonly #button: HTMLElement
  readonly #shown: ShownScreen
  readonly #start: PointerEvent
  readonly #canvas: DOMRect
  #move: Move | undefined

  constructor(button: HTMLElement, start: PointerEvent, shown: ShownScreen) {
    this.#button = button
    this.#shown = shown
    this.#start = start
    this.#canvas = (button.parentElement ?? button).getBoundingClientRect()
    button.setPointerCapture(start.pointerId)
    this.show()
  }

  /** Where the element would go if it were let go now. */
  get move(): Move | undefined {
    return this.#move
  }

  follow({ pointerId, clientX, clientY }: PointerEvent): void {
    if (pointerId !== this.#start.pointerId) return
    const { cols, rows } = this.#shown.grid
    const across = ((clientX - this.#start.clientX) / this.#canvas.width) * cols
    const down = ((clientY - this.#start.clientY) / this.#canvas.height) * rows
    this.#move = moveBy(this.#shown, this.#button.dataset.row ?? "", across, down)
    this.show()
  }

  /** The next drawing takes all of this away again. */
  show(): void {
    this.#button.toggleAttribute("data-dragged", true)
    this.#button.style.setProperty("--dragged-x", String(this.#move?.x ?? ""))
    this.#button.style.setProperty("--dragged-y", String(this.#move?.y ?? ""))
  }
}

// The small form that opens over a point of the plan.
import * as L from "leaflet"
import { errorText } from "../../../basics/errorText"
import { html, type Markup } from "../../../ui/kit"
import type { EditorView } from "../editor/PlanEditor"
import { FRAME_CHOICES } from "../editor/planCard"
import { readSpot, spotFields } from "../editor/spotFields"
import { INVALID_SPOT, type Spot } from "../plan/edits"
import { FENCE, type MissionItem, type PlanKind } from "../plan/missionItems"
import type { PlanLayerEvents } from "./PlanLayer"
import { toLatLng } from "./places"

/**
 * The item is kept as it was when the form opened, so that later plans can be compared with it.
 */
type Point = { readonly item: MissionItem; readonly index: number; readonly kind: PlanKind }

/** The map moves until the form lies between the HUD above and the map's information below. */
const CLEAR_OF_PANELS: L.PopupOptions = {
  autoPanPaddingTopLeft: [8, 256],
  autoPanPaddingBottomRight: [8, 104],
}

/**
 * Fence points count from 1, while elsewhere index 0 is Home and the rest keep their index: index
 * 3 is "围栏点 4" in a fence and "航点 3" otherwise.
 */
export const pointName = (index: number, kind: PlanKind): string =>
  kind === FENCE ? `围栏点 ${index + 1}` : index === 0 ? "Home" : `航点 ${index}`

export class PointForm {
  readonly #map: L.Map
  readonly #events: Pick<PlanLayerEvents, "typed" | "saved">
  readonly #popup = L.popup({ minWidth: 220, offset: [0, -6], ...CLEAR_OF_PANELS })
  /**
   * One form element serves every opening. Only its inner markup is replaced, so the listeners set
   * in the constructor stay.
   */
  readonly #form = Object.assign(document.createElement("form"), { className: "point-form" })
  #point: Point | undefined
  #view: EditorView | undefined

  constructor(map: L.Map, events: Pick<PlanLayerEvents, "typed" | "saved">) {
    this.#map = map
    this.#events = events
    // Each redraw gives a field without the focus the value of its markup, so what is typed goes there.
    this.#form.addEventListener("input", ({ target }) => {
      if (!(target instanceof HTMLInputElement)) return
      target.defaultValue = target.value
      if (this.#point && this.#isUnchanged(this.#point))
        events.typed(this.#point.index, target.name as keyof Spot, target.value)
    })
    this.#form.addEventListener("submit", event => {
      event.preventDefault()
      this.#submit()
    })
  }

  /**
   * Opening over another point needs no close first: point, markup and position are all replaced.
   */
  open(item: MissionItem, index: number, kind: PlanKind): void {
    this.#point = { item, index, kind }
    this.#form.innerHTML = String(formMarkup(this.#point))
    this.#popup.setLatLng(toLatLng(item)).setContent(this.#form).openOn(this.#map)
  }

  close(): void {
    this.#point = undefined
    this.#popup.remove()
  }

  /**
   * The view is stored even while no form is open, because #isUnchanged needs the latest plan as
   * soon as one opens. A change of kind closes the form, since its index would then point into
   * another list.
   */
  follow(view: EditorView): void {
    this.#view = view
    if (!this.#point) return
    if (view.kind !== this.#point.kind) this.close()
    this.#form.querySelector("button")?.toggleAttribute("disabled", view.busy)
  }

  /**
   * Compares by content, so an equal copy in a new plan still counts as unchanged. A missing view
   * or a deleted item gives undefined, which equals no item's text.
   */
  #isUnchanged({ item, index }: Point): boolean {
    return JSON.stringify(this.#view?.plan[index]) === JSON.stringify(item)
  }

  #submit(): void {
    if (!this.#point) return
    const { index } = this.#point
    try {
      // Items may have been moved, deleted or read anew since the form opened.
      if (!this.#isUnchanged(this.#point)) throw new Error("点位已改变，请重新选择。")
      // The form closes only once reading and saving have gone through. If either throws, it stays
      // open with what was typed and shows the error.
      this.#events.saved(index, readSpot(new FormData(this.#form), INVALID_SPOT))
      this.close()
    } catch (failure) {
      this.#form.querySelector(".form-error")?.replaceChildren(errorText(failure, INVALID_SPOT))
    }
  }
}

function formMarkup({ item, index, kind }: Point): Markup {
  const frame = FRAME_CHOICES.find(({ value }) => value === item.frame)?.label
  const note =
    kind === FENCE ? "围栏高度不控制飞行高度；围栏启用与高度限制由飞控设置。" : `${frame} · 可拖动地图上的点`
  return html`
    <h3>${pointName(index, kind)}</h3>
    ${spotFields(item, "高度 m", { lat: "点位纬度", lon: "点位经度", alt: "点位高度" })}
    <p class="caption">${note}</p>
    <p class="form-error" role="alert"></p>
    <button type="submit" class="button accent">保存点位</button>`
}

// The HUD over the map: an artificial horizon, or the quadcopter in space. The model is costly, so it exists only
// while somebody can see it and there is an attitude to show.
import { Turns } from "../../../basics/Turns"
import type { OverviewSnapshot, SnapshotSource } from "../../../contracts/pages"
import { button, html, type Markup, type ScreenActions, selectField } from "../../../ui/kit"
import type { QuadModelView } from "../../../ui/quadModel/QuadModelView"
import type { PanelHost } from "../PanelHost"
import { describeHud, type HudValues, hudInstrument, hudValues } from "./hudInstrument"

const DISPLAYS = [
  { value: "instrument", label: "人工地平线" },
  { value: "3d", label: "3D示意图" },
]

export class FlightHud {
  readonly #host: PanelHost
  readonly #overview: SnapshotSource<OverviewSnapshot>
  readonly #loads = new Turns()
  #display = "instrument"
  #isOpen = true
  #hasModelFailed = false
  /** `view` is missing while the 3D library loads. */
  #model: { readonly area: HTMLElement; view?: QuadModelView } | undefined

  readonly actions: ScreenActions = {
    "change #hud-display": ({ value = "" }) => {
      this.#display = value
    },
    "click #hud-opener": () => {
      this.#isOpen = !this.#isOpen
    },
  }

  constructor(host: PanelHost, overview: SnapshotSource<OverviewSnapshot>) {
    this.#host = host
    this.#overview = overview
  }

  /** The chosen display stays for the next visit. */
  leave(): void {
    this.#dropModel()
    this.#isOpen = true
    this.#hasModelFailed = false
  }

  markup(): Markup {
    const overview = this.#overview.getSnapshot()
    const values = hudValues(overview)
    const isOpen = this.#isOpen
    return html`
      <section class="flight-hud map-panel" aria-label="HUD" aria-description="${describeHud(values)}">
        <header>
          <h2>HUD</h2>
          ${isOpen && html`<label>显示${selectField(DISPLAYS, { id: "hud-display", value: this.#display, "aria-label": "HUD显示类型" })}</label>`}
          ${button(isOpen ? "收起" : "展开", { id: "hud-opener", look: "bare", "aria-expanded": String(isOpen) })}
        </header>
        ${isOpen && this.#face(values, overview.connected)}
      </section>`
  }

  /** After each drawing, and when the document is hidden or shown. */
  updateModel(root: HTMLElement): void {
    const { roll, pitch, heading } = hudValues(this.#overview.getSnapshot())
    const area = root.querySelector<HTMLElement>("#hud-model")
    if (area !== this.#model?.area) this.#dropModel()
    if (!area || document.hidden || roll === undefined || pitch === undefined || heading === undefined) {
      this.#dropModel()
      return
    }
    if (!this.#model && !this.#hasModelFailed) this.#loadModel(area).catch(() => this.#giveUpModel())
    try {
      this.#model?.view?.updateAttitude(roll, pitch, heading)
    } catch {
      this.#giveUpModel()
    }
  }

  #face(values: HudValues, hasReadings: boolean): Markup {
    const is3d = this.#display === "3d"
    const isKnown = [values.roll, values.pitch, is3d ? values.heading : 0].every(value => value !== undefined)
    const remark = isKnown ? "" : hasReadings ? "姿态数据不可用" : "等待姿态数据"
    const model = this.#hasModelFailed
      ? html`<p class="hud-model">3D 显示不可用，请切换人工地平线</p>`
      : html`<div class="hud-model" id="hud-model" data-island></div>`
    return html`<div class="hud-face">${is3d && model}${hudInstrument(values, !is3d, remark)}</div>`
  }

  async #loadModel(area: HTMLElement): Promise<void> {
    const isCurrent = this.#loads.begin()
    this.#model = { area }
    const { createQuadModelView } = await import("../../../ui/quadModel/QuadModelView")
    if (!isCurrent()) return
    this.#model = { area, view: createQuadModelView(area) }
    area.querySelector("canvas")?.setAttribute("aria-label", "飞控实时3D姿态示意图")
    this.#host.redraw()
  }

  #giveUpModel(): void {
    this.#dropModel()
    this.#hasModelFailed = true
    this.#host.redraw()
  }

  #dropModel(): void {
    this.#loads.begin()
    this.#model?.view?.dispose()
    this.#model = undefined
  }
}

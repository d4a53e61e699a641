// The map's card: its controls, what floats over it, and the map's life from one visit to the next.
import type { Scheduler } from "../../../contracts/Scheduler"
import { button, checkBox, html, icon, type Markup, type ScreenActions, selectField } from "../../../ui/kit"
import {
  canSwitchLabels,
  loadMapSettings,
  MAP_SETTINGS_EVENT,
  mapLayerOptions,
  saveMapSettings,
} from "../../../ui/mapPreferences"
import { isFenceTool, MAP_TOOLS, type MapTool } from "../editor/mapTools"
import type { EditorView, PlanEditor } from "../editor/PlanEditor"
import type { PanelHost } from "../PanelHost"
import { isFar, mapDistance } from "../plan/measures"
import { isDrawn, type Place } from "../plan/missionItems"
import type { MapView, PlannerMap } from "./PlannerMap"
import { askForTiandituKey } from "./tiandituKey"

const FIRST_VIEW: MapView = { lat: 39.9, lon: 116.4, zoom: 12 }
const VEHICLE_ZOOM = 16
/** A window that changes its size moves the middle, too, by a pixel: on the first view, that is 30 m. */
const MOVED_M = 100
const TOOL_CHOICES = Object.entries(MAP_TOOLS).map(([value, { label }]) => ({ value, label }))
const EXCLUSION_HELP = "禁入区：飞行器应保持在围栏外部；不勾选则为允许飞行的包含区。"

export class MapPanel {
  readonly #host: PanelHost
  readonly #editor: PlanEditor
  readonly #clock: Scheduler
  /** Missing while the screen isn't shown, and until the map library has loaded. */
  #map: PlannerMap | undefined
  #lastView = FIRST_VIEW
  /** Where the map went by itself. Until somebody moves it, it goes where the vehicle is. */
  #ownView = FIRST_VIEW
  #settings = loadMapSettings()
  #follows = false
  #status = ""
  #clicked = ""

  readonly actions: ScreenActions = {
    "change #map-tool": ({ value }) => this.#editor.chooseTool(value as MapTool),
    "change #map-excludes": ({ checked = false }) => this.#editor.setOptions({ excludes: checked }),
    "click #map-finish": () => this.#editor.finishSketch(),
    "click #map-undo": () => this.#editor.undoSketchPoint(),
    "click #map-clear": () => this.#editor.clearSketch(),
    "click #map-fit": () => this.#fitPlan(),
    "click #map-locate": () => this.#locateVehicle(),
    "change #map-follow": ({ checked = false }) => {
      this.#follows = checked
    },
    "change #planner-map-layer": ({ value }) => saveMapSettings({ ...this.#settings, layer: value }),
    "change #planner-map-labels": ({ checked }) => saveMapSettings({ ...this.#settings, labels: checked }),
    "click #map-key": () => this.#askForKey(),
  }

  constructor(host: PanelHost, editor: PlanEditor, clock: Scheduler) {
    this.#host = host
    this.#editor = editor
    this.#clock = clock
  }

  async enter(area: HTMLElement): Promise<void> {
    const { act, left, redraw } = this.#host
    const signal = left()
    const { PlannerMap } = await import("./PlannerMap")
    if (signal.aborted) return
    this.#map = new PlannerMap(area, {
      view: this.#lastView,
      clock: this.#clock,
      clicked: place => void act(() => this.#click(place)),
      picked: index => void act(() => this.#editor.select(index)),
      dropped: (index, place) => void act(() => this.#editor.changeItem(index, place)),
      typed: (index, field, text) => {
        this.#editor.type(field, text, index)
        redraw()
      },
      saved: (index, change) => {
        this.#editor.changeItem(index, change)
        redraw()
      },
      report: status => {
        if (status !== this.#status) redraw()
        this.#status = status
      },
    })
    addEventListener(MAP_SETTINGS_EVENT, () => this.#applySource(), { signal })
    this.#applySource()
  }

  leave(): void {
    this.#lastView = this.centre()
    this.#map?.remove()
    this.#map = undefined
    this.#follows = false
    this.#status = ""
    this.#clicked = ""
  }

  centre(): MapView {
    return this.#map?.view ?? this.#lastView
  }

  panTo(place: Place): void {
    this.#map?.panTo(place)
  }

  drawLayers(): void {
    const snapshot = this.#host.planner.getSnapshot()
    const { position } = snapshot
    if (position && this.#map && isFar(position, this.#ownView) && !this.#isMoved()) {
      this.#map.centreOn(position, VEHICLE_ZOOM)
      this.#ownView = this.centre()
    }
    this.#map?.draw(this.#editor.view, snapshot, this.#follows)
  }

  #isMoved(): boolean {
    const view = this.centre()
    return view.zoom !== this.#ownView.zoom || mapDistance(view, this.#ownView) > MOVED_M
  }

  panels(view: EditorView): Markup {
    return html`
      <div class="map-aim"><p class="map-panel">方向键平移 · + / - 缩放 · Enter 点击十字处</p></div>
      ${toolPanel(view)}
      <details class="map-info map-panel" open>
        <summary aria-label="展开地图信息" title="地图信息">${icon("info")}地图信息</summary>
        <p id="map-status" role="status">${this.#status}</p>
        <p id="map-coordinates">${this.#clicked}</p>
        <p id="map-hint">${MAP_TOOLS[view.tool].hint}</p>
      </details>
      ${view.measurement && html`<output class="map-measurement map-panel">${view.measurement}</output>`}`
  }

  controls(): Markup {
    const { source, layer, labels } = this.#settings
    return html`
      ${button("定位飞控", { id: "map-locate", icon: "compass" })}
      ${checkBox("跟随飞控", { id: "map-follow", checked: this.#follows })}
      <select class="control" id="planner-map-layer" aria-label="地图图层">${mapLayerOptions(source, layer)}</select>
      ${checkBox("地名 / 路网标注", { id: "planner-map-labels", checked: labels, disabled: !canSwitchLabels(this.#settings) })}
      ${source === "tianditu" && button("API 设置", { id: "map-key" })}`
  }

  #applySource(): void {
    this.#settings = loadMapSettings()
    this.#map?.applySource(this.#settings)
    this.#host.redraw()
  }

  #click(place: Place): void {
    this.#clicked = `${place.lat.toFixed(7)}, ${place.lon.toFixed(7)}`
    const { connected, position, home } = this.#host.planner.getSnapshot()
    const isElsewhere = connected && !position && !home && !this.#isMoved()
    // Without tiles all places look alike, and whoever plans beside his vehicle takes this one for its own.
    if (isElsewhere && this.#editor.view.tool !== "pan")
      throw new Error("飞控尚未定位；请稍候，或先将地图移到飞行地点。")
    this.#editor.clickMap(place)
  }

  #fitPlan(): void {
    const { plan, kind } = this.#editor.view
    this.#map?.fit(plan.filter(item => isDrawn(item, kind)))
  }

  #locateVehicle(): void {
    const { position } = this.#host.planner.getSnapshot()
    if (!position) throw new Error("当前没有新鲜的飞控定位数据。")
    this.#map?.centreOn(position, VEHICLE_ZOOM)
  }

  async #askForKey(): Promise<void> {
    this.#host.stopManualControl()
    if (await askForTiandituKey(this.#host.left())) this.#applySource()
  }
}

function toolPanel({ tool, excludes }: EditorView): Markup {
  return html`
    <details class="map-tools map-panel" open>
      <summary aria-label="展开地图工具" title="地图工具">${icon("map")}地图工具</summary>
      <div class="map-tool-controls">
        ${selectField(TOOL_CHOICES, { id: "map-tool", value: tool, "aria-label": "地图工具" })}
        ${isFenceTool(tool) && html`<span class="map-excludes" title="${EXCLUSION_HELP}">${checkBox("禁入区", { id: "map-excludes", checked: excludes })}</span>`}
        ${button("完成", { id: "map-finish" })}${button("撤销点", { id: "map-undo" })}
        ${button("清除测量", { id: "map-clear" })}${button("查看航线", { id: "map-fit" })}
      </div>
    </details>`
}

// The map itself: its source, the plan and the vehicle. Only this file and what it imports know the map library,
// which is loaded when the screen is first shown.
import "leaflet/dist/leaflet.css"
import * as L from "leaflet"
import { clamp } from "../../../basics/numbers"
import type { Scheduler } from "../../../contracts/Scheduler"
import { MAP_SOURCES, type MapSettings } from "../../../ui/mapPreferences"
import type { EditorView } from "../editor/PlanEditor"
import type { FlightFacts } from "../flight/flightFacts"
import type { Place } from "../plan/missionItems"
import { LiveLayer } from "./LiveLayer"
import { PlanLayer, type PlanLayerEvents } from "./PlanLayer"
import { OFFSET_CRS, pickedPlace, toLatLng } from "./places"
import { MapSourceLayer } from "./sources/MapSourceLayer"
import { ZOOM_BOUNDS } from "./sources/SourceContext"

export type MapView = Place & { readonly zoom: number }

export type PlannerMapOptions = PlanLayerEvents & {
  readonly view: MapView
  readonly clock: Scheduler
  readonly clicked: (place: Place) => void
  readonly report: (status: string) => void
}

export class PlannerMap {
  readonly #options: PlannerMapOptions
  readonly #map: L.Map
  readonly #plan: PlanLayer
  readonly #live: LiveLayer
  readonly #sizes = new ResizeObserver(() => this.#map.invalidateSize())
  #removeSource = () => {}

  constructor(area: HTMLElement, options: PlannerMapOptions) {
    const still = { zoomAnimation: false, fadeAnimation: false, markerZoomAnimation: false }
    const map = L.map(area, { ...still, zoomControl: false }).setView(
      toLatLng(options.view),
      options.view.zoom,
    )
    map.attributionControl.setPrefix(false)
    L.control.zoom({ position: "bottomright", zoomInTitle: "放大", zoomOutTitle: "缩小" }).addTo(map)
    L.control.scale({ imperial: false }).addTo(map)
    // A double click aims at one place.
    map.on("click", ({ latlng, originalEvent }) => {
      if (originalEvent.detail < 2) options.clicked(pickedPlace(latlng))
    })
    aimWithKeys(area, () => options.clicked(pickedPlace(map.getCenter())))
    this.#options = options
    this.#map = map
    this.#plan = new PlanLayer(map, options)
    this.#live = new LiveLayer(map)
    this.#sizes.observe(area)
  }

  get view(): MapView {
    return { ...pickedPlace(this.#map.getCenter()), zoom: this.#map.getZoom() }
  }

  applySource(settings: MapSettings): void {
    const map = this.#map
    const { clock, report } = this.#options
    const { minZoom, maxZoom } = ZOOM_BOUNDS[settings.source]
    const { zoom, ...centre } = this.view
    this.#removeSource()
    map.options.crs = settings.source === "amap" ? OFFSET_CRS : L.CRS.EPSG3857
    Object.assign(map.options, { minZoom, maxZoom })
    // The reset makes every layer find its place anew, under a projection that may be another.
    map.setView(toLatLng(centre), clamp(zoom, minZoom, maxZoom), {
      animate: false,
      reset: true,
    } as L.ZoomPanOptions)
    map.fire("zoomlevelschange")
    map.getContainer().setAttribute("aria-label", `${MAP_SOURCES[settings.source].name}飞行概览地图`)
    this.#removeSource = MapSourceLayer({ map, settings, clock, report })
  }

  draw(editor: EditorView, vehicle: Pick<FlightFacts, "position" | "home">, follows: boolean): void {
    // Two quick clicks with a tool are two points.
    if (editor.tool === "pan") this.#map.doubleClickZoom.enable()
    else this.#map.doubleClickZoom.disable()
    this.#map.getContainer().classList.toggle("picking", editor.tool !== "pan")
    this.#plan.draw(editor)
    this.#live.draw(vehicle)
    if (follows && vehicle.position && !this.#plan.isDragging) this.panTo(vehicle.position)
  }

  /** Less than a pixel is no move: each one makes a source ask its server. */
  panTo(place: Place): void {
    const offCentre = this.#map
      .latLngToContainerPoint(toLatLng(place))
      .distanceTo(this.#map.getSize().divideBy(2))
    if (offCentre > 1) this.#map.panTo(toLatLng(place), { animate: false })
  }

  centreOn(place: Place, zoom: number): void {
    this.#map.setView(toLatLng(place), zoom, { animate: false })
  }

  fit(places: readonly Place[]): void {
    if (places.length === 0) return
    this.#map.fitBounds(L.latLngBounds(places.map(toLatLng)), {
      padding: [40, 40],
      maxZoom: 17,
      animate: false,
    })
  }

  remove(): void {
    this.#removeSource()
    this.#sizes.disconnect()
    this.#map.remove()
  }
}

/** Enter is a click on the cross in the middle, but only once keys have brought the cross out. */
function aimWithKeys(area: HTMLElement, click: () => void): void {
  area.onpointerdown = () => area.classList.remove("aiming")
  area.onkeyup = ({ key, target }) => {
    if (target === area && /^(Tab|Enter|Arrow)/.test(key)) area.classList.add("aiming")
  }
  area.onkeydown = ({ key, repeat }) => {
    if (key === "Enter" && !repeat && area.matches(".aiming:focus")) click()
  }
}

// The vehicle on the map: where it is, where it has been, and its Home. Its parts are made once, and moved.
import * as L from "leaflet"
import type { FlightFacts, VehiclePosition } from "../flight/flightFacts"
import { toLatLng } from "./places"

const MAX_TRACK_POINTS = 2000

const AIRCRAFT_ICON = L.divIcon({
  className: "map-aircraft",
  iconSize: [42, 42],
  html: `<svg viewBox="0 0 42 42"><path d="M21 3c2 0 3 4 3 7v6l14 8v4l-14-4v8l4 4v3l-7-2-7 2v-3l4-4v-8L4 28v-4l14-8v-6c0-3 1-7 3-7z"/></svg>`,
})
const HOME_ICON = L.divIcon({ className: "map-point home", iconSize: [28, 28], html: "家" })

export class LiveLayer {
  readonly #map: L.Map
  readonly #points: L.LatLng[] = []
  readonly #track = L.polyline([], { className: "map-track", interactive: false })
  readonly #aircraft = L.marker([0, 0], { icon: AIRCRAFT_ICON, zIndexOffset: 100_000, keyboard: false })
  readonly #home = L.marker([0, 0], {
    icon: HOME_ICON,
    zIndexOffset: 1000,
    keyboard: false,
    interactive: false,
  })
  #drawn: Pick<FlightFacts, "position" | "home"> = { position: null, home: null }

  constructor(map: L.Map) {
    this.#map = map
  }

  draw({ position, home }: Pick<FlightFacts, "position" | "home">): void {
    if (position !== this.#drawn.position) this.#drawAircraft(position)
    if (!home) this.#home.remove()
    else if (home !== this.#drawn.home) this.#home.setLatLng(toLatLng(home)).addTo(this.#map)
    this.#drawn = { position, home }
  }

  #drawAircraft(position: VehiclePosition | null): void {
    if (!position) {
      this.#aircraft.remove()
      this.#track.remove()
      return
    }
    const point = toLatLng(position)
    if (!this.#points.at(-1)?.equals(point, 0)) {
      if (this.#points.push(point) > MAX_TRACK_POINTS) this.#points.shift()
      this.#track.setLatLngs(this.#points)
    }
    this.#track.addTo(this.#map).bringToFront()
    const element = this.#aircraft.setLatLng(point).addTo(this.#map).getElement()
    if (element) turn(element, position.heading)
  }
}

function turn(aircraft: HTMLElement, heading: number): void {
  const isKnown = heading >= 0 && heading < 360
  aircraft.title = `飞机当前位置 · ${isKnown ? `航向 ${Math.round(heading) % 360}°` : "航向未知"}`
  aircraft.toggleAttribute("data-heading-unknown", !isKnown)
  aircraft.style.setProperty("--heading", `${isKnown ? heading : 0}deg`)
}

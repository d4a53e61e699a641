// The plan on the map, and the sketch over it. Each is drawn anew only when it has changed, so a marker that is
// being dragged stays in the user's hand while the screen redraws.
import * as L from "leaflet"
import { isFenceTool, type Sketch } from "../editor/mapTools"
import type { EditorView } from "../editor/PlanEditor"
import type { Spot } from "../plan/edits"
import {
  FENCE,
  type FenceZone,
  fenceZones,
  ITEM_COMMAND,
  isCircle,
  isDrawn,
  type MissionItem,
  type Place,
  type PlanKind,
} from "../plan/missionItems"
import { PointForm, pointName } from "./PointForm"
import { pickedPlace, toLatLng } from "./places"

export type PlanLayerEvents = {
  readonly picked: (index: number) => void
  readonly dropped: (index: number, place: Place) => void
  /** Into the form of a point, but not saved yet. */
  readonly typed: (index: number, field: keyof Spot, text: string) => void
  /** From the form of a point. Throws when the change is refused. */
  readonly saved: (index: number, change: Partial<MissionItem>) => void
}

export class PlanLayer {
  readonly #events: PlanLayerEvents
  readonly #plan = L.layerGroup()
  readonly #sketch = L.layerGroup()
  readonly #form: PointForm
  /** By the index of their items. */
  readonly #markers = new Map<number, L.Marker>()
  #drawn: Partial<EditorView> = {}
  #isDragging = false

  constructor(map: L.Map, events: PlanLayerEvents) {
    this.#events = events
    this.#form = new PointForm(map, events)
    this.#plan.addTo(map)
    this.#sketch.addTo(map)
  }

  get isDragging(): boolean {
    return this.#isDragging
  }

  draw(view: EditorView): void {
    const before = this.#drawn
    const isNew = view.plan !== before.plan
    this.#drawn = view
    if (isNew) this.#drawPlan(view)
    if (isNew || view.selected !== before.selected) {
      this.#highlight(before.selected, false)
      this.#highlight(view.selected, true)
    }
    if (isNew || view.busy !== before.busy)
      for (const { dragging } of this.#markers.values()) view.busy ? dragging?.disable() : dragging?.enable()
    if (view.sketch !== before.sketch) this.#drawSketch(view.sketch)
    this.#form.follow(view)
  }

  #drawPlan({ plan, kind }: EditorView): void {
    this.#plan.clearLayers()
    this.#markers.clear()
    this.#isDragging = false
    plan.forEach((item, index) => {
      if (isDrawn(item, kind)) this.#markers.set(index, this.#marker(item, index, kind).addTo(this.#plan))
    })
    const route = [...this.#markers.values()].map(marker => marker.getLatLng())
    if (kind === FENCE) for (const zone of fenceZones(plan)) zoneShape(zone).addTo(this.#plan)
    else if (route.length >= 2)
      L.polyline(route, { className: "map-route", interactive: false }).addTo(this.#plan)
  }

  #marker(item: MissionItem, index: number, kind: PlanKind): L.Marker {
    const label = kind === FENCE ? `F${index + 1}` : index === 0 ? "H" : String(index)
    const icon = L.divIcon({
      className: `map-point${kind === FENCE ? " fence" : ""}`,
      iconSize: [24, 24],
      html: label,
    })
    // The keyboard reaches the items through their list, not through a thousand stops on the map.
    const marker = L.marker(toLatLng(item), {
      icon,
      title: pointName(index, kind),
      draggable: true,
      keyboard: false,
    })
    return marker.on({
      click: () => {
        this.#events.picked(index)
        this.#form.open(item, index, kind)
      },
      dragstart: () => {
        this.#isDragging = true
        this.#form.close()
      },
      dragend: () => {
        // Drawn anew in any case: a marker whose move is refused springs back.
        this.#drawn = {}
        this.#events.dropped(index, pickedPlace(marker.getLatLng()))
      },
    })
  }

  #highlight(index: number | undefined, isSelected: boolean): void {
    const marker = this.#markers.get(index ?? -1)
    marker?.setZIndexOffset(isSelected ? 10_000 : 0)
    marker?.getElement()?.classList.toggle("selected", isSelected)
  }

  #drawSketch({ tool, points }: Sketch): void {
    const style = { className: `map-sketch${isFenceTool(tool) ? " fence" : ""}`, interactive: false }
    const corners = points.map(toLatLng)
    const isClosed = tool === "area" || tool === "fence-poly"
    const dashed = { ...style, dashArray: "6 6" }
    this.#sketch.clearLayers()
    if (corners.length >= 2)
      this.#sketch.addLayer(isClosed ? L.polygon(corners, dashed) : L.polyline(corners, dashed))
    for (const corner of corners) L.circleMarker(corner, { ...style, radius: 4 }).addTo(this.#sketch)
  }
}

function zoneShape({ first, items }: FenceZone): L.Path {
  const excludes =
    first.command === ITEM_COMMAND.polygonExclusion || first.command === ITEM_COMMAND.circleExclusion
  const style = { className: `map-zone${excludes ? " excluded" : ""}`, interactive: false }
  return isCircle(first.command)
    ? L.circle(toLatLng(first), { ...style, radius: first.param1 })
    : L.polygon(items.map(toLatLng), style)
}

// The user's work on the mission and the fence. The editor keeps no plan: each change is a new list for the
// controller, which checks it and holds the only copy. Here stands what is selected, sketched and half typed.
import { clamp } from "../../../basics/numbers"
import type { PanelHost } from "../PanelHost"
import {
  circleZone,
  type ItemTexts,
  itemTexts,
  polygonZone,
  type Spot,
  typedItem,
  typedNumber,
  withChangedItem,
  withFittingAltitude,
  withoutItem,
  withSwappedItems,
  withWaypoint,
} from "../plan/edits"
import {
  DEFAULT_ALTITUDE_M,
  FENCE,
  ITEM_FIELDS,
  type ItemField,
  MISSION,
  type MissionItem,
  type Place,
  type Plan,
  type PlanKind,
} from "../plan/missionItems"
import { isFenceTool, type MapTool, measurementText, NO_SKETCH, type Sketch } from "./mapTools"

type Choices = {
  kind: PlanKind
  selected: number
  tool: MapTool
  sketch: Sketch
  /** The next fence zone is one to keep out of. */
  excludes: boolean
  defaultAltitude: string
  /** What was typed and not saved, by the item over which it was typed. It goes with a list that is replaced. */
  readonly typed: WeakMap<MissionItem, ItemTexts>
}

const firstChoices = (): Choices => ({
  kind: MISSION,
  selected: 0,
  tool: "pan",
  sketch: NO_SKETCH,
  excludes: false,
  defaultAltitude: String(DEFAULT_ALTITUDE_M),
  typed: new WeakMap(),
})

export type EditorView = Readonly<Omit<Choices, "typed">> & {
  readonly plan: Plan
  readonly busy: boolean
  /** The fields of the selected item, while there is one. */
  readonly texts: ItemTexts | undefined
  readonly measurement: string
}

export class PlanEditor {
  readonly #host: Pick<PanelHost, "planner" | "say">
  #state = firstChoices()

  constructor(host: Pick<PanelHost, "planner" | "say">) {
    this.#host = host
  }

  /** What was typed stays, as the plan does. */
  leave(): void {
    const { typed, defaultAltitude } = this.#state
    this.#state = { ...firstChoices(), typed, defaultAltitude }
  }

  get view(): EditorView {
    const { typed, ...state } = this.#state
    const { plans, busy } = this.#host.planner.getSnapshot()
    const plan = plans[state.kind]
    const selected = Math.max(0, clamp(state.selected, 0, plan.length - 1))
    const item = plan[selected]
    // An item that was dragged or read anew shows as it is now.
    const texts = item && (typed.get(item) ?? itemTexts(item))
    return { ...state, plan, busy, selected, texts, measurement: measurementText(state.sketch) }
  }

  // ---- Choosing

  chooseKind(kind: PlanKind): void {
    if (kind === this.#state.kind) return
    this.#state.kind = kind
    this.select(0)
  }

  select(index: number): void {
    this.#state.selected = index
  }

  chooseTool(tool: MapTool): void {
    this.#state.tool = tool
    this.clearSketch()
  }

  setOptions(options: Partial<Pick<Choices, "excludes" | "defaultAltitude">>): void {
    Object.assign(this.#state, options)
  }

  // ---- Changing items

  store(plan: Plan, kind = this.#state.kind): void {
    this.#host.planner.setPlan(plan, kind)
    this.chooseKind(kind)
  }

  addWaypoint(spot: Spot): void {
    const { plans, home } = this.#host.planner.getSnapshot()
    const mission = withWaypoint(plans[MISSION], spot, home)
    this.store(mission, MISSION)
    this.select(mission.length - 1)
  }

  /** What was typed into its other fields stays there. */
  changeItem(index: number, change: Partial<MissionItem>): void {
    const { typed } = this.#state
    const item = this.view.plan[index]
    this.store(withChangedItem(this.view.plan, index, change))
    const changed = this.view.plan[index]
    const texts = item && typed.get(item)
    if (!changed || !texts) return
    typed.delete(item)
    const isChanged = ([field]: [string, string]) => field in change
    const present = Object.fromEntries(Object.entries(itemTexts(changed)).filter(isChanged))
    typed.set(changed, { ...texts, ...present })
  }

  /** Throws while an item has texts that were not saved: they would be missing on the vehicle or in the file. */
  refuseUnsaved(): void {
    const unsaved = this.view.plan.findIndex(item => {
      const texts = this.#state.typed.get(item)
      return texts && ITEM_FIELDS.some(field => texts[field] !== itemTexts(item)[field])
    })
    if (unsaved < 0) return
    this.select(unsaved)
    throw new Error(`第 ${unsaved} 项有未保存的修改；请先保存此项，或改回原值。`)
  }

  type(field: ItemField, text: string, index = this.view.selected): void {
    const { typed } = this.#state
    const item = this.view.plan[index]
    if (!item) return
    const before = typed.get(item) ?? itemTexts(item)
    const texts = { ...before, [field]: text }
    typed.set(
      item,
      field === "command" ? withFittingAltitude(texts, before, this.#state.defaultAltitude) : texts,
    )
  }

  saveTyped(): void {
    const { selected, texts } = this.view
    if (texts) this.changeItem(selected, typedItem(texts))
  }

  moveSelected(step: number): void {
    const { plan, kind, selected } = this.view
    const moved = withSwappedItems(plan, kind, selected, selected + step)
    if (moved === plan) return
    this.store(moved)
    this.select(selected + step)
  }

  deleteSelected(): void {
    const { plan, kind, selected } = this.view
    this.store(withoutItem(plan, kind, selected))
  }

  // ---- Working on the map

  clickMap(place: Place): void {
    const { tool, sketch, defaultAltitude } = this.#state
    if (tool === "add") this.addWaypoint({ ...place, alt: typedNumber(defaultAltitude) })
    if (tool === "add" || tool === "pan") return
    const points = [...sketch.points, place]
    // Refused, a circle still waits for its rim.
    if (tool === "fence-circle" && points.length > 1) this.finishSketch(points)
    else this.#state.sketch = { tool, points }
  }

  /** A measurement stays on the map; a fence zone joins the plan. */
  finishSketch(points = this.#state.sketch.points): void {
    const { tool, excludes } = this.#state
    if (isFenceTool(tool)) {
      const zone = (tool === "fence-circle" ? circleZone : polygonZone)(points, excludes)
      this.store([...this.#host.planner.getSnapshot().plans[FENCE], ...zone], FENCE)
      this.clearSketch()
      this.#host.say("围栏已加入规划；上传不自动启用飞控围栏。")
    }
    this.#state.tool = "pan"
  }

  undoSketchPoint(): void {
    const { sketch } = this.#state
    this.#state.sketch = { ...sketch, points: sketch.points.slice(0, -1) }
  }

  clearSketch(): void {
    this.#state.sketch = NO_SKETCH
  }
}

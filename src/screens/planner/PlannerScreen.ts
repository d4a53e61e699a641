// The flight overview: the map, and beside it the cards from which a flight is planned, commanded and watched.
// With a vehicle it is drawn ten times a second, so each part has a place of its own and costs next to nothing
// while it stays the same.
import { confirmInSession } from "../../editing/askInSession"
import { COPTER_OR_PLANE_ONLY } from "../../editing/guards"
import "./planner.css"
import type { OverviewSnapshot, PageView, SnapshotSource } from "../../contracts/pages"
import type { Scheduler } from "../../contracts/Scheduler"
import {
  button,
  type Content,
  chip,
  corvanePatchHTML,
  createScreen,
  dock,
  html,
  type Markup,
  notice,
  pageHead,
  type Screen,
} from "../../ui/kit"
import { PlanEditor } from "./editor/PlanEditor"
import { PlanPanel, type PlanPanelPorts } from "./editor/PlanPanel"
import { planCard } from "./editor/planCard"
import type { FlightPlannerController } from "./FlightPlannerController"
import { FlightPanel } from "./flight/FlightPanel"
import { ManualControlPanel } from "./flight/ManualControlPanel"
import { FlightHud } from "./live/FlightHud"
import { TelemetryPanel } from "./live/TelemetryPanel"
import { MapPanel } from "./map/MapPanel"
import type { PanelHost } from "./PanelHost"

export type PlannerPorts = {
  readonly planner: FlightPlannerController
  readonly overview: SnapshotSource<OverviewSnapshot>
  readonly isSimulated: () => boolean
  readonly clock: Scheduler
  readonly saveFile: PlanPanelPorts["saveFile"]
  /** Lets camera streams float in an area that covers the map. Returns what ends them. */
  readonly showVideos: (area: HTMLElement) => () => void
}

type PartName =
  | "head"
  | "flight"
  | "plan"
  | "readings"
  | "messages"
  | "control"
  | "dock"
  | "mapControls"
  | "hud"
  | "mapPanels"

const places = (...names: readonly PartName[]): Markup[] =>
  names.map(name => html`<div class="planner-place" data-row="${name}" data-island></div>`)

const FRAME = html`
  <div class="planner">
    <div class="planner-side">
      ${places("head")}
      <div class="planner-cards">${places("flight", "plan", "readings", "messages", "control")}</div>
    </div>
    <section class="card planner-map">
      <header class="card-head">${places("mapControls")}</header>
      <div class="map-area">
        <div id="planner-map" role="application" aria-label="天地图飞行概览地图" data-island></div>
        <div id="planner-videos" data-island></div>
        ${places("hud", "mapPanels")}
      </div>
    </section>
  </div>
  ${places("dock")}`

const REPLACEMENT_NOTICE = notice(
  "已解锁的飞控曾失去联系，现在应答的飞控刚重启或是另一架。请先核对是哪一架；确认前不会发送任何指令。",
  { tone: "warning", actions: button("已核对，继续操作", { id: "planner-accept-replacement" }) },
)

export const createPlannerScreen = (ports: PlannerPorts): PageView => new PlannerScreen(ports).screen

class PlannerScreen {
  readonly screen: Screen
  readonly #ports: PlannerPorts
  readonly #editor: PlanEditor
  readonly #panels
  #note = ""
  /** The planner's, as it was drawn last. */
  #error = ""

  constructor(ports: PlannerPorts) {
    const { planner, overview, clock, saveFile, isSimulated } = ports
    const host = this.#createHost(planner)
    const editor = new PlanEditor(host)
    const map = new MapPanel(host, editor, clock)
    this.#ports = ports
    this.#editor = editor
    this.#panels = {
      control: new ManualControlPanel(host, clock, isSimulated),
      flight: new FlightPanel(host, () => editor.view, isSimulated),
      plan: new PlanPanel(host, { editor, map, saveFile, ask: question => this.screen.ask(question) }),
      telemetry: new TelemetryPanel(host, overview),
      hud: new FlightHud(host, overview),
      map,
    }
    const actions = [
      ["click #planner-accept-replacement", () => planner.acceptReplacement()] as const,
      ...Object.values(this.#panels).flatMap(panel => Object.entries(panel.actions)),
    ]
    this.screen = createScreen({
      follow: [planner, overview],
      draw: () => FRAME,
      drawn: root => this.#drawParts(root),
      shown: root => this.#enter(root),
      actions: Object.fromEntries(
        actions.map(([name, action]) => [
          name,
          (element, event) => {
            this.#note = ""
            return action(element, event)
          },
        ]),
      ),
    })
  }

  #createHost(planner: FlightPlannerController): PanelHost {
    const stopManualControl = () => this.#panels.control.stop()
    return {
      planner,
      stopManualControl,
      redraw: () => this.screen.redraw(),
      left: () => this.screen.left(),
      act: action => {
        this.#note = ""
        return this.screen.act(action)
      },
      say: note => {
        this.#note = note
      },
      confirmThen: async (question, action, isUrgent) => {
        stopManualControl()
        const askedAbout = planner.guard()
        const options = { confirmLabel: "确认执行" }
        // Whoever says yes to a return is heard once a silent vehicle speaks again, or told why not. What else was asked
        // may be wrong by then: a Home would be set in the air if somebody has taken off meanwhile.
        const isConfirmed = await (isUrgent
          ? this.screen.ask(question, options)
          : confirmInSession(planner, this.screen, question, options))
        if (!isConfirmed) return
        // A yes holds for the vehicle that was there when the question came.
        if (planner.guard() !== askedAbout) throw new Error("连接已改变，后续动作已停止。")
        await action()
      },
    }
  }

  #parts(): Readonly<Record<PartName, Content>> {
    const { control, flight, telemetry, hud, map } = this.#panels
    const snapshot = this.#ports.planner.getSnapshot()
    const { connected, desktop, otherVehicle, replaced, error } = snapshot
    const { view } = this.#editor
    // A refusal goes with its vehicle.
    if (error !== this.#error && this.#error === this.screen.failure()) this.screen.clearFailure()
    this.#error = error
    return {
      head: pageHead("飞行概览", "FLIGHT OVERVIEW", "", chip(`${view.plan.length} 项`)),
      flight: connected && (otherVehicle ? notice(COPTER_OR_PLANE_ONLY) : flight.markup(snapshot)),
      plan: planCard(view, snapshot),
      readings: connected && telemetry.readingsCard(),
      messages: connected && telemetry.messagesCard(),
      control: connected && desktop && !otherVehicle && control.markup(snapshot),
      dock: dock({ error: this.screen.failure(), note: this.#note }, replaced && REPLACEMENT_NOTICE),
      mapControls: map.controls(),
      hud: connected && hud.markup(),
      mapPanels: map.panels(view),
    }
  }

  #drawParts(root: HTMLElement): void {
    const { plan, hud, map } = this.#panels
    const parts = this.#parts()
    for (const place of root.querySelectorAll<HTMLElement>(".planner-place"))
      corvanePatchHTML(place, html`${parts[place.dataset.row as PartName]}`)
    plan.drawList(root)
    hud.updateModel(root)
    map.drawLayers()
  }

  #enter(root: HTMLElement): () => void {
    const { hud, map } = this.#panels
    const mapArea = root.querySelector<HTMLElement>("#planner-map")
    const videoArea = root.querySelector<HTMLElement>("#planner-videos")
    if (mapArea) void this.screen.act(() => map.enter(mapArea))
    const endVideos = videoArea && this.#ports.showVideos(videoArea)
    // A hidden document is not drawn.
    document.addEventListener("visibilitychange", () => hud.updateModel(root), { signal: this.screen.left() })
    return () => {
      for (const part of [...Object.values(this.#panels), this.#editor]) part.leave()
      endVideos?.()
      this.#note = ""
    }
  }
}

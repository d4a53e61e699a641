// The flight overview: the map, and beside it the cards from which a flight is planned, commanded and watched.
// With a vehicle it is drawn ten times a second. The item list and the map's layers keep out of that, and are
// drawn when they change.
import "./planner.css"
import type { OverviewSnapshot, PageView, SnapshotSource } from "../../contracts/pages"
import type { Scheduler } from "../../contracts/Scheduler"
import { chip, createScreen, feedbackLine, html, type Markup, pageHead, type Screen } from "../../ui/kit"
import { PlanEditor } from "./editor/PlanEditor"
import { PlanPanel } from "./editor/PlanPanel"
import { planCard } from "./editor/planCard"
import type { FlightPlannerController } from "./FlightPlannerController"
import { FlightPanel } from "./flight/FlightPanel"
import { ManualControlPanel } from "./flight/ManualControlPanel"
import { FlightHud } from "./live/FlightHud"
import { TelemetryPanel } from "./live/TelemetryPanel"
import { MapPanel } from "./map/MapPanel"
import type { PanelHost } from "./PanelHost"
import { MISSION } from "./plan/missionItems"

export type PlannerPorts = {
  readonly planner: FlightPlannerController
  readonly overview: SnapshotSource<OverviewSnapshot>
  readonly clock: Scheduler
  readonly saveFile: (name: string, text: string) => void
  /** Lets camera streams float in an area that covers the map. Returns what ends them. */
  readonly showVideos: (area: HTMLElement) => () => void
}

export const createPlannerScreen = (ports: PlannerPorts): PageView => new PlannerScreen(ports).screen

class PlannerScreen {
  readonly screen: Screen
  readonly #ports: PlannerPorts
  readonly #editor: PlanEditor
  readonly #panels
  #note = ""

  constructor(ports: PlannerPorts) {
    const { planner, overview, clock, saveFile } = ports
    const host = this.#createHost(planner)
    const editor = new PlanEditor(host)
    const map = new MapPanel(host, editor, clock)
    this.#ports = ports
    this.#editor = editor
    this.#panels = {
      control: new ManualControlPanel(host, clock),
      // A selected fence point is no waypoint to jump to.
      flight: new FlightPanel(host, () => (editor.view.kind === MISSION ? editor.view.selected : 0)),
      plan: new PlanPanel(host, { editor, map, saveFile, ask: question => this.screen.ask(question) }),
      telemetry: new TelemetryPanel(host, overview),
      hud: new FlightHud(host, overview),
      map,
    }
    const actions = Object.values(this.#panels).flatMap(panel => Object.entries(panel.actions))
    this.screen = createScreen({
      follow: [planner, overview],
      draw: () => this.#markup(),
      drawn: root => this.#drawIslands(root),
      shown: root => this.#enter(root),
      on: Object.fromEntries(
        actions.map(([name, action]) => [
          name,
          (element, event) => void host.act(() => action(element, event)),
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
      confirmThen: async (question, action) => {
        stopManualControl()
        if (await this.screen.ask(question, { confirmLabel: "确认执行" })) await action()
      },
    }
  }

  #markup(): Markup {
    const { control, flight, telemetry, hud, map } = this.#panels
    const snapshot = this.#ports.planner.getSnapshot()
    const { connected, desktop } = snapshot
    const { view } = this.#editor
    return html`
      <div class="planner">
        <div class="planner-side">
          ${pageHead("飞行概览", "FLIGHT OVERVIEW", "", chip(`${view.plan.length} 项`, "plain", { id: "plan-count" }))}
          <div class="planner-cards">
            ${connected && flight.markup(snapshot)}
            ${planCard(view, snapshot)}
            ${connected && telemetry.markup()}
            ${connected && desktop && control.markup(snapshot)}
          </div>
          ${feedbackLine({ error: this.screen.failure(), note: this.#note })}
        </div>
        ${map.markup(view, connected && hud.markup())}
      </div>`
  }

  #drawIslands(root: HTMLElement): void {
    const { plan, hud, map } = this.#panels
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

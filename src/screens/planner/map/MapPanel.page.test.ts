import { expect, onTestFinished, test } from "vitest"
import { browserScheduler } from "../../../runtime/browserScheduler"
import { PlanEditor } from "../editor/PlanEditor"
import { FlightPlannerController } from "../FlightPlannerController"
import type { PanelHost } from "../PanelHost"
import { MISSION, type Place } from "../plan/missionItems"
import { MapPanel } from "./MapPanel"

const FIRST_VIEW = { lat: 39.9, lon: 116.4 }
const FIELD = { lat: -35.36, lon: 149.17 }
const OTHER_FIELD = { lat: 30, lon: 120 }
const NOT_FOUND = "飞控尚未定位；请稍候，或先将地图移到飞行地点。"

/** The screen's map, with a vehicle that is wherever the test says. */
async function openMap() {
  const area = document.body.appendChild(document.createElement("div"))
  area.style.height = "600px"
  const left = new AbortController()
  const vehicle: { connected: boolean; position: Place | null } = { connected: false, position: null }
  const planner = new FlightPlannerController(browserScheduler)
  const { getSnapshot } = planner
  Object.assign(planner, { getSnapshot: () => ({ ...getSnapshot(), ...vehicle }) })
  let refusal = ""
  const act = async (action: () => unknown) => {
    try {
      await action()
    } catch (failure) {
      refusal = String((failure as Error).message)
    }
  }
  const host = {
    planner,
    act,
    left: () => left.signal,
    redraw: () => {},
    say: () => {},
  } as unknown as PanelHost
  const editor = new PlanEditor(host)
  const map = new MapPanel(host, editor, browserScheduler)
  await map.enter(area)
  onTestFinished(() => {
    left.abort()
    map.leave()
    area.remove()
  })
  const meet = (position: Place | null) => {
    Object.assign(vehicle, { connected: true, position })
    map.drawLayers()
  }
  /** Returns where the point has come to lie, or why there is none. */
  const click = () => {
    editor.chooseTool("add")
    const { left: x, top: y, width, height } = area.getBoundingClientRect()
    const middle = { clientX: x + width / 2, clientY: y + height / 2 }
    area.dispatchEvent(new MouseEvent("click", { bubbles: true, detail: 1, ...middle }))
    return refusal || planner.getSnapshot().plans[MISSION].at(-1)
  }
  return { map, meet, click }
}

type Opened = Awaited<ReturnType<typeof openMap>>

test.each<[string, (opened: Opened) => void, Place | string]>([
  ["at a desk: the first view", () => {}, FIRST_VIEW],
  ["beside a vehicle: its place", ({ meet }) => meet(FIELD), FIELD],
  [
    "when a real vehicle follows the simulated one: its place",
    ({ meet }) => [FIRST_VIEW, FIELD].map(meet),
    FIELD,
  ],
  ["before the first fix: none", ({ meet }) => meet(null), NOT_FOUND],
  [
    "once somebody has moved the map: what he chose",
    ({ map, meet }) => {
      map.panTo(OTHER_FIELD)
      meet(null)
      meet(FIELD)
    },
    OTHER_FIELD,
  ],
])("where a click sets its point %s", async (_name, happen, place) => {
  const opened = await openMap()
  happen(opened)
  const clicked = opened.click()
  if (typeof place === "string") expect(clicked).toBe(place)
  else expect(clicked).toMatchObject({ lat: expect.closeTo(place.lat, 2), lon: expect.closeTo(place.lon, 2) })
})

// What one redraw of the flight overview costs with the longest mission that a copter holds and a full track, while
// the vehicle moves and the map follows it. It should stay below 8 ms.
import { bench } from "vitest"
import { median } from "../src/basics/numbers"
import type { Plan } from "../src/screens/planner/plan/missionItems"
import { startApplication } from "../test/app/startApplication"
import { connectVehicle, openPage } from "../test/app/user"
import { ScriptedVehicle } from "../test/vehicle/ScriptedVehicle"
import { ONCE, record } from "./figures"

const ITEMS = 650
const TRACK_POINTS = 2000
const MEASURED_REDRAWS = 200

bench("the flight overview with 650 items and a track of 2,000 points", measure, ONCE)

async function measure(): Promise<void> {
  const app = await startApplication()
  const { page } = app
  await openPage(page, "飞行概览")
  const switchOff = await connectVehicle(page, new ScriptedVehicle({ parameters: { RC1_MIN: 1100 } }))
  await page.getByLabel("跟随飞控").check()
  await page.locator(".map-aircraft").waitFor()
  const times = await page.evaluate(timeRedraws, [ITEMS, TRACK_POINTS, MEASURED_REDRAWS] as const)
  record("Flight overview: a redraw with 650 items and a full track", median(times), "ms", { under: 8 })
  await app.close()
  await switchOff()
}

/** Runs in the page. It hands out the display frames itself, so that the track is full in seconds. */
async function timeRedraws([items, trackPoints, measured]: readonly [number, number, number]) {
  if (!corvaneLive) return []
  const { flightPlanner: planner, plannerTools } = corvaneLive
  const survey: Plan = Array.from({ length: items }, (_, index) => ({
    ...plannerTools.planPoint(39.85 + Math.floor(index / 26) * 0.004, 116.35 + (index % 26) * 0.004),
    frame: 0,
  }))
  planner.setPlan(survey)
  await new Promise(requestAnimationFrame)
  await new Promise(requestAnimationFrame)

  const waiting: FrameRequestCallback[] = []
  const lastRealFrame = new Promise(requestAnimationFrame)
  globalThis.requestAnimationFrame = draw => waiting.push(draw)
  // While the screen still waits for a real frame, it asks for none of ours, and nothing would be measured.
  await lastRealFrame
  const standing = planner.getSnapshot()
  const times: number[] = []
  for (let step = 0; step < trackPoints + measured; step++) {
    const place = { lat: 39.9 + Math.sin(step / 30) * 0.03, lon: 116.35 + step * 0.00005 }
    const moving = {
      ...standing,
      current: step,
      position: { ...place, alt: 80, relative: 30, heading: step % 360 },
    }
    Object.assign(planner, { getSnapshot: () => moving })
    const startMs = performance.now()
    planner.emit()
    if (waiting.length === 0) throw new Error("The screen has asked for no redraw")
    for (const draw of waiting.splice(0)) draw(startMs)
    document.body.getBoundingClientRect()
    times.push(performance.now() - startMs)
  }
  return times.slice(trackPoints)
}

// What a screen costs while a vehicle speaks. Each should stay below a tenth of one core.
import { setTimeout as pause } from "node:timers/promises"
import type { Page } from "playwright-core"
import type { ScriptedVehicle } from "../test/vehicle/ScriptedVehicle"
import { atRest } from "../test/vehicle/telemetry"
import type { Fields } from "../test/vehicle/wire"
import { record } from "./figures"

const MESSAGE_PERIOD_MS = 25
const SETTLING_MS = 2000

/** In seconds: of the page's process, and of the one thread that runs its code and its layout. */
type ProcessorTime = { readonly page: number; readonly thread: number }

/** Returns what ends the measuring. Unlike the clock's time, processor time hardly grows on a busy machine. */
export async function measureProcessorTime(page: Page): Promise<() => Promise<ProcessorTime>> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send("Performance.enable")
  const usedSoFar = async (): Promise<ProcessorTime> => {
    const { metrics } = await devtools.send("Performance.getMetrics")
    const read = (name: string) => metrics.find(metric => metric.name === name)?.value ?? Number.NaN
    return { page: read("ProcessTime"), thread: read("ThreadTime") }
  }
  const before = await usedSoFar()
  return async () => {
    const after = await usedSoFar()
    await devtools.detach()
    return { page: after.page - before.page, thread: after.thread - before.thread }
  }
}

/** Records the share of one core that the page takes, once it has settled. */
export async function recordPageLoad(name: string, page: Page, under = 10, seconds = 5): Promise<void> {
  await pause(SETTLING_MS)
  const endMeasuring = await measureProcessorTime(page)
  await pause(seconds * 1000)
  const used = await endMeasuring()
  record(`Page load: ${name}`, (used.thread / seconds) * 100, "% of a core", { under })
  console.log(`${name}: with painting, ${((used.page / seconds) * 100).toFixed(1)} % of a core`)
}

/** 40 a second. Every message differs from the one before, so that something changes with each drawing. */
export function sendSteadily(vehicle: ScriptedVehicle): () => void {
  vehicle.telemetry = {}
  const names = [
    "ATTITUDE",
    "GLOBAL_POSITION_INT",
    "SYS_STATUS",
    "GPS_RAW_INT",
    "RC_CHANNELS",
    "BATTERY_STATUS",
  ]
  let count = 0
  const timer = setInterval(() => {
    const name = names[count % names.length] ?? "ATTITUDE"
    const swing = Math.sin(count++ / 40)
    const changing: Readonly<Record<string, Fields>> = {
      ATTITUDE: { roll: swing / 3, pitch: swing / 5, yaw: swing },
      GLOBAL_POSITION_INT: { relative_alt: 12_000 + 3000 * swing, vz: -100 * swing },
      SYS_STATUS: { voltage_battery: 15_800 + 200 * swing, load: 230 + 30 * swing },
    }
    vehicle.say(name, { ...atRest[name], ...changing[name] })
  }, MESSAGE_PERIOD_MS)
  return () => clearInterval(timer)
}

// What the whole page costs while a vehicle sends 40 messages a second and the overview shows them. It should stay
// below a tenth of one core.
import { setTimeout as pause } from "node:timers/promises"
import { bench } from "vitest"
import { startApplication } from "../test/app/startApplication"
import { ScriptedVehicle } from "../test/vehicle/ScriptedVehicle"
import { listenTcp } from "../test/vehicle/sockets"
import { atRest } from "../test/vehicle/telemetry"
import type { Fields } from "../test/vehicle/wire"

const ONCE = { iterations: 1, time: 0, warmupIterations: 0, warmupTime: 0 }
const MESSAGE_PERIOD_MS = 25
const MEASURED_S = 10

bench("ten seconds of the overview, with 40 messages a second", measure, ONCE)

async function measure(): Promise<void> {
  const parameters = Object.fromEntries(
    Array.from({ length: 1300 }, (_, index) => [`BENCH_${index}`, index] as const),
  )
  const vehicle = new ScriptedVehicle({ parameters })
  const { port, close } = await listenTcp(vehicle)
  const app = await startApplication()
  const { page } = app
  await page.waitForSelector("#transport")
  await page.evaluate(port => corvaneLive?.connect("tcp", { host: "127.0.0.1", port: String(port) }), port)
  await page.waitForFunction(
    () => corvaneLive?.overview?.getSnapshot().parameters.status === "complete",
    undefined,
    { timeout: 60_000 },
  )
  const stopSending = sendSteadily(vehicle)
  await pause(3000)

  const devtools = await page.context().newCDPSession(page)
  await devtools.send("Performance.enable")
  /** Processor time so far: of the page's process, and of the one thread that runs its code and its layout. */
  const usedSeconds = async () => {
    const { metrics } = await devtools.send("Performance.getMetrics")
    const read = (name: string) => metrics.find(metric => metric.name === name)?.value ?? Number.NaN
    return { page: read("ProcessTime"), thread: read("ThreadTime") }
  }
  const before = await usedSeconds()
  await pause(MEASURED_S * 1000)
  const after = await usedSeconds()
  const share = (part: keyof typeof after) =>
    `${(((after[part] - before[part]) / MEASURED_S) * 100).toFixed(1)} %`
  console.log(`Its code and layout take ${share("thread")} of one core, its whole process ${share("page")}`)

  stopSending()
  await app.close()
  await close()
  vehicle.close()
}

/** Every message differs from the one before, so that something changes with each drawing. */
function sendSteadily(vehicle: ScriptedVehicle): () => void {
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

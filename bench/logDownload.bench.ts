// A verified download over a loopback link without loss, into the real window. The vehicle sends as fast as it can.
// It should reach 5 MB/s, with no display frame longer than 50 ms, also while the inspector counts every packet.
import { mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "playwright-core"
import { bench } from "vitest"
import { joinBytes } from "../src/basics/bytes"
import { startApplication } from "../test/app/startApplication"
import { connectVehicle, openPage, switchExpertMode } from "../test/app/user"
import { ScriptedVehicle } from "../test/vehicle/ScriptedVehicle"
import { encodeFrame } from "../test/vehicle/wire"
import { ONCE, record } from "./figures"
import { measureProcessorTime } from "./pageLoad"

/**
 * Downloads one log twice, first with the log page open and then with the inspector, and records
 * the rate and the longest frame of each. The scripted vehicle holds the finished packet stream in
 * memory, so encoding costs nothing while the clock runs. The timing happens inside the page,
 * while the processor time is read from outside around it. 140,000 packets of 90 bytes make the
 * 12.6 MB.
 */
const PACKET_BYTES = 90
const PACKETS = 140_000

bench("a verified download of 12.6 MB", measure, ONCE)

async function measure(): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), "corvane-bench-"))
  const app = await startApplication()
  const { page } = app
  await writeFile(join(app.userDataFolder, "log-download-directory.json"), JSON.stringify(folder))
  const switchOff = await connectVehicle(page, hastyVehicle())
  await switchExpertMode(page, true)
  for (const [name, screen] of Object.entries({ logs: "日志记录", inspector: "MAVLink 检查器" })) {
    await openPage(page, screen)
    // Lets the work of the page change die down, so that it counts neither as processor time nor
    // as a long frame.
    await page.waitForTimeout(1000)
    const endMeasuring = await measureProcessorTime(page)
    const { seconds, longestFrameMs } = await timeDownload(page)
    const { thread } = await endMeasuring()
    record(`Log download: on the ${name} page`, rateIn(seconds), "MB/s", { atLeast: 5 })
    record(`Log download: longest frame on the ${name} page`, longestFrameMs, "ms", { under: 50 })
    console.log(`${name}: by the page's own time, with saving, ${rateIn(thread).toFixed(1)} MB/s`)
  }
  await app.close()
  await switchOff()
  // Comes last, when the application that writes into the folder has ended.
  await rm(folder, { recursive: true })
}

/**
 * In MB/s: 2 seconds give 12.6 / 2 = 6.3, and the aim of 5 allows at most 2.52 seconds.
 */
const rateIn = (seconds: number): number => (PACKETS * PACKET_BYTES) / seconds / 1e6

/** The frames are made beforehand, and all sent at once. */
function hastyVehicle(): ScriptedVehicle {
  // The values run from 1 to 251 and are never zero, as MAVLink 2 cuts trailing zeros from a
  // payload. 251 is no multiple of 90, so neighbouring packets differ: they start with 1, 91, 181
  // and then 20.
  const bytes = Uint8Array.from({ length: PACKETS * PACKET_BYTES }, (_, at) => 1 + (at % 251))
  const stream = joinBytes(
    Array.from({ length: PACKETS }, (_, sequence) => {
      const ofs = sequence * PACKET_BYTES
      const fields = { id: 1, ofs, count: PACKET_BYTES, data: bytes.subarray(ofs, ofs + PACKET_BYTES) }
      return encodeFrame("LOG_DATA", fields, { system: 1, component: 1, sequence })
    }),
  )
  // All 49 share one array with the first log, so a long list takes no further memory.
  const older = Array.from({ length: 49 }, (_, index) => ({ id: index + 2, bytes, timeUtc: 1_700_000_000 }))
  const vehicle = new ScriptedVehicle({
    parameters: { LOG_BITMASK: 176126 },
    logs: [{ id: 1, bytes }, ...older],
  })
  // The answer is the whole stream, whatever offset and count the request names.
  vehicle.on("LOG_REQUEST_DATA", () => vehicle.sayBytes(stream))
  return vehicle
}

/** From the request to the end of the check. */
function timeDownload(page: Page): Promise<{ seconds: number; longestFrameMs: number }> {
  return page.evaluate(async () => {
    const logs = corvaneLive?.logRecording
    if (!logs) throw new Error("The page has not started")
    const startMs = performance.now()
    let drawnMs = startMs
    let longestFrameMs = 0
    // Not awaited yet, because the loop has to watch the frames meanwhile. The status must already
    // have changed when this call returns, or the loop would end at once.
    const download = logs.download(1)
    while (["downloading", "verifying"].includes(logs.getSnapshot().status)) {
      await new Promise(requestAnimationFrame)
      // Frames during the check move `drawnMs` on, and so count towards the seconds, but not
      // towards the longest frame.
      if (logs.getSnapshot().status === "downloading")
        longestFrameMs = Math.max(longestFrameMs, performance.now() - drawnMs)
      drawnMs = performance.now()
    }
    await download
    const { error, message } = logs.getSnapshot()
    // A download that failed its check must not leave a figure behind.
    if (!message.startsWith("完整性校验通过")) throw new Error(error)
    return { seconds: (drawnMs - startMs) / 1000, longestFrameMs }
  })
}

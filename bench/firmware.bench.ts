// How long a large firmware takes through a serial port, and whether the host goes on carrying a vehicle's link while
// it reads a manifest of the real one's size.
import { monitorEventLoopDelay } from "node:perf_hooks"
import { gzipSync } from "node:zlib"
import { bench } from "vitest"
import { flashOverNativeSerial } from "../src/host/firmware/flashOverNativeSerial"
import { entriesOf, readManifestInWorker } from "../src/host/firmware/manifestByBoard"
import { NativeSocketManager } from "../src/host/links/NativeSocketManager"
import { StandInBootloader } from "../test/firmware/StandInBootloader"
import { manifestAt } from "../test/firmware/samples"
import { someBytes } from "../test/support/meetDisk"
import { benchTime, ONCE, record } from "./figures"

/**
 * Measures flashing an image to a scripted bootloader, and the event loop's longest stall while a
 * worker reads a packed manifest. Both inputs are built as the module loads, so making them is
 * never timed. The flashing is timed in a single round; the manifest benchmark records the stall,
 * not how long the reading takes.
 */
const image = someBytes(2 * 1024 * 1024)

benchTime(
  "Firmware: 2 MB over a pseudo-terminal",
  async () => {
    // The flash is exactly as large as the image, so the image fills it to the last byte.
    const cable = await new StandInBootloader({ flashSize: image.length }).plugIn()
    const request = { id: "firmware-bench", path: cable.path, image: { boardId: 1013, image } }
    await flashOverNativeSerial(
      new NativeSocketManager(),
      request,
      () => {},
      new AbortController().signal,
    ).finally(() => cable.close())
  },
  undefined,
  1,
)

/** The sample's entries over and over, for 400 boards. */
function largeManifest(): Buffer {
  const text = manifestAt("https://firmware.example")
  const rows = text.slice(text.indexOf("[") + 1, text.lastIndexOf("]"))
  // With rows of 50,000 characters this makes 2,000 copies, five for each board from 1000 to 1399.
  // Copy 13 keeps the number 1013, which the benchmark looks up later.
  const copies = Array.from({ length: Math.ceil(100e6 / rows.length) }, (_, copy) =>
    rows.replaceAll("1013", String(1000 + (copy % 400))),
  )
  // An array in a template string is joined with commas, which is just what separates the rows in
  // JSON.
  return gzipSync(`{"firmware":[${copies}]}`)
}

const packed = largeManifest()

bench(
  "a manifest of 100 MB is read",
  async () => {
    const stalls = monitorEventLoopDelay({ resolution: 1 })
    stalls.enable()
    const manifest = await readManifestInWorker(
      new URL("../dist/host/manifestWorker.js", import.meta.url),
      packed,
    )
    if (entriesOf(manifest, 1013).entries.length === 0) throw new Error("The board has no builds")
    // Leaves the monitor's timer a chance to fire once more, so that a stall at the very end is
    // still counted. Its figures are in nanoseconds, hence the division by 1e6.
    await new Promise(resolve => setTimeout(resolve, 5))
    stalls.disable()
    record("Firmware: longest stall for a manifest of 100 MB", stalls.max / 1e6, "ms", { under: 50 })
  },
  ONCE,
)

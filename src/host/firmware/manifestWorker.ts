// The thread that reads the firmware manifest. It is built as a file of its own, beside the host's.
import { parentPort, workerData } from "node:worker_threads"
import { readManifest } from "./manifestByBoard"

const manifest = readManifest(workerData)
parentPort?.postMessage(
  manifest,
  [...manifest.values()].map(json => json.buffer),
)

// The thread that reads the firmware manifest. It is built as a file of its own, beside the host's.
import { parentPort, workerData } from "node:worker_threads"
import { readManifest } from "./manifestByBoard"

parentPort?.postMessage(readManifest(workerData))

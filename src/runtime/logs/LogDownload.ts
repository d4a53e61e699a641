// The plain log engine: it lists the vehicle's logs, and reads one without proof that it is whole.
// It holds one request at a time; a second one is refused, never queued.
import type { MavlinkMessage, MessageOf } from "../../contracts/messages"
import type { Cancellable } from "../../contracts/Scheduler"
import type { LogDownloadHost, OnboardLogEntry, OnTransferProgress } from "../../contracts/services"
import { deferred } from "../Waits"
import {
  EARLY_END,
  type EntryRange,
  isAnswered,
  LARGEST_LOG_BYTES,
  LOG_DATA_BYTES,
  type LogTarget,
  missingEntries,
  REST_OF_LOG,
  targetOf,
  WHOLE_LIST,
} from "./logMessages"

const REQUEST_TIMEOUT_MS = 20_000
const RESUMES = 3
const NO_VEHICLE = "Log retrieval requires an identified vehicle."

type Outcome<Value> = ReturnType<typeof deferred<Value>>

type ListRequest = Outcome<readonly OnboardLogEntry[]> & {
  readonly kind: "list"
  readonly entries: Map<number, OnboardLogEntry>
  /** Unknown until the first one has come. */
  count?: number
  asked: EntryRange
  retries: number
}

type DataRequest = Outcome<Uint8Array> & {
  readonly kind: "data"
  readonly id: number
  readonly buffer: Uint8Array
  readonly onProgress: OnTransferProgress | undefined
  /** Without a gap, from the beginning. */
  received: number
  retries: number
}

type LogRequest = ListRequest | DataRequest

export class LogDownload {
  readonly #host: LogDownloadHost
  readonly #timeoutMs: number
  #request: LogRequest | undefined
  #timer: Cancellable | undefined

  constructor(host: LogDownloadHost & { readonly requestTimeoutMs?: number }) {
    this.#host = host
    this.#timeoutMs = host.requestTimeoutMs ?? REQUEST_TIMEOUT_MS
  }

  get busy(): boolean {
    return this.#request !== undefined
  }

  /** A log is on its way, not the list of them. */
  get isReading(): boolean {
    return this.#request?.kind === "data"
  }

  /** By rising number. */
  async listLogs(): Promise<readonly OnboardLogEntry[]> {
    this.#assertFree()
    const request: ListRequest = {
      kind: "list",
      entries: new Map(),
      asked: WHOLE_LIST,
      retries: 0,
      ...deferred(),
    }
    this.#request = request
    this.#askForRest(request)
    return request.promise
  }

  async downloadLog(id: number, sizeBytes: number, onProgress?: OnTransferProgress): Promise<Uint8Array> {
    this.#assertFree()
    if (!(sizeBytes >= 0 && sizeBytes <= LARGEST_LOG_BYTES))
      throw new Error(
        `Log size ${sizeBytes} bytes is out of range (max ${LARGEST_LOG_BYTES}); refusing to allocate.`,
      )
    const buffer = new Uint8Array(sizeBytes)
    if (buffer.length === 0) {
      this.#sendEnd()
      return buffer
    }
    const request: DataRequest = {
      kind: "data",
      id,
      buffer,
      onProgress,
      received: 0,
      retries: 0,
      ...deferred(),
    }
    this.#request = request
    this.#askForRest(request)
    return request.promise
  }

  handleLogEntry({ id, numLogs, size, timeUtc }: MessageOf<"LOG_ENTRY">): void {
    const request = this.#request
    if (request?.kind !== "list") return
    if (!request.entries.has(id)) request.retries = 0
    if (numLogs > 0) request.entries.set(id, { id, sizeBytes: size, timeUtc })
    request.count = numLogs
    this.#armTimer(request)
    if (request.entries.size < numLogs) {
      if (isAnswered(request.asked, request.entries)) this.#askForRest(request)
      return
    }
    this.#close()
    request.resolve([...request.entries.values()].sort((a, b) => a.id - b.id))
  }

  handleLogData({ id, ofs, count, data }: MessageOf<"LOG_DATA">): void {
    const request = this.#request
    if (request?.kind !== "data" || request.id !== id) return
    this.#armTimer(request)
    const { buffer } = request
    if (ofs >= buffer.length) return
    const piece = data.subarray(0, Math.min(count, LOG_DATA_BYTES, buffer.length - ofs))
    buffer.set(piece, ofs)
    if (ofs > request.received) return
    request.received = Math.max(request.received, ofs + piece.length)
    request.onProgress?.({ bytesReceived: request.received, totalBytes: buffer.length })
    if (request.received === buffer.length) {
      this.#close()
      request.resolve(buffer)
    } else if (count < LOG_DATA_BYTES) {
      // A vehicle that can't read its card says so with an empty packet.
      this.#fail(request, new Error(EARLY_END))
    }
  }

  cancelAll(error: Error): void {
    if (this.#request) this.#fail(this.#request, error)
  }

  #assertFree(): void {
    if (this.#request) throw new Error("A log operation is already in progress.")
    if (!this.#host.getVehicle()) throw new Error(NO_VEHICLE)
  }

  #askForRest(request: LogRequest): void {
    if (request.kind === "list") request.asked = missingEntries(request.entries, request.count)
    this.#ask(request, target =>
      request.kind === "list"
        ? { type: "LOG_REQUEST_LIST", ...target, ...request.asked }
        : { type: "LOG_REQUEST_DATA", ...target, id: request.id, ofs: request.received, count: REST_OF_LOG },
    )
  }

  #ask(request: LogRequest, message: (target: LogTarget) => MavlinkMessage): void {
    const vehicle = this.#host.getVehicle()
    if (!vehicle) {
      this.#fail(request, new Error(NO_VEHICLE))
      return
    }
    this.#armTimer(request)
    // A vehicle that still looks through a full card ignores the repeated question, unless it is told to end.
    if (!isUnbegunList(request) || request.retries === 0) this.#sendEnd()
    this.#host.session.send(message(targetOf(vehicle))).catch(error => this.#fail(request, error))
  }

  #armTimer(request: LogRequest): void {
    this.#timer?.cancel()
    // A full card needs its time for the first entry. Then they come without a pause.
    const waits = request.kind === "data" ? 1 : resumesOf(request) + 1
    this.#timer = this.#host.scheduler.schedule(() => this.#timeOut(request), this.#timeoutMs / waits)
  }

  #timeOut(request: LogRequest): void {
    if (request.retries < resumesOf(request)) {
      request.retries++
      this.#askForRest(request)
      return
    }
    const text =
      request.kind === "data" && request.received === 0
        ? `No log data arrived after ${this.#timeoutMs}ms and ${RESUMES} retries. The autopilot may consider another log transfer active — disconnect other ground stations, or reboot the flight controller, and try again.`
        : `Timed out waiting for log ${request.kind} response after ${this.#timeoutMs}ms.`
    this.#fail(request, new Error(text))
  }

  #fail(request: LogRequest, error: unknown): void {
    if (request !== this.#request) return
    this.#close()
    request.reject(error instanceof Error ? error : new Error("Unknown log-download error."))
  }

  #close(): void {
    this.#timer?.cancel()
    this.#request = undefined
    this.#sendEnd()
  }

  #sendEnd(): void {
    const vehicle = this.#host.getVehicle()
    if (vehicle) this.#host.session.send({ type: "LOG_REQUEST_END", ...targetOf(vehicle) }).catch(() => {})
  }
}

const isUnbegunList = (request: LogRequest): boolean => request.kind === "list" && request.entries.size === 0
const resumesOf = (request: LogRequest): number => (isUnbegunList(request) ? 1 : RESUMES)

// How often the vehicle reports each message: the open page says what it can't do without, the link how much there is,
// and the vehicle's answer what holds. Whatever differs from that is asked for.
import { Turns } from "../../basics/Turns"
import type { MavlinkMessage, MavlinkMessageType } from "../../contracts/messages"
import type { Scheduler } from "../../contracts/Scheduler"
import type { AppendStatusEntry, SendCommand } from "../../contracts/services"
import { MAV_CMD, MAV_RESULT } from "../../protocol/enumerations"
import { MAVLINK_MESSAGE_IDS } from "../../protocol/messageCatalogue"
import { CommandUnanswered } from "../commands/CommandRefusal"
import { type Intervals, intervalsNeededBy, USUAL_INTERVALS } from "./liveTelemetryStreams"
import { StreamPace } from "./StreamPace"
import { TransferPace } from "./TransferPace"

/** The answers to more requests can't be told apart. */
const AT_A_TIME = 4
const MOST_TRIES = 10
/** A full radio holds answers back, and one that comes later may be taken for that of the next request. */
const ACK_TIMEOUT_MS = 3000

const QUICK_LOG_PIECES_PER_S = 220
const QUICK_TABLE_VALUES_PER_S = 40
const BESIDE_TRANSFER_US = 1_000_000
/** The vehicle drops what it can't forward at once: telemetry that just fits leaves next to nothing of a CAN bus. */
const BESIDE_BUS_US = 1_000_000
/** Whoever flies goes on seeing where the vehicle is. */
const BESIDE_BUS_ARMED_US = 200_000

const NEVER = -1
/** All compasses have reported by then, also to another ground station. */
const REPORTS_LAST_MS = 10_000

export type TelemetryRatesHost = {
  readonly scheduler: Scheduler
  readonly sendCommand: SendCommand
  readonly appendStatusEntry: AppendStatusEntry
  readonly isBusStarved: () => boolean
  /** Its values come one by one. */
  readonly isTableStreaming: () => boolean
}

/** No tries are left once the vehicle has answered. What it refuses may come at any rate. */
type Request = { readonly intervalUs: number; triesLeft: number; isRefused?: boolean }

export class TelemetryRates {
  readonly #host: TelemetryRatesHost
  readonly #turns = new Turns()
  /** In place of the usual intervals. 0 is the vehicle's own choice. */
  readonly #chosen = new Map<number, number>()
  readonly #requests = new Map<number, Request>()
  #needed: Intervals = new Map()
  #pace = new StreamPace()
  #log = new TransferPace(QUICK_LOG_PIECES_PER_S)
  #table = new TransferPace(QUICK_TABLE_VALUES_PER_S)
  #shortestUs = 0
  #compassBusyAtMs = Number.NEGATIVE_INFINITY
  #isAsking = false

  constructor(host: TelemetryRatesHost) {
    this.#host = host
  }

  showPage(page: string): void {
    this.#needed = intervalsNeededBy(page)
    const isLinked = this.#requests.size > 0
    if (isLinked) this.#askNow()
  }

  /** Notes how often the user wants a message. Returns what to ask the vehicle for. */
  want(messageId: number, intervalUs: number): number {
    this.#chosen.set(messageId, intervalUs)
    const dueUs = this.#dueUs(messageId)
    this.#requests.set(messageId, { intervalUs: dueUs, triesLeft: 0 })
    return dueUs
  }

  /** Takes every message of the vehicle. */
  hear({ type }: MavlinkMessage, isArmed: boolean): void {
    const nowMs = this.#host.scheduler.nowMs()
    if (type === "LOG_DATA") this.#log.hear(nowMs)
    if (type === "PARAM_VALUE" && this.#host.isTableStreaming()) this.#table.hear(nowMs)
    this.#followCompasses(type, nowMs)
    const isBusStarved = this.#host.isBusStarved()
    this.#judgePace(type, nowMs, isArmed, isBusStarved || this.#log.isRead(nowMs))
    const besideBusUs = isArmed ? BESIDE_BUS_ARMED_US : BESIDE_BUS_US
    const shortestUs = Math.max(
      this.#pace.shortestUs,
      this.#log.isSlow(nowMs) || this.#table.isSlow(nowMs) ? BESIDE_TRANSFER_US : 0,
      isBusStarved ? besideBusUs : 0,
    )
    if (shortestUs === this.#shortestUs) return
    this.#shortestUs = shortestUs
    const news =
      shortestUs > 0
        ? `The link is slow: telemetry comes every ${shortestUs / 1_000_000} s at the most.`
        : "Telemetry comes at its usual rates again."
    this.#host.appendStatusEntry("info", news)
    this.#askNow()
  }

  /** For each heartbeat. Fails when a request can't be sent. */
  async ask(): Promise<void> {
    const due = this.#isAsking ? [] : this.#findChanges()
    if (due.length === 0) return
    const isCurrent = this.#turns.join()
    const askInTurn = async () => {
      for (let id = due.shift(); id !== undefined && isCurrent(); id = due.shift()) await this.#ask(id)
    }
    this.#isAsking = true
    try {
      await Promise.all(Array.from({ length: AT_A_TIME }, askInTurn))
    } finally {
      if (isCurrent()) this.#isAsking = false
    }
  }

  /** The vehicle may have started anew, and then nothing holds that it was asked for. */
  forget(): void {
    this.#turns.begin()
    this.#isAsking = false
    this.#chosen.clear()
    this.#requests.clear()
  }

  /** The link has ended, or is new. */
  reset(): void {
    this.forget()
    this.#pace = new StreamPace()
    this.#log = new TransferPace(QUICK_LOG_PIECES_PER_S)
    this.#table = new TransferPace(QUICK_TABLE_VALUES_PER_S)
    this.#shortestUs = 0
  }

  #dueUs(messageId: number): number {
    const usualUs = this.#chosen.get(messageId) ?? USUAL_INTERVALS.get(messageId) ?? 0
    const neededUs = this.#needed.get(messageId) ?? Number.POSITIVE_INFINITY
    if (usualUs > 0) return Math.min(Math.max(usualUs, this.#shortestUs), neededUs)
    return Number.isFinite(neededUs) ? neededUs : usualUs
  }

  /** What a page needed that is closed by now is the vehicle's own choice again. */
  #findChanges(): number[] {
    const ids = new Set([...USUAL_INTERVALS.keys(), ...this.#needed.keys(), ...this.#requests.keys()])
    return [...ids].filter(id => {
      const request = this.#requests.get(id)
      return request?.intervalUs !== this.#dueUs(id) || request.triesLeft > 0
    })
  }

  async #ask(messageId: number): Promise<void> {
    const intervalUs = this.#dueUs(messageId)
    const last = this.#requests.get(messageId)
    const triesLeft = last?.intervalUs === intervalUs ? last.triesLeft : MOST_TRIES
    const request: Request = { intervalUs, triesLeft: triesLeft - 1 }
    this.#requests.set(messageId, request)
    const options = { waitForAck: true, ackTimeoutMs: ACK_TIMEOUT_MS, rejectAckOnFailure: false }
    const params = [messageId, intervalUs, 0, 0, 0, 0, 0] as const
    try {
      const answer = await this.#host.sendCommand(MAV_CMD.SET_MESSAGE_INTERVAL, params, options)
      request.triesLeft = 0
      request.isRefused = answer?.result !== MAV_RESULT.ACCEPTED
    } catch (failure) {
      if (!(failure instanceof CommandUnanswered)) throw failure
    }
  }

  /** Our requests may be lost, or another station may have asked for less: then the link isn't slow. */
  #judgePace(type: MavlinkMessageType, nowMs: number, isArmed: boolean, isLinkShared: boolean): void {
    const wasInDoubt = this.#pace.isInDoubt
    const attitude = this.#requests.get(MAVLINK_MESSAGE_IDS.ATTITUDE)
    const channels = this.#requests.get(MAVLINK_MESSAGE_IDS.RC_CHANNELS)
    const intervalOf = (request?: Request) => (request && !request.isRefused ? request.intervalUs : 0)
    const asked = { ATTITUDE: intervalOf(attitude), RC_CHANNELS: intervalOf(channels) }
    this.#pace.hear(type, nowMs, isLinkShared ? undefined : asked, isArmed)
    if (!this.#pace.isInDoubt || wasInDoubt) return
    for (const request of [attitude, channels]) if (request) request.triesLeft = MOST_TRIES
    this.#askNow()
  }

  /** A full link may lose the next heartbeats. */
  #askNow(): void {
    this.ask().catch(() => {})
  }

  /** A vehicle repeats the reports of its last calibration until it restarts, and they fill a slow radio. */
  #followCompasses(type: MavlinkMessageType, nowMs: number): void {
    if (type === "MAG_CAL_PROGRESS") {
      this.#compassBusyAtMs = nowMs
      this.#chosen.delete(MAVLINK_MESSAGE_IDS.MAG_CAL_REPORT)
    }
    if (type === "MAG_CAL_REPORT" && nowMs - this.#compassBusyAtMs > REPORTS_LAST_MS)
      this.#chosen.set(MAVLINK_MESSAGE_IDS.MAG_CAL_REPORT, NEVER)
  }
}

// How often the vehicle reports each message: the open page says what it can't do without, the link how much there is,
// and what comes tells whether the vehicle has heard. Whatever differs from that is asked for.
import { Turns } from "../../basics/Turns"
import type { MavlinkMessage, MavlinkMessageType } from "../../contracts/messages"
import type { Scheduler } from "../../contracts/Scheduler"
import type { AppendStatusEntry, SendCommand } from "../../contracts/services"
import { MAV_CMD } from "../../protocol/enumerations"
import { definitionOf, MAVLINK_MESSAGE_IDS } from "../../protocol/messageCatalogue"
import { CommandUnanswered } from "../commands/CommandRefusal"
import { type Arrivals, ArrivalWindow } from "./ArrivalWindow"
import { intervalsNeededBy, USUAL_INTERVALS } from "./liveTelemetryStreams"
import { StreamPace } from "./StreamPace"
import { StreamRequest } from "./StreamRequest"
import { TransferPace } from "./TransferPace"

/** The answers to more than four can't be told apart, and others ask for messages, too. */
const AT_A_TIME = 3
/** A full radio holds answers back, and one that comes later may be taken for that of the next request. */
const ACK_TIMEOUT_MS = 3000

const QUICK_LOG_PIECES_PER_S = 220
const QUICK_TABLE_VALUES_PER_S = 40
const BESIDE_TRANSFER_US = 1_000_000
/** The vehicle drops what it can't forward at once: telemetry that just fits leaves next to nothing of a CAN bus. */
const BESIDE_BUS_US = 1_000_000
/** Whoever flies goes on seeing where the vehicle is. */
const BESIDE_BUS_ARMED_US = 200_000

/** Of a rarer message, one more or less says nothing. */
const TELLING_COUNT = 2

const NEVER = -1
/** All compasses have reported by then, also to another ground station. */
const REPORTS_LAST_MS = 10_000

export type TelemetryRatesHost = {
  readonly scheduler: Scheduler
  readonly sendCommand: SendCommand
  readonly appendStatusEntry: AppendStatusEntry
  readonly isBusStarved: () => boolean
  readonly isLogRead: () => boolean
  /** Its values come one by one. */
  readonly isTableStreaming: () => boolean
}

export class TelemetryRates {
  readonly #host: TelemetryRatesHost
  readonly #turns = new Turns()
  /** In place of the usual intervals. 0 is the vehicle's own choice. */
  readonly #chosen = new Map<number, number>()
  readonly #requests = new Map<number, StreamRequest>()
  /** The requests whose answer is still awaited. */
  readonly #asking = new Set<number>()
  readonly #window = new ArrivalWindow()
  #needed = intervalsNeededBy("")
  #pace = new StreamPace()
  #log = new TransferPace(QUICK_LOG_PIECES_PER_S)
  #table = new TransferPace(QUICK_TABLE_VALUES_PER_S)
  #shortestUs = 0
  #compassBusyAtMs = Number.NEGATIVE_INFINITY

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
    this.#requests.set(messageId, new StreamRequest(dueUs, { isUsers: true }))
    return dueUs
  }

  /** Takes every message of the vehicle. */
  hear({ type }: MavlinkMessage, isArmed: boolean): void {
    const nowMs = this.#host.scheduler.nowMs()
    this.#log.hear(type === "LOG_DATA", this.#host.isLogRead(), nowMs)
    this.#table.hear(type === "PARAM_VALUE", this.#host.isTableStreaming(), nowMs)
    this.#followCompasses(type, nowMs)
    const isBusStarved = this.#host.isBusStarved()
    const arrivals = this.#window.hear(type, nowMs, isBusStarved || this.#log.isRead(nowMs))
    if (arrivals) this.#judge(arrivals, isArmed)
    const besideBusUs = isArmed ? BESIDE_BUS_ARMED_US : BESIDE_BUS_US
    const shortestUs = Math.max(
      this.#pace.shortestUs,
      this.#log.isSlow || this.#table.isSlow ? BESIDE_TRANSFER_US : 0,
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
    const isCurrent = this.#turns.join()
    const askInTurn = async () => {
      for (let id = this.#nextChange(); id !== undefined && isCurrent(); id = this.#nextChange()) {
        this.#asking.add(id)
        try {
          await this.#ask(id)
        } finally {
          if (isCurrent()) this.#asking.delete(id)
        }
      }
    }
    const free = AT_A_TIME - this.#asking.size
    await Promise.all(Array.from({ length: free }, askInTurn))
  }

  /** The vehicle may have started anew, and then nothing holds that it was asked for. */
  forget(): void {
    this.#turns.begin()
    this.#asking.clear()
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
  #nextChange(): number | undefined {
    const ids = new Set([...USUAL_INTERVALS.keys(), ...this.#needed.keys(), ...this.#requests.keys()])
    const free = [...ids].filter(id => !this.#asking.has(id))
    const askedUs = (id: number) => (this.#needed.has(id) ? 0 : (this.#requests.get(id)?.intervalUs ?? 0))
    const changed = free.filter(id => this.#requests.get(id)?.intervalUs !== this.#dueUs(id))
    // A full link is relieved soonest by its quickest streams.
    const [next] = changed.sort((one, other) => askedUs(one) - askedUs(other))
    const nowMs = this.#host.scheduler.nowMs()
    const isToBeMade = (id: number) => this.#requests.get(id)?.isToBeMade(nowMs)
    return next ?? [...this.#requests.keys()].find(id => free.includes(id) && isToBeMade(id))
  }

  async #ask(messageId: number): Promise<void> {
    const intervalUs = this.#dueUs(messageId)
    const last = this.#requests.get(messageId)
    const request = last?.intervalUs === intervalUs ? last : new StreamRequest(intervalUs)
    // Whatever was asked for longest ago is next.
    this.#requests.delete(messageId)
    this.#requests.set(messageId, request)
    request.noteTry(this.#host.scheduler.nowMs())
    const options = { waitForAck: true, ackTimeoutMs: ACK_TIMEOUT_MS, rejectAckOnFailure: false }
    const params = [messageId, intervalUs, 0, 0, 0, 0, 0] as const
    try {
      const answer = await this.#host.sendCommand(MAV_CMD.SET_MESSAGE_INTERVAL, params, options)
      if (answer) request.hearAnswer(answer)
    } catch (failure) {
      if (!(failure instanceof CommandUnanswered)) throw failure
    }
  }

  /** A weak or full link takes its part of every message. One that comes less than the others wasn't asked for. */
  #judge({ passedMs, counts }: Arrivals, isArmed: boolean): void {
    const streams = [...this.#requests]
      .filter(([, { intervalUs }]) => intervalUs > 0)
      .map(([id, request]) => {
        const type = definitionOf(id)?.type
        return {
          request,
          due: (passedMs * 1000) / request.intervalUs,
          came: (type && counts.get(type)) ?? 0,
        }
      })
    const share = shareOf(streams.filter(({ request }) => request.tellsOfLink))
    for (const { request, due, came } of streams) request.compare(due * (share ?? 1), came)
    if (share !== undefined) this.#pace.judge(share, isArmed)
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

type Stream = { readonly due: number; readonly came: number }

/**
 * A weak link takes as much of each, a full one most of a few: of large ones, and of those that the vehicle sends last. So
 * large losses count for more. Leaves out what the vehicle has nothing to say about, and what it still sends more often than
 * it was asked to.
 */
function shareOf(streams: readonly Stream[]): number | undefined {
  const losses = streams
    .filter(({ due, came }) => due >= TELLING_COUNT && came > 0 && came < 1.5 * due)
    .map(({ due, came }) => Math.max(0, 1 - (came + 0.5) / due))
  return losses.length > 0 ? 1 - Math.hypot(...losses) / Math.sqrt(losses.length) : undefined
}

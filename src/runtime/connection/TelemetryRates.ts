// How often the vehicle reports each message: what the screens have asked for, as far as the link carries it.
import { Turns } from "../../basics/Turns"
import type { MavlinkMessage } from "../../contracts/messages"
import type { Scheduler } from "../../contracts/Scheduler"
import type { AppendStatusEntry, SendCommand } from "../../contracts/services"
import { MAV_CMD } from "../../protocol/enumerations"
import { MAVLINK_MESSAGE_IDS } from "../../protocol/messageCatalogue"
import { LinkLoad } from "./LinkLoad"
import { LiveTelemetryStreams } from "./liveTelemetryStreams"

const ACK_TIMEOUT_MS = 1500
const TRIES = 4

const STREAM_IDS: ReadonlyMap<string, number> = new Map(
  LiveTelemetryStreams.map(({ label, messageId }) => [label, messageId]),
)

export type TelemetryRatesHost = {
  readonly scheduler: Scheduler
  readonly sendCommand: SendCommand
  readonly appendStatusEntry: AppendStatusEntry
  readonly isBusStarved: () => boolean
}

export class TelemetryRates {
  readonly #host: TelemetryRatesHost
  readonly #turns = new Turns()
  /** Intervals by message id, in microseconds. 0 is the vehicle's own choice, and -1 never. */
  readonly #wanted = new Map<number, number>()
  readonly #asked = new Map<number, number>()
  readonly #heard = new Set<string>()
  #load = new LinkLoad()
  #isAdjusting = false

  constructor(host: TelemetryRatesHost) {
    this.#host = host
  }

  /** Notes how often somebody wants a message. Returns what to ask the vehicle for. */
  want(messageId: number, intervalUs: number): number {
    this.#wanted.set(messageId, intervalUs)
    const allowedUs = this.#allow(intervalUs)
    this.#asked.set(messageId, allowedUs)
    return allowedUs
  }

  /** Takes every message of the vehicle. */
  hear({ type }: MavlinkMessage, isArmed: boolean): void {
    this.#heard.add(type)
    const { shortestUs: before, isInDoubt: wasInDoubt } = this.#load
    const isSettled = !this.#isAdjusting && this.#heard.has("ATTITUDE")
    const attitudeUs = isSettled ? (this.#asked.get(MAVLINK_MESSAGE_IDS.ATTITUDE) ?? 0) : 0
    this.#load.hear(type, this.#host.scheduler.nowMs(), attitudeUs, isArmed, this.#host.isBusStarved())
    const { shortestUs, isInDoubt } = this.#load
    if (isInDoubt && !wasInDoubt) this.#repeatAttitude(attitudeUs)
    if (shortestUs === before) return
    const news =
      shortestUs > 0
        ? `The link is slow: telemetry comes every ${shortestUs / 1_000_000} s at the most.`
        : "Telemetry comes at its usual rates again."
    this.#host.appendStatusEntry("info", news)
    void this.#adjust()
  }

  /** The link has ended, or is new. */
  reset(): void {
    this.#turns.begin()
    this.#isAdjusting = false
    this.#wanted.clear()
    this.#asked.clear()
    this.#heard.clear()
    this.#load = new LinkLoad()
  }

  /** Our request may be lost, or another station may have asked for less: then the link isn't slow. */
  #repeatAttitude(intervalUs: number): void {
    this.#host
      .sendCommand(MAV_CMD.SET_MESSAGE_INTERVAL, [MAVLINK_MESSAGE_IDS.ATTITUDE, intervalUs, 0, 0, 0, 0, 0])
      .catch(() => {})
  }

  #allow(intervalUs: number): number {
    return intervalUs > 0 ? Math.max(intervalUs, this.#load.shortestUs) : intervalUs
  }

  /** Asks anew for each stream whose rate has changed, until the vehicle answers: the link is known to lose things. */
  async #adjust(): Promise<void> {
    if (this.#isAdjusting) return
    this.#isAdjusting = true
    const isCurrent = this.#turns.join()
    for (let change = this.#nextChange(); change; change = this.#nextChange()) {
      const [messageId, intervalUs] = change
      for (let tries = 0, isAnswered = false; tries < TRIES && !isAnswered; tries++) {
        isAnswered = await this.#ask(messageId, intervalUs)
        if (!isCurrent()) return
      }
      this.#asked.set(messageId, intervalUs)
    }
    this.#isAdjusting = false
  }

  /** The most frequent first. What never came takes nothing from the link, and may be refused again. */
  #nextChange(): readonly [messageId: number, intervalUs: number] | undefined {
    const ids = [...this.#heard].map(type => STREAM_IDS.get(type) ?? Number.NaN)
    return ids
      .map(messageId => [messageId, this.#allow(this.#wanted.get(messageId) ?? 0)] as const)
      .filter(([messageId, intervalUs]) => intervalUs > 0 && this.#asked.get(messageId) !== intervalUs)
      .sort(([one], [other]) => (this.#wanted.get(one) ?? 0) - (this.#wanted.get(other) ?? 0))[0]
  }

  #ask(messageId: number, intervalUs: number): Promise<boolean> {
    const waiting = { waitForAck: true, ackTimeoutMs: ACK_TIMEOUT_MS, rejectAckOnFailure: false }
    return this.#host
      .sendCommand(MAV_CMD.SET_MESSAGE_INTERVAL, [messageId, intervalUs, 0, 0, 0, 0, 0], waiting)
      .then(
        () => true,
        () => false,
      )
  }
}

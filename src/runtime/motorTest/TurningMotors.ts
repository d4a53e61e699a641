// Knows which motors may be turning on the bench, and stops them. A stop that gets no answer is repeated by itself until
// the vehicle has answered one, or stops by its own clock. One record serves the whole page: what was left turning when
// a link broke is stopped over the next one, and meanwhile every page can warn of it.
import { sleepOn } from "../../basics/deadlines"
import { ListenerSet } from "../../basics/ListenerSet"
import { Turns } from "../../basics/Turns"
import type { Held } from "../../contracts/pages"
import type { Scheduler } from "../../contracts/Scheduler"
import type { SendCommand } from "../../contracts/services"
import { stopMotors } from "./motorCommands"

/** A closing link stays open for a second, so that three stops can leave. */
const STOP_PERIOD_MS = 400
/** Whoever wants a stop hears after this time that none was answered. The stops go on. */
const PATIENCE_MS = 3000
/** Many radios answer later than the second stop leaves. */
const WARN_AFTER_STOPS = 3
/** So late a start may still arrive. Only then does the vehicle's clock begin. */
const LATEST_START_MS = 3000

export class TurningMotors {
  readonly #scheduler: Scheduler
  readonly #listeners = new ListenerSet<void>()
  readonly #turns = new Turns()
  /** By their places in the test order. */
  #places: readonly number[] = []
  #untilMs = 0
  #send: SendCommand = async () => undefined
  #stopping: Promise<boolean> | undefined
  #isStopOverdue = false

  constructor(scheduler: Scheduler) {
    this.#scheduler = scheduler
  }

  /** Tells when `isStopOverdue` has changed. */
  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener)

  get places(): readonly number[] {
    return this.#isTimeOver() ? [] : this.#places
  }

  /** A closed window can't repeat its stop, nor send one over the next link. */
  held(): Held {
    return this.places.length > 0 ? { closing: "停止未获确认，电机可能仍在转动。" } : {}
  }

  /** Some stop has no answer yet. */
  get isStopping(): boolean {
    return this.#stopping !== undefined
  }

  /** Motors may be turning although they were told to stop. */
  get isStopOverdue(): boolean {
    return this.#isStopOverdue
  }

  /** The vehicle has one clock for all: each start sets it anew. */
  started(place: number, seconds: number): void {
    this.#places = [...new Set([...this.places, place])]
    this.#untilMs = Math.max(this.#untilMs, this.#scheduler.nowMs() + seconds * 1000 + LATEST_START_MS)
  }

  /** The vehicle has stopped them by its own clock, or has restarted. */
  stopped(): void {
    this.#turns.begin()
    // What is told to stop from now on gets stops of its own.
    this.#stopping = undefined
    this.#places = []
    this.#untilMs = 0
    this.#setOverdue(false)
  }

  /** The first stop leaves before the first wait. False when none was accepted in time. */
  stop(send: SendCommand): Promise<boolean> {
    const accepted = this.keepStopping(send)
    return Promise.race([accepted, sleepOn(this.#scheduler, PATIENCE_MS).then(() => false)])
  }

  /** Over a new link the stops go on with its `send`. */
  keepStopping(send: SendCommand): Promise<boolean> {
    this.#send = send
    this.#stopping ??= this.#repeatStop()
    return this.#stopping
  }

  async #repeatStop(): Promise<boolean> {
    const isWanted = this.#turns.join()
    const givesUpAtMs = this.#scheduler.nowMs() + PATIENCE_MS
    let answer: Awaited<ReturnType<typeof stopMotors>>
    for (let stops = 1; ; stops++) {
      const pause = sleepOn(this.#scheduler, STOP_PERIOD_MS)
      const places = this.#places.length > 0 ? this.#places : [1]
      answer = await stopMotors(this.#send, places, STOP_PERIOD_MS)
      if (answer !== "none" || !isWanted()) break
      this.#setOverdue(stops >= WARN_AFTER_STOPS && !this.#isTimeOver())
      // A closed link fails at once.
      await pause
      if (!isWanted() || (this.#isTimeOver() && this.#scheduler.nowMs() >= givesUpAtMs)) break
    }
    if (isWanted()) this.stopped()
    return answer === "accepted"
  }

  #isTimeOver(): boolean {
    return this.#scheduler.nowMs() >= this.#untilMs
  }

  #setOverdue(isOverdue: boolean): void {
    if (isOverdue === this.#isStopOverdue) return
    this.#isStopOverdue = isOverdue
    this.#listeners.tell()
  }
}

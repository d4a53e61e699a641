// The list of messages that every screen shows: what the vehicle says, and what the program itself reports.
// Whoever expects a certain word of the vehicle can wait for it here.
import type { Scheduler } from "../../contracts/Scheduler"
import type { StatusLevel, StatusTextEntry } from "../../contracts/vehicle"
import { MAV_SEVERITY } from "../../protocol/enumerations"
import { isBannerLine } from "../board/bootBanner"
import { deferred } from "../Waits"
import { normalizePreArmText } from "./preArmText"

const MAX_ENTRIES = 500
const BANNER_REPEATS_FOR_MS = 20_000

/** A word that the vehicle is expected to say from now on. */
export type ExpectedStatusText = {
  /** Completes when the vehicle has said it since; fails when it does not within this time. */
  readonly within: (timeoutMs: number) => Promise<void>
  readonly stop: () => void
}

type Listener = { readonly text: string; readonly heard: () => void }

export class StatusTexts {
  readonly #scheduler: Scheduler
  readonly #listeners = new Set<Listener>()
  #entries: readonly StatusTextEntry[] = []

  constructor(scheduler: Scheduler) {
    this.#scheduler = scheduler
  }

  /** Newest first. Every change makes a new list. */
  get entries(): readonly StatusTextEntry[] {
    return this.#entries
  }

  addVehicleText(severity: StatusLevel, text: string): void {
    if (isBannerLine(text) && this.#hasJustSaid(text)) return
    // A complaint about arming repeats as long as it holds: it moves to the top instead of filling the list.
    const repeated =
      normalizePreArmText(text) === undefined ? undefined : this.#entries.find(entry => entry.text === text)
    const others = repeated ? this.#entries.filter(entry => entry !== repeated) : this.#entries
    this.#put({ severity, text, source: "STATUSTEXT" }, others)
    for (const listener of [...this.#listeners]) if (text.includes(listener.text)) listener.heard()
  }

  addOwnLine(severity: StatusLevel, text: string, isForPilot = false): void {
    const newest = this.#entries[0]
    if (newest?.severity === severity && newest.text === text) return
    const source = isForPilot ? ({ source: "PROGRAM" } as const) : {}
    // What a weak link makes the program say again and again would push out all that the vehicle has said.
    const others = this.#entries.filter(entry => entry.text !== text)
    this.#put({ severity, text, ...source }, others)
  }

  clear(): void {
    this.#entries = []
  }

  expect(text: string): ExpectedStatusText {
    const { promise, resolve, reject } = deferred<void>()
    const listener: Listener = {
      text,
      heard: () => {
        this.#listeners.delete(listener)
        resolve()
      },
    }
    this.#listeners.add(listener)
    const stop = () => void this.#listeners.delete(listener)
    return {
      stop,
      within: async timeoutMs => {
        const timer = this.#scheduler.schedule(() => {
          stop()
          reject(new Error(`Timed out after ${timeoutMs}ms waiting for STATUSTEXT containing "${text}".`))
        }, timeoutMs)
        await promise.finally(() => timer.cancel())
      },
    }
  }

  /** Completes at once when any line, however old, contains the text already. */
  async waitFor(text: string, timeoutMs: number): Promise<void> {
    if (this.#entries.some(entry => entry.text.includes(text))) return
    await this.expect(text).within(timeoutMs)
  }

  /** The vehicle may be another one from now on: nothing that it says answers an earlier wait. */
  forgetListeners(): void {
    this.#listeners.clear()
  }

  /** The banner is asked for again when its lines got lost, and would push the news down. */
  #hasJustSaid(text: string): boolean {
    const sinceMs = this.#scheduler.nowMs() - BANNER_REPEATS_FOR_MS
    return this.#entries.some(entry => entry.text === text && entry.receivedAtMs > sinceMs)
  }

  #put(said: Omit<StatusTextEntry, "receivedAtMs" | "dateMs">, others: readonly StatusTextEntry[]): void {
    const entry = { ...said, receivedAtMs: this.#scheduler.nowMs(), dateMs: this.#scheduler.nowUnixMs() }
    this.#entries = [entry, ...others.slice(0, MAX_ENTRIES - 1)]
  }
}

export function statusSeverityName(severity: number): StatusLevel {
  if (severity <= MAV_SEVERITY.ERROR) return "error"
  return severity === MAV_SEVERITY.WARNING ? "warning" : "info"
}

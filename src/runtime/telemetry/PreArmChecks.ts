// Why the vehicle will not arm. It complains in status texts, so while it is disarmed we ask it to check again
// every few seconds: a complaint that isn't repeated has been settled and disappears.

import { Turns } from "../../basics/Turns"
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import type { SendCommand } from "../../contracts/services"
import type {
  PreArmIssue,
  PreArmLiveCheck,
  PreArmStatus,
  StatusLevel,
  VehicleIdentity,
} from "../../contracts/vehicle"
import { MAV_CMD, MAV_RESULT } from "../../protocol/enumerations"
import { normalizePreArmText } from "./preArmText"
import { readSensorBit, type SysStatus } from "./sensorHealth"

const PREARM_CHECK_BIT = 28
const REFRESH_INTERVAL_MS = 3000
const POLLED_ISSUE_TTL_MS = 8000
/** Without the poll the vehicle repeats its complaints only now and then. */
const UNPOLLED_ISSUE_TTL_MS = 60_000
const LIVE_CHECK_FRESH_MS = 5000

export type PreArmChecksHost = {
  readonly scheduler: Scheduler
  readonly vehicle: () => VehicleIdentity | undefined
  readonly sendCommand: SendCommand
  /** A file on its way slows everything else down, complaints too. */
  readonly isTransferInFlight: () => boolean
  readonly emit: () => void
  readonly preArmRefreshIntervalMs?: number
  readonly preArmIssueTtlPolledMs?: number
}

export class PreArmChecks {
  readonly #host: PreArmChecksHost
  readonly #refreshIntervalMs: number
  /** By text, the latest first. */
  #issues: ReadonlyMap<string, PreArmIssue> = new Map()
  #liveCheck: PreArmLiveCheck | undefined
  #expiryTimer: Cancellable | undefined
  #refreshTimer: Cancellable | undefined
  #refreshSupported = true
  /** The vehicle took the last request to check. */
  #refreshActive = false
  #isPolling = false
  /** One for each link: the answer to a poll of an earlier one counts for nothing. */
  readonly #turns = new Turns()

  constructor(host: PreArmChecksHost) {
    this.#host = host
    this.#refreshIntervalMs = host.preArmRefreshIntervalMs ?? REFRESH_INTERVAL_MS
  }

  get issues(): ReadonlyMap<string, PreArmIssue> {
    return this.#issues
  }

  get issueTtlMs(): number {
    if (!this.#refreshActive || this.#host.isTransferInFlight()) return UNPOLLED_ISSUE_TTL_MS
    return this.#host.preArmIssueTtlPolledMs ?? POLLED_ISSUE_TTL_MS
  }

  /** Takes any text of the vehicle; only a complaint about arming counts. */
  record(vehicleText: string, severity: StatusLevel): void {
    const text = normalizePreArmText(vehicleText)
    if (text === undefined) return
    const lastSeenAtMs = this.#host.scheduler.nowMs()
    const firstSeenAtMs = this.#issues.get(text)?.firstSeenAtMs ?? lastSeenAtMs
    const others = [...this.#issues].filter(([known]) => known !== text)
    this.#issues = new Map([[text, { text, severity, firstSeenAtMs, lastSeenAtMs }], ...others])
    this.#scheduleExpiry()
  }

  processSysStatus(status: SysStatus, nowMs: number): void {
    const { present, enabled, healthy } = readSensorBit(status, PREARM_CHECK_BIT)
    this.#liveCheck = { present, enabled, passing: healthy, lastSeenAtMs: nowMs }
    if (present && enabled && healthy && this.#issues.size > 0) {
      this.#issues = new Map()
      this.#clearExpiry()
    }
  }

  getStatus(): PreArmStatus {
    const nowMs = this.#host.scheduler.nowMs()
    this.#prune(nowMs)
    const issues = [...this.#issues.values()]
    const check = this.#liveCheck
    const liveCheck = check && nowMs - check.lastSeenAtMs <= LIVE_CHECK_FRESH_MS ? check : undefined
    return {
      healthy: liveCheck?.present && liveCheck.enabled ? liveCheck.passing : issues.length === 0,
      issues,
      ...(issues[0] && { lastUpdatedAtMs: issues[0].lastSeenAtMs }),
      ...(liveCheck && { liveCheck }),
    }
  }

  ensureRefresh(): void {
    if (this.#refreshTimer || !this.#refreshSupported) return
    this.#refreshTimer = this.#host.scheduler.repeat(() => void this.refresh(), this.#refreshIntervalMs)
    void this.refresh()
  }

  /** Never fails. */
  async refresh(): Promise<void> {
    if (this.#isPolling || !this.#refreshSupported) return
    if (this.#host.vehicle()?.armed !== false) return this.#setRefreshActive(false)
    const isCurrent = this.#turns.join()
    this.#isPolling = true
    const result = await this.#host
      .sendCommand(MAV_CMD.RUN_PREARM_CHECKS, [0, 0, 0, 0, 0, 0, 0], {
        waitForAck: true,
        ackTimeoutMs: this.#refreshIntervalMs,
        rejectAckOnFailure: false,
      })
      .then(ack => ack?.result)
      .catch(() => undefined)
    if (!isCurrent()) return
    this.#isPolling = false
    if (result === MAV_RESULT.UNSUPPORTED) {
      this.#refreshSupported = false
      this.clearRefresh()
    }
    this.#setRefreshActive(result === MAV_RESULT.ACCEPTED)
  }

  clearRefresh(): void {
    this.#refreshTimer?.cancel()
    this.#refreshTimer = undefined
  }

  reset(): void {
    this.shutdown()
    this.#issues = new Map()
    this.#liveCheck = undefined
    this.#refreshActive = false
    this.#refreshSupported = true
  }

  shutdown(): void {
    this.#turns.begin()
    this.#isPolling = false
    this.#clearExpiry()
    this.clearRefresh()
  }

  #setRefreshActive(active: boolean): void {
    if (active === this.#refreshActive) return
    this.#refreshActive = active
    this.#scheduleExpiry()
  }

  /** One timer serves all issues: it rings for the oldest. */
  #scheduleExpiry(): void {
    this.#clearExpiry()
    if (this.#issues.size === 0) return
    const oldestMs = Math.min(...[...this.#issues.values()].map(issue => issue.lastSeenAtMs))
    const leftMs = Math.max(0, oldestMs + this.issueTtlMs - this.#host.scheduler.nowMs())
    this.#expiryTimer = this.#host.scheduler.schedule(() => {
      this.#expiryTimer = undefined
      if (this.#prune(this.#host.scheduler.nowMs())) this.#host.emit()
      this.#scheduleExpiry()
    }, leftMs + 1)
  }

  #clearExpiry(): void {
    this.#expiryTimer?.cancel()
    this.#expiryTimer = undefined
  }

  #prune(nowMs: number): boolean {
    const ttlMs = this.issueTtlMs
    const kept = [...this.#issues].filter(([, { lastSeenAtMs }]) => nowMs - lastSeenAtMs <= ttlMs)
    if (kept.length === this.#issues.size) return false
    this.#issues = new Map(kept)
    return true
  }
}

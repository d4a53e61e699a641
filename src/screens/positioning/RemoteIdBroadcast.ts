// Tells the vehicle the operator's data once a second. With its checks on, a vehicle refuses to arm when that data is
// three seconds old, so this goes on behind other screens and after arming. It waits while the vehicle is silent: nobody
// could start it again for a vehicle in the air.
import { errorText } from "../../basics/errorText"
import type { Cancellable } from "../../contracts/Scheduler"
import type { PositioningSender } from "./RtcmInjection"
import { type RemoteIdIdentity, remoteIdMessages } from "./remoteId"

const PERIOD_MS = 1000

export type BroadcastStatus = {
  readonly ridActive: boolean
  /** Messages sent to this vehicle, and when the last one was. */
  readonly ridCount: number
  readonly ridLast: number | undefined
}

type Broadcast = {
  readonly identity: RemoteIdIdentity
  readonly systemId: number
  readonly timer: Cancellable
  isSending: boolean
}

export class RemoteIdBroadcast {
  readonly #sender: PositioningSender
  #broadcast: Broadcast | undefined
  #sent: { count: number; lastMs?: number } = { count: 0 }

  constructor(sender: PositioningSender) {
    this.#sender = sender
  }

  status(): BroadcastStatus {
    return {
      ridActive: this.#broadcast !== undefined,
      ridCount: this.#sent.count,
      ridLast: this.#sent.lastMs,
    }
  }

  /** Completes when the first cycle has been sent. */
  async start(identity: RemoteIdIdentity, systemId: number): Promise<void> {
    this.stop()
    const timer = this.#sender.clock.repeat(() => this.#tick(), PERIOD_MS)
    this.#broadcast = { identity: { ...identity }, systemId, timer, isSending: false }
    await this.sendRid()
  }

  stop(): void {
    this.#broadcast?.timer.cancel()
    this.#broadcast = undefined
    this.#sender.emit()
  }

  /** The next vehicle has heard nothing yet. */
  reset(): void {
    this.#sent = { count: 0 }
    this.stop()
  }

  /** Does nothing while the cycle before is still on its way. A failure ends the broadcast. */
  async sendRid(): Promise<void> {
    const broadcast = this.#broadcast
    if (!broadcast || broadcast.isSending) return
    const { clock, send, emit } = this.#sender
    const sent = this.#sent
    broadcast.isSending = true
    try {
      for (const message of remoteIdMessages(broadcast.identity, broadcast.systemId, clock.nowUnixMs())) {
        if (broadcast !== this.#broadcast) return
        if (!(await send(message))) return
        sent.count++
        sent.lastMs = clock.nowMs()
      }
    } catch (failure) {
      if (broadcast !== this.#broadcast) return
      this.stop()
      throw failure
    } finally {
      broadcast.isSending = false
      emit()
    }
  }

  #tick(): void {
    this.sendRid().catch(failure => this.#sender.showError(errorText(failure, "RID 发送失败。")))
  }
}

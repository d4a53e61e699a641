// Confirms each pose a few seconds after it was asked for, for users who hold the vehicle with both hands.
import { errorText } from "../../basics/errorText"
import { Turns } from "../../basics/Turns"
import type { CalibrationHost } from "./CalibrationHost"

/** A pose that waits for the user. Another key starts another countdown. */
export type WaitingPose = { readonly key: string; readonly confirm: () => unknown }

const DELAY_MS = 5000

export class AutoConfirm {
  readonly #host: CalibrationHost
  readonly #turns = new Turns()
  #isOn = false
  #pending: { readonly key: string; readonly dueMs: number } | undefined

  constructor(host: CalibrationHost) {
    this.#host = host
  }

  describe(): { readonly auto: boolean; readonly countdown: number | null } {
    const leftMs = this.#pending && Math.max(0, this.#pending.dueMs - this.#host.nowMs)
    return { auto: this.#isOn, countdown: leftMs === undefined ? null : Math.ceil(leftMs / 1000) }
  }

  setAuto(on: boolean): void {
    this.#turns.begin()
    this.#isOn = on
    this.#pending = undefined
    this.#host.update()
  }

  tick(pose: WaitingPose | undefined): void {
    const { nowMs, state } = this.#host
    if (!this.#isOn || !pose || state.busy) this.#pending = undefined
    else if (this.#pending?.key !== pose.key) this.#pending = { key: pose.key, dueMs: nowMs + DELAY_MS }
    else if (nowMs >= this.#pending.dueMs) void this.#confirm(pose)
  }

  /** After a failure it stays off. */
  async #confirm(pose: WaitingPose): Promise<void> {
    const isCurrent = this.#turns.join()
    this.#pending = undefined
    try {
      await pose.confirm()
    } catch (failure) {
      if (isCurrent()) this.#isOn = false
      this.#host.update({ error: errorText(failure, "操作失败。") })
    }
  }
}

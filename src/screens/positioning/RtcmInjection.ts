// Passes the bytes of one correction source on to the vehicle, frame by frame and strictly in order. Each send is
// awaited, so the link sets the pace. Old corrections do harm: of a live source that outruns the link, the frames that
// have waited too long are left out, and one that outruns it by far is stopped.
//
// A run is named by its token. Nothing that carries an older token has any effect.
import { sleepOn } from "../../basics/deadlines"
import { errorText } from "../../basics/errorText"
import type { MavlinkMessage, MessageOf } from "../../contracts/messages"
import type { Scheduler } from "../../contracts/Scheduler"
import { EchoWatch } from "./EchoWatch"
import { fragmentRtcmForMavlink, RtcmFrameExtractor, sequenceAfter } from "./rtcm"

const MOST_QUEUED_BYTES = 65_536
const LONGEST_WAIT_MS = 3000
const LOOK_AGAIN_MS = 50

/** What the injection and the Remote ID broadcast need of their controller. */
export type PositioningSender = {
  readonly clock: Scheduler
  /** False when nothing was sent, because nobody knows who listens. Fails without a link. */
  readonly send: (message: MavlinkMessage) => Promise<boolean>
  /** Sends a harmless command, and fails when no answer comes. */
  readonly awaitAnswer: () => Promise<void>
  readonly emit: () => void
  readonly showError: (text: string) => void
}

/** Of the present run, or else of the last one. */
export type InjectionStatus = {
  readonly active: boolean
  readonly source: string
  readonly bytes: number
  readonly frames: number
  /** When the last frame was sent, and how long ago. */
  readonly last: number | undefined
  readonly ageMs: number | undefined
  readonly bytesPerSecond: number
  readonly crcErrors: number
  readonly discarded: number
  readonly types: ReadonlyMap<number, number>
  /** So long ago the link last had no room for a frame. */
  readonly leftOutAgeMs: number | undefined
  /** Nothing more is sent until the vehicle answers. */
  readonly isUnanswered: boolean
}

type Run = {
  readonly source: string
  readonly startMs: number
  readonly extractor: RtcmFrameExtractor
  bytes: number
  frames: number
  lastMs?: number
  leftOutMs?: number
}

type Chain = { tail: Promise<unknown>; queuedBytes: number }

const newRun = (source: string, startMs: number): Run => ({
  source,
  startMs,
  extractor: new RtcmFrameExtractor(),
  bytes: 0,
  frames: 0,
})
const newChain = (): Chain => ({ tail: Promise.resolve(), queuedBytes: 0 })

export class RtcmInjection {
  readonly #sender: PositioningSender
  #run = newRun("", 0)
  #chain = newChain()
  #token = 0
  #isActive = false
  #stopSource: (() => void) | undefined
  #echo: EchoWatch
  /** Goes on across runs: the vehicle may still hold fragments under the last number. */
  #sequence = 0

  constructor(sender: PositioningSender) {
    this.#sender = sender
    this.#echo = new EchoWatch(sender)
  }

  get isActive(): boolean {
    return this.#isActive
  }

  status(nowMs: number): InjectionStatus {
    const { source, startMs, extractor, bytes, frames, lastMs, leftOutMs } = this.#run
    return {
      active: this.#isActive,
      source,
      bytes,
      frames,
      last: lastMs,
      ageMs: lastMs === undefined ? undefined : nowMs - lastMs,
      bytesPerSecond: bytes / Math.max(1, (nowMs - startMs) / 1000),
      crcErrors: extractor.crcErrors,
      discarded: extractor.discarded,
      types: new Map(extractor.types),
      leftOutAgeMs: leftOutMs === undefined ? undefined : nowMs - leftOutMs,
      isUnanswered: this.#isActive && this.#echo.isUnanswered,
    }
  }

  /** `stopSource` is called once, however the run ends. */
  start(source: string, stopSource?: () => void): number {
    this.stop()
    this.#run = newRun(source, this.#sender.clock.nowMs())
    this.#stopSource = stopSource
    this.#isActive = true
    const token = this.#token
    void this.#echo.keepAsking(() => this.#isRunning(token))
    return token
  }

  hearEcho(echo: MessageOf<"TIMESYNC">): void {
    this.#echo.hear(echo)
  }

  /** Completes when the frames that these bytes complete have been sent, or left out. */
  async inject(bytes: Uint8Array, token: number): Promise<void> {
    if (!this.#isRunning(token)) throw new Error("差分注入已停止。")
    const chain = this.#chain
    if (chain.queuedBytes + bytes.length > MOST_QUEUED_BYTES) {
      this.fail("差分输入积压，已停止以免发送过期修正。", token)
      throw new Error("RTCM 输入过快。")
    }
    const chunk = new Uint8Array(bytes)
    const receivedMs = this.#sender.clock.nowMs()
    chain.queuedBytes += chunk.length
    const step = chain.tail.then(async () => {
      try {
        await this.#forward(chunk, receivedMs, token)
      } catch (failure) {
        this.fail(errorText(failure, "差分发送失败。"), token)
        throw failure
      } finally {
        chain.queuedBytes -= chunk.length
      }
    })
    chain.tail = step.catch(() => {})
    await step
  }

  stop(token = this.#token): void {
    if (token !== this.#token) return
    const stopSource = this.#stopSource
    this.#stopSource = undefined
    this.#isActive = false
    this.#token++
    stopSource?.()
    this.#sender.emit()
  }

  fail(message: string, token: number): void {
    if (token !== this.#token) return
    this.stop()
    this.#sender.showError(message)
  }

  /** A send that hangs on a link that is gone must not hold up the next link. */
  forgetLink(): void {
    this.#chain = newChain()
    this.#echo = new EchoWatch(this.#sender)
  }

  #isRunning(token: number): boolean {
    return this.#isActive && token === this.#token
  }

  async #forward(chunk: Uint8Array, receivedMs: number, token: number): Promise<void> {
    if (!this.#isRunning(token)) return
    const run = this.#run
    for (const frame of run.extractor.push(chunk)) {
      // With an old frame goes all that waits behind it: the next ones then come whole, not each without its last frames.
      if (receivedMs <= (run.leftOutMs ?? Number.NEGATIVE_INFINITY)) continue
      const messages = fragmentRtcmForMavlink(frame, this.#sequence)
      if (!(await this.#findsRoom(messages.length, receivedMs, token))) {
        run.leftOutMs = this.#sender.clock.nowMs()
        continue
      }
      if (!this.#isRunning(token)) return
      const wasSent = await this.#sendAll(messages, token)
      if (!this.#isRunning(token)) return
      this.#sequence = sequenceAfter(frame, this.#sequence)
      if (!wasSent) {
        // A live source goes on: when the vehicle is heard again, it needs the corrections of then. A file ends here.
        if (!this.#stopSource) throw new Error("飞控通信中断，文件未发送完。请待恢复后重新注入。")
        continue
      }
      run.frames++
      run.bytes += frame.length
      run.lastMs = this.#sender.clock.nowMs()
    }
    this.#sender.emit()
  }

  /** Whether the link has room before the frame gets old. One of a file never does. */
  async #findsRoom(messages: number, receivedMs: number, token: number): Promise<boolean> {
    const { clock } = this.#sender
    while (this.#isRunning(token) && (!this.#stopSource || clock.nowMs() - receivedMs <= LONGEST_WAIT_MS)) {
      if (this.#echo.hasRoomFor(messages)) return true
      await sleepOn(clock, LOOK_AGAIN_MS)
    }
    return false
  }

  async #sendAll(messages: readonly MavlinkMessage[], token: number): Promise<boolean> {
    for (const message of messages) {
      if (!(await this.#sender.send(message))) return false
      this.#echo.countSent()
      if (!this.#isRunning(token)) return false
    }
    this.#echo.ask()
    return true
  }
}

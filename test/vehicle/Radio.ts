// The radio of the scripted vehicle: it carries messages between the vehicle and whoever is linked to it, and
// lets them come to harm on the way.
import { sha256 } from "@noble/hashes/sha2.js"
import type { Cancellable, Scheduler } from "../../src/contracts/Scheduler"
import { browserScheduler } from "../../src/runtime/browserScheduler"
import { encodeFrame, type Fields, FrameReader, type HeardFrame } from "./wire"

export type RadioOptions = {
  /** A FakeScheduler in fast tests. The real clock when absent. */
  readonly clock?: Scheduler
  readonly system?: number
  readonly component?: number
  /** How long each message is under way, 1 when absent. 0 answers even before the sender's call returns. */
  readonly latencyMs?: number
  /** What the link carries. Little waits for its turn, and the rest gets lost. No limit when absent. */
  readonly bytesPerS?: number
}

const LONGEST_QUEUE_MS = 200

/** What lies between the others and the vehicle. A network takes all that it is given, and lets it wait. */
export type WayUp = { readonly bytesPerS: number; readonly latencyMs: number }

/** What happens to a message on its way. */
export type Mishap = {
  /** Only to those messages for which this is true. */
  readonly where?: (fields: Fields) => boolean
  /** Only to so many; to all when absent. */
  readonly times?: number
  readonly lose?: true
  readonly delayMs?: number
  /** How many more times it arrives. */
  readonly repeat?: number
  readonly change?: (fields: Fields) => Fields
}

/** The far end of a link. */
export type Link = { readonly deliver: (bytes: Uint8Array) => void; readonly hangUp: () => void }

type Hearer = (fields: Fields, frame: HeardFrame) => void

export class Radio {
  readonly clock: Scheduler
  readonly system: number
  readonly component: number
  /** Neither says nor hears anything. */
  silent = false
  wayUp: WayUp = { bytesPerS: Number.POSITIVE_INFINITY, latencyMs: 0 }
  /** While there is one, everything said is signed, and what isn't signed with it is ignored. */
  signingKey: Uint8Array | undefined
  /** As on USB: it signs, but listens to everybody. */
  obeysUnsigned = false
  /** How far the time in its signatures is ahead of the clock. */
  signsAheadMs = 0
  readonly #latencyMs: number
  readonly #bytesPerS: number
  #freeAtMs = 0
  #wayUpFreeAtMs = 0
  readonly #links = new Map<Link, FrameReader>()
  readonly #hearers = new Map<string, Hearer>()
  readonly #heard: HeardFrame[] = []
  readonly #waiting = new Set<(frame: HeardFrame) => void>()
  readonly #mishaps = { saying: new Mishaps(), hearing: new Mishaps() }
  readonly #timers = new Set<Cancellable>()
  #sequence = 0

  constructor(options: RadioOptions) {
    this.clock = options.clock ?? browserScheduler
    this.system = options.system ?? 1
    this.component = options.component ?? 1
    this.#latencyMs = options.latencyMs ?? 1
    this.#bytesPerS = options.bytesPerS ?? Number.POSITIVE_INFINITY
  }

  /** Sends a message to all links. Missing fields are 0. */
  say(name: string, fields: Fields = {}): void {
    if (this.silent) return
    const fate = this.#mishaps.saying.next(name, fields)
    for (let copy = 0; copy < fate.copies; copy++) {
      const sender = { system: this.system, component: this.component, sequence: this.#sequence++ }
      const frame = encodeFrame(name, fate.fields, sender, this.signingKey && this.#signatureOf)
      const nowMs = this.clock.nowMs()
      const queueMs = Math.max(0, this.#freeAtMs - nowMs)
      if (queueMs > LONGEST_QUEUE_MS) continue
      this.#freeAtMs = nowMs + queueMs + (frame.length * 1000) / this.#bytesPerS
      this.later(() => this.sayBytes(frame), this.#latencyMs + queueMs + fate.delayMs)
    }
  }

  /** Sends anything at all, at once: noise, half a frame, several at a time. */
  sayBytes(bytes: Uint8Array): void {
    if (!this.silent) for (const link of [...this.#links.keys()]) link.deliver(bytes.slice())
  }

  /** What the vehicle does when it hears such a message. There is one hearer; a new one replaces it. */
  on(name: string, hearer: Hearer): void {
    this.#hearers.set(name, hearer)
  }

  /** All that was sent to the vehicle, oldest first, also what got lost on the way. */
  heard(name: string): Fields[] {
    return this.heardFrames(name).map(({ fields }) => fields)
  }

  /** The same with senders, signatures and bytes; of all messages when no name is given. */
  heardFrames(name?: string): HeardFrame[] {
    return name === undefined ? [...this.#heard] : this.#heard.filter(frame => frame.name === name)
  }

  /** The next such message from now on. */
  nextHeard(name: string, where: (fields: Fields) => boolean = () => true): Promise<Fields> {
    return new Promise(resolve => {
      const look = (frame: HeardFrame) => {
        if (frame.name !== name || !where(frame.fields)) return
        this.#waiting.delete(look)
        resolve(frame.fields)
      }
      this.#waiting.add(look)
    })
  }

  /**
   * Returns what ends the mishap. "*" is any message. Of several for one message, the oldest that applies counts.
   */
  whenSaying(name: string, mishap: Mishap): () => void {
    return this.#mishaps.saying.add(name, mishap)
  }

  whenHearing(name: string, mishap: Mishap): () => void {
    return this.#mishaps.hearing.add(name, mishap)
  }

  /** Bytes from ground stations that belonged to no frame. */
  get garbageBytes(): number {
    return [...this.#links.values()].reduce((sum, reader) => sum + reader.garbageBytes, 0)
  }

  /** Links somebody to the vehicle. Returns what takes his bytes, and what ends the link from his side. */
  link(far: Link): { readonly receive: (bytes: Uint8Array) => void; readonly close: () => void } {
    const reader = new FrameReader()
    this.#links.set(far, reader)
    return {
      receive: bytes => {
        const hear = () => {
          for (const frame of this.silent ? [] : reader.push(bytes)) this.#hear(frame)
        }
        this.later(hear, this.#waitOnWayUp(bytes.length))
      },
      close: () => void this.#links.delete(far),
    }
  }

  get linkCount(): number {
    return this.#links.size
  }

  /** Ends all links from the vehicle's side, as a pulled cable does. */
  hangUp(): void {
    const links = [...this.#links.keys()]
    this.#links.clear()
    for (const link of links) link.hangUp()
  }

  /** As the clock's schedule(), but close() ends it. */
  later(act: () => void, ms: number): Cancellable {
    if (ms <= 0) {
      act()
      return { cancel: () => {} }
    }
    const timer = this.clock.schedule(() => {
      this.#timers.delete(timer)
      act()
    }, ms)
    return this.#keep(timer)
  }

  /** As the clock's repeat(), but close() ends it. */
  every(act: () => void, ms: number): Cancellable {
    return this.#keep(this.clock.repeat(act, ms))
  }

  close(): void {
    for (const timer of this.#timers) timer.cancel()
    this.#timers.clear()
    this.hangUp()
  }

  #keep(timer: Cancellable): Cancellable {
    this.#timers.add(timer)
    return timer
  }

  #waitOnWayUp(byteLength: number): number {
    const { bytesPerS, latencyMs } = this.wayUp
    const nowMs = this.clock.nowMs()
    this.#wayUpFreeAtMs = Math.max(nowMs, this.#wayUpFreeAtMs) + (byteLength * 1000) / bytesPerS
    return this.#wayUpFreeAtMs - nowMs + latencyMs
  }

  #hear(frame: HeardFrame): void {
    this.#heard.push(frame)
    for (const look of [...this.#waiting]) look(frame)
    const { target_system: target = 0 } = frame.fields
    if ((target !== 0 && target !== this.system) || !this.#trusts(frame)) return
    const fate = this.#mishaps.hearing.next(frame.name, frame.fields)
    for (let copy = 0; copy < fate.copies; copy++)
      this.later(() => this.#hearers.get(frame.name)?.(fate.fields, frame), fate.delayMs)
  }

  #trusts({ bytes, signed }: HeardFrame): boolean {
    const key = this.signingKey
    if (!key || this.obeysUnsigned) return true
    const signatureAt = bytes.length - 6
    const expected = sha256(Uint8Array.of(...key, ...bytes.subarray(0, signatureAt)))
    return signed && bytes.subarray(signatureAt).every((byte, index) => byte === expected[index])
  }

  /** The 13 bytes behind a signed frame: a link id, 48 bits of time, and the signature. */
  readonly #signatureOf = (frame: Uint8Array): Uint8Array => {
    const time = new DataView(new ArrayBuffer(8))
    const tensOfMicroseconds = BigInt(this.clock.nowUnixMs() + this.signsAheadMs - 1_420_070_400_000) * 100n
    time.setBigUint64(0, tensOfMicroseconds + BigInt(this.#sequence), true)
    const block = Uint8Array.of(0, ...new Uint8Array(time.buffer, 0, 6))
    const digest = sha256(Uint8Array.of(...(this.signingKey ?? []), ...frame, ...block))
    return Uint8Array.of(...block, ...digest.subarray(0, 6))
  }
}

type Fate = { readonly copies: number; readonly delayMs: number; readonly fields: Fields }

class Mishaps {
  readonly #rules = new Set<{ readonly name: string; readonly mishap: Mishap; left: number }>()

  add(name: string, mishap: Mishap): () => void {
    const rule = { name, mishap, left: mishap.times ?? Number.POSITIVE_INFINITY }
    this.#rules.add(rule)
    return () => void this.#rules.delete(rule)
  }

  next(name: string, fields: Fields): Fate {
    for (const rule of this.#rules) {
      const { where, lose, repeat = 0, delayMs = 0, change } = rule.mishap
      if (rule.name !== name && rule.name !== "*") continue
      if (rule.left <= 0 || where?.(fields) === false) continue
      rule.left--
      return { copies: lose ? 0 : 1 + repeat, delayMs, fields: change ? change(fields) : fields }
    }
    return { copies: 1, delayMs: 0, fields }
  }
}

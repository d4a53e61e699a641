// The MAVLink mission protocol: reading, writing and clearing one plan. Whatever stays unanswered is sent again.
import type { MavlinkMessage, MessageOf } from "../../../contracts/messages"
import { shortestValueText } from "../../../parameters/values"
import { FRAME, MAX_ITEMS, type MissionItem, type Plan, type PlanKind } from "../plan/missionItems"
import { addressOf, Operation, type OperationProgress, type VehicleLine } from "./Operation"

const RESEND_AFTER_MS = 1200
const MAX_SENDS = 5
const LONGEST_TRANSFER_MS = 120_000

const MISSION_RESULT = { accepted: 0, error: 1, invalidSequence: 13, cancelled: 15 } as const

/** Our frames, and their twins for coordinates in whole numbers. */
const WIRE_FRAMES: readonly (readonly [ours: number, wire: number])[] = [
  [FRAME.seaLevel, 5],
  [FRAME.home, 6],
  [FRAME.terrain, 11],
]

export type TransferSetup = {
  readonly line: VehicleLine
  readonly kind: PlanKind
  readonly report: (progress: OperationProgress) => void
}

/** Ends with the items that were read, or with none. */
export abstract class Transfer extends Operation<Plan> {
  /** What every message of this transfer carries. */
  protected readonly about: ReturnType<typeof addressOf> & { readonly mission_type: PlanKind }
  readonly #startedMs: number
  #unanswered:
    | { readonly message: MavlinkMessage; readonly sends: number; readonly dueMs: number }
    | undefined

  constructor({ line, kind, report }: TransferSetup) {
    super(line, report)
    this.about = { ...addressOf(line), mission_type: kind }
    this.#startedMs = line.clock.nowMs()
  }

  receive(message: MavlinkMessage): void {
    const kind = ("mission_type" in message && message.mission_type) || 0
    if (kind === this.about.mission_type) this.hear(message)
  }

  supervise(): void {
    const nowMs = this.line.clock.nowMs()
    const waiting = this.#unanswered
    if (nowMs - this.#startedMs > LONGEST_TRANSFER_MS) this.cancel("任务超时，请重新读取核实飞控状态。")
    else if (!waiting || nowMs < waiting.dueMs) return
    else if (waiting.sends >= MAX_SENDS) this.cancel("飞控响应超时，请重新读取核实。")
    else this.transmit(waiting.message, waiting.sends + 1)
  }

  override cancel(reason: string): void {
    if (!this.isRunning) return
    this.fail(reason)
    void this.send({ type: "MISSION_ACK", ...this.about, result: MISSION_RESULT.cancelled })
  }

  protected abstract hear(message: MavlinkMessage): void

  /** Sends a message that wants an answer. */
  protected transmit(message: MavlinkMessage, sends = 1): void {
    this.#unanswered = { message, sends, dueMs: this.line.clock.nowMs() + RESEND_AFTER_MS }
    void this.send(message)
  }

  protected stopResending(): void {
    this.#unanswered = undefined
  }

  protected refused(result: number, item?: number): void {
    this.fail(`飞控拒绝任务，MISSION_RESULT ${result}${itemText(item)}`)
  }
}

export const itemText = (item: number | undefined): string => (item === undefined ? "" : `（第 ${item} 项）`)

export class ClearTransfer extends Transfer {
  start(): void {
    this.transmit({ type: "MISSION_CLEAR_ALL", ...this.about })
  }

  protected hear(message: MavlinkMessage): void {
    if (message.type !== "MISSION_ACK") return
    if (message.result === MISSION_RESULT.accepted) this.succeed([])
    else this.refused(message.result)
  }
}

export class WriteTransfer extends Transfer {
  readonly #items: Plan
  readonly #requested = new Set<number>()
  #sendsOfLastItem = 0
  #lastSent: number | undefined

  constructor(setup: TransferSetup, items: Plan) {
    super(setup)
    this.#items = items
  }

  start(): void {
    this.transmit({ type: "MISSION_COUNT", ...this.about, count: this.#items.length })
  }

  protected hear(message: MavlinkMessage): void {
    if (message.type === "MISSION_ACK") this.#hearVerdict(message.result)
    if (message.type === "MISSION_REQUEST" || message.type === "MISSION_REQUEST_INT")
      this.#answer(message.seq)
  }

  protected override transmit(message: MavlinkMessage, sends?: number): void {
    if (message.type === "MISSION_ITEM_INT" && message.seq === this.#items.length - 1) this.#sendsOfLastItem++
    super.transmit(message, sends)
  }

  #hearVerdict(result: number): void {
    // The vehicle says this to every item that comes twice, and goes on.
    if (result === MISSION_RESULT.invalidSequence) return
    // And this to an item that comes after the end: its acceptance may have got lost. The read-back will tell.
    const mayBeDone = result === MISSION_RESULT.error && this.#sendsOfLastItem > 1
    if (result !== MISSION_RESULT.accepted && !mayBeDone) this.refused(result, this.#lastSent)
    else if (this.#requested.size === this.#items.length) this.succeed([])
  }

  #answer(seq: number): void {
    const item = this.#items[seq]
    if (!item) {
      this.fail("飞控请求了不存在的航点。")
      return
    }
    this.#requested.add(seq)
    this.#lastSent = seq
    this.report({ progress: Math.round((this.#requested.size / this.#items.length) * 90) })
    this.transmit({ type: "MISSION_ITEM_INT", ...this.about, seq, ...toWire(item) })
  }
}

export class ReadTransfer extends Transfer {
  readonly #isReadBack: boolean
  readonly #items: MissionItem[] = []
  #count: number | undefined

  /** A read-back follows a write, whose repeated items may still be getting their answers. */
  constructor(setup: TransferSetup, isReadBack: boolean) {
    super(setup)
    this.#isReadBack = isReadBack
  }

  start(): void {
    this.transmit({ type: "MISSION_REQUEST_LIST", ...this.about })
  }

  protected hear(message: MavlinkMessage): void {
    if (message.type === "MISSION_ACK") this.#hearVerdict(message.result)
    if (message.type === "MISSION_COUNT") this.#hearCount(message.count)
    if (message.type === "MISSION_ITEM_INT" || message.type === "MISSION_ITEM") this.#hearItem(message)
  }

  #hearVerdict(result: number): void {
    const isAboutRepeat = result === MISSION_RESULT.error || result === MISSION_RESULT.invalidSequence
    const isLeftOver = this.#isReadBack && this.#count === undefined && isAboutRepeat
    if (result !== MISSION_RESULT.accepted && !isLeftOver) this.refused(result)
  }

  #hearCount(count: number): void {
    if (this.#count !== undefined) return
    this.#count = count
    if (Number.isInteger(count) && count >= 0 && count <= MAX_ITEMS) this.#goOn(count)
    else this.fail("飞控返回的任务数量无效。")
  }

  #hearItem(message: WireItem): void {
    const count = this.#count ?? 0
    if (message.seq !== this.#items.length || message.seq >= count) return
    this.#items.push(fromWire(message))
    this.report({ progress: Math.round((this.#items.length / count) * 100) })
    this.#goOn(count)
  }

  #goOn(count: number): void {
    if (this.#items.length < count) {
      this.transmit({ type: "MISSION_REQUEST_INT", ...this.about, seq: this.#items.length })
      return
    }
    this.stopResending()
    void this.send({ type: "MISSION_ACK", ...this.about, result: MISSION_RESULT.accepted }).then(() =>
      this.succeed(this.#items),
    )
  }
}

type WireItem = MessageOf<"MISSION_ITEM_INT"> | MessageOf<"MISSION_ITEM">

function toWire({ frame, lat, lon, alt, ...same }: MissionItem) {
  const scale = frame === FRAME.parameters ? 1 : 1e7
  const wireFrame = WIRE_FRAMES.find(([ours]) => ours === frame)?.[1] ?? frame
  return {
    ...same,
    frame: wireFrame,
    current: 0,
    x: Math.round(lat * scale),
    y: Math.round(lon * scale),
    z: alt,
  }
}

/** A height of 584.09 comes back as 584.0899658203125. Written again, the short form gives the same 32 bits. */
const shortest = (value: number): number => Number(shortestValueText(value))

function fromWire(message: WireItem): MissionItem {
  const { command, param1, param2, param3, param4, x, y, z, autocontinue } = message
  const frame = WIRE_FRAMES.find(([, wire]) => wire === message.frame)?.[0] ?? message.frame
  const scale = message.type === "MISSION_ITEM_INT" && frame !== FRAME.parameters ? 1e7 : 1
  return {
    command,
    frame,
    param1: shortest(param1),
    param2: shortest(param2),
    param3: shortest(param3),
    param4: shortest(param4),
    lat: x / scale,
    lon: y / scale,
    alt: shortest(z),
    autocontinue,
  }
}

// Whether the vehicle lies still, judged by what it has reported in the last moments.
import type { MavlinkMessage, MessageOf } from "../../contracts/messages"
import { assessAccelSteadiness } from "../../runtime/calibration/steadiness"
import type { Vector } from "../../runtime/calibration/vectors"

/**
 * Accelerations and turn rates go into two separate time-limited windows, and a verdict needs
 * both. hear sorts each message into its window; judge asks both for enough fresh readings and
 * answers waiting until both have them. Times come from the caller, so hear and judge must be
 * given the same clock. After clear, judging starts over from waiting.
 */
export type Stillness = { readonly state: "waiting" | "moving" | "steady"; readonly message: string }

/** How many readings it takes, how long they must span, and how old the newest may be. */
export type Enough = { readonly count: number; readonly spanMs: number; readonly ageMs: number }

const MILLI_G_TO_MSS = 0.00980665
const WINDOW_MS = 1200
const SPREAD_LIMIT_MSS = 0.5
/**
 * About 4.6° per second, held against the length of the whole rate vector and not against single
 * axes.
 */
const RATE_LIMIT_RAD_S = 0.08

const WAITING: Stillness = { state: "waiting", message: "正在检测静止状态，请将飞控放在稳定表面。" }
const MOVING: Stillness = { state: "moving", message: "检测到移动或振动，请放稳飞控；稳定后即可开始校准。" }
const STEADY: Stillness = { state: "steady", message: "飞控已放稳，可以开始校准。" }

export const accelerationOf = ({ accelMg: { x, y, z } }: MessageOf<"SCALED_IMU">): Vector => [
  x * MILLI_G_TO_MSS,
  y * MILLI_G_TO_MSS,
  z * MILLI_G_TO_MSS,
]

export class ReadingWindow<Value> {
  readonly #lengthMs: number
  #readings: { readonly at: number; readonly value: Value }[] = []

  constructor(lengthMs: number) {
    this.#lengthMs = lengthMs
  }

  add(value: Value, nowMs: number): void {
    // Outdated readings are dropped here, so the list doesn't grow for as long as messages arrive.
    this.#readings = [...this.#within(nowMs), { at: nowMs, value }]
  }

  clear(): void {
    this.#readings = []
  }

  /** Nothing while they are too few, too close together or too old. */
  read(nowMs: number, { count, spanMs, ageMs }: Enough): Value[] | undefined {
    const readings = this.#within(nowMs)
    const [oldest, newest] = [readings[0]?.at ?? 0, readings.at(-1)?.at ?? 0]
    // Asked for 5 readings over 800 ms in a 1200 ms window, readings at 0, 200, 400, 600 and 800
    // pass at 1200. At 1201 the first has left the window, and four readings over 600 ms are not
    // enough.
    const isEnough = readings.length >= count && newest - oldest >= spanMs && nowMs - newest <= ageMs
    return isEnough ? readings.map(({ value }) => value) : undefined
  }

  #within(nowMs: number) {
    return this.#readings.filter(({ at }) => nowMs - at <= this.#lengthMs)
  }
}

export class StillnessDetector {
  readonly #accelerations = new ReadingWindow<Vector>(WINDOW_MS)
  readonly #rates = new ReadingWindow<number>(WINDOW_MS)

  hear(message: MavlinkMessage, nowMs: number): void {
    if (message.type === "SCALED_IMU") this.#accelerations.add(accelerationOf(message), nowMs)
    if (message.type === "ATTITUDE")
      this.#rates.add(Math.hypot(message.rollSpeedRadS, message.pitchSpeedRadS, message.yawSpeedRadS), nowMs)
  }

  clear(): void {
    this.#accelerations.clear()
    this.#rates.clear()
  }

  judge(nowMs: number): Stillness {
    const accelerations = this.#accelerations.read(nowMs, { count: 5, spanMs: 800, ageMs: 500 })
    const rates = this.#rates.read(nowMs, { count: 3, spanMs: 800, ageMs: 500 })
    if (!accelerations || !rates) return WAITING
    const { steady } = assessAccelSteadiness(accelerations, SPREAD_LIMIT_MSS)
    // One fast turn rules out steady until it has left the window, however even the accelerations
    // are.
    return steady && rates.every(rate => rate <= RATE_LIMIT_RAD_S) ? STEADY : MOVING
  }
}

// A vehicle's inertial sensors, numbered from 1: which there are, and how warm each is.
import type { MavlinkMessage } from "../../contracts/messages"
import type { ReadParameter } from "./compasses"

const FRESH_MS = 5000

export const detectedImus = (read: ReadParameter): number[] =>
  [1, 2, 3].filter(imu => ["ACC", "GYR"].some(kind => (read(`INS_${kind}${imu > 1 ? imu : ""}_ID`) ?? 0) > 0))

export class ImuTemperatures {
  readonly #latest = new Map<number, { readonly celsius: number; readonly atMs: number }>()

  hear(message: MavlinkMessage, nowMs: number): void {
    const imu = imuOf(message)
    // A sensor that isn't there reports 0.
    if (imu && "temperatureCdeg" in message && message.temperatureCdeg)
      this.#latest.set(imu, { celsius: message.temperatureCdeg / 100, atMs: nowMs })
  }

  /** Null once the reading is old. */
  celsius(imu: number, nowMs: number): number | null {
    const reading = this.#latest.get(imu)
    return reading && nowMs - reading.atMs < FRESH_MS ? reading.celsius : null
  }

  clear(): void {
    this.#latest.clear()
  }
}

function imuOf(message: MavlinkMessage): number | undefined {
  if (message.type === "RAW_IMU") return message.id + 1
  if (message.type === "SCALED_IMU") return 1
  if (message.type === "SCALED_IMU2") return 2
  return message.type === "SCALED_IMU3" ? 3 : undefined
}

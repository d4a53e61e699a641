// What the vehicle is asked to report by itself, and how often. Asked for in this order.
import type { MavlinkMessageType } from "../../contracts/messages"
import { MAVLINK_MESSAGE_IDS } from "../../protocol/messageCatalogue"

export type TelemetryStream = {
  readonly messageId: number
  /** As the status line names it. */
  readonly label: string
  readonly intervalUs: number
}

export const LiveTelemetryStreams: readonly TelemetryStream[] = Object.freeze(
  (
    [
      ["GPS_RAW_INT", 1_000_000],
      ["SERVO_OUTPUT_RAW", 100_000],
      ["GLOBAL_POSITION_INT", 200_000],
      ["ATTITUDE", 25_000],
      ["ATTITUDE_QUATERNION", 25_000],
      ["SCALED_IMU", 1_000_000],
      ["RC_CHANNELS", 50_000],
      ["BATTERY_STATUS", 200_000],
      ["SYS_STATUS", 500_000],
      ["MCU_STATUS", 1_000_000],
      ["UAVCAN_NODE_STATUS", 1_000_000],
      ["MAG_CAL_PROGRESS", 500_000],
      ["MAG_CAL_REPORT", 1_000_000],
      ["DISTANCE_SENSOR", 200_000],
      ["OPTICAL_FLOW", 200_000],
      ["ESC_TELEMETRY_1_TO_4", 500_000, "ESC_TELEMETRY"],
    ] as const
  ).map(([name, intervalUs, label = name]) =>
    Object.freeze({ messageId: MAVLINK_MESSAGE_IDS[name], label, intervalUs }),
  ),
)

/** Practically every vehicle has these. The others may stay away for good. */
const ALWAYS_SENT: readonly MavlinkMessageType[] = [
  "GPS_RAW_INT",
  "SERVO_OUTPUT_RAW",
  "GLOBAL_POSITION_INT",
  "ATTITUDE",
  "SCALED_IMU",
  "RC_CHANNELS",
  "BATTERY_STATUS",
  "SYS_STATUS",
]
const HEARTBEATS_PER_TRY = 3
const MAX_TRIES = 10

/** A request that a weak radio loses would leave the pilot without battery or horizon for the whole flight. */
export class LostStreamRequests {
  #missing = new Set<string>()
  #heartbeats = 0

  /** All streams have been asked for. */
  begin(): void {
    this.#missing = new Set(ALWAYS_SENT)
    this.#heartbeats = 0
  }

  hear(type: MavlinkMessageType): void {
    this.#missing.delete(type)
  }

  /** To be asked with each heartbeat: the streams to request again. */
  takeDue(): readonly TelemetryStream[] {
    this.#heartbeats++
    const isDue =
      this.#heartbeats % HEARTBEATS_PER_TRY === 0 && this.#heartbeats <= HEARTBEATS_PER_TRY * MAX_TRIES
    return isDue ? LiveTelemetryStreams.filter(({ label }) => this.#missing.has(label)) : []
  }
}

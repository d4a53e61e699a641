// What the vehicle is asked to report by itself, and how often. Asked for in this order.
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

// What the vehicle is asked to report by itself, and how often: usually, and at least while a page is open that can't do
// without it. TelemetryRates makes one interval of both, and of what the link carries.
import { MAVLINK_MESSAGE_IDS, type MavlinkMessageName } from "../../protocol/messageCatalogue"

export type TelemetryStream = {
  readonly messageId: number
  /** As the status line names it. */
  readonly label: string
  readonly intervalUs: number
}

/** Asked for in this order. */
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

/** In microseconds, by message id. */
export type Intervals = ReadonlyMap<number, number>

type Needs = Partial<Record<MavlinkMessageName, number>>

const EVERY_PAGE_NEEDS: Needs = {
  // Without them the vehicle counts as silent, and a weak link loses several in a row.
  HEARTBEAT: 250_000,
  // A flight goes on whatever the user looks at.
  MISSION_CURRENT: 1_000_000,
  // The vehicle tells of a new one only once, and that may get lost.
  HOME_POSITION: 5_000_000,
}

/** What the screens can't do without, however little the link carries. */
const PAGE_NEEDS: Readonly<Record<string, Needs>> = {
  calibration: {
    // Five readings within 1.2 s show that the vehicle lies still.
    SCALED_IMU: 200_000,
    ATTITUDE: 200_000,
    // For their temperatures, which change slowly.
    RAW_IMU: 2_000_000,
    SCALED_IMU2: 2_000_000,
    SCALED_IMU3: 2_000_000,
  },
  // Whoever holds a stick is followed without a gap of half a second.
  receiver: { RC_CHANNELS: 200_000 },
  modes: { RC_CHANNELS: 200_000 },
}

const byId = (needs: Needs): Intervals =>
  new Map(Object.entries(needs).map(([name, us]) => [MAVLINK_MESSAGE_IDS[name as MavlinkMessageName], us]))

export const USUAL_INTERVALS: Intervals = new Map(
  LiveTelemetryStreams.map(({ messageId, intervalUs }) => [messageId, intervalUs]),
)

export const intervalsNeededBy = (page: string): Intervals =>
  byId({ ...EVERY_PAGE_NEEDS, ...PAGE_NEEDS[page] })

// The live values of the vehicle, each with its source and its age.
import { onCompass } from "../../basics/numbers"
import type { OverviewField, OverviewReading } from "../../contracts/pages"
import type { LiveVerification } from "../../contracts/vehicle"
import { OVERVIEW_QUICK_FIELDS } from "./quickFields"
import type { ReceivedMessages } from "./ReceivedMessages"
import { numberOf, type ReadingMaker } from "./readings"

/**
 * Each key is required, so a value that never came is still present as a reading in the state
 * "missing".
 */
export type VehicleReadings = Readonly<
  Record<
    | "voltage"
    | "current"
    | "remaining"
    | "power"
    | "roll"
    | "pitch"
    | "yaw"
    | "altitude"
    | "groundSpeed"
    | "climb"
    | "satellites"
    | "hdop"
    | "load"
    | "temperature",
    OverviewReading
  >
>

/**
 * These numbers stand for "not known" in the messages. Left in, 65535 would appear as an HDOP of
 * 655.35 or a load of 6553.5 %.
 */
const UNKNOWN_SATELLITES = 255
const UNKNOWN_16_BIT = 65535

/**
 * Values come from two places. `live` holds them in the units shown, with flags that say whether
 * they are verified; the last received messages hold raw integers, which are scaled here. Each
 * value is passed with the time of its own source, so one message that stops coming makes only its
 * own readings stale.
 */
export function readVehicle(
  live: LiveVerification | undefined,
  received: ReceivedMessages,
  read: ReadingMaker,
): VehicleReadings {
  const battery = live?.batteryTelemetry
  const attitude = live?.attitudeTelemetry
  const position = live?.globalPosition
  const gps = live?.gpsReceiver
  const motion = received.last("GLOBAL_POSITION_INT")
  const gpsRaw = received.last("GPS_RAW_INT")
  const system = received.last("SYS_STATUS")
  const mcu = received.last("MCU_STATUS")

  // An unverified angle is passed as undefined, so it reads as missing, not as stale, whatever its
  // age.
  const angle = (degrees: number | undefined) =>
    read(attitude?.verified ? degrees : undefined, attitude?.lastSeenAtMs, "°", 1)
  // Voltage and current are made before the rest because the power is worked out from these two
  // readings, not from the raw telemetry.
  const voltage = read(battery?.verified ? battery.voltageV : undefined, battery?.lastSeenAtMs, "V")
  const current = read(battery?.currentVerified ? battery.currentA : undefined, battery?.lastSeenAtMs, "A")
  return {
    voltage,
    current,
    remaining: read(battery?.remainingPercent, battery?.lastSeenAtMs, "%", 0),
    power: read(product(voltage, current), battery?.lastSeenAtMs, "W", 1),
    roll: angle(attitude?.rollDeg),
    pitch: angle(attitude?.pitchDeg),
    // The vehicle counts from -180, but every dial beside this reads like a compass.
    yaw: angle(attitude?.yawDeg === undefined ? undefined : onCompass(attitude.yawDeg)),
    altitude: read(position?.verified ? position.relativeAltitudeM : undefined, position?.lastSeenAtMs, "m"),
    groundSpeed: read(position?.verified ? position.groundSpeedMs : undefined, position?.lastSeenAtMs, "m/s"),
    // The vehicle reports how fast it sinks, in centimetres.
    climb: read(scaled(motion?.message.velocityZcms, -0.01), motion?.receivedAtMs, "m/s", 1),
    satellites: read(known(gps?.satellitesVisible, UNKNOWN_SATELLITES), gps?.lastSeenAtMs, ""),
    hdop: read(scaled(known(gpsRaw?.message.eph, UNKNOWN_16_BIT), 0.01), gpsRaw?.receivedAtMs, ""),
    load: read(scaled(known(system?.message.load, UNKNOWN_16_BIT), 0.1), system?.receivedAtMs, "%", 1),
    temperature: read(scaled(mcu?.message.temperature, 0.01), mcu?.receivedAtMs, "°C", 1),
  }
}

/** Which reading each of the built-in fields shows. */
const READING_OF_FIELD: Readonly<Record<string, keyof VehicleReadings>> = {
  alt: "altitude",
  groundspeed: "groundSpeed",
  satcount: "satellites",
  current: "current",
  battery_voltage: "voltage",
  roll: "roll",
  pitch: "pitch",
  yaw: "yaw",
  load: "load",
  gpshdop: "hdop",
}

/**
 * A quick field without an entry in READING_OF_FIELD is dropped silently, so a new one has to be
 * added in both places. The reading is spread in last and brings the unit, so the unit in the list
 * of quick fields is not used here.
 */
export function builtInFields(readings: VehicleReadings): OverviewField[] {
  return OVERVIEW_QUICK_FIELDS.flatMap(({ id, label, source }) => {
    const name = READING_OF_FIELD[id]
    return name ? [{ id, label, source, ...readings[name] }] : []
  })
}

/**
 * Both sides have to be current numbers: 12.5 V and 8 A give 100 W, while a stale voltage leaves
 * the power missing. The test is for undefined, so a current of 0 A gives 0 W.
 */
function product(a: OverviewReading, b: OverviewReading): number | undefined {
  const [left, right] = [numberOf(a), numberOf(b)]
  return left === undefined || right === undefined ? undefined : left * right
}

/**
 * Undefined passes through instead of becoming NaN. With the factor -0.01, a sink rate of 150 cm/s
 * becomes a climb of -1.5 m/s; with 0.01, a temperature of 4512 becomes 45.12 and is shown as
 * 45.1.
 */
function scaled(value: number | undefined, factor: number): number | undefined {
  return value === undefined ? undefined : value * factor
}

/**
 * Has to run before scaled(), since the mark is compared with the raw number.
 */
function known(value: number | undefined, markOfUnknown: number): number | undefined {
  return value === markOfUnknown ? undefined : value
}

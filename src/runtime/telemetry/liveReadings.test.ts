/*
 * Checks how single messages change the live readings, and how arming complaints are recognised.
 * Small builders make messages whose fields are mostly at rest, so that a case names just what
 * matters to it. Most cases start from the empty readings, send one or more messages through the
 * functions, and compare a part of the result. No clock runs: the time is handed in as a fixed
 * number.
 */
import { expect, test } from "vitest"
import type { MessageOf } from "../../contracts/messages"
import type { LiveVerification } from "../../contracts/vehicle"
import { withRcChannels, withRcChannelsRaw, withServoOutputs } from "./channels"
import { EMPTY_LIVE_VERIFICATION as EMPTY } from "./liveVerification"
import { withAttitude, withAttitudeQuaternion, withGlobalPosition, withImu } from "./motion"
import { withBatteryMonitor, withBatteryTelemetry, withEscTelemetry } from "./power"
import { normalizePreArmText } from "./preArmText"
import { withRangefinder } from "./ranging"
import { withSensorHealth } from "./sensorHealth"

const NOW = 1000
/**
 * Fills up to 18 channels with 65535, which is no valid pulse. pwm(0, 0, 0, 0, 1500) thus has its
 * last valid pulse in the fifth place.
 */
const pwm = (...first: readonly number[]) => [...first, ...new Array<number>(18 - first.length).fill(65535)]

/**
 * The four further cells are 0, which counts as absent there, so only the given voltages enter the
 * sum.
 */
const battery = (voltages: readonly number[], currentBatteryCa: number): MessageOf<"BATTERY_STATUS"> => ({
  type: "BATTERY_STATUS",
  id: 1,
  currentConsumedMah: -1,
  voltages,
  voltagesExt: [0, 0, 0, 0],
  currentBatteryCa,
  batteryRemaining: 80,
})

/**
 * By default voltage, current and charge have their "unknown" values and no sensor bit is set. A
 * case adds what it needs, and sysStatus({}) is a vehicle that has lost its battery reading.
 */
const sysStatus = (changes: Partial<MessageOf<"SYS_STATUS">>): MessageOf<"SYS_STATUS"> => ({
  type: "SYS_STATUS",
  sensorsPresent: 0,
  sensorsEnabled: 0,
  sensorsHealth: 0,
  load: 0,
  voltageBatteryMv: 65535,
  currentBatteryCa: -1,
  dropRateComm: 0,
  errorsComm: 0,
  errorsCount1: 0,
  errorsCount2: 0,
  errorsCount3: 0,
  errorsCount4: 0,
  batteryRemaining: -1,
  sensorsPresentExtended: 0,
  sensorsEnabledExtended: 0,
  sensorsHealthExtended: 0,
  ...changes,
})

/**
 * The numbers are chosen for their results: 300 and 400 cm/s give 5 m/s over ground, -1260 mm
 * rounds to -1.3 m, and 9000 hundredths are 90 degrees.
 */
const position = (latitudeE7: number, headingCdeg = 9000): MessageOf<"GLOBAL_POSITION_INT"> => ({
  type: "GLOBAL_POSITION_INT",
  timeBootMs: 0,
  latitudeE7,
  longitudeE7: 1_212_345_678,
  altitudeMm: 12_340,
  relativeAltitudeMm: -1260,
  velocityXcms: 300,
  velocityYcms: 400,
  velocityZcms: 0,
  headingCdeg,
})

/**
 * The distance contains the id, so the result shows whose reading was kept: 1.51 m can only come
 * from id 1.
 */
const rangefinder = (id: number): MessageOf<"DISTANCE_SENSOR"> => ({
  type: "DISTANCE_SENSOR",
  timeBootMs: 0,
  minDistanceCm: 20,
  maxDistanceCm: 700,
  currentDistanceCm: 150 + id,
  sensorType: 0,
  id,
  orientation: 25,
  covariance: 0,
  horizontalFov: 0,
  verticalFov: 0,
  signalQuality: 0,
})

/**
 * Both ports send the same pulses; only the port decides where they go.
 */
const rcRaw = (port: number): MessageOf<"RC_CHANNELS_RAW"> => ({
  type: "RC_CHANNELS_RAW",
  timeBootMs: 0,
  channels: [1100, 1200, 1300, 1400, 1500, 1600, 1700, 1800],
  port,
  rssi: 255,
})

// The readings are worked out while the table is built, so an exception there stops the whole file
// and not one case. Of the rangefinders 3, 1, 3, 12, the 1 replaces the 3, the second 3 is higher
// than 1, and 12 is no rangefinder id. For the GPS, 32 is bit 5: the second message has it only in
// the health word, and presence comes from the first. The speed controller in slot 0 gets 0 + 0 +
// 4 + 1 = 5.
test.each<[string, LiveVerification, object]>([
  [
    "counts channels up to the last one that moves",
    withRcChannels(
      EMPTY,
      { type: "RC_CHANNELS", timeBootMs: 0, channels: pwm(0, 0, 0, 0, 1500), channelCount: 0, rssi: 255 },
      NOW,
    ),
    { rcInput: { verified: true, channelCount: 5, lastSeenAtMs: NOW }, satisfiedSignals: ["rc-input"] },
  ],
  [
    "puts a second group of channels after the first",
    withRcChannelsRaw(withRcChannelsRaw(EMPTY, rcRaw(0), NOW), rcRaw(1), NOW),
    { rcInput: { channelCount: 16 } },
  ],
  [
    "leaves places open that no group has reported",
    withServoOutputs(EMPTY, { type: "SERVO_OUTPUT_RAW", timeUsec: 0, servos: [1500], port: 1 }, NOW),
    { servoOutputs: { pwm: [...new Array(16).fill(undefined), 1500] } },
  ],
  [
    "knows no position at latitude 0",
    withGlobalPosition(EMPTY, position(0), NOW),
    { globalPosition: { verified: false, lastSeenAtMs: NOW } },
  ],
  [
    "scales a position",
    withGlobalPosition(EMPTY, position(-338_712_345), NOW),
    {
      globalPosition: {
        latitudeDeg: -33.8712345,
        altitudeM: 12.3,
        relativeAltitudeM: -1.3,
        groundSpeedMs: 5,
        headingDeg: 90,
      },
    },
  ],
  [
    "keeps the last temperature of the IMU",
    withImu(
      withImu(EMPTY, {
        type: "SCALED_IMU",
        timeBootMs: 0,
        accelMg: { x: 0, y: 0, z: -1000 },
        temperatureCdeg: 4120,
      }),
      { type: "SCALED_IMU", timeBootMs: 0, accelMg: { x: 0, y: 0, z: -1000 }, temperatureCdeg: 0 },
    ),
    { imuTemperatureC: 41.2, accelMss: { z: -9.80665 } },
  ],
  [
    "adds up the cells that are there",
    withBatteryMonitor(EMPTY, battery([4000, 4000, 4000, 65535], -1), NOW),
    {
      batteryMonitors: [
        { id: 1, verified: true, voltageMv: 12_000, currentVerified: false, remainingPercent: 80 },
      ],
    },
  ],
  [
    "drops the battery when its voltage is gone",
    withBatteryTelemetry(
      withBatteryTelemetry(EMPTY, sysStatus({ voltageBatteryMv: 12_345 }), NOW),
      sysStatus({}),
      NOW,
    ),
    { batteryTelemetry: { verified: false }, satisfiedSignals: [] },
  ],
  [
    "keeps a GPS that was present once",
    withSensorHealth(
      withSensorHealth(EMPTY, sysStatus({ sensorsPresent: 32 }), NOW),
      sysStatus({ sensorsHealth: 32 }),
      NOW,
    ),
    { gpsSensor: { present: true, healthy: true }, gyroSensor: { present: false } },
  ],
  [
    "shows the first of several rangefinders",
    [3, 1, 3, 12].reduce((live, id) => withRangefinder(live, rangefinder(id), NOW), EMPTY),
    { rangefinder: { sensorId: 1, distanceM: 1.51 } },
  ],
  [
    "numbers speed controllers behind the offset, and skips those that never reported",
    withEscTelemetry(
      EMPTY,
      {
        type: "ESC_TELEMETRY",
        groupStartIndex: 0,
        voltageCv: [1680, 0, 0, 0],
        currentCa: [150, 0, 0, 0],
        totalCurrentMah: [9, 0, 0, 0],
        rpm: [4200, 0, 0, 0],
        count: [3, 0, 0, 0],
        temperatureC: [30, 0, 0, 0],
      },
      4,
      NOW,
    ),
    {
      escTelemetry: {
        everReported: true,
        escs: [{ escNumber: 5, voltageV: 16.8, currentA: 1.5, rpm: 4200 }],
      },
    },
  ],
])("%s", (_name, live, expected) => {
  // Fields that a case doesn't name are not compared. Lists must agree in length, so an empty
  // satisfiedSignals really means no signal.
  expect(live).toMatchObject(expected)
  // The three slots with a count of 0 must leave no entry behind.
  if ("escTelemetry" in expected) expect(live.escTelemetry.escs).toHaveLength(1)
})

// Needs its own test, since a partial comparison passes over a field that should be absent.
test("an unknown heading or current is missing, not 0", () => {
  // Latitude 1 is a ten-millionth of a degree, just enough to be known. With 0 the whole position
  // would be dropped, and the heading would be absent for the wrong reason.
  expect(withGlobalPosition(EMPTY, position(1, 65535), NOW).globalPosition).not.toHaveProperty("headingDeg")
  expect(withBatteryMonitor(EMPTY, battery([4000], -1), NOW).batteryMonitors[0]).not.toHaveProperty(
    "currentA",
  )
})

// Case, dash, outer blanks and a prefix make no difference. A bare "PreArm:" complains of nothing,
// and the last text lacks the word altogether.
test.each([
  ["PreArm: Compass not healthy", "PreArm: Compass not healthy"],
  ["prearm - Compass not healthy ", "PreArm: Compass not healthy"],
  ["IMU0: PreArm: Gyros inconsistent", "PreArm: Gyros inconsistent"],
  ["PreArm:", undefined],
  ["Disarming motors", undefined],
])("reads %j as a complaint about arming", (text, complaint) => {
  expect(normalizePreArmText(text)).toBe(complaint)
})

test("a quaternion doesn't make old angles look new", () => {
  // Both messages share these fields, none of which the readings take over.
  const times = { timeBootMs: 0, rollSpeedRadS: 0, pitchSpeedRadS: 0, yawSpeedRadS: 0 }
  const tilted = withAttitude(
    EMPTY,
    { type: "ATTITUDE", ...times, rollRad: 0.1, pitchRad: 0, yawRad: 0 },
    NOW,
  )
  // This quaternion means level. If the angles were taken from it, the roll would fall to 0.
  const later = withAttitudeQuaternion(tilted, {
    type: "ATTITUDE_QUATERNION",
    ...times,
    qw: 1,
    qx: 0,
    qy: 0,
    qz: 0,
  })
  // 0.1 rad is 5.7 degrees, so both the angle and its time still come from the first message.
  expect(later.attitudeTelemetry).toMatchObject({ rollDeg: 5.7, lastSeenAtMs: NOW })
})

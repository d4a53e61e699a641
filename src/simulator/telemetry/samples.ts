// One message of each kind of telemetry, made from the state in which the vehicle is at that moment. All of
// them tell the same story: the vehicle is disarmed, and somebody tilts it and carries it to and fro.
import type { MavlinkMessage } from "../../contracts/messages"
import { MAVLINK_MESSAGE_IDS as IDS } from "../../protocol/messageCatalogue"
import type { DemoScriptState } from "./events"
import { type Attitude, attitudeAt, channelsAt, MOTION_TICK_MS, servosAt } from "./motion"

/**
 * Turns one `VehicleMoment` into MAVLink telemetry: `Telemetry` builds the moment, looks up a
 * builder in `SAMPLES` by message id and calls it. The builders keep no state and read no clock,
 * so the same moment gives the same message. Messages agree with one another because they share
 * the helpers for time, place, height and attitude, and a change in one helper shows in several
 * messages. Battery values and the loss of the radio come from the script, while movement comes
 * from the elapsed time.
 */
export type VehicleMoment = {
  /** Since the link was opened. */
  readonly elapsedMs: number
  /** Where the motion stands, in ticks and fractions of them. Missing while the vehicle lies still. */
  readonly motionTick?: number
  readonly script: DemoScriptState
  /**
   * `Telemetry` puts 0 here when the parameter is missing, and the consumed charge is then 0 too.
   */
  readonly batteryCapacityMah: number
}

/** The vehicle had been switched on for a moment when the link was opened. */
const BOOTED_BEFORE_MS = 1600
/**
 * Fills the six cell slots of BATTERY_STATUS that this four-cell battery doesn't use.
 */
const NO_VALUE = 65535
/**
 * Radians in one degree: multiply by it to get radians.
 */
const DEGREES = Math.PI / 180

/** By message id: what the vehicle can report about itself when it is asked. */
export const SAMPLES: ReadonlyMap<number, (moment: VehicleMoment) => MavlinkMessage> = new Map([
  [IDS.SYS_STATUS, sysStatus],
  [IDS.BATTERY_STATUS, batteryStatus],
  [IDS.MCU_STATUS, mcuStatus],
  [IDS.GPS_RAW_INT, gps],
  [IDS.GLOBAL_POSITION_INT, globalPosition],
  [IDS.HOME_POSITION, home],
  [IDS.ATTITUDE, attitude],
  [IDS.SCALED_IMU, imu],
  [IDS.RC_CHANNELS, radio],
  [IDS.SERVO_OUTPUT_RAW, servos],
  [IDS.DISTANCE_SENSOR, distance],
  [IDS.ESC_TELEMETRY_1_TO_4, escs],
])

const timeBootMs = ({ elapsedMs }: VehicleMoment): number => BOOTED_BEFORE_MS + Math.round(elapsedMs)
/**
 * Whole seconds, so whatever is built on them (the ripple, the height, the ESC counters) changes
 * in steps once a second.
 */
const seconds = ({ elapsedMs }: VehicleMoment): number => Math.floor(elapsedMs / 1000)
/** Measured values are never quite still. */
const ripple = (moment: VehicleMoment, span: number): number => Math.round(span * Math.sin(seconds(moment)))

// ---- Power and processor

/** Gyro, accelerometer, compass, barometer, GPS and the pre-arm checks. */
const HEALTHY_SENSORS = 1 | 2 | 4 | 8 | 32 | 0x10000000

/**
 * Voltage goes out in whole millivolts: 16.42 V becomes 16420. The current uses the same formula
 * as in `batteryStatus`, so the two messages don't contradict each other.
 */
function sysStatus(moment: VehicleMoment): MavlinkMessage {
  return {
    type: "SYS_STATUS",
    sensorsPresent: HEALTHY_SENSORS,
    sensorsEnabled: HEALTHY_SENSORS,
    sensorsHealth: HEALTHY_SENSORS,
    load: 180 + ripple(moment, 12),
    voltageBatteryMv: Math.round(moment.script.batteryVoltageV * 1000),
    currentBatteryCa: 120 + ripple(moment, 6),
    batteryRemaining: moment.script.batteryRemainingPercent,
    dropRateComm: 0,
    errorsComm: 0,
    errorsCount1: 0,
    errorsCount2: 0,
    errorsCount3: 0,
    errorsCount4: 0,
    sensorsPresentExtended: 0,
    sensorsEnabledExtended: 0,
    sensorsHealthExtended: 0,
  }
}

/**
 * Consumed charge is the part of the capacity that is no longer there: with 5000 mAh and 72 %
 * left, 5000 * 28 / 100 = 1400 mAh.
 */
function batteryStatus(moment: VehicleMoment): MavlinkMessage {
  const { batteryVoltageV, batteryRemainingPercent } = moment.script
  // The pack voltage is shared out evenly: 16.42 V gives 4105 mV a cell. Because of the rounding,
  // the four cells together may differ from the pack by up to 2 mV.
  const cell = Math.round((batteryVoltageV * 1000) / 4)
  return {
    type: "BATTERY_STATUS",
    id: 0,
    currentConsumedMah: Math.round((moment.batteryCapacityMah * (100 - batteryRemainingPercent)) / 100),
    voltages: [cell, cell, cell, cell, ...Array<number>(6).fill(NO_VALUE)],
    currentBatteryCa: 120 + ripple(moment, 6),
    batteryRemaining: batteryRemainingPercent,
    energyConsumedHj: -1,
    temperatureCdeg: 32767,
  }
}

function mcuStatus(moment: VehicleMoment): MavlinkMessage {
  return {
    type: "MCU_STATUS",
    id: 0,
    temperature: 4150 + ripple(moment, 20),
    voltage: 3300,
    voltageMin: 3290,
    voltageMax: 3310,
  }
}

// ---- Place

const HOME = { latitudeE7: 377749300, longitudeE7: -1224194200, altitudeMm: 17180 }
/**
 * Radians of the sine in `place` per second, so one trip to and fro takes 2π / 0.4, about 15.7
 * seconds.
 */
const STEPS_A_SECOND = 0.4
/**
 * Units of 1e-7 degree in a metre of latitude, about 89.8.
 */
const E7_PER_METRE = 1e7 / 111_320

function place(moment: VehicleMoment) {
  const phase = (moment.motionTick === undefined ? 0 : moment.elapsedMs / 1000) * STEPS_A_SECOND
  // Dividing by the rate makes 1.2 m/s the greatest speed whatever the rate is, and that is the
  // 120 cm/s in `globalPosition`. The way out is 1.2 / 0.4 = 3 m, or 269 units of latitude.
  const north = (1.2 / STEPS_A_SECOND) * Math.sin(phase)
  const east = (-0.4 / STEPS_A_SECOND) * Math.sin(phase)
  const latitudeDeg = HOME.latitudeE7 / 1e7
  // Meridians draw together away from the equator, so a metre east is more degrees of longitude
  // than a metre north is of latitude. At this latitude the cosine is about 0.79, and 1 m makes
  // 114 units instead of 90. Height comes from `distanceCm`, so the rangefinder and the altitude
  // rise and fall together.
  return {
    latitudeE7: HOME.latitudeE7 + Math.round(north * E7_PER_METRE),
    longitudeE7: HOME.longitudeE7 + Math.round((east * E7_PER_METRE) / Math.cos(latitudeDeg * DEGREES)),
    relativeAltitudeMm: 10 * distanceCm(seconds(moment)) + 620,
    /** Of the greatest speed, which it has on the way through the middle. */
    pace: Math.cos(phase),
  }
}

/**
 * Vertical speed is the slope of the height over two seconds, and down is positive. At second 5 it
 * is (142 - 182) / 2 = -20 cm/s, a climb; at the turning points, seconds 0 and 10, it is 0.
 */
function globalPosition(moment: VehicleMoment): MavlinkMessage {
  const { latitudeE7, longitudeE7, relativeAltitudeMm, pace } = place(moment)
  const second = seconds(moment)
  return {
    type: "GLOBAL_POSITION_INT",
    timeBootMs: timeBootMs(moment),
    latitudeE7,
    longitudeE7,
    altitudeMm: HOME.altitudeMm + relativeAltitudeMm,
    relativeAltitudeMm,
    velocityXcms: Math.round(120 * pace),
    velocityYcms: Math.round(-40 * pace),
    velocityZcms: (distanceCm(second - 1) - distanceCm(second + 1)) / 2,
    headingCdeg: 27450,
  }
}

/**
 * Position and altitude come from `place`, as in `globalPosition`, so both messages put the
 * vehicle on the same spot. `vel` carries no direction, hence the absolute value.
 */
function gps(moment: VehicleMoment): MavlinkMessage {
  const { latitudeE7, longitudeE7, relativeAltitudeMm, pace } = place(moment)
  return {
    type: "GPS_RAW_INT",
    timeUsec: 1_700_000_000_000 + 1000 * Math.round(moment.elapsedMs),
    fixType: 3,
    latitudeE7,
    longitudeE7,
    altitudeMm: HOME.altitudeMm + relativeAltitudeMm,
    eph: 90,
    epv: 130,
    vel: Math.round(120 * Math.abs(pace)),
    cog: 27450,
    satellitesVisible: 14,
  }
}

/**
 * Needs no moment, since home stays where it is. The quaternion is the one for no rotation.
 */
function home(): MavlinkMessage {
  const { latitudeE7: latitude, longitudeE7: longitude, altitudeMm: altitude } = HOME
  const here = { x: 0, y: 0, z: 0, q: [1, 0, 0, 0], approach_x: 0, approach_y: 0, approach_z: 0 }
  return { type: "HOME_POSITION", latitude, longitude, altitude, ...here }
}

/** Up for ten seconds and down for ten. */
function distanceCm(second: number): number {
  // `%` keeps the sign in JavaScript, and `globalPosition` asks for second -1 at the start. The
  // second `%` turns that into 19.
  const step = ((second % 20) + 20) % 20
  // From 62 cm at step 0 to 262 cm at step 10 and back: step 15 gives 62 + 20 * 5 = 162.
  return 62 + 20 * Math.min(step, 20 - step)
}

/**
 * The height stays between 62 and 262 cm, well inside the limits given here. `Telemetry.report`
 * holds this message back unless a rangefinder is set in the parameters, but `sample` doesn't ask.
 */
function distance(moment: VehicleMoment): MavlinkMessage {
  return {
    type: "DISTANCE_SENSOR",
    timeBootMs: timeBootMs(moment),
    minDistanceCm: 20,
    maxDistanceCm: 700,
    currentDistanceCm: distanceCm(seconds(moment)),
    sensorType: 0,
    id: 0,
    orientation: 25,
    covariance: 0,
    horizontalFov: 0,
    verticalFov: 0,
    signalQuality: 87,
  }
}

// ---- Attitude

const LEVEL: Attitude = { rollDeg: 0, pitchDeg: 0 }
const attitudeOf = (tick: number | undefined): Attitude => (tick === undefined ? LEVEL : attitudeAt(tick))

function attitude(moment: VehicleMoment): MavlinkMessage {
  const { motionTick: tick } = moment
  const { rollDeg, pitchDeg } = attitudeOf(tick)
  // Turning speeds come from the attitude a tenth of a tick earlier and later. `&&` passes a
  // missing tick on, which gives a level vehicle with no speed. Just after the start the earlier
  // tick is negative, and `stepAt` wraps it round to the end of the script.
  const before = attitudeOf(tick && tick - 0.1)
  const after = attitudeOf(tick && tick + 0.1)
  // The two attitudes lie 0.2 ticks, or 50 ms, apart, so a difference of 1° means 20° a second,
  // about 0.349 rad/s.
  const perSecond = (DEGREES * 1000) / (0.2 * MOTION_TICK_MS)
  return {
    type: "ATTITUDE",
    timeBootMs: timeBootMs(moment),
    rollRad: rollDeg * DEGREES,
    pitchRad: pitchDeg * DEGREES,
    yawRad: 0,
    rollSpeedRadS: (after.rollDeg - before.rollDeg) * perSecond,
    pitchSpeedRadS: (after.pitchDeg - before.pitchDeg) * perSecond,
    yawSpeedRadS: 0,
  }
}

/** A sensor at rest feels what holds it up. This one sits a little askew. */
function imu(moment: VehicleMoment): MavlinkMessage {
  const { rollDeg, pitchDeg } = attitudeOf(moment.motionTick)
  const roll = rollDeg * DEGREES
  const pitch = pitchDeg * DEGREES
  // The 969 mg of gravity are spread over the axes according to the tilt, with fixed offsets on x
  // and y. Level gives 31, -7, -969; a pitch of -22° gives x = 31 - 363 = -332 and z = -898.
  return {
    type: "SCALED_IMU",
    timeBootMs: timeBootMs(moment),
    accelMg: {
      x: 31 + Math.round(969 * Math.sin(pitch)),
      y: -7 - Math.round(969 * Math.sin(roll) * Math.cos(pitch)),
      z: -Math.round(969 * Math.cos(roll) * Math.cos(pitch)),
    },
    temperatureCdeg: 3562,
  }
}

// ---- Radio and outputs

const NEUTRAL_CHANNELS = [1500, 1500, 1100, 1500, 1000, 1500, 1500, 1500]

function radio(moment: VehicleMoment): MavlinkMessage {
  // `as const` keeps the type a literal; as a plain string it would no longer pick out one kind of
  // message.
  const time = { type: "RC_CHANNELS", timeBootMs: timeBootMs(moment) } as const
  // Asked before the motion, because a lost link must hide the sticks even while they move.
  if (moment.script.rcLinkStage === "dropping")
    return { ...time, channelCount: 0, channels: Array<number>(8).fill(0), rssi: 0 }
  const { motionTick } = moment
  const channels = motionTick === undefined ? NEUTRAL_CHANNELS : channelsAt(Math.floor(motionTick))
  return { ...time, channelCount: 8, channels, rssi: 100 }
}

/**
 * Without motion the outputs are those of tick 0, where the attitude is level and the motors stand
 * at 1500.
 */
function servos(moment: VehicleMoment): MavlinkMessage {
  const timeUsec = 1000 * timeBootMs(moment)
  return { type: "SERVO_OUTPUT_RAW", timeUsec, port: 0, servos: servosAt(moment.motionTick ?? 0) }
}

/**
 * Voltages follow the battery, a little below it: 16.42 V gives 1642 - 32 = 1610 for the first
 * motor. Speeds climb by 40 each second and fall back after five, while `count` goes on rising.
 */
function escs(moment: VehicleMoment): MavlinkMessage {
  const second = seconds(moment)
  return {
    type: "ESC_TELEMETRY",
    groupStartIndex: 0,
    temperatureC: [31, 32, 33, 34],
    voltageCv: [0, -2, 2, -1].map(more => Math.round(moment.script.batteryVoltageV * 100) - 32 + more),
    currentCa: [180, 185, 190, 176],
    totalCurrentMah: [120, 122, 118, 125],
    rpm: [0, 1, 2, 3].map(motor => 4200 + 120 * motor + 40 * (second % 5)),
    count: [0, 1, 2, 3].map(motor => 900 + motor + second),
  }
}

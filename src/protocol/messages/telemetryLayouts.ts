// Where the fields of the telemetry messages lie.
import type { TelemetryMessages } from "../../contracts/telemetryMessages"
import type { Layout, Layouts } from "./Layout"
import {
  at,
  bytes,
  float,
  implied,
  int8,
  int16,
  int32,
  list,
  orElse,
  time64,
  uint8,
  uint16,
  uint32,
  uint64,
  type WireType,
} from "./wireTypes"

/** What a missing channel or cell reads on the wire. */
const NOT_THERE = 65535

/**
 * A layout has one wire type per field of the record, so three numbers that form one field need a
 * type for the whole.
 */
type Axes = { readonly x: number; readonly y: number; readonly z: number }

/**
 * Three int16 without gaps. `bytes` must stay the sum of what is read and written, because the
 * next field without a place of its own starts behind it.
 */
const axes: WireType<Axes> = {
  bytes: 6,
  // Signed and little-endian: the bytes 18 FC give -1000. For accelMg, which starts at 4, the axes
  // are read at 4, 6 and 8.
  read: (payload, offset) => ({
    x: payload.getInt16(offset, true),
    y: payload.getInt16(offset + 2, true),
    z: payload.getInt16(offset + 4, true),
  }),
  // The default covers a record without this field; otherwise `value.x` would throw on undefined.
  write: (payload, offset, value = { x: 0, y: 0, z: 0 }) => {
    // setInt16 drops fractions and keeps the low 16 bits without complaint, so 40000 would read
    // back as -25536.
    payload.setInt16(offset, value.x, true)
    payload.setInt16(offset + 2, value.y, true)
    payload.setInt16(offset + 4, value.z, true)
  },
}

/**
 * Shared by the three SCALED_IMU rows, which differ only in id and crcExtra, so a change here
 * changes all three. accelMg ends at 10 and the temperature stands at 22; the 12 bytes between are
 * skipped when reading and sent as zeros. The payload is 24 bytes long.
 */
const scaledImuFields = { timeBootMs: uint32, accelMg: axes, temperatureCdeg: at(22, int16) }

/** Outputs 9 to 16 came later and lie behind the port, which stands at offset 20. */
const servoPulses: WireType<readonly number[]> = {
  bytes: 33,
  // The second group begins 17 bytes on: 16 for the first eight outputs and 1 for the port. With
  // the field at 4, the groups lie at 4 to 19 and 21 to 36. There are 16 numbers in every result;
  // a payload that ends after the port gives zeros for the last eight.
  read: (payload, offset) => [...eight.read(payload, offset), ...eight.read(payload, offset + 17)],
  // Byte 16 of the field is left alone, since it belongs to the port. The 33 bytes still include
  // it, so that the payload length comes out as 37 although `port` is listed last and ends at 21.
  write: (payload, offset, value = [], name) => {
    // The whole list can be passed, because `eight` takes no more than its first eight numbers.
    eight.write(payload, offset, value, name)
    // With ten values, the last two go to offsets 21 and 23 and the other six places get 0. With
    // eight or fewer the slice is empty and the group is all zeros.
    eight.write(payload, offset + 17, value.slice(8), name)
  },
}
/**
 * May stand below servoPulses because it is used only when a payload is read or written, after
 * this module has been set up. Missing outputs become 0 here, not NOT_THERE.
 */
const eight = list(uint16, 8)

/**
 * Three messages share one record type, and the id alone tells which four they carry.
 * groupStartIndex therefore takes no bytes: reading supplies the number given here, and writing it
 * does nothing. When encoding, the catalogue picks the row from the record's index, so a record
 * with 5 goes out in the second group and reads back as 4.
 */
function escTelemetry(
  id: number,
  crcExtra: number,
  groupStartIndex: number,
): Layout<TelemetryMessages["ESC_TELEMETRY"]> {
  // Wire types keep no state and are told their offset at each call, so one can serve five fields.
  // These lie at 0, 8, 16, 24 and 32, with the temperatures at 40 to 43.
  const four = list(uint16, 4)
  return {
    id,
    crcExtra,
    type: "ESC_TELEMETRY",
    fields: {
      groupStartIndex: implied(groupStartIndex),
      voltageCv: four,
      currentCa: four,
      totalCurrentMah: four,
      rpm: four,
      count: four,
      temperatureC: list(uint8, 4),
    },
  }
}

/**
 * The record ESC_TELEMETRY gives way to its three wire names. The catalogue's choice of a group
 * looks the rows up by exactly these names.
 */
type Messages = Omit<TelemetryMessages, "ESC_TELEMETRY"> & {
  ESC_TELEMETRY_1_TO_4: TelemetryMessages["ESC_TELEMETRY"]
  ESC_TELEMETRY_5_TO_8: TelemetryMessages["ESC_TELEMETRY"]
  ESC_TELEMETRY_9_TO_12: TelemetryMessages["ESC_TELEMETRY"]
}

export const telemetryLayouts: Layouts<Messages> = {
  SYS_STATUS: {
    id: 1,
    crcExtra: 124,
    fields: {
      sensorsPresent: uint32,
      sensorsEnabled: uint32,
      sensorsHealth: uint32,
      load: uint16,
      voltageBatteryMv: uint16,
      currentBatteryCa: int16,
      dropRateComm: uint16,
      errorsComm: uint16,
      errorsCount1: uint16,
      errorsCount2: uint16,
      errorsCount3: uint16,
      errorsCount4: uint16,
      batteryRemaining: int8,
      sensorsPresentExtended: uint32,
      sensorsEnabledExtended: uint32,
      sensorsHealthExtended: uint32,
    },
  },
  GPS_RAW_INT: {
    id: 24,
    crcExtra: 24,
    fields: {
      timeUsec: time64,
      latitudeE7: int32,
      longitudeE7: int32,
      altitudeMm: int32,
      eph: uint16,
      epv: uint16,
      vel: uint16,
      cog: uint16,
      fixType: uint8,
      satellitesVisible: uint8,
      hAcc: at(34, uint32),
      vAcc: uint32,
      yaw: at(50, uint16),
    },
  },
  SCALED_IMU: { id: 26, crcExtra: 170, fields: scaledImuFields },
  RAW_IMU: {
    id: 27,
    crcExtra: 144,
    fields: { timeUsec: time64, id: at(26, uint8), temperatureCdeg: int16 },
  },
  ATTITUDE: {
    id: 30,
    crcExtra: 39,
    fields: {
      timeBootMs: uint32,
      rollRad: float,
      pitchRad: float,
      yawRad: float,
      rollSpeedRadS: float,
      pitchSpeedRadS: float,
      yawSpeedRadS: float,
    },
  },
  ATTITUDE_QUATERNION: {
    id: 31,
    crcExtra: 246,
    only: "received",
    fields: {
      timeBootMs: uint32,
      qw: float,
      qx: float,
      qy: float,
      qz: float,
      rollSpeedRadS: float,
      pitchSpeedRadS: float,
      yawSpeedRadS: float,
    },
  },
  GLOBAL_POSITION_INT: {
    id: 33,
    crcExtra: 104,
    fields: {
      timeBootMs: uint32,
      latitudeE7: int32,
      longitudeE7: int32,
      altitudeMm: int32,
      relativeAltitudeMm: int32,
      velocityXcms: int16,
      velocityYcms: int16,
      velocityZcms: int16,
      headingCdeg: uint16,
    },
  },
  RC_CHANNELS_RAW: {
    id: 35,
    crcExtra: 244,
    fields: { timeBootMs: uint32, channels: list(uint16, 8, NOT_THERE), port: uint8, rssi: uint8 },
  },
  SERVO_OUTPUT_RAW: {
    id: 36,
    crcExtra: 222,
    fields: { timeUsec: uint32, servos: servoPulses, port: at(20, uint8) },
  },
  RC_CHANNELS: {
    id: 65,
    crcExtra: 118,
    fields: { timeBootMs: uint32, channels: list(uint16, 18, NOT_THERE), channelCount: uint8, rssi: uint8 },
  },
  OPTICAL_FLOW: {
    id: 100,
    crcExtra: 175,
    fields: {
      timeUsec: uint64,
      flowCompMx: float,
      flowCompMy: float,
      groundDistance: float,
      flowX: int16,
      flowY: int16,
      sensorId: uint8,
      quality: uint8,
      flowRateX: float,
      flowRateY: float,
    },
  },
  SCALED_IMU2: { id: 116, crcExtra: 76, fields: scaledImuFields },
  SCALED_IMU3: { id: 129, crcExtra: 46, fields: scaledImuFields },
  DISTANCE_SENSOR: {
    id: 132,
    crcExtra: 85,
    fields: {
      timeBootMs: uint32,
      minDistanceCm: uint16,
      maxDistanceCm: uint16,
      currentDistanceCm: uint16,
      sensorType: uint8,
      id: uint8,
      orientation: uint8,
      covariance: uint8,
      horizontalFov: float,
      verticalFov: float,
      signalQuality: at(38, uint8),
    },
  },
  BATTERY_STATUS: {
    id: 147,
    crcExtra: 154,
    fields: {
      currentConsumedMah: int32,
      energyConsumedHj: orElse(int32, -1),
      temperatureCdeg: orElse(int16, 32767),
      voltages: list(uint16, 10, NOT_THERE),
      currentBatteryCa: int16,
      id: uint8,
      batteryFunction: uint8,
      batteryType: uint8,
      batteryRemaining: int8,
      timeRemaining: int32,
      chargeState: uint8,
      voltagesExt: list(uint16, 4),
      mode: uint8,
      faultBitmask: uint32,
    },
  },
  MAG_CAL_PROGRESS: {
    id: 191,
    crcExtra: 92,
    fields: {
      directionX: float,
      directionY: float,
      directionZ: float,
      compassId: uint8,
      calMask: uint8,
      calStatus: uint8,
      attempt: uint8,
      completionPct: uint8,
      completionMask: bytes(10),
    },
  },
  MAG_CAL_REPORT: {
    id: 192,
    crcExtra: 36,
    fields: {
      fitness: float,
      ofsX: float,
      ofsY: float,
      ofsZ: float,
      diagX: float,
      diagY: float,
      diagZ: float,
      offdiagX: float,
      offdiagY: float,
      offdiagZ: float,
      compassId: uint8,
      calMask: uint8,
      calStatus: uint8,
      autosaved: uint8,
      orientationConfidence: float,
      oldOrientation: uint8,
      newOrientation: uint8,
      scaleFactor: float,
    },
  },
  ESC_TELEMETRY_1_TO_4: escTelemetry(11030, 144, 0),
  ESC_TELEMETRY_5_TO_8: escTelemetry(11031, 133, 4),
  ESC_TELEMETRY_9_TO_12: escTelemetry(11032, 85, 8),
  MCU_STATUS: {
    id: 11039,
    crcExtra: 142,
    fields: { temperature: int16, voltage: uint16, voltageMin: uint16, voltageMax: uint16, id: uint8 },
  },
}

// What a vehicle tells about itself, many times a second: sensors, position, attitude, channels, battery.

type Instant = { readonly timeBootMs: number }

type ScaledImu = Instant & {
  /** In thousandths of standard gravity. */
  readonly accelMg: { readonly x: number; readonly y: number; readonly z: number }
  /** 0 when the sensor reports none. */
  readonly temperatureCdeg: number
}

export type TelemetryMessages = {
  SYS_STATUS: {
    readonly sensorsPresent: number
    readonly sensorsEnabled: number
    readonly sensorsHealth: number
    /** In tenths of a percent. */
    readonly load: number
    readonly voltageBatteryMv: number
    /** -1 when not measured. */
    readonly currentBatteryCa: number
    /** In hundredths of a percent. */
    readonly dropRateComm: number
    readonly errorsComm: number
    readonly errorsCount1: number
    readonly errorsCount2: number
    readonly errorsCount3: number
    readonly errorsCount4: number
    /** In percent, -1 when unknown. */
    readonly batteryRemaining: number
    readonly sensorsPresentExtended: number
    readonly sensorsEnabledExtended: number
    readonly sensorsHealthExtended: number
  }
  BATTERY_STATUS: {
    readonly id: number
    readonly batteryFunction?: number
    readonly batteryType?: number
    readonly currentConsumedMah: number
    /** -1 when unknown. */
    readonly energyConsumedHj?: number
    /** 32767 when unknown. */
    readonly temperatureCdeg?: number
    /** Of ten cells in millivolts, 65535 for a cell that is not there. */
    readonly voltages: readonly number[]
    /** Of four further cells, 0 for one that is not there. */
    readonly voltagesExt?: readonly number[]
    readonly currentBatteryCa: number
    /** In percent. */
    readonly batteryRemaining: number
    /** In seconds, 0 when unknown. */
    readonly timeRemaining?: number
    readonly chargeState?: number
    readonly mode?: number
    readonly faultBitmask?: number
  }
  MCU_STATUS: {
    readonly id: number
    /** In hundredths of a degree Celsius. */
    readonly temperature: number
    /** In millivolts, as the next two. */
    readonly voltage: number
    readonly voltageMin: number
    readonly voltageMax: number
  }
  GPS_RAW_INT: {
    readonly timeUsec: number
    readonly fixType: number
    readonly latitudeE7: number
    readonly longitudeE7: number
    /** Above mean sea level. */
    readonly altitudeMm: number
    /** Dilution of precision times 100, 65535 when unknown. */
    readonly eph: number
    readonly epv: number
    /** In centimetres per second. */
    readonly vel: number
    /** In hundredths of a degree. */
    readonly cog: number
    /** 255 when unknown. */
    readonly satellitesVisible: number
    /** In millimetres, 0 when not reported. */
    readonly hAcc?: number
    readonly vAcc?: number
    /** In hundredths of a degree, 0 when not reported. */
    readonly yaw?: number
  }
  GLOBAL_POSITION_INT: Instant & {
    readonly latitudeE7: number
    readonly longitudeE7: number
    /** Above mean sea level. */
    readonly altitudeMm: number
    /** Above home. */
    readonly relativeAltitudeMm: number
    /** North, east and down. */
    readonly velocityXcms: number
    readonly velocityYcms: number
    readonly velocityZcms: number
    /** 65535 when unknown. */
    readonly headingCdeg: number
  }
  ATTITUDE: Instant & {
    readonly rollRad: number
    readonly pitchRad: number
    readonly yawRad: number
    readonly rollSpeedRadS: number
    readonly pitchSpeedRadS: number
    readonly yawSpeedRadS: number
  }
  /** Only received. */
  ATTITUDE_QUATERNION: Instant & {
    readonly qw: number
    readonly qx: number
    readonly qy: number
    readonly qz: number
    readonly rollSpeedRadS: number
    readonly pitchSpeedRadS: number
    readonly yawSpeedRadS: number
  }
  SCALED_IMU: ScaledImu
  SCALED_IMU2: ScaledImu
  SCALED_IMU3: ScaledImu
  RAW_IMU: {
    readonly timeUsec: number
    readonly id: number
    readonly temperatureCdeg: number
  }
  RC_CHANNELS: Instant & {
    /** 18 pulse widths in microseconds, 65535 for a channel that is not there. */
    readonly channels: readonly number[]
    readonly channelCount: number
    /** 255 when unknown. */
    readonly rssi: number
  }
  RC_CHANNELS_RAW: Instant & {
    /** 8 pulse widths in microseconds, 65535 for a channel that is not there. */
    readonly channels: readonly number[]
    readonly port: number
    readonly rssi: number
  }
  SERVO_OUTPUT_RAW: {
    readonly timeUsec: number
    /** 16 pulse widths in microseconds. */
    readonly servos: readonly number[]
    readonly port: number
  }
  OPTICAL_FLOW: {
    readonly timeUsec: bigint
    readonly sensorId: number
    /** Metres per second. */
    readonly flowCompMx: number
    readonly flowCompMy: number
    /** In metres, negative when unknown. */
    readonly groundDistance: number
    readonly flowX: number
    readonly flowY: number
    /** 0 is bad, 255 is best. */
    readonly quality: number
    /** Radians per second. */
    readonly flowRateX: number
    readonly flowRateY: number
  }
  DISTANCE_SENSOR: Instant & {
    readonly minDistanceCm: number
    readonly maxDistanceCm: number
    readonly currentDistanceCm: number
    readonly sensorType: number
    readonly id: number
    readonly orientation: number
    readonly covariance: number
    /** In radians. */
    readonly horizontalFov: number
    readonly verticalFov: number
    /** 0 unknown, else 1 to 100. */
    readonly signalQuality: number
  }
  /** Four speed controllers at a time: entry k of each list belongs to number groupStartIndex + k. */
  ESC_TELEMETRY: {
    /** 0, 4 or 8. */
    readonly groupStartIndex: number
    readonly voltageCv: readonly number[]
    readonly currentCa: readonly number[]
    readonly totalCurrentMah: readonly number[]
    readonly rpm: readonly number[]
    /** Reports received from each. */
    readonly count: readonly number[]
    readonly temperatureC: readonly number[]
  }
  MAG_CAL_PROGRESS: {
    readonly compassId: number
    readonly calMask: number
    readonly calStatus: number
    readonly attempt: number
    readonly completionPct: number
    /** 10 bytes: one bit for each part of the sphere. */
    readonly completionMask: Uint8Array
    readonly directionX: number
    readonly directionY: number
    readonly directionZ: number
  }
  MAG_CAL_REPORT: {
    readonly compassId: number
    readonly calMask: number
    readonly calStatus: number
    readonly autosaved: number
    readonly fitness: number
    readonly ofsX: number
    readonly ofsY: number
    readonly ofsZ: number
    readonly diagX: number
    readonly diagY: number
    readonly diagZ: number
    readonly offdiagX: number
    readonly offdiagY: number
    readonly offdiagZ: number
    readonly orientationConfidence: number
    readonly oldOrientation: number
    readonly newOrientation: number
    readonly scaleFactor: number
  }
}

// Three words of 32 bits tell for each sensor whether it is there, switched on, and well.
import type { MessageOf } from "../../contracts/messages"
import type { LiveVerification, SensorHealth } from "../../contracts/vehicle"

export type SysStatus = MessageOf<"SYS_STATUS">

const GYRO_BIT = 0
const ACCEL_BIT = 1
const MAG_BIT = 2
const BARO_BIT = 3
const GPS_BIT = 5
const RECEIVER_BIT = 16

export type SensorBit = { readonly present: boolean; readonly enabled: boolean; readonly healthy: boolean }

export function readSensorBit(status: SysStatus, bit: number): SensorBit {
  const isSet = (word: number) => ((word >>> bit) & 1) === 1
  return {
    present: isSet(status.sensorsPresent),
    enabled: isSet(status.sensorsEnabled),
    healthy: isSet(status.sensorsHealth),
  }
}

export function withSensorHealth(live: LiveVerification, status: SysStatus, nowMs: number): LiveVerification {
  const judge = ({ present, healthy }: SensorBit): SensorHealth => ({
    verified: present && healthy,
    present,
    healthy: present && healthy,
    lastSeenAtMs: nowMs,
  })
  // A receiver without a fix is now and then reported as absent. Once seen, it stays.
  const gps = readSensorBit(status, GPS_BIT)
  const gpsPresent = gps.present || gps.enabled || live.gpsSensor.present
  return {
    ...live,
    gyroSensor: judge(readSensorBit(status, GYRO_BIT)),
    accelSensor: judge(readSensorBit(status, ACCEL_BIT)),
    magSensor: judge(readSensorBit(status, MAG_BIT)),
    baroSensor: judge(readSensorBit(status, BARO_BIT)),
    gpsSensor: judge({ ...gps, present: gpsPresent }),
    receiverSensor: judge(readSensorBit(status, RECEIVER_BIT)),
  }
}

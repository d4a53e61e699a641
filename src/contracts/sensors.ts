// Sensor chips, as the device-id parameters of a vehicle or of a log name them. The live overview and the
// hardware report of a log show the same records.

export type SensorKind = "gyro" | "accel" | "compass" | "baro" | "airspeed"

export type SensorBus = "Unknown" | "I2C" | "SPI" | "DroneCAN" | "SITL" | "MSP" | "Serial" | "WSPI"

export type SensorInventoryEntry = {
  /** The parameter that holds the id. */
  readonly parameter: string
  readonly kind: SensorKind
  /** From 1. */
  readonly instance: number
  /** The parameter's value as read. */
  readonly rawId: number
  /** unassigned: the id is 0. invalid: not a whole number of 24 bits. The fields below need "identified". */
  readonly status: "identified" | "unassigned" | "invalid"
  /** "0x" and six digits. */
  readonly hexId?: string
  /** The chip's name; missing for one that is not known, and always on DroneCAN. */
  readonly model?: string
  readonly bus?: SensorBus
  readonly busNumber?: number
  readonly address?: number
  readonly deviceType?: number
  /** DroneCAN only, from 0. */
  readonly sensorIndex?: number
}

// A vehicle names each of its sensors by a number of 24 bits: on which bus it sits, at which address, and which
// chip it is. This reads those numbers from the parameters, live ones or those of a log.
import type { SensorBus, SensorInventoryEntry, SensorKind } from "../contracts/sensors"
import { SensorDeviceTypeNames } from "./tables/sensorChips"

const KIND_BY_WORD: Readonly<Record<string, SensorKind>> = {
  ACC: "accel",
  GYR: "gyro",
  COMPASS: "compass",
  BARO: "baro",
  ARSPD: "airspeed",
}

/** Each finds the kind's word and the instance. */
const ID_PATTERNS = [
  /^INS_(?<word>ACC|GYR)(?<instance>\d*)_ID$/,
  /^INS(?<instance>\d+)_(?<word>ACC|GYR)_ID$/,
  /^(?<word>COMPASS)_DEV_ID(?<instance>\d*)$/,
  /^(?<word>BARO|ARSPD)(?<instance>\d*)_DEVID$/,
]

const KIND_ORDER: readonly SensorKind[] = ["gyro", "accel", "compass", "baro", "airspeed"]

const BUSES: readonly SensorBus[] = ["Unknown", "I2C", "SPI", "DroneCAN", "SITL", "MSP", "Serial", "WSPI"]

/** Gyroscopes first, then by instance. Parameters that name no sensor are left out. */
export function decodeDeviceId(
  parameters: readonly { readonly id: string; readonly value: number }[],
): readonly SensorInventoryEntry[] {
  return parameters
    .flatMap(({ id, value }) => readEntry(id, value) ?? [])
    .sort((a, b) => KIND_ORDER.indexOf(a.kind) - KIND_ORDER.indexOf(b.kind) || a.instance - b.instance)
}

function readEntry(parameter: string, rawId: number): SensorInventoryEntry | undefined {
  const found = ID_PATTERNS.map(pattern => pattern.exec(parameter)?.groups).find(
    groups => groups !== undefined,
  )
  const kind = KIND_BY_WORD[found?.word ?? ""]
  if (!found || !kind) return undefined
  const sensor = { parameter, kind, instance: Number(found.instance || 1), rawId }
  if (rawId === 0) return { ...sensor, status: "unassigned" }
  if (!Number.isInteger(rawId) || rawId < 0 || rawId > 0xffffff) return { ...sensor, status: "invalid" }

  const bus = BUSES[rawId & 7] ?? "Unknown"
  const deviceType = (rawId >>> 16) & 255
  const model = bus === "DroneCAN" ? undefined : SensorDeviceTypeNames[kind].get(deviceType)
  return {
    ...sensor,
    status: "identified",
    hexId: `0x${rawId.toString(16).toUpperCase().padStart(6, "0")}`,
    ...(model !== undefined && { model }),
    bus,
    busNumber: (rawId >>> 3) & 31,
    address: (rawId >>> 8) & 255,
    deviceType,
    ...(bus === "DroneCAN" && deviceType > 0 && { sensorIndex: deviceType - 1 }),
  }
}

// The video transmitter's parameters: which there are, and what a vehicle's table tells by having them.
import { hasBit, withBit } from "../../basics/bits"
import { wholeNumbers } from "../../basics/numbers"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { parametersById, parameterValue } from "../../editing/vehicleFacts"
import { VTX_USER_BAND_PARAMETERS } from "./userBands"

export const VTX_POWER_TABLE_PARAMETERS = wholeNumbers(1, 6).map(slot => `VTX_PWRTBL${slot}`)
/** The slots with their switch. */
export const POWER_PARAMETERS = ["VTX_PWRTBL_EN", ...VTX_POWER_TABLE_PARAMETERS]

export const VTX_PARAMETERS = [
  "VTX_ENABLE",
  "VTX_TYPES",
  "VTX_OPTIONS",
  "VTX_BAND",
  "VTX_CHANNEL",
  "VTX_FREQ",
  "VTX_POWER",
  "VTX_MAX_POWER",
  ...POWER_PARAMETERS,
]

/** Bits of VTX_OPTIONS. */
export const PIT_NOW = 0
const PIT_WHILE_DISARMED = 2

type Vehicle = RuntimeSnapshot | undefined

export const hasAll = (vehicle: Vehicle, ids: readonly string[]): boolean =>
  ids.every(id => parametersById(vehicle).has(id))

export const hasUserBands = (vehicle: Vehicle): boolean => hasAll(vehicle, VTX_USER_BAND_PARAMETERS)

/** A vehicle lists the other parameters only in a table that was read after it was switched on. */
export const configurationAvailable = (vehicle: Vehicle): boolean =>
  parameterValue(vehicle, "VTX_ENABLE") === 1 &&
  VTX_PARAMETERS.some(id => id !== "VTX_ENABLE" && parametersById(vehicle).has(id))

/** Options are changed on a disarmed vehicle only, and that one would set "pit now" by itself, unannounced. */
export const forcesPit = (options: number, enable: number | undefined): boolean =>
  enable === 1 && hasBit(options, PIT_WHILE_DISARMED)

export const withForcedPit = (options: number, enable: number | undefined): number =>
  forcesPit(options, enable) ? withBit(options, PIT_NOW, true) : options

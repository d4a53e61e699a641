// Parameters that belong to one airframe, its board or the firmware itself, and should not travel to another vehicle.
import { isKeptByFirmware } from "../../metadata/workbook"
import { isStationRule } from "../linkRules"

export type ImportExclusionCategory = "stream-rates" | "mission" | "calibration" | "identity" | "board"

const CALIBRATION = [
  /^COMPASS_(?:OFS|DIA|ODI|MOT)\d?_[XYZ]$/,
  /^COMPASS_MOTCT$/,
  /^COMPASS_SCALE\d?$/,
  /^INS\d*_ACC\d?(?:OFFS|SCAL)_[XYZ]$/,
  /^INS\d*_GYR\d?OFFS_[XYZ]$/,
  /^INS\d*_(?:ACC|GYR)\d?_CALTEMP$/,
  /^INS\d*_TCAL\d*_(?:(?:ACC|GYR)\d_[XYZ]|TMIN|TMAX)$/,
  /^AHRS_TRIM_[XYZ]$/,
  // Which compass comes first is told by its device number: one that isn't there keeps the vehicle from arming.
  /^COMPASS_PRIO\d_ID$/,
  /^ARSPD\d?_OFFSET$/,
]

/**
 * Which sensors the firmware looks for on its board, and how that is wired. With another board's values it finds no
 * gyro or no barometer, and then it doesn't start. An estimator whose mask names no sensor of the board ends it, too.
 */
const BOARD =
  /^(?:INS_ENABLE_MASK|EK[23]_IMU_MASK|BRD_(?:TYPE|ALT_CONFIG|IO_ENABLE)|(?:BARO|GND)_(?:PROBE_EXT|EXT_BUS)|COMPASS_(?:DISBLMSK|TYPEMASK))$/

/** Two vehicles with the same number can't be told apart. */
const IDENTITY = /^(?:MAV_SYSID|SYSID_THISMAV|BRD_SERIAL_NUM|ADSB_ICAO_ID)$/

export function parameterImportExclusionCategory(id: string): ImportExclusionCategory | undefined {
  if (/^SR\d+_/.test(id)) return "stream-rates"
  if (id.startsWith("MIS_")) return "mission"
  if (IDENTITY.test(id) || isStationRule(id)) return "identity"
  if (BOARD.test(id)) return "board"
  return CALIBRATION.some(pattern => pattern.test(id)) ? "calibration" : undefined
}

/** What the firmware keeps for itself, such as the ground pressures that it measures at every start. */
export const isInternalUseOnlyParameter = (id: string): boolean =>
  /^BARO\d+_GND_PRESS$/.test(id) || isKeptByFirmware(id)

/** What the vehicle counts in flight, such as its flight time. */
export const isStatisticsParameter = (id: string): boolean => id.startsWith("STAT_")

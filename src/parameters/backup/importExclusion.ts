// Parameters that belong to one airframe, or to the firmware itself, and should not travel to another vehicle.

export type ImportExclusionCategory = "stream-rates" | "mission" | "calibration"

const CALIBRATION = [
  /^COMPASS_(?:OFS|DIA|ODI|MOT)\d?_[XYZ]$/,
  /^COMPASS_MOTCT$/,
  /^COMPASS_SCALE\d?$/,
  /^INS\d*_ACC\d?(?:OFFS|SCAL)_[XYZ]$/,
  /^INS\d*_GYR\d?OFFS_[XYZ]$/,
  /^INS\d*_(?:ACC|GYR)\d?_CALTEMP$/,
  /^INS\d*_TCAL\d*_(?:(?:ACC|GYR)\d_[XYZ]|TMIN|TMAX)$/,
  /^AHRS_TRIM_[XYZ]$/,
]

export function parameterImportExclusionCategory(id: string): ImportExclusionCategory | undefined {
  if (/^SR\d+_/.test(id)) return "stream-rates"
  if (id.startsWith("MIS_")) return "mission"
  return CALIBRATION.some(pattern => pattern.test(id)) ? "calibration" : undefined
}

/** Ground pressures that the firmware measures for itself at every start. */
export const isInternalUseOnlyParameter = (id: string): boolean => /^BARO\d+_GND_PRESS$/.test(id)

/** What the vehicle counts in flight, such as its flight time. */
export const isStatisticsParameter = (id: string): boolean => id.startsWith("STAT_")

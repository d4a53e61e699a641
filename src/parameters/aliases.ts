// Parameters whose name changed between firmware versions. The program finds them under both names, and
// speaks to the vehicle with the name that the vehicle uses.
//
// Only a parameter that has kept its unit and its meaning belongs here: its value is taken over as it stands.

/** Former name to current name. */
export const PARAMETER_ALIASES: ReadonlyMap<string, string> = new Map([
  ["GPS_TYPE", "GPS1_TYPE"],
  ["GPS_TYPE2", "GPS2_TYPE"],
  ["GPS_RATE_MS", "GPS1_RATE_MS"],
  ["GPS_RATE_MS2", "GPS2_RATE_MS"],
  ["GPS_GNSS_MODE", "GPS1_GNSS_MODE"],
  ["GPS_GNSS_MODE2", "GPS2_GNSS_MODE"],
  ["GPS_DELAY_MS", "GPS1_DELAY_MS"],
  ["GPS_DELAY_MS2", "GPS2_DELAY_MS"],
  ["ARSPD_FBW_MIN", "AIRSPEED_MIN"],
  ["ARSPD_FBW_MAX", "AIRSPEED_MAX"],
  ["Q_A_RATE_RLL_MAX", "Q_A_RATE_R_MAX"],
  ["Q_A_RATE_PIT_MAX", "Q_A_RATE_P_MAX"],
  ["Q_A_RATE_YAW_MAX", "Q_A_RATE_Y_MAX"],
  ["TURN_MAX_G", "ATC_TURN_MAX_G"],
  ["SYSID_THISMAV", "MAV_SYSID"],
  ["SYSID_MYGCS", "MAV_GCS_SYSID"],
  ["MODE_CH", "FLTMODE_CH"],
  ["CAM_SERVO_ON", "CAM1_SERVO_ON"],
  ["CAM_SERVO_OFF", "CAM1_SERVO_OFF"],
])

/** Current name to former name. */
export const PARAMETER_ALIAS_SOURCES: ReadonlyMap<string, string> = new Map(
  [...PARAMETER_ALIASES].map(([former, current]) => [current, former]),
)

/** The name under which the table keeps a parameter, whichever name it goes by. */
export const currentParameterName = (id: string): string => PARAMETER_ALIASES.get(id) ?? id

/** The other name of an aliased parameter. */
export const otherParameterName = (id: string): string | undefined =>
  PARAMETER_ALIASES.get(id) ?? PARAMETER_ALIAS_SOURCES.get(id)

// Files any parameter under a category by its name alone, for parameters that no profile describes.

/** Category, beginnings of names, whole names. Digits do not count, and the first match wins. */
// biome-ignore format: one rule a line
export const CATEGORY_RULES: readonly (readonly [category: string, prefixes: string, names?: string])[] = [
  ["filters", "INS_HNTC"],
  ["logging", "INS_LOG_"],
  ["filters", "FFT_"],
  ["filters", "FILT_"],
  ["sensors", "INS IMU COMPASS_ BARO AHRS_ EK_ GPS ARSPD TEMP RPM_ CUST_ROT EAHRS VISO BCN IM_ ACC_"],
  ["radio", "RC_ RCMAP_ BTN_ RSSI_ SID SIMPLE SUPER_SIMPLE RCL_ JS_", "RC"],
  ["modes", "FLTMODE LOIT_ PHLD_ FHLD CIRCLE_ RTL_ SRTL_ LAND_ AROT_ ZIGZ_ TMODE FOLL PLND_ PLDP_ WP_ MIS_ RALLY_ TERRAIN_ SPRAY_ WVANE_ AUTOTUNE_ AUTO_OPTIONS GUID_ THROW_ TKOFF_ SURFTRAK_ INITIAL_MODE FLIGHT_OPTIONS MODE_CH VALT_ WPNAV_ NAVL_ CRUISE_ SURFACE_DEPTH", "MODE"],
  ["tuning", "ATC_ PSC PILOT_ THR_DZ TUNE GND_EFFECT_COMP SPEED_MAX TURN_"],
  ["acro", "ACRO_"],
  ["outputs", "MOT_ SERVO H_ KDE_ ESC_TLM LGR_"],
  ["relays", "RELAY"],
  ["power", "BATT GEN_ POWR"],
  ["rangefinder", "RNGFND"],
  ["peripherals", "CAN_ CC EFI GRIP_ WINCH PRX FLOW ADSB_ AIS_ DID_ NMEA_ FRSKY_ MSP KDE"],
  ["gimbal", "CAM MNT"],
  ["relays", "NTF_"],
  ["ports", "SERIAL MAV"],
  ["network", "NET_ DDS"],
  ["vtx", "VTX_"],
  ["osd", "OSD"],
  ["fence", "FENCE_ AVOID_ AVD_ OA_"],
  ["failsafe", "FS_ AFS_ CHUTE_ ARMING_ DISARM_DELAY GCS_PID_MASK"],
  ["airframe", "BRD_ FRAME SCHED_ STAT VEHICLE SCR_ CUST FORMAT_VERSION DEV_OPTIONS FSTRATE_ ESC_CALIBRATION"],
  ["logging", "LOG TCAL"],
]

const RULES = CATEGORY_RULES.map(([category, prefixes, names]) => ({
  category,
  prefixes: prefixes.split(" "),
  names: names?.split(" ") ?? [],
}))

export function inferParameterCategory(id: string): string | undefined {
  const name = id.replace(/[0-9]+/g, "")
  return RULES.find(
    rule => rule.names.includes(name) || rule.prefixes.some(prefix => name.startsWith(prefix)),
  )?.category
}

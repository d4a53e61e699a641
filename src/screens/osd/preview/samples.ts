// What each element reads in the preview. The numbers are made up; symbols, units and arrows are the vehicle's.
import { hasBit } from "../../../basics/bits"
import { OPTION_BITS, type OsdFontProfile } from "./fontProfile"
import { OSD_SYMBOLS, OSD_SYMBOLS_BETAFLIGHT, type OsdSymbolName, type OsdSymbolTable } from "./symbols"

/** A number is the code of one symbol; each character of a text takes a cell. */
export type Sample = readonly (string | number)[]

type Quantity = "altitude" | "distance" | "speed" | "climb" | "temperature"

/** What samples are written with, for one font and one system of units. */
export type Signs = OsdSymbolTable &
  Readonly<Record<Quantity, number>> & {
    /** 0 to 15. */
    readonly arrow: (direction: number) => number
    readonly has: (option: keyof typeof OPTION_BITS) => boolean
    /** That font lacks some symbols, so they are spelled out. */
    readonly isBetaflight: boolean
  }

/**
 * Names symbols instead of codes, because the code behind a name depends on the font; signsOf
 * looks it up.
 */
type Units = Readonly<Record<Quantity, OsdSymbolName>>

const METRIC: Units = {
  altitude: "ALT_M",
  distance: "M",
  speed: "KMH",
  climb: "MS",
  temperature: "DEGREES_C",
}
/** By the value of OSD_UNITS: metric, imperial, SI, aviation. */
const UNITS: readonly Units[] = [
  METRIC,
  { altitude: "ALT_FT", distance: "FT", speed: "MPH", climb: "FS", temperature: "DEGREES_F" },
  { ...METRIC, speed: "MS" },
  { ...METRIC, altitude: "ALT_FT", distance: "FT", speed: "KN", climb: "FTMIN" },
]

/**
 * Joins the font's symbol table with the symbols for the chosen units, so that a sampler can write
 * s.speed without knowing either.
 */
export function signsOf({ family, options }: OsdFontProfile, unitSystem: number): Signs {
  const isBetaflight = family === "betaflight"
  const symbols = isBetaflight ? OSD_SYMBOLS_BETAFLIGHT : OSD_SYMBOLS
  // An unknown unit system, such as 7, falls back to metric.
  const units = UNITS[unitSystem] ?? METRIC
  const has: Signs["has"] = option => hasBit(options, OPTION_BITS[option])
  return {
    ...symbols,
    altitude: symbols[units.altitude],
    distance: symbols[units.distance],
    speed: symbols[units.speed],
    climb: symbols[units.climb],
    temperature: symbols[units.temperature],
    // Translated arrows run the other way round and start half a turn on: 0 becomes 8, 2 becomes 6
    // and 10 becomes 14. Starting from 24 keeps the remainder positive for directions up to 15.
    arrow: direction => symbols.ARROW_START + (has("translatedArrows") ? (24 - direction) % 16 : direction),
    has,
    isBetaflight,
  }
}

type Sampler = (signs: Signs) => Sample

/**
 * The points are written out here; codesOf merges them into the digits if the profile packs
 * decimals, and "16.8" then takes three cells instead of four.
 */
const packVoltage: Sampler = s => [s.BATT_FULL, "16.8", s.VOLT]
const cellVoltage: Sampler = s => [s.BATT_FULL, "4.20", s.VOLT]
const current: Sampler = s => ["12.5", s.AMP]
const capacity: Sampler = s => ["1250", s.MAH]
const airspeed: Sampler = s => [s.ASPD, "  42", s.speed]
const temperature: Sampler = s => [" 25", s.temperature]

/**
 * Holds the elements that are a single line from their own place. The renderer asks FIGURES first,
 * so HORIZON, COMPASS and the other figures have no entry here. An id found in neither is drawn as
 * "?".
 */
export const OSD_PREVIEW_SAMPLES: Readonly<Record<string, Sampler>> = {
  BAT_VOLT: packVoltage,
  BAT2_VLT: packVoltage,
  RESTVOLT: packVoltage,
  AVGCELLV: cellVoltage,
  ACRVOLT: cellVoltage,
  CELLVOLT: s => ["4.20", s.VOLT],
  CURRENT: current,
  CURRENT2: current,
  ESCAMPS: current,
  BATUSED: capacity,
  BAT2USED: capacity,
  POWER: s => ["210", s.isBetaflight ? "W" : s.WATT],
  EFF: s => [s.EFF, "125", s.MAH],
  CLIMBEFF: s => [s.PTCHUP, s.EFF, "3.6", s.distance],
  ALTITUDE: s => [" 120", s.altitude],
  ASPEED: airspeed,
  ASPD1: airspeed,
  ASPD2: airspeed,
  // The leading space is a cell of its own and keeps the number three cells wide, as a padded
  // reading would be.
  GSPEED: s => [s.GSPD, s.arrow(0), " 42", s.speed],
  VSPEED: s => [s.UP, "2.5", s.climb],
  THROTTLE: s => [" 45", s.PCNT],
  HEADING: s => ["142", s.DEGR],
  PITCH: s => [s.PTCHUP, "  2", s.DEGR],
  ROLL: s => [s.ROLL0, "  0", s.DEGR],
  // The two directions are eight of sixteen steps apart, so the inverted arrow points exactly the
  // opposite way.
  WIND: s => [s.WSPD, s.arrow(s.has("invertedWind") ? 2 : 10), " 12", s.speed],
  TER_HGT: s => [" 120", s.altitude, s.TERALT],
  RNGF: s => [s.RNGFD, "12.5", s.distance],
  SATS: s => [s.SAT_L, s.SAT_R, "18"],
  HDOP: s => [s.HDOP_L, s.HDOP_R, "0.80"],
  // Padded to twelve characters like the longitude below, so that the decimal points line up when
  // the two stand under each other.
  GPSLAT: s => [s.GPS_LAT, "  31.2304000"],
  GPSLONG: s => [s.GPS_LONG, " 121.4737000"],
  HOME: s => [s.HOME, s.arrow(14), "250", s.distance],
  HOMEDIR: s => [s.arrow(14)],
  HOMEDIST: s => ["250", s.distance],
  WAYPOINT: s => [s.WPNO, " 2", s.arrow(2), "500", s.distance],
  XTRACK: s => [s.XERR, "  2", s.distance],
  DIST: s => [s.DIST, "1250", s.distance],
  FENCE: s => [s.FENCE_ENABLED],
  PLUSCODE: () => ["8Q3X6FMF+5F"],
  RSSI: s => [s.RSSI, "98"],
  RSSIDBM: s => [s.RSSI, " -65", s.isBetaflight ? "DBM" : s.DBM],
  // With rfMode the reading grows by the three cells of " 2:" between the symbol and the number.
  RC_LQ: s => [s.isBetaflight ? "LQ" : s.LQ, s.has("rfMode") ? " 2:" : "", "99"],
  LINK_Q: s => [s.LQ, "99"],
  RC_SNR: s => (s.isBetaflight ? ["SNR", " 20", "DB"] : [s.SNR, " 20", s.DB]),
  // Betaflight's milliwatts are put together from the metre symbol and a letter W, which takes one
  // cell more than the single symbol of the other fonts.
  RC_PWR: s => (s.isBetaflight ? ["250", s.ALT_M, "W"] : ["250", s.MW]),
  RC_ANT: s => [s.isBetaflight ? "ANT" : s.ANT, "1"],
  VTX_PWR: s => [" 800", s.MW],
  FLTMODE: s => ["LOITER", s.DISARMED],
  ARMING: () => ["DISARMED"],
  MESSAGE: () => ["STATUS MESSAGE"],
  FLTIME: s => [s.FLY, "  3:42"],
  CLK: s => [s.CLK, "12:30"],
  CALLSIGN: () => ["PILOT"],
  TEMP: temperature,
  BTEMP: temperature,
  ATEMP: temperature,
  ESCTEMP: s => [" 45", s.temperature],
  // The value is in thousands: "12.5" with the KILO symbol before RPM, whereas the rotor speed
  // below is written in full.
  ESCRPM: s => ["12.5", s.KILO, s.RPM],
  RPM: s => ["1200", s.RPM],
}

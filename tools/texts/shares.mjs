// The writing is split into ten shares of like size, most important to a pilot first. A share owns the
// parameter families of its row, and the first row that names a family has it. A share's files begin with
// its number.

const ROWS = [
  [
    "01-flying-safely",
    "Arming, failsafe, battery, receiver, flight modes, fence, return, motors, pilot input",
  ],
  ["02-outputs-and-tuning", "Servo outputs, attitude and position control, automatic tuning, missions"],
  ["03-ports-and-sensors", "Serial ports, telemetry, GPS, compass, inertial sensors, board"],
  ["04-estimation-and-landing", "Position estimate, rangefinder, barometer, take-off, landing, logs"],
  ["05-fixed-wing", "Fixed wing and quadplane"],
  ["06-screen-and-surroundings", "On-screen display, video transmitter, camera, gimbal, lights, avoidance"],
  ["07-equipment", "CAN, network, scripts, engines, payload, traffic"],
  ["08-rover-and-sub", "Rover and Sub"],
  [
    "09-helicopter-and-special-modes",
    "Helicopters, special modes, temperature, frequency analysis, simulation A to C",
  ],
  ["10-simulation", "Simulated vehicle"],
]

const FAMILIES = [
  `ARMING FS BATT RC RCMAP RSSI FLTMODE FENCE RTL SRTL DISARM FRAME INITIAL SIMPLE SUPER PILOT ACRO MOT ESC THR
   AFS STICK ANGLE CRASH MIS RALLY FLIGHT MANUAL`,
  "SERVO ATC AUTOTUNE TUNE QWIK PSC LOIT WPNAV WP CIRCLE FILT CC PHLD GUID OVERRIDE SCHED FSTRATE",
  "SERIAL SR MAV GPS COMPASS INS AHRS BRD SYSID TELEM FORMAT GCS",
  "EK EK2 EK3 LAND TKOFF FLOW BARO RNGFND LOG SURFTRAK GND",
  `TECS Q SOAR ARSPD AIRSPEED STEER2SRV PTCH RLL YAW PTCH2SRV RLL2SRV YAW2SRV AUTOLAND DSPOILER DSPOILR FLAP FWD
   NAVL ALT MAN FBWB GLIDE GROUND KFF MIXING CLIMB CRUISE HOME LEVEL MIN ONESHOT ROLL RUDD RUDDER SCALING STAB
   STALL THROTTLE TRIM USE AUTO`,
  "OSD VTX MSP CAM CAM1 MNT NTF AVOID OA PRX PLND AVD FRSKY",
  "whatever is left",
  "what only Rover and Sub have",
  "SIM_[A-C]\\w* H IM AROT SID TEMP TCAL FFT STAT TMODE GUIDED CUST FHLD THROW ZIGZ",
  "SIM",
]

const REST = 6
const ROVER_AND_SUB = 7
const PATTERNS = FAMILIES.map(
  row => new RegExp(`^(?:${row.trim().split(/\s+/).join("|")})(?:\\d|\\{n\\})*(?:_|$| )`),
)

export const SHARES = ROWS.map(([file, title], index) => ({ number: index + 1, file, title }))

/** The share that writes the description with this key. Keys that only Rover or Sub use are one share. */
export function shareOf(key, onlyRoverOrSub) {
  const index = onlyRoverOrSub ? ROVER_AND_SUB : PATTERNS.findIndex(pattern => pattern.test(key))
  return SHARES[index === -1 ? REST : index]
}

// What a serial port can carry, and how it is set up.
import type { ParameterOption } from "../../contracts/profiles"
import { type NameTable, names, numbered, optionsFromTable } from "./nameTable"

/**
 * None is -1, while 0, 6, 12 and 47 have no name. A test counts the 48 codes, so a new protocol
 * changes that number too.
 */
export const SERIAL_PROTOCOL_NAMES: NameTable = names(
  "-1 None",
  "1 MAVLink1",
  "2 MAVLink2",
  "3 FrSky D",
  "4 FrSky SPort",
  "5 GPS",
  "7 AlexMos Gimbal",
  "8 SToRM32 Gimbal",
  "9 Rangefinder",
  "10 FrSky SPort Passthrough",
  "11 Lidar360",
  "13 Beacon",
  "14 Volz",
  "15 SBus Servo Out",
  "16 ESC Telemetry",
  "17 Devo Telemetry",
  "18 OpticalFlow",
  "19 RobotisServo",
  "20 NMEA Output",
  "21 WindVane",
  "22 SLCAN",
  "23 RCIN",
  "24 EFI Serial",
  "25 LTM",
  "26 RunCam",
  "27 HottTelem",
  "28 Scripting",
  "29 Crossfire VTX",
  "30 Generator",
  "31 Winch",
  "32 MSP",
  "33 DJI FPV",
  "34 Airspeed",
  "35 ADSB",
  "36 AHRS",
  "37 SmartAudio",
  "38 FETtec OneWire",
  "39 Torqeedo",
  "40 AIS",
  "41 CoDevESC",
  "42 DisplayPort",
  "43 MAVLink High Latency",
  "44 IRC Tramp",
  "45 DDS XRCE",
  "46 IMUDATA",
  "48 PPP",
  "49 i-BUS Telemetry",
  "50 IOMCU (4.7+)",
)

/** The protocols that people look for first, in this order. */
const COMMON_SERIAL_PROTOCOLS = [2, 5, 16, 23, 28, 32, 37, 42, 48]

/** Codes, not rates: 115 stands for 115,200 baud. */
export const SERIAL_BAUD_NAMES: NameTable = names(
  "1 1,200",
  "2 2,400",
  "4 4,800",
  "9 9,600",
  "19 19,200",
  "38 38,400",
  "57 57,600",
  "111 111,100",
  "115 115,200",
  "230 230,400",
  "256 256,000",
  "460 460,800",
  "500 500,000",
  "921 921,600",
  "1500 1,500,000",
  "2000 2,000,000",
  "12500000 12,500,000",
)

export const SERIAL_FLOW_CONTROL_NAMES: NameTable = names("0 Disabled", "1 Enabled", "2 Auto", "3 RS-485 RTS")

/**
 * Bit positions again: Half Duplex with Swap RX/TX is 4 + 8 = 12.
 */
export const SERIAL_OPTION_BIT_NAMES: NameTable = names(
  "0 Invert RX",
  "1 Invert TX",
  "2 Half Duplex",
  "3 Swap RX/TX",
  "4 RX Pull-down",
  "5 RX Pull-up",
  "6 TX Pull-down",
  "7 TX Pull-up",
  "8 RX No DMA",
  "9 TX No DMA",
  "10 Disable MAVLink Forwarding",
  "11 Disable FIFO",
  "12 Ignore Streamrate",
)

/**
 * Port 0 is a real choice here, so off has to be -1. The spread adds ports 0 to 6 after it.
 */
export const SERIAL_PASSTHROUGH_PORT_NAMES: NameTable = names("-1 Disabled", ...numbered(0, 6, "Serial#"))

const PORT_LABELS: NameTable = names("0 USB / Console", "1 Telemetry 1", "2 Telemetry 2", "3 GPS / UART3")

/**
 * Ports 0 to 3 have a label of their own; port 4 falls back to "Serial 4".
 */
export const serialPortLabel = (port: number): string => PORT_LABELS.get(port) ?? `Serial ${port}`

/** All protocols as a picker shows them: none, the common ones, then the others by name. */
export function buildSerialProtocolOptions(): ParameterOption[] {
  // Options come from the table alone, so a common protocol shows the same label here as anywhere
  // else.
  const options = optionsFromTable(SERIAL_PROTOCOL_NAMES)
  const first = [-1, ...COMMON_SERIAL_PROTOCOLS]
  // Without this filter the ten leading choices would appear a second time among the others.
  const rest = options.filter(option => !first.includes(option.value))
  // Walking through the leading codes, not the options, keeps their given order, and a code that
  // the table lacks simply yields nothing. The fixed "en" makes the order of the rest independent
  // of the user's language. The sort works in place, but on the new array that the filter made.
  return [
    ...first.flatMap(value => options.filter(option => option.value === value)),
    ...rest.sort((a, b) => a.label.localeCompare(b.label, "en")),
  ]
}

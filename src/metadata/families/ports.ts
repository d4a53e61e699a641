// Definitions of numbered ports and channels: serial ports, receiver channels and servo outputs.
import { wholeNumbers } from "../../basics/numbers"
import { buildRcAuxFunctionOptions } from "../tables/auxFunctions"
import { type DefinitionRow, type Definitions, definitions } from "../tables/definitions"
import { names } from "../tables/nameTable"
import {
  SERIAL_BAUD_NAMES,
  SERIAL_FLOW_CONTROL_NAMES,
  SERIAL_OPTION_BIT_NAMES,
  SERIAL_PROTOCOL_NAMES,
  serialPortLabel,
} from "../tables/serialPorts"
import { SERVO_FUNCTION_NAMES } from "../tables/servoFunctions"

/**
 * Port numbers start at 0, so this makes nine ports, SERIAL0 to SERIAL8.
 */
const LAST_SERIAL_PORT = 8
/** Only the first ports have wires for flow control. */
const LAST_FLOW_CONTROL_PORT = 6

/**
 * Each list is attached to its kind of setting on every port that has the setting, so the advice
 * must hold for all those ports alike.
 */
export type SerialPortNotes = Readonly<
  Record<"protocol" | "baud" | "options" | "flowControl", readonly string[]>
>

/**
 * Shared by the receiver and the servo rows: a change of wording here shows in both groups.
 */
const NORMAL_REVERSED_NAMES = names("0 Normal", "1 Reversed")

/** The same for every vehicle, but for the advice that each profile gives. */
export function buildSerialPortDefinitions(notes: SerialPortNotes): Definitions {
  // Flattened because ports yield lists of different length: port 0 gives two rows, ports 1 to 6
  // give four each, ports 7 and 8 three each, 32 in all.
  return definitions(
    "ports",
    wholeNumbers(0, LAST_SERIAL_PORT).flatMap(port => serialPortRows(port, notes)),
  )
}

// biome-ignore format: one definition a line
function serialPortRows(port: number, notes: SerialPortNotes): DefinitionRow[] {
  const name = serialPortLabel(port)
  // These two rows exist for every port. Protocol is marked as needing a reboot, baud is not.
  const rows: DefinitionRow[] = [
    [`SERIAL${port}_PROTOCOL`, `${name} Protocol`, { range: [-1, 50], reboot: true, notes: notes.protocol, names: SERIAL_PROTOCOL_NAMES }, `Assigned serial protocol for ${name}.`],
    [`SERIAL${port}_BAUD`, `${name} Baud`, { range: [1, 12500000], notes: notes.baud, names: SERIAL_BAUD_NAMES }, `Configured baud rate for ${name}.`],
  ]
  // The top of the range is thirteen bits all set, 2^13 - 1 = 8191. A name for bit 13 or above
  // would need a wider range as well.
  if (port > 0) rows.push([`SERIAL${port}_OPTIONS`, `${name} Serial Options`, { range: [0, 8191], bits: true, reboot: true, notes: notes.options, names: SERIAL_OPTION_BIT_NAMES }, `Advanced UART option bitmask for ${name}.`])
  // The id begins with BRD_SER and not with SERIAL, so a search by the prefix of the other three
  // rows does not find this one.
  if (port > 0 && port <= LAST_FLOW_CONTROL_PORT) rows.push([`BRD_SER${port}_RTSCTS`, `${name} Flow Control`, { range: [0, 3], reboot: true, notes: notes.flowControl, names: SERIAL_FLOW_CONTROL_NAMES }, `RTS/CTS flow-control behavior for ${name}.`])
  return rows
}

/**
 * Both ends are inclusive and up to the caller, while the reversed rows below start at channel 1.
 */
export function buildRcOptionDefinitions(first: number, last: number): Definitions {
  // The function list and the note are the same for every channel, so they are handed over once as
  // the third argument, and the settings of each row stay empty.
  return definitions(
    "receiver",
    wholeNumbers(first, last).map(channel => [
      `RC${channel}_OPTION`,
      `CH${channel} Function`,
      {},
      `Auxiliary function assigned to RC channel ${channel}. With Do Nothing the flight controller does not use the channel.`,
    ]),
    {
      options: buildRcAuxFunctionOptions(),
      notes: ["Assigning the same function to two channels is undefined — clear the old channel first."],
    },
  )
}

export function buildRcReversedDefinitions(channels: number): Definitions {
  return definitions(
    "radio",
    wholeNumbers(1, channels).map(channel => [
      `RC${channel}_REVERSED`,
      `CH${channel} Reversed`,
      { names: NORMAL_REVERSED_NAMES },
      `Reverse RC channel ${channel}. 0 = normal, 1 = the input reads backwards.`,
    ]),
  )
}

export function buildServoOutputDefinitions(outputs: number): Definitions {
  // flatMap also passes the index and the whole array. That is harmless while servoOutputRows
  // takes one parameter; a second, optional one would silently receive the index.
  return definitions("outputs", wholeNumbers(1, outputs).flatMap(servoOutputRows))
}

// biome-ignore format: one definition a line
function servoOutputRows(output: number): DefinitionRow[] {
  // One object serves the MIN, MAX and TRIM rows, so a change for one of them needs a copy.
  // Without "as const" the range would widen from a pair to number[].
  const pwm = { range: [800, 2200], step: 1, unit: "µs" } as const
  return [
    [`SERVO${output}_FUNCTION`, `Output ${output} Function`, { names: SERVO_FUNCTION_NAMES, notes: ["After remapping outputs, confirm the new assignment with a guarded motor or output review before flight."] }, `Assigned function for output channel ${output}.`],
    [`SERVO${output}_MIN`, `Output ${output} PWM Min`, pwm, `Minimum PWM value (microseconds) for output channel ${output}.`],
    [`SERVO${output}_MAX`, `Output ${output} PWM Max`, pwm, `Maximum PWM value (microseconds) for output channel ${output}.`],
    [`SERVO${output}_TRIM`, `Output ${output} PWM Trim`, pwm, `Centre/idle PWM value (microseconds) for output channel ${output}.`],
    [`SERVO${output}_REVERSED`, `Output ${output} Reversed`, { range: [0, 1], names: NORMAL_REVERSED_NAMES }, `Whether the output direction on channel ${output} is inverted.`],
  ]
}

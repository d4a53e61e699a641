// The few parameters that the battery and motor checks know by name, with their rows in the workbook.
import { wholeNumbers } from "../../basics/numbers"
import type { ReleaseLine } from "../../contracts/reference"

export type LogCheckWorkbookEntry = {
  readonly row: number
  /** The release lines that the row holds for: both. */
  readonly versions: "shared"
  readonly unit: string | null
  readonly range: string | null
  readonly values: string | null
  /** The functions that make an output a motor's. */
  readonly motorFunctions?: Readonly<Record<ReleaseLine, readonly number[]>>
}

/**
 * The order counts: `entry` and the battery rows take a row apart by place, so a new column has to
 * be added there as well.
 */
type Row = readonly [
  name: string,
  row: number,
  unit: string | null,
  range: string | null,
  values: string | null,
]

const ROWS_PER_BATTERY = 58
const ROWS_PER_OUTPUT = 5

const FRAME_CLASSES =
  "0 = Undefined; 1 = Quad; 2 = Hexa; 3 = Octa; 4 = OctaQuad; 5 = Y6; 6 = Heli; 7 = Tri; 8 = SingleCopter; 9 = CoaxCopter; 10 = BiCopter; 11 = Heli_Dual; 12 = DodecaHexa; 13 = HeliQuad; 14 = Deca; 15 = Scripting Matrix; 16 = 6DoF Scripting; 17 = Dynamic Scripting Matrix"

const BATTERY_ROWS: readonly Row[] = [
  ["CRT_VOLT", 371, "volt", null, null],
  ["FS_VOLTSRC", 388, null, null, "0 = Raw Voltage; 1 = Sag Compensated Voltage"],
  ["LOW_TIMER", 396, "seconds", "0 to 120", null],
  ["LOW_VOLT", 397, "volt", null, null],
]

const OTHER_ROWS: readonly Row[] = [
  ["FRAME_CLASS", 1940, null, null, FRAME_CLASSES],
  ["MOT_PWM_MAX", 2810, "PWM in microseconds", "0 to 2000", null],
  ["MOT_PWM_MIN", 2811, "PWM in microseconds", "0 to 2000", null],
]

const MOTORS = [...wholeNumbers(33, 40), ...wholeNumbers(82, 85)]
/**
 * The list for 4.7 holds everything from 4.6 and a further range, so function 160 makes an output
 * a motor's in 4.7 only.
 */
const MOTOR_FUNCTIONS = { "4.6": MOTORS, "4.7": [...MOTORS, ...wholeNumbers(160, 179)] }

export const LOG_CHECK_WORKBOOK_EXCERPT: ReadonlyMap<string, LogCheckWorkbookEntry> = new Map([
  ...wholeNumbers(1, 9).flatMap(battery => {
    const prefix = battery === 1 ? "BATT_" : `BATT${battery}_`
    // The rows above are those of battery 1, and each later battery lies 58 rows further down:
    // BATT2_LOW_VOLT is in row 397 + 58 = 455, BATT3_LOW_VOLT in row 513.
    const offset = (battery - 1) * ROWS_PER_BATTERY
    return BATTERY_ROWS.map(([name, row, ...facts]) => entry([prefix + name, row + offset, ...facts]))
  }),
  ...OTHER_ROWS.map(entry),
  // The workbook sorts its outputs as texts: 1, 10, 11, ... 2, 20.
  ...wholeNumbers(1, 32)
    .map(String)
    .sort()
    .map((output, index): [string, LogCheckWorkbookEntry] => {
      // The row follows the place in the text order, not the output's number: output 10 has index
      // 1 and row 4727, output 2 has index 11 and row 4777.
      const [name, facts] = entry([
        `SERVO${output}_FUNCTION`,
        4722 + ROWS_PER_OUTPUT * index,
        null,
        null,
        null,
      ])
      return [name, { ...facts, motorFunctions: MOTOR_FUNCTIONS }]
    }),
])

/**
 * Declared as a function, so the map above can call it while the module still loads. It takes one
 * argument and ignores the index that `map` passes along.
 */
function entry([name, row, unit, range, values]: Row): [string, LogCheckWorkbookEntry] {
  return [name, { row, versions: "shared", unit, range, values }]
}

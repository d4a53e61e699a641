// Definitions of the RC logic: twelve rows that switch functions by where a transmitter channel stands.
import { wholeNumbers } from "../../basics/numbers"
import { RC_LOGIC_FUNCTION_OPTIONS } from "../tables/auxFunctions"
import { type DefinitionRow, type Definitions, definitions } from "../tables/definitions"
import { names } from "../tables/nameTable"
import { DISABLED_ENABLED_NAMES } from "../tables/outputsNames"

/**
 * The row number becomes part of the ids, RCL1_ to RCL12_. With five definitions a row and the
 * engine's own switch, that makes 61.
 */
const ROWS = 12

/**
 * Source type and level index are numbers spread over several bits, hence names for single bits of
 * them. For example, 84 = 4 + 16 + 64 sets bits 2, 4 and 6: a range source, combined by AND, in
 * level mode, with level index 2.
 */
const TERM_OPTION_BIT_NAMES = names(
  "0 Source type bit 0",
  "1 Source type bit 1",
  "2 Combine (AND)",
  "3 Negate",
  "4 Level mode",
  "5 Level index bit 0",
  "6 Level index bit 1",
  "7 Level index bit 2",
)

/**
 * There are gates on two levels: RCL_ENABLE for the whole engine, and the FUNC of each row for
 * that row alone.
 */
export function buildRcLogicDefinitions(): Definitions {
  return definitions("rc-mixer", [
    [
      "RCL_ENABLE",
      "RC logic engine",
      { enableGate: true, names: DISABLED_ENABLED_NAMES },
      "Enable the RC logic / range-function engine — activates ArduPilot AUX functions from RC channel PWM ranges (Betaflight-style Modes/Adjustments).",
    ],
    ...wholeNumbers(1, ROWS).flatMap(termRows),
  ])
}

// biome-ignore format: one definition a line
function termRows(row: number): DefinitionRow[] {
  // The underscore belongs to the prefix: it keeps RCL1_ from also matching the ids of rows 10 to
  // 12.
  const prefix = `RCL${row}_`
  // Shared by the low and the high bound, so both keep the same limits and step.
  const pwm = { range: [800, 2200], step: 1, unit: "PWM" } as const
  return [
    [`${prefix}FUNC`, `Term ${row} · function`, { enableGate: true, options: RC_LOGIC_FUNCTION_OPTIONS }, "Auxiliary function this table row activates (0 disables the row). Same value list as an RC channel option (RCn_OPTION)."],
    [`${prefix}OPT`, `Term ${row} · options`, { range: [0, 255], step: 1, bits: true, names: TERM_OPTION_BIT_NAMES }, "Packed term options: bits 0-1 source type (0 range, 1 link, 2 condition), bit 2 combine (0 OR / 1 AND), bit 3 negate, bit 4 level mode, bits 5-7 zero-based level index (0-7) for a multi-level target such as VTX power — any level-mode row puts the function into selector mode (lowest active row wins)."],
    [`${prefix}SRC`, `Term ${row} · source`, { range: [0, 255], step: 1 }, "Term source. Range term: RC channel 1-16. Link term: the watched AUX function. Condition term: a condition id."],
    [`${prefix}MIN`, `Term ${row} · range low`, pwm, "Lower PWM bound for a range term — active when MIN ≤ channel PWM ≤ MAX."],
    [`${prefix}MAX`, `Term ${row} · range high`, pwm, "Upper PWM bound for a range term — active when MIN ≤ channel PWM ≤ MAX."],
  ]
}

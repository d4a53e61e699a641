// Which values the flight mode screen's parameters may take, in the two releases.
import { wholeNumbers } from "../../basics/numbers"
import type { ParameterOption } from "../../contracts/profiles"
import { referenceTables } from "../../editing/referenceTables"
import { FLIGHT_MODE_SLOTS } from "./library/flightModeSlots"

export type FlightModeReferenceEntry = {
  readonly choices: readonly ParameterOption[]
  readonly description: string
}

/** Channels beyond have no function. */
export const FUNCTION_CHANNELS: readonly number[] = Object.freeze(wholeNumbers(1, 16))

export const functionId = (channel: number): string => `RC${channel}_OPTION`

export const FLIGHT_MODE_REFERENCE = referenceTables(
  [
    "ARMING_RUDDER",
    "FLTMODE_CH",
    ...FLIGHT_MODE_SLOTS.map(({ paramId }) => paramId),
    ...FUNCTION_CHANNELS.map(functionId),
  ],
  ({ options, description }): FlightModeReferenceEntry => ({ choices: options, description }),
)

// The modes to choose from: those that the vehicle announces, in the catalogue's words where it has any.
import { hasBit } from "../../../basics/bits"
import type { ParameterEntry } from "../../../contracts/parameters"
import type { ParameterOption } from "../../../contracts/profiles"
import type { FlightMode } from "../../../contracts/vehicle"

export type FlightModeSources = {
  readonly availableModes: readonly FlightMode[]
  readonly catalogOptions?: readonly ParameterOption[] | undefined
  readonly currentValue?: number | undefined
}

/**
 * The lowest bit of properties. A mode that has it set isn't offered from the announced list.
 */
const ADVANCED_BIT = 0

export function buildFlightModeOptions(sources: FlightModeSources): ParameterOption[] {
  const { availableModes, catalogOptions = [], currentValue } = sources
  // The catalogue's label wins over the announced name, and an empty name falls through to the
  // number, as in "Mode 30".
  const option = (value: number, name = ""): ParameterOption => ({
    value,
    label: catalogOptions.find(known => known.value === value)?.label ?? (name || `Mode ${value}`),
  })
  const announced = availableModes
    .filter(({ properties }) => !hasBit(properties, ADVANCED_BIT))
    .map(({ customMode, name }) => option(customMode, name))
  // Sorting in place is harmless to the caller, as the filtered list is new. The catalogue is
  // copied and keeps its own order; it also steps in when all announced modes were filtered out.
  const options = announced.length > 0 ? announced.sort(byValue) : [...catalogOptions]
  if (currentValue === undefined || options.some(({ value }) => value === currentValue)) return options
  // The present value must stay selectable even if nobody lists it. Adding it sorts the whole
  // list, the catalogue's too.
  return [...options, option(currentValue)].sort(byValue)
}

export function withFlightModeOptions(
  entry: ParameterEntry | undefined,
  availableModes: readonly FlightMode[],
): ParameterEntry | undefined {
  // Without a definition there is nowhere to put options, so the entry passes through unchanged.
  if (!entry?.definition) return entry
  const { definition, value: currentValue } = entry
  const options = buildFlightModeOptions({ availableModes, catalogOptions: definition.options, currentValue })
  return { ...entry, definition: { ...definition, options } }
}

const byValue = (a: ParameterOption, b: ParameterOption): number => a.value - b.value

// What can be told of an aircraft from its parameters alone.

export type ParameterReader = (id: string) => number | undefined

export const CELL_FULL_VOLTAGE = 4.2
/** For each cell. */
export const CELL_VOLTAGE_TOLERANCE = 0.15

export function readRoundedValue(read: ParameterReader, id: string): number | undefined {
  const value = read(id)
  return value !== undefined && Number.isFinite(value) ? Math.round(value) : undefined
}

/** Nothing unless the highest voltage that the motors expect is that of a full pack of 2 to 14 cells. */
export function inferBatteryCellCount(read: ParameterReader): number | undefined {
  const volts = read("MOT_BAT_VOLT_MAX") ?? 0
  const cells = Math.round(volts / CELL_FULL_VOLTAGE)
  const fits = Math.abs(volts - cells * CELL_FULL_VOLTAGE) <= cells * CELL_VOLTAGE_TOLERANCE
  return fits && cells >= 2 && cells <= 14 ? cells : undefined
}

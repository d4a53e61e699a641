// The serial port that a parameter belongs to, and moving a preset's values from one port to another.

export const SERIAL_PORT_PATTERN = /^SERIAL(\d+)_/

/**
 * Without a set of the aircraft's ids, missingOnTarget is empty because nothing was checked.
 */
export type SerialRemapResult<Value> = {
  readonly values: readonly Value[]
  readonly remapped: readonly { readonly from: string; readonly to: string }[]
  /** New ids that the aircraft does not have. */
  readonly missingOnTarget: readonly string[]
}

/**
 * Takes the whole number up to the underscore: SERIAL10_BAUD is port 10, not 1. Other ids give
 * undefined.
 */
export function serialPortIndexOf(paramId: string): number | undefined {
  const match = SERIAL_PORT_PATTERN.exec(paramId)
  return match ? Number(match[1]) : undefined
}

export const listSerialPorts = (ports: readonly number[]): string =>
  ports.map(port => `SERIAL${port}`).join(", ")

/**
 * Returns new entries for what moves and passes the others through as they are; order and further
 * fields stay, and the input isn't changed. Missing ids are reported, not removed.
 */
export function remapPresetSerialPort<Value extends { readonly paramId: string }>(
  values: readonly Value[],
  fromPort: number,
  toPort: number,
  targetIds?: ReadonlySet<string>,
): SerialRemapResult<Value> {
  const moves = ({ paramId }: Value) => fromPort !== toPort && serialPortIndexOf(paramId) === fromPort
  const movedId = ({ paramId }: Value) => paramId.replace(SERIAL_PORT_PATTERN, `SERIAL${toPort}_`)
  const remapped = values.filter(moves).map(value => ({ from: value.paramId, to: movedId(value) }))
  return {
    values: values.map(value => (moves(value) ? { ...value, paramId: movedId(value) } : value)),
    remapped,
    missingOnTarget: targetIds ? remapped.map(({ to }) => to).filter(id => !targetIds.has(id)) : [],
  }
}

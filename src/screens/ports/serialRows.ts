// The vehicle's serial parameters, gathered port by port.
import type { SerialReference } from "../../contracts/reference"
import type { RuntimeSnapshot, UartMapping } from "../../contracts/vehicle"
import type { Drafts } from "../../editing/drafts"
import { parametersById, parameterValue } from "../../editing/vehicleFacts"
import { lookupSerialReference } from "../../metadata/features/serialPorts"
import { SERIAL_PASSTHROUGH_PARAMETERS } from "./serialPlan"

/**
 * Without a draft `value` equals `current`, so comparing the two shows whether a draft changes the
 * parameter. `meta` is undefined when the lookup knows nothing of the parameter for this version.
 */
export type SerialField = {
  readonly id: string
  readonly current: number
  /** The draft's value, if there is one. */
  readonly value: number
  readonly meta: SerialReference | undefined
}

/** A parameter that the vehicle lacks is null. */
export type SerialPortRow = Readonly<Record<"protocol" | "baud" | "options" | "flow", SerialField | null>> & {
  readonly number: number
  readonly name: string
  readonly mapping: UartMapping | undefined
  readonly readonly: boolean
}

/**
 * A port is listed as soon as one of its PROTOCOL, BAUD or OPTIONS parameters is in the table; a
 * BRD_SER parameter alone doesn't make one. `passthrough` keeps the order of its constant, with
 * null in the place of a parameter that the vehicle lacks.
 */
export function listSerialFields(vehicle: RuntimeSnapshot | undefined, version: string, drafts: Drafts) {
  const field = (id: string): SerialField | null => {
    const current = parameterValue(vehicle, id)
    if (current === undefined) return null
    return { id, current, value: drafts.get(id)?.value ?? current, meta: lookupSerialReference(id, version) }
  }
  // SERIAL2_BAUD gives 2. A name without digits right after SERIAL gives an empty list, which
  // `flatMap` drops.
  const numbers = [...parametersById(vehicle).keys()].flatMap(id => {
    const digits = /^SERIAL(\d+)_(?:PROTOCOL|BAUD|OPTIONS)$/.exec(id)?.[1]
    return digits === undefined ? [] : [Number(digits)]
  })
  // One port can give its number up to three times, hence the set. The comparison is numeric,
  // because the default sort would put 10 before 2.
  const ports = [...new Set(numbers)]
    .sort((one, other) => one - other)
    .map(number => ({
      number,
      protocol: field(`SERIAL${number}_PROTOCOL`),
      baud: field(`SERIAL${number}_BAUD`),
      options: field(`SERIAL${number}_OPTIONS`),
      flow: field(`BRD_SER${number}_RTSCTS`),
    }))
  return { ports, passthrough: SERIAL_PASSTHROUGH_PARAMETERS.map(field) }
}

/** The last report stays in sight while the next one is read. */
export function portMapping(vehicle: RuntimeSnapshot | undefined, number: number): UartMapping | undefined {
  const report = vehicle?.hardware.uartsFile
  if (report?.status !== "ready" && report?.status !== "loading") return undefined
  return report.mappings.find(mapping => mapping.serialPortNumber === number)
}

/** As on the board: its UARTs by their own numbers, then other ports, USB last. */
export function inBoardOrder(rows: readonly SerialPortRow[]): SerialPortRow[] {
  // "USART3" ranks as group 0 with 3, while a name with "OTG" gets group 2 and its serial number.
  // "UART0" is still a UART, because the text "0" is truthy.
  const rank = ({ name, number }: SerialPortRow) => {
    const uart = /^US?ART\s*(\d+)/i.exec(name)?.[1]
    return { group: uart ? 0 : name.includes("OTG") ? 2 : 1, uart: uart ? Number(uart) : number }
  }
  return rows.toSorted((one, other) => {
    const [first, second] = [rank(one), rank(other)]
    return first.group - second.group || first.uart - second.uart || one.number - other.number
  })
}

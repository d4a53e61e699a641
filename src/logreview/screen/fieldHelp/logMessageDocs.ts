// What the firmware's documentation says about the fields of a log. Large, so it comes with the first help dialog.
// A field is only ever found under its own message: IMU.I and PIDR.I have nothing in common.
import copter from "../../../../data/log-messages/copter.json"
import enumerations from "../../../../data/log-messages/enumerations.json"
import plane from "../../../../data/log-messages/plane.json"
import { ARDUPILOT_AUTOTEST } from "../../../basics/outsideAddresses"

export const SNAPSHOT_DATE = "2025-12-31"

export type DocumentedVehicle = "Copter" | "Plane"
export type NamedValue = {
  readonly name: string
  readonly value: string
  readonly description: string | null
}

export type LogFieldDocEntry = {
  readonly vehicle: DocumentedVehicle
  /** What the whole message is about. Empty, like the field's texts, where nothing is documented. */
  readonly message: string
  readonly field: {
    readonly description: string
    readonly unit: string
    readonly type: string
    readonly enum?: readonly NamedValue[]
    readonly bitmask?: readonly NamedValue[]
  }
  readonly source: string
}

type Table<Entry> = Readonly<Record<string, Entry>>
/** `enum` and `bitmask` name a list of the enumerations. */
type StoredField = Readonly<Partial<Record<"description" | "unit" | "type" | "enum" | "bitmask", string>>>
type StoredMessage = { readonly description?: string; readonly fields: Table<StoredField> }

const LogMessageDocs: Readonly<Record<DocumentedVehicle, Table<StoredMessage>>> = {
  Copter: copter,
  Plane: plane,
}
const LISTS: Table<readonly (readonly (string | number)[])[]> = enumerations

/** For both vehicles, unless the firmware lines name exactly one. */
export function lookupLogMessageField(
  message: string,
  field: string,
  firmware: readonly string[] = [],
): readonly LogFieldDocEntry[] {
  const lines = firmware.join(" ").toLowerCase()
  const vehicles = ["Copter", "Plane"] as const
  const named = vehicles.filter(vehicle => lines.includes(`ardu${vehicle.toLowerCase()}`))
  return (named.length ? named : vehicles).flatMap(vehicle => {
    const messageDoc = entryOf(LogMessageDocs[vehicle], message)
    const fieldDoc = messageDoc && entryOf(messageDoc.fields, field)
    if (!fieldDoc) return []
    const source = `${ARDUPILOT_AUTOTEST}/LogMessages/${vehicle}/LogMessages.html#${encodeURIComponent(message)}`
    return [{ vehicle, message: messageDoc.description ?? "", field: completeField(fieldDoc), source }]
  })
}

function completeField(stored: StoredField): LogFieldDocEntry["field"] {
  const { description = "", unit = "", type = "" } = stored
  return {
    description,
    unit,
    type,
    ...(stored.enum ? { enum: namedValues(stored.enum) } : {}),
    ...(stored.bitmask ? { bitmask: namedValues(stored.bitmask) } : {}),
  }
}

function namedValues(list: string): readonly NamedValue[] {
  return (LISTS[list] ?? []).map(([name, value]) => ({
    name: String(name),
    value: String(value),
    description: null,
  }))
}

/** The names come from a file, and may be "constructor". */
function entryOf<Entry>(table: Table<Entry>, name: string): Entry | undefined {
  return Object.hasOwn(table, name) ? table[name] : undefined
}

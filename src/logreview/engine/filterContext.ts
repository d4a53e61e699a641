// What the model of the onboard filters needs of a log: their settings, and the few columns that the notches
// were steered by. Everything else stays with the log.
import type { FilterContext, FilterMessage, MessageColumns } from "../../contracts/spectrum"
import type { LogDocument } from "./LogDocument"
import { recordsOf } from "./ParsedLog"
import { recordTimes } from "./times"

/**
 * Anchored at the start but not at the end: whatever follows `INS_HNTCH_` and `INS_HNTC2_` is
 * kept, while the third notch group contributes its enable setting.
 */
const FILTER_PARAMETER = /^INS_(GYRO_FILTER|HNTCH_|HNTC2_|HNTC3_ENABLE)/

const TEXT_FIELD = "Message"
/**
 * NF1 to NF16, because the names count from 1.
 */
const NOTCHES = Array.from({ length: 16 }, (_, index) => `NF${index + 1}`)

/**
 * Fields are looked up by these exact names. `readColumns` drops those that a log lacks, so
 * alternative names can stand side by side.
 */
const FILTER_COLUMNS: readonly (readonly [FilterMessage, readonly string[]])[] = [
  ["VER", ["FV"]],
  ["MSG", [TEXT_FIELD]],
  ["ESC", ["Instance", "RPM"]],
  ["RPM", ["I", "RPM", "H", "rpm1", "rpm2"]],
  ["FTN", ["I", "NDn", ...NOTCHES]],
  ["FTN1", ["PkAvg"]],
  ["FTN2", ["Id", "PkX", "PkY", "EnX", "EnY"]],
  ["RATE", ["AOut"]],
  ["CTUN", ["ThO"]],
]

/**
 * Each listed message gets an entry in the map, so readers have to look at the count and the
 * columns to see what was logged.
 */
export function buildFilterContext(document: LogDocument): FilterContext {
  const messagesByType = new Map(
    FILTER_COLUMNS.map(([name, fields]) => [name, readColumns(document, name, fields)]),
  )
  return {
    start: document.start,
    parameters: document.parameters.filter(({ name }) => FILTER_PARAMETER.test(name)),
    log: { messagesByType },
  }
}

function readColumns(document: LogDocument, name: string, fields: readonly string[]): MessageColumns {
  const records = recordsOf(document.log, name)
  // Absent fields get no key at all, which lets a reader tell a missing column from one full of
  // zeros.
  const present = fields.filter(field => records.has(field))
  // Text goes into its own map. A row without text becomes an empty one instead of being dropped,
  // so that indices still match `time`.
  const texts = records.texts(TEXT_FIELD)
  return {
    count: records.count,
    time: recordTimes(records),
    numbers: new Map(
      present.filter(field => field !== TEXT_FIELD).map(field => [field, records.column(field)]),
    ),
    texts: new Map(
      present
        .filter(field => field === TEXT_FIELD)
        .map(field => [field, Array.from({ length: records.count }, (_, index) => texts(index) ?? "")]),
    ),
  }
}

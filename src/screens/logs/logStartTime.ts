// A downloaded log is named after the time at which it began. The vehicle's list can't tell that; the log's first
// GPS fix can. The search stops there, which in most logs is within the first seconds.
import { viewOf } from "../../basics/bytes"
import {
  binaryLayout,
  dataFlashFormatSize,
  FORMAT_BYTES,
  FORMAT_TYPE,
  HEADER_BYTES,
  type LogFormat,
  readFormat,
} from "../../protocol/dataFlashFields"

const GPS_EPOCH_MS = Date.UTC(1980, 0, 6)
const WEEK_MS = 604_800_000
const FIX_3D = 3
const EARLIEST_MS = Date.UTC(2000, 0, 1)
const LATEST_MS = Date.UTC(2100, 0, 1)

/** GPS time knows no leap seconds. Each of these months began with one more of them. */
const LEAP_SECOND_MONTHS =
  "1981-07 1982-07 1983-07 1985-07 1988-01 1990-01 1991-01 1992-07 1993-07 1994-07 1996-01 1997-07 1999-01 2006-01 2009-01 2012-07 2015-07 2017-01"
const LEAPS_IN_GPS_TIME_MS = LEAP_SECOND_MONTHS.split(" ").map(
  (month, index) => Date.parse(`${month}-01T00:00:00Z`) + (index + 1) * 1000,
)

/** The UTC time of the record whose first field byte is at `place`, if it has one. */
type TimeReader = (place: number) => number | undefined

/** In milliseconds since 1970. Nothing for a log without a fix, and for whatever is no log. */
export function readLogGpsTime(bytes: Uint8Array): number | undefined {
  const log = viewOf(bytes)
  const lengths = new Uint8Array(256)
  const readers = new Array<TimeReader | undefined>(256).fill(undefined)
  lengths[FORMAT_TYPE] = FORMAT_BYTES
  for (let at = 0; at + HEADER_BYTES <= bytes.length; ) {
    const type = bytes[at + 2] ?? 0
    const length = bytes[at] === 0xa3 && bytes[at + 1] === 0x95 ? (lengths[type] ?? 0) : 0
    if (at + length > bytes.length) return undefined
    if (length > 0 && type === FORMAT_TYPE) {
      const format = readFormat(log, at + HEADER_BYTES)
      if (format.length >= HEADER_BYTES && format.type !== FORMAT_TYPE) {
        lengths[format.type] = format.length
        readers[format.type] = gpsTimeReader(log, format)
      }
    } else if (length > 0) {
      const time = readers[type]?.(at + HEADER_BYTES)
      if (time !== undefined) return time
    }
    at += length || 1
  }
  return undefined
}

function gpsTimeReader(log: DataView, { name, format, length, columns }: LogFormat): TimeReader | undefined {
  const isWellFormed =
    dataFlashFormatSize(format) === length - HEADER_BYTES && columns.length === format.length
  if (!/^GPS\d?$/.test(name) || !isWellFormed) return undefined
  const layout = binaryLayout(log, format, columns)
  const fields = [
    layout.get("GWk") ?? layout.get("Week"),
    layout.get("GMS") ?? layout.get("TimeMS"),
    layout.get("Status"),
  ]
  return place => {
    const [week, weekMs, fix] = fields.map(field => field?.read(place))
    if (typeof week !== "number" || typeof weekMs !== "number" || typeof fix !== "number") return undefined
    return fix >= FIX_3D ? utcOfGpsTime(week, weekMs) : undefined
  }
}

function utcOfGpsTime(week: number, weekMs: number): number | undefined {
  if (!(Number.isInteger(week) && week > 0 && weekMs >= 0 && weekMs < WEEK_MS)) return undefined
  const gpsMs = GPS_EPOCH_MS + week * WEEK_MS + weekMs
  const utcMs = gpsMs - 1000 * LEAPS_IN_GPS_TIME_MS.filter(leapMs => leapMs <= gpsMs).length
  return utcMs >= EARLIEST_MS && utcMs < LATEST_MS ? utcMs : undefined
}

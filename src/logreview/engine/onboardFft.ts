// The vibration peaks that the autopilot found by itself while it flew.
import { median } from "../../basics/numbers"
import type { TimeRange } from "../../contracts/logReview"
import type { Axis, OnboardFftPeakSummary, OnboardFftTrack } from "../../contracts/spectrum"
import { type ParsedLog, recordsOf } from "./ParsedLog"
import { recordTimes } from "./times"

type TrackAxis = Axis | "all"
type Point = readonly [time: number, frequency: number]
type PeakFields = { readonly message: string; readonly fields: readonly string[] }

/**
 * The order matters twice: axisOf looks up a field's position here for FTN2 and the record's Id
 * for FTN3, and any Id without an entry makes extractOnboardFftTracks drop the record.
 */
const AXES: readonly Axis[] = ["x", "y", "z"]
const PEAKS: readonly PeakFields[] = [
  { message: "FTN1", fields: ["PkAvg"] },
  { message: "FTN2", fields: ["PkX", "PkY", "PkZ"] },
  { message: "FTN3", fields: ["Pk1", "Pk2", "Pk3"] },
]

/** Times count from `origin`, in seconds on the log's own clock. */
export function extractOnboardFftTracks(log: ParsedLog, origin: number): readonly OnboardFftTrack[] {
  const tracks = new Map<string, { readonly axis: TrackAxis; readonly points: Point[] }>()
  for (const { message, fields } of PEAKS) {
    const records = recordsOf(log, message)
    const times = recordTimes(records)
    const ids = records.column("Id")
    const columns = fields.map(field => ({ field, values: records.column(field) }))
    times.forEach((time, index) => {
      const id = ids[index] ?? Number.NaN
      // FTN1 needs no Id, so a missing one spoils only the other two messages: NaN finds no axis
      // below.
      const instance = message === "FTN1" ? "" : `[${id}]`
      if (Number.isNaN(time) || (instance && !AXES[id])) return
      columns.forEach(({ field, values }, position) => {
        const frequency = values[index] ?? Number.NaN
        if (Number.isNaN(frequency)) return
        const name = `${message}${instance}.${field}`
        const track = tracks.get(name) ?? { axis: axisOf(message, id, position), points: [] }
        tracks.set(name, track)
        // A peak of zero or less stays as a NaN point, so the track keeps the moment at which
        // there was no peak; a value that is itself NaN adds no point.
        track.points.push([time - origin, frequency > 0 ? frequency : Number.NaN])
      })
    })
  }
  return [...tracks]
    .filter(([, { points }]) => points.some(([, frequency]) => !Number.isNaN(frequency)))
    .map(([id, { axis, points }]) => {
      // The gap is measured between neighbours, so the points must be in time order first.
      points.sort(([one], [other]) => one - other)
      return { id, label: id, axis, points, gap: longestBridge(points) }
    })
}

/** What each track showed in the range. Tracks without a peak in it are left out. */
export function summarizeOnboardFftPeaks(
  tracks: readonly OnboardFftTrack[],
  range: TimeRange,
): readonly OnboardFftPeakSummary[] {
  return tracks.flatMap(({ id, label, axis, points }) => {
    const inside = points.filter(
      ([time, peak]) => time >= range.start && time <= range.end && Number.isFinite(peak),
    )
    const peaks = inside.map(([, peak]) => peak).sort((one, other) => one - other)
    const [min, max] = [peaks[0], peaks.at(-1)]
    if (min === undefined || max === undefined) return []
    // Both middle places meet when the count is odd: five peaks give 2 and 2, four give 1 and 2,
    // whose mean is the median.
    const [lower, upper] = [peaks[(peaks.length - 1) >> 1] ?? min, peaks[peaks.length >> 1] ?? max]
    return [{ id, label, axis, frequency: (lower + upper) / 2, min, max, count: peaks.length }]
  })
}

function axisOf(message: string, id: number, position: number): TrackAxis {
  if (message === "FTN1") return "all"
  // FTN2[1].PkZ belongs to z by its position, FTN3[1].Pk2 to y by its Id.
  return AXES[message === "FTN2" ? position : id] ?? "all"
}

function longestBridge(points: readonly Point[]): number {
  const steps = points.slice(1).map(([time], index) => time - (points[index]?.[0] ?? time))
  // Repeated times are left out so that they cannot pull the median down. Steps of 0.1 s give a
  // gap of 0.25 s; without a usable median it is 2.5 s.
  return 2.5 * (median(steps.filter(step => step > 0)) || 1)
}

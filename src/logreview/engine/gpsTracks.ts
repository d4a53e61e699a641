// Where the vehicle flew, by receiver: only points with a real fix.
import type { GpsPoint, GpsTrack } from "../../contracts/logReview"
import type { GroupedRecords } from "./messageGroups"
import { documentTimes } from "./times"

const FIX_3D = 3

/**
 * Several groups can come from one message name, one for each receiver that the log tells apart,
 * and each becomes its own track.
 */
export function readTracks(groups: readonly GroupedRecords[], start: number): readonly GpsTrack[] {
  return groups
    .filter(({ group }) => /^GPS\d?$/.test(group.name))
    .map(({ group, records }) => {
      const times = documentTimes(records)
      const longitudes = records.column(records.has("Lng") ? "Lng" : "Lon")
      const latitudes = records.column("Lat")
      const heights = records.column("Alt")
      const points: GpsPoint[] = []
      records.column("Status").forEach((status, index) => {
        const [time, lat, lon, alt] = [times, latitudes, longitudes, heights].map(
          each => each[index] ?? Number.NaN,
        ) as Place
        const point = { time: time - start, lat, lon }
        // The comparison is negated so that a NaN status also drops the point; `status < FIX_3D`
        // would let it through.
        if (!(status >= FIX_3D) || !isPlace(point)) return
        // A missing height costs only the `alt` field, not the point.
        points.push(Number.isNaN(alt) ? point : { ...point, alt })
      })
      return { instance: group.instance || group.name, points }
    })
    .filter(track => track.points.length > 0)
}

type Place = [time: number, lat: number, lon: number, alt: number]

function isPlace({ time, lat, lon }: GpsPoint): boolean {
  // NaN fails both range checks by itself, but time has no range and needs its own test. Latitude
  // 0 with longitude 0 means no position here, while either alone is valid.
  return !Number.isNaN(time) && Math.abs(lat) <= 90 && Math.abs(lon) <= 180 && (lat !== 0 || lon !== 0)
}

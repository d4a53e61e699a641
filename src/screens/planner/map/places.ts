// Between our places and those of the map library.
import * as L from "leaflet"
import { rounded } from "../../../basics/numbers"
import type { Place } from "../plan/missionItems"
import { Gcj02Offset } from "./gcj02Offset"

export const toLatLng = ({ lat, lon }: Place): L.LatLng => L.latLng(lat, lon)

const toPlace = ({ lat, lng }: L.LatLng): Place => ({ lat, lon: lng })

/** As exact as a vehicle keeps it. The map repeats the world sideways, and a longitude doesn't. */
export function pickedPlace(point: L.LatLng): Place {
  const { lat, lng } = point.wrap()
  return { lat: rounded(lat, 7), lon: rounded(lng, 7) }
}

const mercator = L.Projection.SphericalMercator

/** Draws WGS-84 places where a GCJ-02 map has them. */
export const OFFSET_CRS: L.CRS = L.Util.extend({}, L.CRS.EPSG3857, {
  code: "GCJ-02",
  projection: {
    bounds: mercator.bounds,
    project: (point: L.LatLng) => mercator.project(toLatLng(Gcj02Offset.forward(toPlace(point)))),
    unproject: (point: L.Point) => toLatLng(Gcj02Offset.inverse(toPlace(mercator.unproject(point)))),
  },
})

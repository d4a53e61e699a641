// The memory that a stream's samples stand in. Handing it over with a message saves copying a whole flight.
import type { SensorPair } from "../../contracts/logReview"
import type { SensorStream } from "../../contracts/spectrum"

/** A buffer may be handed over once only, so each is listed once. */
export function sampleBuffers({
  sensor,
  comparison,
}: Pick<SensorPair, "sensor" | "comparison">): ArrayBuffer[] {
  const streams: readonly SensorStream[] = comparison ? [sensor, comparison] : [sensor]
  const axes = streams.flatMap(({ segments }) => segments.flatMap(({ x, y, z }) => [x, y, z]))
  return [...new Set(axes.map(({ buffer }) => buffer as ArrayBuffer))]
}
